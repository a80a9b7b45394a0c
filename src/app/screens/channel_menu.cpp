#include "app/screens/channel_menu.h"

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/post.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/channels/joining/channel_share_ui.h"
#include "app/screens/channels/members/edit_avatar_ui.h"
#include "app/screens/channels/members/member_list_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/chat_room_list_ui.h"
#include "app/screens/classes/schedule_list_ui.h"
#include "app/screens/posts/tags/hash_tag_list_ui.h"
#include "app/screens/profile/black_list_ui.h"
#include "app/screens/quizzes/editor/edit_quiz_bank_ui.h"
#include "app/screens/shop/summary_ui.h"
#include "app/screens/study_cards/edit_study_card_list_ui.h"
#include "texts/channels.h"
#include "texts/posts.h"
#include "texts/profile.h"
#include "texts/quizzes.h"
#include "texts/shop.h"
#include "texts/study_cards.h"

namespace quorli {
namespace {

enum class LeaveRefusal { kOwnerHasMembers = 5, kOwnerHasBookings = 6 };

}  // namespace

template <typename Screen>
void ChannelMenu::Open(LazyScreen<Screen>& screen) {
  screen->SetChannel(channel());
  page_.SlideOutTo(*screen);
}

ChannelMenu::ChannelMenu(ChannelEditUI& page) : page_(page) {
  for (const std::string part : {"Button", "Caption"}) {
    page.OnClick("Posts" + part, [this] { Open(posts_); });
    page.OnClick("Rooms" + part, [this] { Open(rooms_); });
    page.OnClick("Schedules" + part, [this] { Open(schedules_); });
    page.OnClick("More" + part, [this] { Show(); });
  }
  page.OnClick("ShareButton", [this] { Share(); });
  page.OnClick("OwnerChatButton", [this] { TalkToOwner(); });
  page.OnClick("OwnerImagePanel", [this] {
    if (!page_.Require("OwnerChatButton")->visible()) return;
    page_.ShowMenu({{Text::TalkToOwner, [this] { TalkToOwner(); }}}, channel()->owner->name);
  });
}

std::unique_ptr<ChannelDoors> MakeChannelMenu(ChannelEditUI& page) {
  return std::make_unique<ChannelMenu>(page);
}

void ChannelMenu::Show() {
  const bool notifies = channel()->notif_status;
  std::vector<MenuAction> actions{
      {Text::ShowMembers, [this] { Open(members_); }},
      {Text::ShareChannel, [this] { Share(); }},
      {notifies ? Text::TurnNotificationsOff : Text::TurnNotificationsOn,
       [=, this] { SetNotifications(!notifies); }},
  };
  if (page_.MayTalkToOwner()) actions.push_back({Text::TalkToOwner, [this] { TalkToOwner(); }});
  if (channel()->IsManagedByUser()) AddManagerActions(actions);
  actions.push_back({Text::LeaveChannel, [this] { AskToLeave(); }});
  page_.ShowMenu(std::move(actions), channel()->name);
}

void ChannelMenu::AddManagerActions(std::vector<MenuAction>& actions) {
  actions.push_back({Text::EditNickname, [this] { EditNickname(); }});
  actions.push_back({Text::ManageTags, [this] { EditTags(); }});
  actions.push_back({Text::ShowSummary, [this] { Open(summary_); }});
  actions.push_back({Text::BlockedPeople, [this] { Open(blocked_); }});
  actions.push_back({Text::ManageQuizBanks, [this] { EditQuizBanks(); }});
  actions.push_back({Text::ManageStudyCards, [this] { EditStudyCards(); }});
}

void ChannelMenu::EditTags() {
  tags_->SetChannel(channel(), HashTagListUI::Mode::kEdit);
  page_.SlideOutTo(*tags_);
}

void ChannelMenu::EditQuizBanks() {
  quiz_banks_->SetChannel(channel()->id, EditQuizBankUI::Mode::kManage);
  page_.SlideOutTo(*quiz_banks_);
}

void ChannelMenu::EditStudyCards() {
  study_cards_->SetChannel(channel()->id, EditStudyCardListUI::Mode::kEdit);
  page_.SlideOutTo(*study_cards_);
}

void ChannelMenu::Share() {
  share_->SetChannel(channel()->id, channel()->name);
  page_.ShowDialog(*share_);
}

void ChannelMenu::TalkToOwner() { owner_room_.Open(channel(), nullptr); }

void ChannelMenu::SetNotifications(bool on) {
  page_.Await(setChannelNotifStatus(*GetGameCenter(), *channel(), on),
              [this, on](const Reply& reply) {
                if (!reply.ok()) return page_.ShowNotice(ExplainFailure(reply));
                page_.ShowNotice(on ? Text::NotificationsAreOn : Text::NotificationsAreOff);
              });
}

void ChannelMenu::EditNickname() {
  GameCenter& store = *GetGameCenter();
  page_.Await(searchUsers(store, *channel(), UserSearch::kByUid, store.GetUid(), 0, 0),
              [this, &store](const Reply& reply) {
                const RefPtr<Subscriber> entry = store.users.FindById(store.GetUid());
                if (!reply.ok() || !entry) return page_.ShowNotice(ExplainFailure(reply));
                entry->channel_id = channel()->id;
                nickname_->SetChannel(entry);
                page_.ShowDialog(*nickname_, [this] { page_.SetEditMode(false); });
              });
}

void ChannelMenu::AskToLeave() {
  std::string question = channel()->IsCreatedByUser()
                             ? GetText(Text::AskLeaveOwnChannel)
                             : GetText(Text::AskLeaveChannel, channel()->name);
  if (GetGameCenter()->outbox().IsSending(channel()->id)) {
    question += GetText(Text::LeavingStopsSending);
  }
  const RefPtr<Subscription> held = GetGameCenter()->FindChannelSubscription(channel().get());
  if (held) {
    if (held->IsRenewed()) question += GetText(Text::LeavingEndsRenewal, held->cost);
    question += held->type == SubscriptionType::kEndless
                    ? GetText(Text::PaidForGoodAfterLeaving)
                    : FormatDay(Text::PaidUntilAfterLeaving, held->end_time);
  } else if (channel()->price > 0 && !channel()->IsCreatedByUser()) {
    question += GetText(Text::ReturningMayCost);
  }
  page_.ConfirmLoss(question, [this] {
    page_.Await(leaveChannel(*GetGameCenter(), *channel()),
                [this](const Reply& reply) { OnLeft(reply); });
  });
}

void ChannelMenu::OnLeft(const Reply& reply) {
  if (reply.ok()) {
    return page_.Tell(Text::ChannelLeft, [] { MainFrameUI::ShowPage(FramePage::kHome); });
  }
  if (reply.Is(LeaveRefusal::kOwnerHasMembers)) return page_.Tell(Text::OwnerCannotLeave);
  if (reply.Is(LeaveRefusal::kOwnerHasBookings)) return page_.Tell(Text::ClassesKeepOwner);
  page_.Tell(ExplainFailure(reply, Text::ChannelNotLeft));
}

}  // namespace quorli
