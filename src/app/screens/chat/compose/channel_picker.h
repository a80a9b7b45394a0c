#pragma once

#include <functional>
#include <vector>

#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class OptionListUI;

// Asks the user to which channels something shall go. Any screen can have one.
class ChannelPicker {
 public:
  using Channels = std::vector<RefPtr<Channel>>;
  using MakeMessage = std::function<std::vector<OutboxEntry>(const OutboxAddress& address)>;

  explicit ChannelPicker(CustomUI& screen) : screen_(screen), sheet_(screen) {}

  // The channels in whose rooms the user may write.
  static Channels GetShareTargets();
  // The handler runs only when at least one was chosen.
  void Pick(ScreenText title, const Channels& offered,
            std::function<void(const Channels&)> handler);
  // Asks for channels, and sends a message into the room of each. The user is told once it is
  // there, or why not.
  void Forward(MakeMessage make_message, ScreenText title);
  void SendToRooms(const Channels& channels, const MakeMessage& make_message);

 private:
  CustomUI& screen_;
  LazyScreen<OptionListUI> sheet_;
  // When the sheet was opened. What arrives while the user chooses isn't sent once more.
  std::vector<RefPtr<OutgoingMessage>> unsent_;
};

}  // namespace quorli
