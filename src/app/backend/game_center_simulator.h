#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "app/backend/game_center.h"

namespace quorli {

// A store that needs no server: it answers the calls of everyday use itself and at once, with what
// it holds or with a few examples. All other calls fail, as they do without a network.
class GameCenterSimulator : public GameCenter {
 public:
  explicit GameCenterSimulator(Host host);

 private:
  bool Send(RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler) override;

  // Fills the answer to a request; its state is 1 unless they say otherwise.
  using Reply = void (GameCenterSimulator::*)(Answer& answer);
  static Reply FindReply(std::string_view call);
  void ReplyNothing(Answer&) {}
  void ReplySignIn(Answer& answer);
  void ReplyNewAccount(Answer& answer);
  void ReplyAppBuild(Answer& answer);
  void ReplyUserData(Answer& answer);
  void ReplyModifiedUserData(Answer& answer);
  void ReplyChannels(Answer& answer);
  void ReplyJoinedChannel(Answer& answer);
  void ReplyRooms(Answer& answer);
  void ReplyJoinedRoom(Answer& answer);
  void ReplyChats(Answer& answer);
  void ReplyPosts(Answer& answer);
  void ReplySentPost(Answer& answer);
  void ReplyNotifications(Answer& answer);
  void ReplySubscriptions(Answer& answer);
  void ReplyKeeps(Answer& answer);
  void ReplyNewKeep(Answer& answer);

  std::string NewId() { return std::to_string(++last_id_); }

  int64_t last_id_;
};

}  // namespace quorli
