#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/members/member_actions.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class ProfileLiteUI;

// The menu that a tap on somebody's face opens.
class MemberMenu final : public SessionPart {
 public:
  explicit MemberMenu(ChatSessionUI& screen);

  bool OnTap(const MessageHit& hit) override;

 private:
  void Show(const RefPtr<Subscriber>& member);

  MemberActions actions_;
  LazyScreen<ProfileLiteUI> card_;
};

}  // namespace quorli
