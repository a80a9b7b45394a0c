#include "app/screens/chat/compose/channel_picker.h"

#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/core/list/option_list_ui.h"
#include "platform/service.h"
#include "texts/chat.h"

namespace quorli {
namespace {

void SendToRoom(const ChatSession& room, const ChannelPicker::MakeMessage& make_message) {
  const OutboxAddress address = OutboxAddress::Of(room);
  GetGameCenter()->outbox().Send(address, make_message(address));
}

}  // namespace

ChannelPicker::Channels ChannelPicker::GetShareTargets() {
  const GameCenter& store = *GetGameCenter();
  Channels targets;
  for (const RefPtr<Channel>& channel : store.channels) {
    const bool is_member = channel->grant_status == GrantStatus::kMember;
    if (is_member && store.IsShareTargetChannel(channel.get())) targets.push_back(channel);
  }
  return targets;
}

void ChannelPicker::Pick(ScreenText title, const Channels& offered,
                         std::function<void(const Channels&)> handler) {
  sheet_->SetTitle(title.text);
  sheet_->ClearOptions();
  for (const RefPtr<Channel>& channel : offered) {
    sheet_->AddOption(channel->name, channel->id).record = channel;
  }
  sheet_->ShowSearchPanel(false);
  sheet_->SetSelectMode(SelectMode::kSeveral);
  sheet_->SetShowImages(true);
  screen_.ShowDialog(*sheet_, [this, handler = std::move(handler)] {
    Channels chosen;
    for (const OptionItem* option : sheet_->GetSelectedOptions()) {
      if (auto channel = GetGameCenter()->channels.FindById(option->key)) chosen.push_back(channel);
    }
    if (!chosen.empty()) handler(chosen);
  });
}

void ChannelPicker::Forward(MakeMessage make_message) {
  Pick(Text::ForwardTo, GetShareTargets(),
       [this, make_message](const Channels& chosen) { SendToRooms(chosen, make_message); });
}

// The rooms are only known once the user has looked at their list.
void ChannelPicker::SendToRooms(const Channels& channels, const MakeMessage& make_message) {
  GameCenter& store = *GetGameCenter();
  for (const RefPtr<Channel>& channel : channels) {
    if (const auto room = store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom)) {
      SendToRoom(*room, make_message);
      continue;
    }
    store.joinChat(*channel, SessionType::kChannelRoom, "").Then([=](const Reply& reply) {
      const auto* const room = reply.Data<RefPtr<ChatSession>>();
      if (room) return SendToRoom(**room, make_message);
      PostServiceEvent(UIEventId::kNoticeRequested, 0, GetText(Text::NotForwarded));
    });
  }
  screen_.ShowNotice(Text::Forwarded);
}

}  // namespace quorli
