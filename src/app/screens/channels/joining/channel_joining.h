#pragma once

#include <functional>

#include "app/backend/records/channel.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class JoinChannelUI;
class PurchaseUI;

// Takes the user into a channel in the way that it asks for: at once, with a subscription, or with
// an answer, a password or a serial.
class ChannelJoining {
 public:
  explicit ChannelJoining(CustomUI& screen) : screen_(screen) {}

  // `then` runs when the user is in, or has asked to be.
  void Join(const RefPtr<Channel>& channel, std::function<void()> then);

 private:
  void FindPrice();
  void ChooseMethod();
  void Subscribe();
  void ApplyInstead();  // of paying
  void Send();
  void OnJoined();

  CustomUI& screen_;
  RefPtr<Channel> channel_;
  std::function<void()> then_;
  bool has_applied_ = false;
  LazyScreen<JoinChannelUI> request_{screen_};
  LazyScreen<PurchaseUI> purchase_{screen_};
};

// Returns the sentence for a joinChannel call that has failed.
std::string DescribeJoinRefusal(const Reply& reply);
// After one that has succeeded: the user is in, or has asked to be.
void TellOfJoining(CustomUI& screen, const Channel& channel);

}  // namespace quorli
