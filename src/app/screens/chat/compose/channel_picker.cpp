/*
 * Lets the user choose channels on a sheet and puts a message into the room of each. Pick fills
 * the sheet and remembers what the outbox holds at that moment; SendToRooms takes that list, adds
 * what has come since, and has SendToRoom retry a matching message instead of sending a second
 * copy. A channel without a known room is joined first. The callbacks share one counted report,
 * whose destructor tells the user the result once the last of them is gone.
 */
#include "app/screens/chat/compose/channel_picker.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/backend/refusals.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/refusal_text.h"
#include "platform/service.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// Whether the message and its parts have the same content.
bool IsSame(const std::vector<RefPtr<OutgoingMessage>>& message,
            const std::vector<OutboxEntry>& entries) {
  // Only these four fields decide; size and duration are left out.
  const auto get_content = [](const OutboxEntry& entry) {
    const ContentData& record = *entry.record;
    return std::tie(record.type, record.text, record.content, record.image_path);
  };
  return std::ranges::equal(
      message, entries, {}, [&](const auto& part) { return get_content(*part); }, get_content);
}

// Forwarded again, one of the `known` messages is the same one.
CallHandle SendToRoom(const ChatSession& room, const ChannelPicker::MakeMessage& make_message,
                      const std::vector<RefPtr<OutgoingMessage>>& known) {
  Outbox& outbox = GetGameCenter()->outbox();
  const OutboxAddress address = OutboxAddress::Of(room);
  std::vector<OutboxEntry> entries = make_message(address);
  // With nothing to send, the channel still gets an answer, so that the report can name it.
  if (entries.empty()) return CallHandle::Done(static_cast<int64_t>(CommonRefusal::kGone));
  for (const RefPtr<OutgoingMessage>& message : known) {
    // The list holds parts beside their root message. What stays is this message and those whose
    // root it is: of A, A's part and B, the comparison for A sees the first two.
    std::vector<RefPtr<OutgoingMessage>> whole = known;
    std::erase_if(whole,
                  [&](const auto& part) { return part != message && part->root != message; });
    if (message->address == address && IsSame(whole, entries)) return outbox.Retry(*message);
  }
  return outbox.Send(address, std::move(entries));
}

// Tells the user how it went when no room's answer is awaited any more, whichever screen is shown
// then. A message that was cancelled has none.
class ForwardReport : public RefCountable {
 public:
  ~ForwardReport() override {
    // A miss outweighs the arrivals: of three rooms with one failure, only that one is named.
    if (!missed_.empty()) {
      PostServiceEvent(UIEventId::kNoticeRequested, 0,
                       ExplainFailure(failure_, GetText(Text::NotForwarded, missed_)));
    } else if (has_arrived_) {
      PostNotice(Text::Forwarded);
    }
  }

  void Add(const Channel& channel, const Reply& reply) {
    has_arrived_ |= reply.ok();
    if (reply.ok()) return;
    missed_ += (missed_.empty() ? "" : "、") + channel.name;
    // Several misses share one text, so the last refusal to come in gives the reason for all the
    // names.
    failure_ = reply.Is(SendChatRefusal::kMuted)
                   ? Reply{static_cast<int64_t>(CommonRefusal::kNotAllowed)}
                   : reply;
  }

 private:
  bool has_arrived_ = false;
  std::string missed_;
  Reply failure_;
};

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
  unsent_ = GetGameCenter()->outbox().messages();
  screen_.ShowDialog(*sheet_, [this, handler = std::move(handler)] {
    Channels chosen;
    for (const OptionItem* option : sheet_->GetSelectedOptions()) {
      // Looked up again by id, as the store may have changed while the sheet was open; a channel
      // that has gone is skipped.
      if (auto channel = GetGameCenter()->channels.FindById(option->key)) chosen.push_back(channel);
    }
    if (!chosen.empty()) handler(chosen);
  });
}

void ChannelPicker::Forward(MakeMessage make_message, ScreenText title) {
  Pick(title, GetShareTargets(),
       [this, make_message](const Channels& chosen) { SendToRooms(chosen, make_message); });
}

// The rooms are only known once the user has looked at their list.
void ChannelPicker::SendToRooms(const Channels& channels, const MakeMessage& make_message) {
  GameCenter& store = *GetGameCenter();
  // Takes the list and leaves it empty, so it counts for one sending only.
  std::vector<RefPtr<OutgoingMessage>> known = std::exchange(unsent_, {});
  std::ranges::copy_if(store.outbox().messages(), std::back_inserter(known),
                       [&](const auto& message) { return !std::ranges::count(known, message); });
  PostNotice(Text::Forwarding);  // on a bad line the answer takes long
  // The callbacks below each hold a reference. The local one goes at the end of this method, so
  // the report lasts as long as the answers it waits for.
  const auto report = MakeRef<ForwardReport>();
  for (const RefPtr<Channel>& channel : channels) {
    const auto add = [=](const Reply& reply) { report->Add(*channel, reply); };
    if (const auto room = store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom)) {
      SendToRoom(*room, make_message, known).Then(add);
      continue;
    }
    // The reply may come after this method has returned, so the lambda copies the known messages
    // and the function. Without a room in it, the join's own reply goes to the report.
    joinChat(store, *channel, SessionType::kChannelRoom, "").Then([=](const Reply& reply) {
      const auto* const room = reply.Data<RefPtr<ChatSession>>();
      room ? SendToRoom(**room, make_message, known).Then(add) : add(reply);
    });
  }
}

}  // namespace quorli
