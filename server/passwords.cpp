#include "server/passwords.h"

#include <crypt.h>

#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string_view>

#include "kit/base/digest.h"

namespace quorli {
namespace {

using SystemText = std::unique_ptr<char, decltype(&std::free)>;

// Each hash takes a core and 16 MB for a while, so most of the cores are left to other calls.
// Nobody has two at once: whoever signs in or registers without end waits for themselves, not
// others for them.
class Hashing {
 public:
  void Begin(const std::string& sender) {
    std::unique_lock lock(mutex_);
    const auto is_free = [&] { return senders_.size() < 3 && !senders_.contains(sender); };
    if (!ended_.wait_for(lock, std::chrono::seconds(5), is_free)) {
      throw std::runtime_error("Too many passwords at once");
    }
    senders_.insert(sender);
  }
  void End(const std::string& sender) {
    std::lock_guard lock(mutex_);
    senders_.erase(sender);
    ended_.notify_all();
  }

 private:
  std::mutex mutex_;
  std::condition_variable ended_;
  std::set<std::string> senders_;
};

// The system's own hash for its users' passwords.
std::string Crypt(const std::string& password, const std::string& setting,
                  const std::string& sender) {
  static Hashing hashing;
  void* memory = nullptr;
  int size = 0;
  hashing.Begin(sender);
  const char* hash = crypt_ra(password.c_str(), setting.c_str(), &memory, &size);
  hashing.End(sender);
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

std::string HashPassword(const std::string& password, const std::string& sender) {
  return Crypt(password, MakeSetting(), sender);
}

bool VerifyPassword(const std::string& password, const std::string& hash,
                    const std::string& sender) {
  const std::string given = Crypt(password, hash.empty() ? MakeSetting() : hash, sender);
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
