#include "app/screens/channels/joining/channel_joining.h"

#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/joining/join_channel_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "texts/channels.h"

namespace quorli {

std::string DescribeJoinRefusal(const Reply& reply) {
  enum Refusal { kAlreadyAsked = 3, kWrongPassword, kNoSuchSerial, kUsedSerial, kBlocked, kFull };
  if (reply.Is(kAlreadyAsked)) return GetText(Text::AlreadyAskedToJoin);
  if (reply.Is(kWrongPassword)) return GetText(Text::WrongJoinAnswer);
  if (reply.Is(kNoSuchSerial)) return GetText(Text::NoSuchSerial);
  if (reply.Is(kUsedSerial)) return GetText(Text::SerialIsUsed);
  if (reply.Is(kBlocked)) return GetText(Text::ChannelIsClosed);
  if (reply.Is(kFull)) return GetText(Text::ChannelIsFull);
  return ExplainFailure(reply, Text::NotJoined);
}

void TellOfJoining(CustomUI& screen, const Channel& channel) {
  const RefPtr<Channel> joined = GetGameCenter()->channels.FindById(channel.id);
  const bool is_in = joined && joined->grant_status == GrantStatus::kMember;
  screen.ShowNotice(GetText(is_in ? Text::Joined : Text::JoinRequestSent, channel.name));
}

// It may have changed since it was found, and want an answer or a payment now.
void ChannelJoining::Join(const RefPtr<Channel>& channel, std::function<void()> then) {
  channel_ = channel;
  then_ = std::move(then);
  GameCenter& store = *GetGameCenter();
  screen_.Await(searchChannels(store, channel->id, /*is_serial=*/true, /*has_joined=*/false),
                [this, &store](const Reply&) {
                  const RefPtr<Channel> found = store.channel_search.FindById(channel_->id);
                  if (found) channel_ = found;
                  FindPrice();
                });
}

// Products of other apps count as a price.
void ChannelJoining::FindPrice() {
  screen_.Await(getExSubscriptionProducts(*GetGameCenter(), *channel_), [this](const Reply& reply) {
    reply.ok() ? ChooseMethod() : screen_.Tell(ExplainFailure(reply, Text::NotJoined));
  });
}

void ChannelJoining::ChooseMethod() {
  // Whoever has paid gets in, also when the channel has been closed since then.
  const RefPtr<Subscription> held = GetGameCenter()->FindChannelSubscription(channel_.get());
  if (channel_->is_unlock || (held && held->IsActive())) return Send();
  const bool is_paid = channel_->price > 0 || !channel_->exapp_products.empty();
  if (channel_->is_public || (is_paid && channel_->auth_bypass_pay)) {
    return is_paid ? Subscribe() : Send();
  }
  request_->SetChannel(channel_);
  screen_.ShowDialog(*request_, [this] { OnJoined(); });
}

// The server may know of a payment that this computer hasn't heard of.
void ChannelJoining::Subscribe() {
  screen_.AwaitStep(recoverSubscription(*GetGameCenter(), *channel_), [this](const Reply&) {
    const RefPtr<Subscription> held = GetGameCenter()->FindChannelSubscription(channel_.get());
    if (held && held->IsActive()) return Send();
    has_applied_ = false;
    purchase_->SetChannel(channel_, [this] { ApplyInstead(); });
    screen_.ShowDialog(*purchase_, [this](DialogResult result) {
      if (has_applied_) return OnJoined();
      if (result == DialogResult::kOk) Send();
    });
  });
}

void ChannelJoining::ApplyInstead() {
  request_->SetChannel(channel_);
  purchase_->ShowDialog(*request_, [this] {
    has_applied_ = true;
    purchase_->Finish(DialogResult::kClose);
  });
}

void ChannelJoining::Send() {
  screen_.Await(joinChannel(*GetGameCenter(), channel_->id, "", ""), [this](const Reply& reply) {
    reply.ok() ? OnJoined() : screen_.Tell(DescribeJoinRefusal(reply));
  });
}

void ChannelJoining::OnJoined() {
  TellOfJoining(screen_, *channel_);
  then_();
}

}  // namespace quorli
