/*
 * Builds a chat room with three messages and opens the live chat overlay on it. The session is set
 * on the class before the overlay is created, and the update event goes out last, carrying the
 * same room.
 */
#include "app/screens/live_overlay/live_chat_ui.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/look.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

void OpenOverlay(UIManager& manager) {
  GetSampleStore().one_time_emoji_price = 20;
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  const auto room = MakeRef<ChatSession>();
  // The first element names std::pair so that the list's type can be deduced; the bare braces
  // after it convert to that type.
  for (const auto& [name, text] :
       {std::pair("阿哲", "老師晚安！"),
        {"小梅", "聲音很清楚"},
        {"林佳穎", "想請問營業現金流是負的時候，第一個要看哪一個科目？"}}) {
    const auto chat = MakeRef<Chat>();
    chat->id = std::to_string(room->chat_list.size());
    chat->sender->name = name;
    chat->text = text;
    room->chat_list.Add(chat);
  }
  LiveChatUI::SetSession(room);
  auto& overlay = manager.Create<LiveChatUI>();
  overlay.Open();
  overlay.Require<KW_Panel>("BgPanel")->SetColor(look::kOff);  // in place of the stream
  overlay.SendEvent(UIEventId::kLiveRoomUpdated, 2, room);
}

const SampleRegistration kSamples({{"livechatui", OpenOverlay}});

}  // namespace
}  // namespace quorli
