#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

// The Rijndael cipher with keys and blocks of 16, 24 or 32 bytes; with blocks of 16 it is AES. It
// serves the envelope of the stock service, and is not hardened against timing attacks.
class CRijndael {
 public:
  enum class Mode { kEcb, kCbc, kCfb };

  // The chain is the initialisation vector, and its size is the block size. Returns false for other
  // sizes than the three.
  bool MakeKey(std::string_view key, std::string_view chain);

  // These two take exactly one block.
  std::string EncryptBlock(std::string_view block) const;
  std::string DecryptBlock(std::string_view block) const;

  // ECB and CBC pad the text; CFB takes whole blocks only. The chain carries on from call to call.
  std::optional<std::string> Encrypt(std::string_view text, Mode mode);
  // After ECB and CBC every byte from 1 to 16 is 0, padding or not.
  std::optional<std::string> Decrypt(std::string_view bytes, Mode mode);

 private:
  void AddRoundKey(size_t round, std::string* state) const;

  std::vector<uint8_t> round_keys_;
  size_t rounds_ = 0;
  std::string chain_;
};

}  // namespace quorli
