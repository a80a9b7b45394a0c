#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/channels/options/channel_option_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class ChannelShareUI;

// The part of a room or a board that opens its ChannelOptionUI. Other parts give their functions an
// action:
//
//   screen.FindPart<FunctionMenu>()->SetAction(ChannelFunction::kTopics, [this] { OpenTopics(); });
class FunctionMenu final : public SessionPart {
 public:
  explicit FunctionMenu(ChatSessionUI& screen);

  void SetAction(ChannelFunction function, std::function<void()> action) {
    actions_[function] = std::move(action);
  }
  // Runs before the menu is shown, to hide functions or to set the tag of the search.
  void WhenOpening(std::function<void(ChannelOptionUI& menu)> prepare) {
    preparations_.push_back(std::move(prepare));
  }
  // For an action: the menu that was open.
  ChannelOptionUI& menu() { return *menu_; }

  void ShowOptions();

  void AddButtons(std::vector<BarButton>& buttons) override;

 private:
  bool IsOffered() const;
  void ToggleMute();

  std::map<ChannelFunction, std::function<void()>> actions_;
  std::vector<std::function<void(ChannelOptionUI&)>> preparations_;
  LazyScreen<ChannelOptionUI> menu_{screen_};
  LazyScreen<ChannelShareUI> share_{screen_};
};

}  // namespace quorli
