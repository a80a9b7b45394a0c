/*
 * Encrypts short texts with AES-GCM and stores them as a prefix followed by Base64. The key is
 * read from its file at every call, and only ProtectText makes one when none can be read. Cipher
 * packs nonce, hidden text and tag into one string and takes it apart again by their fixed sizes.
 */
#include "platform/protected_text.h"

#include <fcntl.h>
#include <mbedtls/gcm.h>
#include <unistd.h>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/files/atomic_file.h"
#include "kit/base/files/file_system.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

constexpr std::string_view kPrefix = "gcm1:";
constexpr size_t kKeySize = 32;
constexpr size_t kNonceSize = 12;
constexpr size_t kTagSize = 16;

std::string KeyPath() { return GetSettingsPath() + "/key"; }

std::optional<std::string> ReadKey() {
  std::optional<std::string> key = ReadWholeFile(KeyPath());
  // A key of the wrong length counts as none, so ProtectText replaces it, and texts hidden with an
  // earlier key stay unreadable.
  if (key && key->size() != kKeySize) key.reset();
  return key;
}

std::optional<std::string> MakeKey() {
  const std::string path = KeyPath();
  const std::string key = RandomBytes(kKeySize);
  // Saving keeps the rights of the file that it replaces.
  close(open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
  // The empty file made above has the right 0600, which the saved key then takes over.
  if (!SaveFileAtomically(path, key)) return std::nullopt;
  return key;
}

const uint8_t* Bytes(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}
uint8_t* Bytes(std::string& text) { return reinterpret_cast<uint8_t*>(text.data()); }

class Cipher {
 public:
  explicit Cipher(const std::string& key) {
    mbedtls_gcm_init(&context_);
    // The context keeps the expanded key, so the string needn't outlive this call.
    mbedtls_gcm_setkey(&context_, MBEDTLS_CIPHER_ID_AES, Bytes(key), kKeySize * 8);
  }
  ~Cipher() { mbedtls_gcm_free(&context_); }
  // A copy would free the same context twice.
  Cipher(const Cipher&) = delete;
  Cipher& operator=(const Cipher&) = delete;

  // Nonce, hidden text, tag.
  std::string Encrypt(std::string_view text) {
    // New for every text: GCM loses its protection when a nonce is used twice with one key.
    const std::string nonce = RandomBytes(kNonceSize);
    std::string hidden(text.size(), '\0');
    std::string tag(kTagSize, '\0');
    mbedtls_gcm_crypt_and_tag(&context_, MBEDTLS_GCM_ENCRYPT, text.size(), Bytes(nonce), kNonceSize,
                              nullptr, 0, Bytes(text), Bytes(hidden), kTagSize, Bytes(tag));
    return nonce + hidden + tag;
  }

  std::optional<std::string> Decrypt(std::string_view bytes) {
    // Shorter input would make the subtraction below wrap around. Exactly 28 bytes are an empty
    // text.
    if (bytes.size() < kNonceSize + kTagSize) return std::nullopt;
    const std::string_view nonce = bytes.substr(0, kNonceSize);
    const std::string_view tag = bytes.substr(bytes.size() - kTagSize);
    const std::string_view hidden = bytes.substr(kNonceSize, bytes.size() - kNonceSize - kTagSize);
    std::string text(hidden.size(), '\0');
    // Also compares the tag, and fails if a single bit of nonce, hidden text or tag has changed.
    const int error =
        mbedtls_gcm_auth_decrypt(&context_, hidden.size(), Bytes(nonce), kNonceSize, nullptr, 0,
                                 Bytes(tag), kTagSize, Bytes(hidden), Bytes(text));
    if (error != 0) return std::nullopt;
    return text;
  }

 private:
  mbedtls_gcm_context context_;
};

}  // namespace

std::string ProtectText(std::string_view text) {
  std::optional<std::string> key = ReadKey();
  if (!key) key = MakeKey();
  if (!key) return "";
  // A text of 5 bytes becomes 12 + 5 + 16 = 33 bytes, thus 44 characters of Base64 after the
  // prefix.
  return std::string(kPrefix) + Base64Encode(Cipher(*key).Encrypt(text));
}

std::optional<std::string> UnprotectText(std::string_view text) {
  // A text without the prefix is no failure worth logging.
  if (!text.starts_with(kPrefix)) return std::nullopt;
  const std::optional<std::string> key = ReadKey();
  std::optional<std::string> plain;
  if (key) plain = Cipher(*key).Decrypt(Base64Decode(text.substr(kPrefix.size())));
  if (!plain) DebugLog("A secret can't be read: it was changed, or the key is another one");
  return plain;
}

}  // namespace quorli
