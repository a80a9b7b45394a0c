/*
 * Hashes passwords with the system's crypt library, checks them, and draws random passwords and
 * codes. A stored hash contains its own method and salt, so a check hashes the given password with
 * the stored hash as the setting and compares the two texts.
 */
#include "server/passwords.h"

#include <crypt.h>

#include <cstdlib>
#include <memory>
#include <string_view>

#include "kit/base/digest.h"

namespace quorli {
namespace {

using SystemText = std::unique_ptr<char, decltype(&std::free)>;

// The system's own hash for its users' passwords.
std::string Crypt(const std::string& password, const std::string& setting) {
  void* memory = nullptr;
  int size = 0;
  const char* hash = crypt_ra(password.c_str(), setting.c_str(), &memory, &size);
  // The hash lies in the memory that crypt_ra allocated, so it is copied before that is freed.
  std::string result = hash ? hash : "";
  std::free(memory);
  return result;
}

// With a new salt.
std::string MakeSetting() {
  const SystemText setting(crypt_gensalt_ra("$y$", 0, nullptr, 0), &std::free);
  return setting ? setting.get() : "";
}

std::string PickCharacters(std::string_view alphabet, size_t length) {
  std::string text;
  while (text.size() < length) {
    // Bytes behind the last whole round would favour the first characters.
    const uint8_t byte = RandomBytes(1)[0];
    // With ten digits, bytes from 250 on are drawn again. The alphabet needs 1 to 256 characters,
    // or the loop couldn't end properly.
    if (byte < 256 / alphabet.size() * alphabet.size()) text += alphabet[byte % alphabet.size()];
  }
  return text;
}

}  // namespace

std::string HashPassword(const std::string& password) { return Crypt(password, MakeSetting()); }

bool VerifyPassword(const std::string& password, const std::string& hash) {
  const std::string given = Crypt(password, hash.empty() ? MakeSetting() : hash);
  uint8_t difference = given.size() == hash.size() ? 0 : 1;
  // Goes on after a difference, so the time doesn't tell how much of the start matched.
  for (size_t i = 0; i < given.size() && i < hash.size(); ++i) difference |= given[i] ^ hash[i];
  return difference == 0 && !hash.empty();
}

std::string MakePassword(size_t length) {
  // A length of 9 gives five letters, then four digits. It takes at least 2 to get both.
  return PickCharacters("abcdefghjkmnpqrstuvwxyz", length - length / 2) +
         PickCharacters("23456789", length / 2);
}

std::string MakeDigits(size_t length) { return PickCharacters("0123456789", length); }

}  // namespace quorli
