#pragma once

#include <set>
#include <string>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class VoteEditUI;
class VoteResultUI;

// The votes of a room: making one from the plus menu, and opening one by its "vote:" link.
class RoomVotes final : public SessionPart {
 public:
  explicit RoomVotes(ChatSessionUI& screen);

  void OnOpened() override { current_ids_.clear(); }
  void Reset() override { wanted_id_.clear(); }
  bool OnLink(MessageItem& item, const std::string& link) override;

 private:
  void MakeVote();
  void RefreshInView(float seconds);
  bool ShowVote(const std::string& id);
  void FetchWantedVote();

  LazyScreen<VoteEditUI> editor_;
  LazyScreen<VoteResultUI> result_;
  std::string wanted_id_;              // waits until the store can ask for it
  std::set<std::string> current_ids_;  // the votes that needn't be asked for again yet
  float seconds_current_ = 0;
};

}  // namespace quorli
