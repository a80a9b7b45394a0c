/*
 * Stores a block of bytes behind a two-byte prefix, and keeps two copies of a snapshot in step by
 * passing on only the bytes that changed. MakeBlock moves the sender's snapshot_ forward and Apply
 * the receiver's, so the blocks have to be applied in the order in which they were made, with none
 * left out. Write and Read carry a block across in between.
 */
#include "messenger/byte_block.h"

#include <cstdint>

namespace quorli {
namespace {

constexpr size_t kDeltaBit = 0x8000;
constexpr size_t kGroupSize = 8;

}  // namespace

// Reads from a copy and assigns it back only on success. ReadBytes gives fewer bytes without
// turning invalid, hence the second check on the size. The prefix bytes 03 80 make 0x8003: a delta
// with a body of 3 bytes.
bool ByteBlock::Read(ByteReader& reader) {
  ByteReader ahead = reader;
  const size_t low = ahead.ReadByte();
  const size_t prefix = low | size_t{ahead.ReadByte()} << 8;
  const size_t size = prefix & kMaxBodySize;
  const std::string_view bytes = ahead.ReadBytes(size);
  if (!ahead.IsValid() || bytes.size() < size) return false;
  is_delta = prefix & kDeltaBit;
  body = bytes;
  reader = ahead;
  return true;
}

bool ByteBlock::Write(ByteWriter& writer) const {
  if (body.size() > kMaxBodySize) return false;
  const size_t prefix = body.size() | (is_delta ? kDeltaBit : 0);
  writer.WriteByte(static_cast<uint8_t>(prefix)).WriteByte(static_cast<uint8_t>(prefix >> 8));
  writer.Append(body);
  return true;
}

ByteBlock SnapshotDelta::MakeBlock(std::string_view snapshot) {
  ByteBlock block;
  block.is_delta = snapshot.size() == snapshot_.size();
  if (block.is_delta) {
    size_t mask_at = 0;
    for (size_t i = 0; i < snapshot.size(); ++i) {
      // The mask is remembered by index, since the body may move in memory as it grows.
      if (i % kGroupSize == 0) {
        mask_at = block.body.size();
        block.body += '\0';
      }
      if (snapshot[i] == snapshot_[i]) continue;
      // A change in byte 10 sets bit 2 of the second mask.
      block.body[mask_at] |= static_cast<char>(1 << i % kGroupSize);
      block.body += snapshot[i];
    }
  } else {
    block.body = snapshot;
  }
  snapshot_ = snapshot;
  return block;
}

void SnapshotDelta::Apply(const ByteBlock& block) {
  if (!block.is_delta) {
    snapshot_ = block.body;
    return;
  }
  ByteReader delta(block.body);
  uint8_t mask = 0;
  for (size_t i = 0; i < snapshot_.size() && !delta.IsAtEnd(); ++i) {
    if (i % kGroupSize == 0) mask = delta.ReadByte();
    if (mask >> i % kGroupSize & 1 && !delta.IsAtEnd()) {
      snapshot_[i] = static_cast<char>(delta.ReadByte());
    }
  }
}

}  // namespace quorli
