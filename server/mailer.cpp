/*
 * Puts each message into a text file of its own in an outbox folder; nothing here passes it on to
 * the receiver. Send names the file by time and count, writes it, trims the folder to the newest
 * messages and, if the environment asks for it, also prints the text. One lock covers all of this.
 */
#include "server/mailer.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "kit/base/date_time.h"
#include "kit/base/files/atomic_file.h"

namespace quorli {
namespace {

constexpr size_t kMaxMessages = 1000;

void DropOldest(const std::string& folder) {
  std::set<std::filesystem::path> messages;  // their names begin with the time
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    messages.insert(entry.path());
  }
  // With 1003 entries, the three that sort first are removed. Every entry in the folder counts, so
  // nothing else should be kept there.
  while (messages.size() > kMaxMessages) {
    std::filesystem::remove(*messages.begin());
    messages.erase(messages.begin());
  }
}

void Show(std::string_view receiver, std::string_view text) {
  std::string message = "To " + std::string(receiver) + ": " + std::string(text) + "\n";
  // Anybody can write these texts, and a terminal would obey their control characters.
  std::erase_if(message, [](unsigned char c) { return c < ' ' && c != '\n'; });
  std::fputs(message.c_str(), stderr);
}

}  // namespace

Mailer::Mailer(std::string folder) : folder_(std::move(folder)) {
  std::filesystem::create_directories(folder_);
  // Also narrows the permissions of a folder that existed before.
  std::filesystem::permissions(folder_, std::filesystem::perms::owner_all);
}

void Mailer::Send(std::string_view kind, std::string_view receiver, std::string_view text) {
  const std::lock_guard lock(mutex_);
  const std::tm now = LocalTimeNow();
  char name[80];
  // The count tells messages of the same second apart and starts over at 0000 after 9999. The kind
  // becomes part of the file name, so it must be short and without slashes.
  std::snprintf(name, sizeof name, "/%04d%02d%02d-%02d%02d%02d-%04d-%s.txt", now.tm_year + 1900,
                now.tm_mon + 1, now.tm_mday, now.tm_hour, now.tm_min, now.tm_sec, ++sent_ % 10'000,
                std::string(kind).c_str());
  AtomicFile file;
  if (file.Create(folder_ + name) && file.Write("To: ") && file.Write(receiver) &&
      file.Write("\n\n") && file.Write(text) && file.Write("\n")) {
    // Reached only when every write has succeeded, so a partly written message is not committed.
    file.Commit();
  }
  DropOldest(folder_);
  if (std::getenv("QUORLI_SHOW_OUTBOX")) Show(receiver, text);
}

}  // namespace quorli
