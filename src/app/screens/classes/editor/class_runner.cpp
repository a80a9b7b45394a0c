/*
 * Takes a class from its preparation through its start to the moment the user is inside, and ends
 * it. Starting first sets up what the chosen type needs, a stream or an audio room, and changes
 * the status only after that. Entering may join the channel, fetches the class again and then
 * tries the audio room, the chat and the film in that order. The steps are chained through replies
 * and share the channel and schedule held by the runner, so SetClass has to come before Start or
 * Enter.
 */
#include "app/screens/classes/editor/class_runner.h"

#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/stream_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/joining/channel_joining.h"
#include "app/screens/classes/editor/live_select_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "app/screens/talks/audio_rooms.h"
#include "app/screens/talks/talk_room_ui.h"
#include "kit/base/date_time.h"
#include "platform/janus_rtc.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"
#include "texts/channels.h"
#include "texts/classes.h"
#include "texts/talks.h"

namespace quorli {
namespace {

// Fills in what the talk page shows of a room, with the channel's owner as host. It serves both a
// room about to be created and one that was joined without a name.
void NameRoom(JanusRTC::AudioRoom& room, const Channel& channel, const Schedule& schedule) {
  room.name = schedule.name;
  room.host = {channel.owner->uid, channel.owner->name, channel.owner->thumbnail};
}

}  // namespace

ScreenText ExplainStatusRefusal(const Reply& reply) {
  // The value is the server's code for this one refusal of a status change. Other codes get the
  // general explanation.
  enum class Refusal { kTooEarly = 6 };
  if (reply.Is(Refusal::kTooEarly)) return Text::ClassCannotStartYet;
  return ExplainFailure(reply, Text::ClassStatusNotChanged);
}

void EndClass(CustomUI& screen, const Schedule& schedule, ScheduleStatus status) {
  const CallHandle call = setScheduleStatus(*GetGameCenter(), schedule, status);
  // The room's id is copied because the schedule is only a reference and may not outlast the call.
  // This handler hangs on the call and not on the screen, and a refused change leaves the room
  // open for those inside.
  call.Then([room = schedule.audio_room_id](const Reply& reply) {
    if (reply.ok() && !room.empty()) JanusRTC::GetInstance().DestroyRoom(room);
  });
  screen.Await(call, [&screen](const Reply& reply) {
    if (!reply.ok()) screen.Tell(ExplainStatusRefusal(reply));
  });
}

// A class that has begun early may be over before those come who have paid for it.
void AskToEndClass(CustomUI& screen, const RefPtr<Schedule>& schedule) {
  const auto end = [&screen, schedule] { EndClass(screen, *schedule, ScheduleStatus::kRecorded); };
  // For a class at 15:00, ending it at 15:10 brings the plain question, while at 14:50 the
  // question also names the start.
  if (!IsEarlier(LocalTimeNow(), schedule->start_time)) {
    return screen.ConfirmLoss(Text::AskEndClass, end);
  }
  const std::string start = FormatScheduleMoment(schedule->start_time);
  screen.ConfirmLoss(GetText(Text::AskEndClassEarly, start), end);
}

// A start calls everybody in, and a class that is over can't be held again.
void StartClass(CustomUI& screen, const Schedule& schedule, std::function<void()> start) {
  constexpr int kHour = 3600;
  // For a class at 15:00, a start at 13:30 is asked about, since 14:30 is still earlier than
  // 15:00. At 14:20 the sum is 15:20, and the class starts without a question.
  if (!IsEarlier(AddSeconds(LocalTimeNow(), kHour), schedule.start_time)) return start();
  const std::string time = FormatScheduleMoment(schedule.start_time);
  screen.ConfirmLoss(GetText(Text::AskStartClassEarly, time), std::move(start));
}

ClassRunner::ClassRunner(CustomUI& screen)
    : screen_(screen),
      chat_(screen),
      type_choice_(screen),
      broadcast_choice_(screen),
      talk_room_(screen) {}

void ClassRunner::SetClass(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  channel_ = channel;
  schedule_ = schedule;
}

// --- Starting ---

void ClassRunner::Start(ScheduleStatus status, LiveType type) {
  // An audio room or a known chat session shows that the class was set up before, so its type
  // isn't asked again. Preparing such a class once more just leads into it.
  if (!schedule_->audio_room_id.empty() ||
      GetGameCenter()->FindScheduleChatSession(schedule_->id)) {
    return status == ScheduleStatus::kLive ? SetStatus(status) : Enter();
  }
  if (type != LiveType::kNone) return SetUp(type, status);
  // The type is read when the dialog has finished, not when it is opened, because the dialog
  // clears its choice each time it appears.
  screen_.ShowDialog(*type_choice_, [=, this] { SetUp(type_choice_->live_type(), status); });
}

void ClassRunner::SetUp(LiveType type, ScheduleStatus status) {
  if (type == LiveType::kVideo) {
    using enum LiveSelectUI::Purpose;
    // The purpose only changes the caption of the dialog's button. The status to set afterwards is
    // carried by the callback.
    broadcast_choice_->SetSchedule(schedule_, status == ScheduleStatus::kLive ? kStart : kPrepare);
    screen_.ShowDialog(*broadcast_choice_, [=, this] { SetStatus(status); });
  } else if (type == LiveType::kAudio) {
    CreateAudioRoom([=, this] {
      // The room is created before the schedule is told of it, so that the schedule doesn't point
      // to a room that failed to open. The status follows last, when people can already get in.
      screen_.AwaitStep(setScheduleAudioRoom(*GetGameCenter(), *schedule_, schedule_->id),
                        [=, this](const Reply& reply) {
                          reply.ok()
                              ? SetStatus(status)
                              : screen_.Tell(ExplainFailure(reply, Text::TalkRoomNotCreated));
                        });
    });
  } else {
    SetStatus(status);
  }
}

// Another manager may have started the class meanwhile.
void ClassRunner::SetStatus(ScheduleStatus status) {
  // The check stands here and not in Start, since dialogs and calls may have taken a while in
  // between.
  if (schedule_->status != ScheduleStatus::kUpcoming) return;
  screen_.Await(setScheduleStatus(*GetGameCenter(), *schedule_, status),
                [this](const Reply& reply) {
                  if (!reply.ok()) screen_.Tell(ExplainStatusRefusal(reply));
                });
}

// --- Entering ---

// A class's room is for the channel's members, and a ticket is enough to become one. A recording
// can be watched without.
void ClassRunner::Enter() {
  if (HasTicketExpired(*schedule_)) return screen_.Tell(Text::RecordingExpired);
  GameCenter& store = *GetGameCenter();
  // A live class needs its room even if it has a playback address, and so does one without any
  // film. Only a class that isn't live and has a film can skip the question about joining.
  const bool needs_room = schedule_->IsLive() || schedule_->GetPlaybackUrl().empty();
  if (!needs_room || store.GetJoinedChannelIds().contains(channel_->id)) return GoIn();
  // Whoever has left, or was removed, isn't taken back unasked.
  const auto join = [this, &store] {
    screen_.Await(joinChannel(store, channel_->id, "", ""), [this](const Reply& reply) {
      // A refused join isn't reported here. GoIn runs in any case and finds out what is open to
      // the user, which may still be the film.
      if (reply.ok()) TellOfJoining(screen_, *channel_);
      GoIn();
    });
  };
  // Declining leads on as well, because a ticket holder can watch without being a member.
  screen_.Confirm(GetText(Text::AskJoinForClass, channel_->name), join, [this] { GoIn(); });
}

// The server tells the class's rooms and addresses only to those who may attend, and the user may
// have become one of them just now.
void ClassRunner::GoIn() {
  screen_.Await(getSchedule(*GetGameCenter(), schedule_->id), [this](const Reply& reply) {
    // This relies on the order of ScheduleStatus, where the values after kLive belong to classes
    // that are over. Their audio room isn't entered any more, even if its id is still known.
    if (schedule_->status <= ScheduleStatus::kLive && !schedule_->audio_room_id.empty()) {
      screen_.Await(JanusRTC::GetInstance().Connect(), [this](const Reply& reply) {
        reply.ok() ? EnterAudioRoom() : screen_.ShowNotice(Text::Offline);
      });
    } else if (!chat_.Open(*schedule_)) {
      // The reply matters only when the chat couldn't be opened. What the store already knew may
      // have been enough for that.
      if (!reply.answered()) return screen_.ShowNotice(Text::Offline);
      if (!AttendWithoutRoom()) return;
    }
    GameCenter& store = *GetGameCenter();
    // The returns above leave the ticket unused when neither a chat nor a film could be opened.
    // Whoever comes without a ticket, such as a member of the channel, has nothing to use up.
    if (const auto ticket = store.FindScheduleTicket(schedule_.get())) {
      useScheduleTicket(store, *ticket);
    }
  });
}

// The film of a class is for all who have a ticket, members or not. Returns whether it plays, and
// otherwise tells the user why they can't attend.
bool ClassRunner::AttendWithoutRoom() {
  const std::string film = schedule_->GetPlaybackUrl();
  // The address is checked before playing, since it is empty or unusable for a user who may not
  // attend. A member then learns that the room is closed, and others that they have to join.
  if (!IsWebAddress(film)) {
    const bool is_member = GetGameCenter()->GetJoinedChannelIds().contains(channel_->id);
    is_member ? screen_.ShowNotice(Text::ClassRoomIsClosed)
              : screen_.Tell(GetText(Text::JoinForFreeTicket, channel_->name));
    return false;
  }
  using enum VideoPlayDialog::Kind;
  VideoPlayDialog::GetInstance().Play(film, schedule_->IsLive() ? kLive : kRecorded);
  return true;
}

// --- The audio room ---

void ClassRunner::WhenDone(const CallHandle& call, std::function<void()> action) {
  // Shared by the steps of creating a room: the next action runs only after success, and a failure
  // ends the chain with one message.
  screen_.Await(call, [this, action = std::move(action)](const Reply& reply) {
    reply.ok() ? action() : screen_.Tell(ExplainFailure(reply, Text::TalkRoomNotCreated));
  });
}

// The room has the id of its class.
void ClassRunner::CreateAudioRoom(std::function<void()> then) {
  JanusRTC& service = JanusRTC::GetInstance();
  // The service has to be connected before it can create a room. The schedule's id is used for the
  // new room, the same id that SetUp stores as its audio room.
  WhenDone(service.Connect(), [this, &service, then = std::move(then)] {
    JanusRTC::AudioRoom room;
    NameRoom(room, *channel_, *schedule_);
    WhenDone(service.CreateRoom(schedule_->id, room.ToJson()), then);
  });
}

void ClassRunner::EnterAudioRoom() {
  screen_.Await(JoinAudioRoom(schedule_->audio_room_id), [this](const Reply& reply) {
    if (reply.ok()) return OpenTalkRoom();
    // The schedule can name a room that the audio service no longer has. A manager creates it
    // again under the class's id and enters anew, while others are told that it is closed.
    if (reply.state == kUnknownRoomError && channel_->IsManagedByUser()) {
      return CreateAudioRoom([this] { EnterAudioRoom(); });
    }
    screen_.ShowNotice(Text::ClassRoomIsClosed);
  });
}

void ClassRunner::OpenTalkRoom() {
  const RefPtr<JanusRTC::AudioRoom> room = FindCurrentAudioRoom();
  // The room may have been left again by the time the reply is handled, and then there is no page
  // to show.
  if (!room) return;
  if (room->name.empty()) NameRoom(*room, *channel_, *schedule_);
  talk_room_->SetRoom(room, schedule_);
  screen_.SlideOutTo(*talk_room_);
}

}  // namespace quorli
