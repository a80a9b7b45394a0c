/*
 * A tap on a photo looks its sender up on the server, and the answer opens a menu, the member card
 * or a notice. The reply only says that an answer came; the member is then read from the shared
 * users by the same uid.
 */
#include "app/screens/chat/session/member_menu.h"

#include "app/backend/calls/people_calls.h"
#include "app/backend/game_center.h"
#include "app/screens/chat/members/profile_lite_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "texts/chat.h"

namespace quorli {

MemberMenu::MemberMenu(ChatSessionUI& screen)
    : SessionPart(screen), actions_(screen, screen.private_room()), card_(screen) {}

// Only the server knows what the sender is in this channel.
bool MemberMenu::OnTap(const MessageHit& hit) {
  if (hit.part != MessagePart::kPhoto || screen_.kind() == SessionType::kOwnerRoom) return false;
  const std::string uid = hit.item->record.author().uid;
  screen_.Await(searchUsers(*GetGameCenter(), *screen_.channel(), UserSearch::kByUid, uid, 0, 0),
                [this, uid](const Reply& reply) {
                  if (!reply.answered()) return;
                  const RefPtr<Subscriber> member = GetGameCenter()->users.FindById(uid);
                  // This relies on the order of GrantStatus: whatever ranks after kMember counts
                  // as having left, and so does a uid that isn't found.
                  const bool has_left = !member || member->grant_status > GrantStatus::kMember;
                  has_left ? screen_.ShowNotice(Text::NoLongerMember) : Show(member);
                });
  return true;
}

void MemberMenu::Show(const RefPtr<Subscriber>& member) {
  const auto show_card = [this, member, is_owner = member->uid == screen_.channel()->creator] {
    card_->SetUser(*member, is_owner);
    screen_.ShowDialog(*card_);
  };
  std::vector<MenuAction> actions = actions_.GetActions(screen_.channel(), member);
  // With no action to offer, a menu would hold the card alone, so the card opens at once.
  if (actions.empty()) return show_card();
  actions.insert(actions.begin(), {Text::ShowMemberCard, show_card});
  screen_.ShowMenu(std::move(actions), member->name);
}

}  // namespace quorli
