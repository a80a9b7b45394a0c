#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "server/backend.h"

namespace quorli {

// The members of the example community, who read what others write and answer after a while. They
// make the same calls as everybody else.
class Companions {
 public:
  // The folder holds what they may say; see community/README.md.
  Companions(Backend& backend, const std::string& folder);
  ~Companions() { Stop(); }
  // Nobody says anything any more.
  void Stop();

  // From any thread.
  void Hear(const Occasion& occasion);

 private:
  // Answers to some words, said in turn.
  struct Topic {
    std::string channel;  // empty for all
    std::vector<std::string> words;
    std::vector<std::string> answers;
    size_t next = 0;
  };
  // A chat, as far as it matters here.
  struct Heard {
    std::string room, channel, channel_name, sender, sender_name, text;
  };

  void Run();
  void Later(double seconds, std::function<void()> work);

  void HearChat(const Occasion& occasion);
  void Read(const Heard& heard, const std::string& chat, const std::string& reader);
  void Answer(const Heard& heard, const std::string& chat, const std::string& member);
  void Greet(const std::string& newcomer);
  void Accept(const std::string& channel, const std::string& applicant);
  void Say(const std::string& room, const std::string& member, Parameters words);

  Heard FindChat(const std::string& chat);
  // Who could react, the likeliest first.
  std::vector<std::string> FindListeners(const Heard& heard, const std::string& chat);
  std::string ChooseWords(const Heard& heard);

  Backend& backend_;
  std::vector<Topic> topics_;

  std::mutex mutex_;
  std::condition_variable wake_;
  std::multimap<int64_t, std::function<void()>> due_;  // by time
  bool is_ending_ = false;
  std::thread thread_;
};

}  // namespace quorli
