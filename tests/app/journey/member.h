#pragma once

#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "app/backend/edits.h"
#include "app/backend/game_center.h"

namespace quorli {

// Uses the store of the running program as members and managers of a channel do, whatever the
// screens show. What got no answer is done again. Main thread only.
class Member {
 public:
  Member(std::string channel, std::string friend_uid, unsigned seed)
      : channel_(std::move(channel)), friend_(std::move(friend_uid)), random_(seed) {}

  void Act();
  // Whether the server knows everything.
  bool HasFinished();
  // In the channel's page, which others have changed as well.
  bool FindsWhatTheyWrote() const;
  // Whether all that was written is there, and nothing twice. Call it when all is quiet.
  CallHandle FetchOwnChats();
  void ExpectEachOnce() const;

 private:
  using Call = std::function<CallHandle()>;
  struct Written {
    int32_t behind_seq = 0;
    std::multiset<std::string> texts = {};
    size_t arrived = 0;  // at the first attempt
  };
  struct Part {
    std::string text = {};
    std::string photo = {};
  };

  void Do(const Call& call);
  void Write(const ChatSession& room);
  void Forward(const ChatSession& room);
  void Send(const ChatSession& room, const std::vector<Part>& parts);
  void ChangeOwnChat(const Channel& channel, const ChatSession& room);
  void Vote();
  void Block();
  // What this member changes in the channel's page, and the friend doesn't.
  std::string& GetOwnField(Channel& channel) const;
  void Edit(const Channel& channel);
  void Manage(const Channel& channel, const ChatSession& room);
  void Treat(const Channel& channel, MemberAction action);
  bool Toss() { return random_() % 2 == 0; }

  const std::string channel_;
  const std::string friend_;
  std::mt19937 random_;
  int count_ = 0;
  int under_way_ = 0;
  std::map<std::string, Written> written_;  // by the room
  bool has_given_up_ = false;               // some of it
  std::vector<Call> unanswered_;
  double next_try_ = 0;  // by ClockSeconds
  RefPtr<Opened<Channel>> opened_;
  std::string saved_text_;
  bool is_saving_ = false;
};

RefPtr<ChatSession> FindRoom(const GameCenter& store, const std::string& channel);

// What the user can see, sorted: their channels and rooms, classes, and whom they have blocked; the
// newest messages and the votes of that channel.
std::string Describe(const GameCenter& store, const std::string& channel);

}  // namespace quorli
