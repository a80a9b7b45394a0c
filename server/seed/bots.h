#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "server/backend.h"

namespace quorli {

// The members of the example community, who read what others write and answer after a while. They
// make the same calls as everybody else.
class Bots {
 public:
  // The folder holds what they may say; see community/README.md.
  Bots(Backend& backend, const std::string& folder);
  ~Bots() { Stop(); }
  // Ends the thread and drops pending reactions.
  void Stop();

  // From any thread.
  void OnEvent(const BotEvent& event);

 private:
  // Replies to some keywords, used in rotation.
  struct Topic {
    std::string channel;  // empty for all
    std::vector<std::string> words;
    std::vector<std::string> answers;
    size_t next = 0;
  };
  // A chat, as far as it matters here.
  struct ChatInfo {
    std::string room, channel, channel_name, sender, sender_name, text;
  };

  void Run();
  void Later(double seconds, std::function<void()> work);

  void OnChat(const BotEvent& event);
  void Vote(const std::string& chat, const std::string& member);
  void Answer(const ChatInfo& info, const std::string& chat, const std::string& member);
  void Greet(const std::string& newcomer);
  void Accept(const std::string& channel, const std::string& applicant);
  void SendChat(const std::string& room, const std::string& member, Parameters words);

  ChatInfo FindChat(const std::string& chat);
  // The bots that could react, the likeliest first.
  std::vector<std::string> FindListeners(const ChatInfo& info, const std::string& chat);
  std::string ChooseReply(const ChatInfo& info);

  Backend& backend_;
  std::vector<Topic> topics_;

  std::mutex mutex_;
  std::condition_variable wake_;
  std::multimap<int64_t, std::function<void()>> due_;  // by time
  bool is_ending_ = false;
  std::thread thread_;
};

}  // namespace quorli
