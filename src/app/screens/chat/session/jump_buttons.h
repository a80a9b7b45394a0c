#pragma once

#include <string>

#include "app/screens/chat/session/session_part.h"

namespace quorli {

// The buttons over the lower end of the list: down to what the user should read next, with a dot
// while there is something new, and back to the reply whose quote they have followed.
class JumpButtons final : public SessionPart {
 public:
  explicit JumpButtons(ChatSessionUI& screen);

  // While a snapshot of the list is taken.
  void SetHidden(bool hidden) { is_hidden_ = hidden; }

  void Reset() override { earlier_id_.clear(); }
  bool OnTap(const MessageHit& hit) override;

 private:
  void Update();

  KW_Control& list_panel_;
  KW_Control& down_;
  KW_Control& dot_;
  KW_Control& back_;
  std::string earlier_id_;
  bool is_hidden_ = false;
};

}  // namespace quorli
