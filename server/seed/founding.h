#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "server/call.h"
#include "server/seed/section_file.h"

namespace quorli {

// The one who starts the program for the first time, in the community's texts.
inline constexpr char kYou[] = "you";

// Takes a time off a text: "3d 20:15" is a time of that day, "in 2d 20:00" one that lies ahead,
// "25m" so many minutes ago.
int64_t TakeTime(std::string_view* text);

// What all who found a part of the example community share: its people, its pictures, and the order
// in which things have happened.
class Founding {
 public:
  Founding(Call& call, std::string folder) : call(call), data(call.database), folder(folder) {}

  Call& call;
  Database& data;
  const std::string folder;
  std::string ready_mail;  // of the ready account
  std::string password_hash;

  std::vector<Section> Read(const std::string& name) { return ReadSections(folder + "/" + name); }

  void AddPerson(const std::string& key, const std::string& name, const std::string& uid);
  std::string FindPerson(const std::string& key) const;
  std::string FindKey(const std::string& uid) const;

  // Every picture and document is there once, however often it is shown. These answer its address.
  std::string Picture(const std::string& name, const std::string& owner = "");
  std::string Keep(const std::string& name, const std::string& owner);
  std::string KeepIncoming(const std::string& path, const std::string& name,
                           const std::string& owner);

  // Words as their sender would have sent them, with links to the people that they name.
  std::string Markup(const std::string& text) const;

  // Newer things have greater ids. So they wait until all are known, and happen in their order.
  void Happen(int64_t time, std::function<void(int64_t time)> happen) {
    events_.push_back({time, std::move(happen)});
  }
  // For what can only be done when all has happened.
  void Finish(std::function<void()> finish) { finishes_.push_back(std::move(finish)); }
  void Run();

  // "?" is a question, "*" its right option, "-" a wrong one, "=" what is said afterwards. The type
  // is a channel or a kind of public quizzes. Answers the bank's id.
  std::string AddQuiz(const std::string& type, const Section& section);

 private:
  struct Event {
    int64_t time;
    std::function<void(int64_t time)> happen;
  };

  void AddResults(const std::string& bank);

  std::map<std::string, std::string> people_;  // uids by key
  std::map<std::string, std::string> names_;   // and by name
  std::map<std::string, std::string> files_;   // addresses by name
  std::vector<Event> events_;
  std::vector<std::function<void()>> finishes_;
};

}  // namespace quorli
