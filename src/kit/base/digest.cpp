/*
 * Offers base64, hex digests and random bytes, the latter two on top of Mbed TLS. The URL form of
 * base64 is translated to and from the standard one, so a single encoder and decoder do the work.
 * The digests share one small struct that holds the algorithm and its result.
 */
#include "kit/base/digest.h"

#include <mbedtls/ctr_drbg.h>
#include <mbedtls/entropy.h>
#include <mbedtls/md.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

constexpr std::string_view kBase64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr int8_t kNoDigit = -1;

// Inverts the alphabet at compile time. With 256 entries a byte of any value can be looked up
// without a range check.
constexpr std::array<int8_t, 256> MakeBase64Values() {
  std::array<int8_t, 256> values;
  values.fill(kNoDigit);
  for (size_t i = 0; i < kBase64Alphabet.size(); ++i) {
    values[static_cast<uint8_t>(kBase64Alphabet[i])] = static_cast<int8_t>(i);
  }
  return values;
}

constexpr std::array<int8_t, 256> kBase64Values = MakeBase64Values();

const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

struct Digest {
  explicit Digest(mbedtls_md_type_t type) : info(mbedtls_md_info_from_type(type)) {}

  std::string Hex() const {
    constexpr std::string_view kDigits = "0123456789abcdef";
    std::string text;
    // The buffer has room for the largest digest, so the algorithm's own size decides: 16 bytes of
    // MD5 give 32 digits.
    for (int i = 0; i < mbedtls_md_get_size(info); ++i) {
      text += kDigits[bytes[i] >> 4];
      text += kDigits[bytes[i] & 15];
    }
    return text;
  }

  const mbedtls_md_info_t* const info;
  unsigned char bytes[MBEDTLS_MD_MAX_SIZE] = {};
};

std::string DigestHex(mbedtls_md_type_t type, std::string_view bytes) {
  Digest digest(type);
  mbedtls_md(digest.info, Bytes(bytes), bytes.size(), digest.bytes);
  return digest.Hex();
}

}  // namespace

std::string Base64Encode(std::string_view bytes) {
  std::string text;
  // Every started group of three bytes takes four characters: 16 bytes make 6 groups, so 24
  // characters.
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t count = std::min<size_t>(bytes.size() - i, 3);
    uint32_t group = 0;
    // Missing bytes of the last group count as zero. A group of count bytes needs count + 1 digits
    // and is filled up with '=': "A" is 0x41, the group 0x410000, and the text "QQ==".
    for (size_t j = 0; j < 3; ++j) group = group << 8 | (j < count ? Bytes(bytes)[i + j] : 0);
    for (size_t j = 0; j < 4; ++j) {
      text += j <= count ? kBase64Alphabet[group >> (18 - 6 * j) & 63] : '=';
    }
  }
  return text;
}

std::string Base64Decode(std::string_view text) {
  std::string bytes;
  // The two extra bytes cover a last group without padding.
  bytes.reserve(text.size() / 4 * 3 + 2);
  uint32_t bits = 0;
  int bit_count = 0;
  for (const unsigned char c : text) {
    // Padding ends the text, and so does any other foreign character; what was decoded until then
    // is returned without an error.
    if (kBase64Values[c] == kNoDigit) break;
    bits = bits << 6 | kBase64Values[c];
    bit_count += 6;
    if (bit_count >= 8) {
      bit_count -= 8;
      // The cast keeps the lowest eight bits, so older ones left above them do no harm. "QQ" gives
      // 16 << 6 | 16 = 1040 with 12 bits; shifted by 4 that is 65, "A", and the last 4 bits are
      // dropped.
      bytes += static_cast<char>(bits >> bit_count);
    }
  }
  return bytes;
}

std::string Base64UrlEncode(std::string_view bytes) {
  std::string text = Base64Encode(bytes);
  std::erase(text, '=');
  std::replace(text.begin(), text.end(), '+', '-');
  std::replace(text.begin(), text.end(), '/', '_');
  return text;
}

std::string Base64UrlDecode(std::string_view text) {
  std::string standard(text);
  // Base64Decode would stop at a line break, so wrapped text is joined first.
  std::erase_if(standard, [](char c) { return c == '\r' || c == '\n'; });
  std::replace(standard.begin(), standard.end(), '-', '+');
  std::replace(standard.begin(), standard.end(), '_', '/');
  return Base64Decode(standard);
}

std::string Md5Hex(std::string_view bytes) { return DigestHex(MBEDTLS_MD_MD5, bytes); }

std::optional<std::string> Md5File(const std::string& real_path) {
  Digest digest(MBEDTLS_MD_MD5);
  // Nothing is returned when the file can't be read, so that isn't mistaken for the digest of an
  // empty file.
  if (mbedtls_md_file(digest.info, real_path.c_str(), digest.bytes) != 0) return std::nullopt;
  return digest.Hex();
}

std::string Sha256Hex(std::string_view bytes) { return DigestHex(MBEDTLS_MD_SHA256, bytes); }

// Seeds a new generator from the system's entropy on each call, so calls share no generator state.
std::string RandomBytes(size_t count) {
  mbedtls_entropy_context entropy;
  mbedtls_ctr_drbg_context generator;
  mbedtls_entropy_init(&entropy);
  mbedtls_ctr_drbg_init(&generator);
  int error = mbedtls_ctr_drbg_seed(&generator, mbedtls_entropy_func, &entropy, nullptr, 0);

  std::string bytes(count, '\0');
  // The generator limits how much one request may ask for, so larger counts are filled in parts. A
  // failed seed skips the loop, and a failed part ends it.
  for (size_t done = 0; done < count && error == 0;) {
    const size_t part = std::min<size_t>(count - done, MBEDTLS_CTR_DRBG_MAX_REQUEST);
    error =
        mbedtls_ctr_drbg_random(&generator, reinterpret_cast<unsigned char*>(&bytes[done]), part);
    done += part;
  }
  mbedtls_ctr_drbg_free(&generator);
  mbedtls_entropy_free(&entropy);
  if (error != 0) {
    DebugLog("The system gives no random bytes (%d)", error);
    std::abort();  // a key that can be guessed would be worse
  }
  return bytes;
}

}  // namespace quorli
