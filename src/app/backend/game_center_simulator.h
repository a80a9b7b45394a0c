#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "app/backend/game_center.h"

namespace quorli {

// A store that needs no server: it answers the calls of everyday use itself and at once, with what
// it holds or with a few examples. All other calls are kept, and never answered.
// Nothing here uses it on purpose: it is for programs that embed this one.
class GameCenterSimulator : public GameCenter {
 public:
  explicit GameCenterSimulator(Host host);

  // The last request that got no answer, or null.
  const RefPtr<HTTPRequest>& kept_request() const { return kept_request_; }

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
  int32_t last_state_ = Answer::kDone;
  RefPtr<HTTPRequest> kept_request_;
};

}  // namespace quorli
