#include "server/passwords.h"

#include <crypt.h>

#include <chrono>
#include <cstdlib>
#include <memory>
#include <semaphore>
#include <stdexcept>
#include <string_view>

#include "kit/base/digest.h"

namespace quorli {
namespace {

using SystemText = std::unique_ptr<char, decltype(&std::free)>;

// Each hash takes a core and 16 MB for a while, so most of the cores are left to other calls. Those
// who register don't keep others from signing in, nor these anybody from changing a password.
using Places = std::counting_semaphore<2>;
Places new_passwords(1), known_passwords(2);

// The system's own hash for its users' passwords.
std::string Crypt(Places& free_places, const std::string& password, const std::string& setting) {
  if (!free_places.try_acquire_for(std::chrono::seconds(5))) {
    throw std::runtime_error("Too many passwords at once");
  }
  void* memory = nullptr;
  int size = 0;
  const char* hash = crypt_ra(password.c_str(), setting.c_str(), &memory, &size);
  free_places.release();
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
    if (byte < 256 / alphabet.size() * alphabet.size()) text += alphabet[byte % alphabet.size()];
  }
  return text;
}

}  // namespace

std::string HashPassword(const std::string& password) {
  return Crypt(new_passwords, password, MakeSetting());
}

bool VerifyPassword(const std::string& password, const std::string& hash) {
  const std::string given = Crypt(known_passwords, password, hash.empty() ? MakeSetting() : hash);
  uint8_t difference = given.size() == hash.size() ? 0 : 1;
  for (size_t i = 0; i < given.size() && i < hash.size(); ++i) difference |= given[i] ^ hash[i];
  return difference == 0 && !hash.empty();
}

std::string MakePassword(size_t length) {
  return PickCharacters("abcdefghjkmnpqrstuvwxyz", length - length / 2) +
         PickCharacters("23456789", length / 2);
}

std::string MakeDigits(size_t length) { return PickCharacters("0123456789", length); }

}  // namespace quorli
