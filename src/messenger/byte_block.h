#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "messenger/byte_buffer.h"

namespace quorli {

// A snapshot of bytes, or its difference from the previous one. It is stored behind a 16-bit
// prefix: the body's length, with the top bit set for a delta.
//
// A delta has a mask byte for each group of eight snapshot bytes, followed by the new values of
// those bytes whose bits are set.
//
// Nothing here uses it on purpose: it is for programs that embed this one.
struct ByteBlock {
  static constexpr size_t kMaxBodySize = 0x7FFF;

  // Returns false, and leaves the reader where it was, while the block hasn't arrived whole.
  bool Read(ByteReader& reader);
  // Returns false, and writes nothing, if the prefix can't hold the body's length.
  bool Write(ByteWriter& writer) const;

  bool is_delta = false;
  std::string body;
};

// One side's copy of a snapshot that is sent again and again.
class SnapshotDelta {
 public:
  // For the sender: returns a delta if the size is unchanged, else the whole snapshot.
  ByteBlock MakeBlock(std::string_view snapshot);
  // For the receiver.
  void Apply(const ByteBlock& block);

  const std::string& snapshot() const { return snapshot_; }

 private:
  std::string snapshot_;
};

}  // namespace quorli
