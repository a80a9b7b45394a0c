#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "server/areas/areas.h"
#include "server/seed/section_file.h"

namespace quorli {

// The key of the ready account in the community's texts.
inline constexpr char kYou[] = "you";

// Takes a time off a text: "3d 20:15" is a time of that day, "in 2d 20:00" one that lies ahead,
// "25m" so many minutes ago.
int64_t TakeTime(std::string_view* text);

// State shared by the seeders: the people, the stored files, and the timeline
// of events.
class SeedContext {
 public:
  SeedContext(Call& call, std::string folder) : call(call), data(call.database), folder(folder) {}

  Call& call;
  Database& data;
  const std::string folder;
  std::string ready_mail;  // of the ready account
  std::string password_hash;

  std::vector<Section> Read(const std::string& name) { return ReadSections(folder + "/" + name); }

  void AddPerson(const std::string& key, const std::string& name, const std::string& uid);
  std::string FindPerson(const std::string& key) const;
  std::string FindKey(const std::string& uid) const;

  // Every picture and document is there once, however often it is shown. These return its address.
  std::string Picture(const std::string& name, const std::string& owner = "");
  std::string StoreFile(const std::string& name, const std::string& owner);
  std::string StoreIncoming(const std::string& path, const std::string& name,
                            const std::string& owner);

  // Stores a "photo", "film", "file", "voice" or "sticker" and makes it the chat's content.
  void Attach(const std::string& kind, const std::string& what, NewChat* chat);
  // "(photo photo_cat) words"
  NewChat ReadAttachment(std::string_view line, const std::string& sender);

  // Escapes the text and turns @names and #codes into links.
  std::string Markup(const std::string& text) const;

  // Ids must grow with time, so events are collected first and run in order of time.
  void AddEvent(int64_t time, std::function<void(int64_t time)> run) {
    events_.push_back({time, std::move(run)});
  }
  // Adds a step that runs after all events.
  void AddFinalStep(std::function<void()> finish) { final_steps_.push_back(std::move(finish)); }
  void Run();

 private:
  struct Event {
    int64_t time;
    std::function<void(int64_t time)> run;
  };

  std::map<std::string, std::string> people_;  // uids by key
  std::map<std::string, std::string> names_;   // and by name
  std::map<std::string, std::string> files_;   // addresses by name
  std::vector<Event> events_;
  std::vector<std::function<void()>> final_steps_;
};

}  // namespace quorli
