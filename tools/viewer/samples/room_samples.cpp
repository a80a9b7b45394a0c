/*
 * Fills the shared store with chat sessions and opens the room list or the room frame on them.
 * AddRoom turns one Room row into a session, adds its channel when the store lacks it, and for
 * schedule rooms a live schedule as well. Ids come from the size of the session list, and the
 * openers call ClearRooms first, so numbering restarts at "0".
 */
#include "app/backend/records/chat.h"
#include "app/screens/chat_rooms/chat_room_frame_ui.h"
#include "app/screens/chat_rooms/chat_room_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

struct Room {
  // Serves as both the id and the name of the channel, so rows with the same text share one
  // channel.
  const char* channel;
  const char* picture;
  const char* text;
  int minutes_ago;
  int unread = 0;
  SessionType type = SessionType::kChannelRoom;
  bool is_pinned = false;
};

RefPtr<Channel> MakeChannel(const Room& room) {
  const auto channel = MakeRef<Channel>();
  channel->id = channel->name = room.channel;
  channel->bitmap = BitmapCache::Get().Find("img/" + std::string(room.picture) + ".png");
  channel->grant_status = GrantStatus::kMember;
  channel->owner->name = "許庭瑜";
  return channel;
}

void AddRoom(const Room& room) {
  GameCenter& store = GetSampleStore();
  const auto session = MakeRef<ChatSession>();
  session->id = std::to_string(store.chat_sessions.size());
  session->channel_id = room.channel;
  session->type = room.type;
  session->is_pinned = room.is_pinned;
  session->last_chat_text = room.text;
  // Minutes become negative seconds: 15 minutes ago is an offset of -900.
  session->last_chat_time = AddSeconds(LocalTimeNow(), -60 * room.minutes_ago);
  session->unread_count = room.unread;
  store.chat_sessions.Add(session);
  if (!store.channels.FindById(room.channel)) store.channels.Add(MakeChannel(room));
  if (room.type != SessionType::kScheduleRoom) return;
  const auto schedule = MakeRef<Schedule>();
  // Session and schedule share one id, which ties the room to its schedule.
  schedule->id = session->schedule_id = session->id;
  schedule->name = room.text;
  schedule->status = ScheduleStatus::kLive;
  // Only a schedule room with unread messages gets a video address.
  schedule->video_url = room.unread ? "rtmp://localhost/live" : "";
  store.schedules.Add(schedule);
}

void ClearRooms() {
  GetSampleStore().chat_sessions.Clear();
  GetSampleStore().channels.Clear();
  GetSampleStore().schedules.Clear();
}

void OpenRooms(UIManager& manager) {
  using enum SessionType;
  ClearRooms();
  // The list type is spelled out because braces alone would not tell the compiler that the rows
  // are Rooms.
  for (const Room& room : std::initializer_list<Room>{
           {"存股小島", "community_island", "晚上八點一起讀第 4 章，投影片放在檔案裡", 3, 12,
            kChannelRoom, true},
           {"英文口說練習室", "community", "今晚聊家鄉：口說直播", 15, 3, kScheduleRoom},
           {"英文口說練習室", "community", "發音課", 15, 0, kScheduleRoom},
           {"每天早上六點一起讀財報、喝咖啡、聊聊世界大事的朋友們", "community_wave",
            "現金流量表那頁我畫成一張圖了，大家看看有沒有哪裡畫錯，晚點再放到檔案裡", 190, 100},
           {"週末咖啡桌遊團", "community_coffee", "這週六下午兩點，老地方見", 1500, 3},
           {"存股小島", "community_island", "好的，講義我下午補寄給你 🙌", 1600, 0, kOwnerRoom},
           {"日文一起背單字", "community_wave", "今天的 20 個單字已經更新囉", 4000}}) {
    AddRoom(room);
  }
  // Three hundred more sessions, each a minute older than the one before, share a single channel.
  // With the seven rows above this makes 307 sessions and six channels.
  for (int i = 0; i < 300; ++i) AddRoom({"新手投資互助會", "community", "謝謝大家", 9000 + i});
  manager.Create<ChatRoomListUI>().Open();
}

void OpenNoRooms(UIManager& manager) {
  ClearRooms();
  auto& list = manager.Create<ChatRoomListUI>();
  list.Open();
  AnswerSampleCall("getChatSessionList");
}

void OpenFrame(UIManager& manager) {
  ClearRooms();
  AddRoom({"存股小島", "community_island", "投影片放在檔案裡", 3});
  auto& frame = MakeScreen<ChatRoomFrameUI>(manager);
  // AddRoom has just put its channel into the cleared list, so At(0) is that one.
  frame.SetChannel(GetSampleStore().channels.At(0));
  frame.SetActive(true);
}

const SampleRegistration kSamples({
    {"chatroomlistui", OpenRooms},
    {"chatroomlistui_empty", OpenNoRooms},
    {"chatroomframeui", OpenFrame},
});

}  // namespace
}  // namespace quorli
