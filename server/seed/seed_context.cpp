/*
 * Holds what the seeders share: people by key and name, addresses of stored files, and the queue
 * of events and final steps. People have to be added before a text is read that refers to them.
 * Attach is where a short description such as "photo cat" becomes a stored file and the fields of
 * a chat. Nothing queued happens until Run, which goes through the events by time and then takes
 * the final steps.
 */
#include "server/seed/seed_context.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "kit/base/text_convert.h"
#include "server/build_tools/film.h"
#include "server/files.h"
#include "server/market/listings.h"
#include "server/seed/recording.h"

namespace quorli {
namespace {

constexpr int64_t kMinute = 60;

}  // namespace

int64_t TakeTime(std::string_view* text) {
  const int64_t now = std::time(nullptr);
  std::string word = TakeWord(text);
  const bool is_ahead = word == "in";
  // The count of days follows "in", as in "in 2d 20:00".
  if (is_ahead) word = TakeWord(text);
  const int number = std::stoi(word);
  // "25m" ends here with now - 1500 seconds; it has no clock time after it.
  if (word.back() == 'm') return now - number * kMinute;
  const std::string clock = TakeWord(text);
  std::tm day{};
  localtime_r(&now, &day);
  // The day may fall below 1 or beyond the month's end: on the 2nd, "3d" gives -1, and mktime
  // turns it into the right day of the month before.
  day.tm_mday += is_ahead ? number : -number;
  // stoi stops at the colon, so "20:15" gives 20 here and 15 below.
  day.tm_hour = std::stoi(clock);
  day.tm_min = std::stoi(clock.substr(clock.find(':') + 1));
  day.tm_sec = 0;
  // Lets mktime find out whether summer time applies on that day, which may differ from today.
  day.tm_isdst = -1;
  return std::mktime(&day);
}

void SeedContext::AddPerson(const std::string& key, const std::string& name,
                            const std::string& uid) {
  people_[key] = uid;
  names_[name] = uid;
}

std::string SeedContext::FindPerson(const std::string& key) const {
  const auto found = people_.find(key);
  // A misspelled key stops the seeding here instead of leaving rows without a person.
  if (found == people_.end()) throw std::runtime_error("The community knows no " + key);
  return found->second;
}

std::string SeedContext::FindKey(const std::string& uid) const {
  // People are kept by key, so this goes through them; an unknown uid gives an empty text.
  const auto found =
      std::ranges::find(people_, uid, [](const auto& person) { return person.second; });
  return found == people_.end() ? "" : found->first;
}

std::string SeedContext::Picture(const std::string& name, const std::string& owner) {
  return name.empty() ? "" : StoreFile("pictures/" + name + ".png", owner);
}

std::string SeedContext::StoreFile(const std::string& name, const std::string& owner) {
  // The reference stays valid while the file is stored, as a map doesn't move its entries. The
  // first caller's owner is the one that counts, since later calls get the known address.
  std::string& address = files_[name];
  if (!address.empty() || name.empty()) return address;
  const std::string copy = call.services.folder + "/incoming/community";
  // The upload gets a copy, not the community's own file. The same path serves every file, so an
  // earlier copy may have to be overwritten.
  std::filesystem::copy_file(folder + "/" + name, copy,
                             std::filesystem::copy_options::overwrite_existing);
  return address = StoreIncoming(copy, std::filesystem::path(name).filename(), owner);
}

std::string SeedContext::StoreIncoming(const std::string& path, const std::string& name,
                                       const std::string& owner) {
  // The owner stays the call's asker after this returns, until the next file is stored.
  call.asker = owner;
  const auto size = static_cast<int64_t>(std::filesystem::file_size(path));
  return StoreUpload(call, {"", name, path, size}, FileKind::kAny);
}

// The sender must be set already, as the files are stored in that name. An unknown kind leaves the
// chat as it was.
void SeedContext::Attach(const std::string& kind, const std::string& what, NewChat* chat) {
  if (kind == "photo") {
    chat->type = 2;
    chat->image = Picture(what, chat->sender);
  } else if (kind == "film") {
    const std::string name = "pictures/" + what + ".webm";
    chat->type = 4;
    chat->image = Picture(what, chat->sender);
    chat->content = StoreFile(name, chat->sender);
    // Measured on the community's own file, because a known address comes back without a new copy.
    chat->size = static_cast<int>(std::filesystem::file_size(folder + "/" + name));
    chat->duration = kFilmMilliseconds;
  } else if (kind == "gif") {
    chat->type = 7;
    chat->image = StoreFile("animations/" + what + ".gif", chat->sender);
  } else if (kind == "file") {
    chat->type = 5;
    const std::string name = "documents/" + what + ".pdf";
    chat->content = StoreFile(name, chat->sender);
    chat->size = static_cast<int>(std::filesystem::file_size(folder + "/" + name));
    // Words that came with the file are kept; the file's name only fills a gap.
    if (chat->text.empty()) chat->text = what + ".pdf";
  } else if (kind == "voice") {
    const Recording recording = PlayStrings(what);
    const std::string path = call.services.folder + "/incoming/voice";
    // The stream is closed at the end of this statement, so the whole recording is in the file
    // when its size is read.
    std::ofstream(path, std::ios::binary) << recording.wave;
    chat->type = 3;
    chat->content = StoreIncoming(path, "voice.wav", chat->sender);
    chat->size = static_cast<int>(recording.wave.size());
    chat->duration = recording.milliseconds;
  } else if (kind == "sticker") {
    // "cat_hi Hello" gives cat_hi.png and "[Hello]". Without a blank, both the picture and the
    // text use the whole name.
    const size_t blank = what.find(' ');
    chat->type = 1;
    chat->image = "img/stickers/" + what.substr(0, blank) + ".png";
    chat->text = "[" + what.substr(blank + 1) + "]";
  }
}

NewChat SeedContext::ReadAttachment(std::string_view line, const std::string& sender) {
  // Drops a leading "+" along with the parenthesis. If there is none, find gives npos, npos + 1 is
  // 0, and nothing is dropped.
  line.remove_prefix(line.find('(') + 1);
  const std::string inside = TakeWord(&line, ')');
  std::string_view what = inside;
  const std::string kind = TakeWord(&what);
  NewChat content{.sender = sender, .text = std::string(line)};
  Attach(kind, std::string(what), &content);
  return content;
}

std::string SeedContext::Markup(const std::string& text) const {
  // Escaping comes first, or it would destroy the links added below.
  std::string markup = EscapeHtml(text);
  for (const Listing& listing : GetListings()) {
    const std::string code = "#" + std::string(listing.code);
    // The blank keeps "#23" from matching within "#2330". Only the first place where a code stands
    // is linked, and the same goes for names.
    const size_t at = markup.find(code + " ");
    if (at == std::string::npos) continue;
    markup.replace(at, code.size(), "<a href=\"" + code + "\">" + code + "</a>");
  }
  for (const auto& [name, uid] : names_) {
    const std::string call = "@" + name;
    const size_t at = markup.find(call);
    if (at == std::string::npos) continue;
    markup.replace(at, call.size(), "<a href=\"@" + uid + "\">" + call + "</a>");
  }
  return markup;
}

void SeedContext::Run() {
  // A stable sort keeps events of the same time in the order in which they were added; SeedTopic
  // relies on it.
  std::ranges::stable_sort(events_, {}, &Event::time);
  // An event must not add another one, as that could move the list during the loop. The list isn't
  // emptied, so a second Run would repeat everything.
  for (const Event& event : events_) event.run(event.time);
  for (const auto& finish : final_steps_) finish();
}

}  // namespace quorli
