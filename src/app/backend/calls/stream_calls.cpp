// Classes on the air: their streams, and the rooms where people talk.

#include "app/backend/calls/stream_calls.h"

#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "kit/base/text_table.h"
#include "platform/janus_rtc.h"

namespace quorli {
namespace {

using enum UIEventId;

// Only what viewers need. Where the stream is sent, and with which password, stays here.
DocNode DescribeStream(const Schedule& schedule) {
  // Both handlers below start their relay from this body, so a field added here reaches viewers in
  // both cases.
  DocNode body("schedule");
  body.WriteField("play_url", schedule.video_url);
  body.WriteField("vod_url", schedule.vod_url);
  body.WriteField("stream_state", schedule.stream_state);
  return body;
}

// The user is the host, and the first of the others their guest.
void SeatPeople(const DocNode& answer, const UserData& user, JanusRTC::AudioRoom& room) {
  room.host = {user.uid, user.name, user.photo};
  // The room object is used again, so ids from an earlier opening have to go first.
  room.proxy_ids.clear();
  room.guest_ids.clear();
  // A list for this function only; the store's own lists aren't touched.
  GCArray<Subscriber> managers;
  managers.MergeFromNode(answer, "proxy_list", /*keep=*/false);
  for (const RefPtr<Subscriber>& manager : managers) {
    // With host u1, an empty guest seat and the list u1, u2, u3, the guest is u2. All three ids go
    // into both sets, the host's too.
    if (manager->uid != room.host.uid && room.guest.uid.empty()) {
      room.guest = {manager->uid, manager->name, manager->thumbnail};
    }
    room.proxy_ids.insert(manager->uid);
    room.guest_ids.insert(manager->uid);
  }
}

// Posts a notice in the chat of the class. Does nothing unless the class is live and both its room
// and its channel are known.
void AnnounceStream(GameCenter& store, const Schedule& schedule) {
  const RefPtr<ChatSession> room = store.FindScheduleChatSession(schedule.id);
  const RefPtr<Channel> channel = store.channels.FindById(schedule.channel_id);
  if (!room || !channel || !schedule.IsLive()) return;
  Chat notice;
  // A stream can start before its address is known; then the text says that it comes soon.
  notice.text = GetText(schedule.video_url.empty() ? Text::StreamSoon : Text::StreamStarted);
  sendChat(store, channel.get(), room.get(), notice);
}

// Works only on a room that the service already lists; an unknown id changes nothing.
void OpenAudioRoom(GameCenter& store, const Schedule& schedule, const DocNode& answer) {
  JanusRTC& service = JanusRTC::GetInstance();
  const RefPtr<JanusRTC::AudioRoom> room = service.rooms().FindById(schedule.audio_room_id);
  if (!room) return;
  // Cleared first, so that an answer without a name doesn't leave the old one.
  room->name.clear();
  answer.ReadField("name", room->name);
  SeatPeople(answer, store.user, *room);
  // Sent after the name and the people are set, because the JSON is made from them.
  service.UpdateRoom(room->id, room->ToJson());
  const std::string publish_url = schedule.GetPublishUrl();
  // With no address to publish to, the service isn't told anything about it.
  if (!publish_url.empty()) service.SetPublishUrl(room->id, publish_url);
}

}  // namespace

// The schedule takes its stream values from the answer, not from the arguments.
CallHandle setLiveStreamStatus(GameCenter& store, const Schedule& schedule, bool on,
                               const std::string& play_url) {
  return store.Ask({"setLiveStreamStatus", kMember | kChange, kLiveStreamChanged},
                   {{"schedule_sn", schedule.id}, {"status", on}, {"play_url", play_url}},
                   [&store](Answer& answer) {
                     const RefPtr<Schedule> known =
                         store.schedules.FindById(answer.Sent("schedule_sn"));
                     if (!known) return;
                     answer.data = known;
                     // Copies of both values, taken before ReadLiveStream can overwrite them.
                     const auto before = std::pair(known->video_url, known->stream_state);
                     known->ReadLiveStream(answer.node);
                     store.schedules.MarkChanged();
                     // Keeps a repeated answer from posting the notice twice. A stream that
                     // becomes "started" without an address is announced as coming soon, and again
                     // as started once the address arrives.
                     const bool is_new = before != std::pair(known->video_url, known->stream_state);
                     if (is_new && known->stream_state == "started") AnnounceStream(store, *known);
                     // Relayed even if nothing has changed; only the notice depends on is_new.
                     DocNode body = DescribeStream(*known);
                     store.RelaySchedule(*known, RelayType::kLiveStream, body);
                   });
}

// The handler holds its own copy of the room id, because the answer can come after the caller's
// string is gone.
CallHandle setScheduleAudioRoom(GameCenter& store, const Schedule& schedule,
                                const std::string& audio_room_id) {
  return store.Ask({"setScheduleAudioRoom", kMember | kChange, kScheduleAudioRoomChanged},
                   {{"schedule_sn", schedule.id}, {"audio_room_id", audio_room_id}},
                   [=, &store](Answer& answer) {
                     const RefPtr<Schedule> known =
                         store.schedules.FindById(answer.Sent("schedule_sn"));
                     if (!known) return;
                     // Has to be set before OpenAudioRoom, which finds the room by this id.
                     known->audio_room_id = audio_room_id;
                     store.schedules.MarkChanged();
                     // Read before the body is built, so the relay carries the stream values of
                     // this answer.
                     known->ReadLiveStream(answer.node);
                     DocNode body = DescribeStream(*known);
                     body.WriteField("audio_room_id", audio_room_id);
                     store.RelaySchedule(*known, RelayType::kAudioRoom, body);
                     // Uses the whole answer, since the room's name and managers come with it too.
                     OpenAudioRoom(store, *known, answer.node);
                   });
}

}  // namespace quorli
