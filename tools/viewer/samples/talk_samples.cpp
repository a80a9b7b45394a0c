/*
 * Registers the talk room screens on top of a sample audio service. MakeRooms creates the service
 * with two rooms, one hosted by the current user and one by somebody else. The room openers then
 * join by id, and only after that can FindCurrentAudioRoom give the room to the screen. The
 * waiting list uses a service that can't be reached and has no rooms added.
 */
#include "app/backend/records/chat.h"
#include "app/screens/talks/audio_rooms.h"
#include "app/screens/talks/talk_room_list_ui.h"
#include "tools/viewer/sample_audio_rooms.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

SampleAudioRooms& MakeRooms() {
  // Called for its effect alone, ahead of GetTalkingUser below.
  GetSampleStore();
  SampleAudioRooms& service = SampleAudioRooms::Create();
  JanusRTC::AudioRoom room;
  room.id = "own";
  room.name = "週五夜讀：這個月你最喜歡的一本書";
  room.host = GetTalkingUser();
  room.guest = {"2", "林佳穎", ""};
  room.proxy_ids = {"1"};
  room.guest_ids = {"2", "3"};
  service.AddRoom(room);
  // The same struct serves again: guest, proxy_ids and guest_ids carry over from "own", while id,
  // name and host change.
  room.id = "other";
  room.name = "收盤後聊聊：第一次看財報的人，最常卡在哪三個地方？歡迎舉手發問";
  room.host = {"1", "陳老師", ""};
  service.AddRoom(room);
  return service;
}

void OpenRoom(UIManager& manager, const std::string& id) {
  SampleAudioRooms& service = MakeRooms();
  JoinAudioRoom(id);
  for (int uid = 1; const char* name : {"陳老師", "林佳穎", "阿哲", "小梅", "王大明", "Kevin",
                                        "雅婷", "名字很長很長的一位朋友", "志豪", "怡君"}) {
    JanusRTC::Participant& person = service.AddPerson(std::to_string(uid), name);
    // The ten people get ids 1 to 10: 2 is talking, 3 to 10 are muted, and 7 and 9 have a hand up.
    person.is_talking = uid == 2;
    person.is_muted = uid > 2;
    person.has_hand_up = uid == 7 || uid == 9;
    ++uid;
  }
  auto& screen = MakeScreen<TalkRoomUI>(manager);
  screen.SetRoom(FindCurrentAudioRoom());
  screen.SetActive(true);
  if (id == "other") service.OnSlowNetwork();
}

// As it is on this system.
void OpenSilentClass(UIManager& manager) {
  MakeRooms().carries_sound = false;
  JoinAudioRoom("own");
  const auto schedule = MakeRef<Schedule>();
  schedule->id = "1";
  const auto chat = MakeRef<ChatSession>();
  chat->type = SessionType::kScheduleRoom;
  // The chat points to the schedule by id, and is in the store before SetRoom is given that
  // schedule.
  chat->schedule_id = schedule->id;
  GetSampleStore().chat_sessions.Add(chat);
  auto& screen = MakeScreen<TalkRoomUI>(manager);
  screen.SetRoom(FindCurrentAudioRoom(), schedule);
  screen.SetActive(true);
}

void OpenList(UIManager& manager) {
  MakeRooms();
  manager.Create<TalkRoomListUI>().Open();
}

void OpenWaitingList(UIManager& manager) {
  // Set before the list opens, so that its first request already fails to reach the service.
  SampleAudioRooms::Create().is_reachable = false;
  manager.Create<TalkRoomListUI>().Open();
}

void OpenEditor(UIManager& manager) {
  MakeRooms();
  manager.Create<TalkRoomEditUI>().Open();
}

const SampleRegistration kSamples({
    {"talkroomui", [](UIManager& manager) { OpenRoom(manager, "own"); }},
    {"talkroomui_listener", [](UIManager& manager) { OpenRoom(manager, "other"); }},
    {"talkroomui_silent", OpenSilentClass},
    {"talkroomlistui", OpenList},
    {"talkroomlistui_waiting", OpenWaitingList},
    {"talkroomeditui", OpenEditor},
});

}  // namespace
}  // namespace quorli
