/*
 * Computes the Rijndael cipher on byte strings, from key expansion up to whole texts. The
 * substitution tables are worked out at compile time from arithmetic in GF(2^8). MakeKey must
 * succeed before anything else: it sets the round keys, the number of rounds and chain_, whose
 * length is the block size from then on. Encrypt and Decrypt pass the input block by block through
 * the round functions, and in CBC and CFB leave the last ciphertext block in chain_, where the
 * next call goes on.
 */
#include "app/stock/rijndael.h"

#include <algorithm>
#include <array>
#include <bit>

namespace quorli {
namespace {

using ByteTable = std::array<uint8_t, 256>;

// In the field GF(2^8) of the cipher.
constexpr uint8_t Multiply(uint8_t a, uint8_t b) {
  uint8_t product = 0;
  for (; b != 0; b >>= 1) {
    if (b & 1) product ^= a;
    // The cast drops the bit shifted out at the top, and 0x1B folds it back in: 0x80 times 2 gives
    // 0x1B.
    a = static_cast<uint8_t>(a << 1 ^ (a & 0x80 ? 0x1B : 0));
  }
  return product;
}

// Each byte's inverse, mixed with its rotations. 3 generates the field, and 0xF6 is its inverse.
constexpr ByteTable kSubstitution = [] {
  // Zero has no inverse and the loop never reaches it, so its entry is set here.
  ByteTable table{0x63};
  uint8_t byte = 1, inverse = 1;
  // Both start at 1, which is also the end, so the test must come last. The powers of 3 visit the
  // 255 other bytes once each, while the product of byte and inverse stays 1.
  do {
    table[byte] = 0x63;
    for (int bits = 0; bits < 5; ++bits) table[byte] ^= std::rotl(inverse, bits);
    byte = Multiply(byte, 3);
    inverse = Multiply(inverse, 0xF6);
  } while (byte != 1);
  return table;
}();

constexpr ByteTable kInverseSubstitution = [] {
  ByteTable table{};
  for (int byte = 0; byte < 256; ++byte) table[kSubstitution[byte]] = static_cast<uint8_t>(byte);
  return table;
}();

// The state holds its columns of four bytes one after the other.
void SubstituteAndShiftRows(bool inverse, std::string* state) {
  // Rows are read from a copy, as the loop overwrites bytes that later columns still need.
  const std::string old = *state;
  const size_t columns = old.size() / 4;
  for (size_t row = 0; row < 4; ++row) {
    // Blocks of 32 bytes shift their last two rows by 3 and 4, the smaller ones by 2 and 3.
    const size_t shift = columns == 8 && row >= 2 ? row + 1 : row;
    for (size_t column = 0; column < columns; ++column) {
      // Adding columns - shift goes back without an unsigned value dropping below zero. With 4
      // columns, column 0 of row 1 comes from column 1, or from column 3 in the inverse.
      const size_t source = (column + (inverse ? columns - shift : shift)) % columns;
      const uint8_t byte = old[4 * source + row];
      (*state)[4 * column + row] = (inverse ? kInverseSubstitution : kSubstitution)[byte];
    }
  }
}

void MixColumns(std::array<uint8_t, 4> factors, std::string* state) {
  const std::string old = *state;
  for (size_t i = 0; i < old.size(); ++i) {
    uint8_t sum = 0;
    // The index wraps within the column: for i = 5 the bytes 5, 6, 7 and 4 are read.
    for (size_t k = 0; k < 4; ++k) sum ^= Multiply(old[i / 4 * 4 + (i + k) % 4], factors[k]);
    (*state)[i] = static_cast<char>(sum);
  }
}

std::string Xor(std::string bytes, std::string_view others) {
  // The second argument must be at least as long as the first.
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] ^= others[i];
  return bytes;
}

bool IsCipherSize(size_t size) { return size == 16 || size == 24 || size == 32; }

}  // namespace

bool CRijndael::MakeKey(std::string_view key, std::string_view chain) {
  if (!IsCipherSize(key.size()) || !IsCipherSize(chain.size())) return false;
  chain_ = chain;
  // The longer of key and block decides: 16 and 16 bytes give 10 rounds, 32 in either gives 14.
  rounds_ = 6 + std::max(key.size(), chain.size()) / 4;
  round_keys_.assign(key.begin(), key.end());
  uint8_t round_constant = 1;
  while (round_keys_.size() < (rounds_ + 1) * chain.size()) {
    std::array<uint8_t, 4> word;
    std::copy(round_keys_.end() - 4, round_keys_.end(), word.begin());
    const size_t position = round_keys_.size() % key.size();
    // Keys of 32 bytes get an additional substitution halfway through each key length.
    if (position == 0 || (key.size() == 32 && position == 16)) {
      for (uint8_t& byte : word) byte = kSubstitution[byte];
    }
    if (position == 0) {
      std::ranges::rotate(word, word.begin() + 1);
      word[0] ^= round_constant;
      // Doubling in the field keeps the constant from becoming 0: 0x80 is followed by 0x1B.
      round_constant = Multiply(round_constant, 2);
    }
    for (const uint8_t byte : word) {
      // The vector grows with each byte, so the index moves along and stays one key length behind.
      round_keys_.push_back(byte ^ round_keys_[round_keys_.size() - key.size()]);
    }
  }
  return true;
}

void CRijndael::AddRoundKey(size_t round, std::string* state) const {
  for (size_t i = 0; i < state->size(); ++i) (*state)[i] ^= round_keys_[round * state->size() + i];
}

std::string CRijndael::EncryptBlock(std::string_view block) const {
  std::string state(block);
  AddRoundKey(0, &state);
  for (size_t round = 1; round <= rounds_; ++round) {
    SubstituteAndShiftRows(/*inverse=*/false, &state);
    if (round < rounds_) MixColumns({2, 3, 1, 1}, &state);
    AddRoundKey(round, &state);
  }
  return state;
}

std::string CRijndael::DecryptBlock(std::string_view block) const {
  std::string state(block);
  // Undoes the steps of EncryptBlock in reverse order, so the last round, which was not mixed,
  // comes first.
  for (size_t round = rounds_; round >= 1; --round) {
    AddRoundKey(round, &state);
    if (round < rounds_) MixColumns({14, 11, 13, 9}, &state);
    SubstituteAndShiftRows(/*inverse=*/true, &state);
  }
  AddRoundKey(0, &state);
  return state;
}

std::optional<std::string> CRijndael::Encrypt(std::string_view text, Mode mode) {
  const size_t size = chain_.size();
  if (size == 0 || (mode == Mode::kCfb && text.size() % size != 0)) return std::nullopt;
  std::string padded(text), bytes;
  // Between 1 and size, never 0: a text that fills its blocks gains a whole block of padding.
  const size_t padding = size - text.size() % size;
  if (mode != Mode::kCfb) padded.append(padding, static_cast<char>(padding));
  for (size_t start = 0; start < padded.size(); start += size) {
    const std::string block = padded.substr(start, size);
    if (mode == Mode::kEcb) bytes += EncryptBlock(block);
    if (mode == Mode::kCbc) bytes += chain_ = EncryptBlock(Xor(block, chain_));
    if (mode == Mode::kCfb) bytes += chain_ = Xor(EncryptBlock(chain_), block);
  }
  return bytes;
}

std::optional<std::string> CRijndael::Decrypt(std::string_view bytes, Mode mode) {
  const size_t size = chain_.size();
  if (size == 0 || bytes.empty() || bytes.size() % size != 0) return std::nullopt;
  std::string text;
  for (size_t start = 0; start < bytes.size(); start += size) {
    const std::string_view block = bytes.substr(start, size);
    if (mode == Mode::kEcb) text += DecryptBlock(block);
    if (mode == Mode::kCbc) text += Xor(DecryptBlock(block), chain_);
    // CFB only XORs with the encrypted chain, so decryption needs EncryptBlock too.
    if (mode == Mode::kCfb) text += Xor(EncryptBlock(chain_), block);
    // Must follow the lines above, which still need the previous ciphertext block.
    if (mode != Mode::kEcb) chain_ = block;
  }
  if (mode != Mode::kCfb) std::ranges::replace_if(text, [](uint8_t c) { return c <= 16; }, '\0');
  return text;
}

}  // namespace quorli
