#include "app/screens/profile/black_list_ui.h"

#include <utility>

#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "texts/profile.h"

namespace quorli {

void BlackListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_blocked", Text::NobodyBlocked, Text::WhatBlockingDoes);
  AddLabel("ItemLabel", &BlockedUserItem::name);
  AddButton(kUnblock, "UnblockButton");
  SetSearch(&BlockedUserItem::name);
  SetSource([this] {
    GameCenter& store = *GetGameCenter();
    return channel_ ? getChannelBlockedUserList(store, *channel_) : getBlockedUserList(store);
  });
}

void BlackListUI::SetChannel(RefPtr<Channel> channel) {
  channel_ = std::move(channel);
  SetNoDataMessage("empty_blocked", Text::NobodyBlocked,
                   channel_ ? Text::WhatBlockingInAChannelDoes : Text::WhatBlockingDoes);
}

std::optional<PageBars> BlackListUI::GetBars() { return PageBars{Text::BlockedPeople}; }

void BlackListUI::FillItems() {
  const auto& users = channel_ ? channel_->blocked_users : GetGameCenter()->blocked_users;
  for (const RefPtr<UserDataLite>& user : users) AddItem(user);
}

void BlackListUI::OnItemClick(BlockedUserItem& item, int part) {
  if (part != kUnblock) return;
  GameCenter& store = *GetGameCenter();
  const std::string& uid = item.user->uid;
  Await(channel_ ? channelUnblockUser(store, *channel_, uid) : unblockUser(store, uid),
        [this](const Reply& reply) {
          ShowNotice(DescribeOutcome(reply, Text::Unblocked, Text::NotUnblocked));
          RefreshItems();
        });
}

}  // namespace quorli
