#include "app/screens/classes/editor/class_runner.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/screens/classes/editor/live_select_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "app/screens/talks/audio_rooms.h"
#include "app/screens/talks/talk_room_ui.h"
#include "platform/janus_rtc.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"
#include "texts/classes.h"
#include "texts/talks.h"

namespace quorli {
namespace {

void RunOnce(std::function<void()>& action) {
  if (const auto run = std::exchange(action, nullptr)) run();
}

void NameRoom(JanusRTC::AudioRoom& room, const Channel& channel, const Schedule& schedule) {
  room.name = schedule.name;
  room.host = {channel.owner->uid, channel.owner->name, channel.owner->thumbnail};
}

}  // namespace

void EndClass(CustomUI& screen, const Schedule& schedule, ScheduleStatus status) {
  const CallHandle call = GetGameCenter()->setScheduleStatus(schedule, status);
  call.Then([room = schedule.audio_room_id](const Reply& reply) {
    if (reply.ok() && !room.empty()) JanusRTC::GetInstance().DestroyRoom(room);
  });
  screen.Await(call, [&screen](const Reply& reply) {
    if (!reply.ok()) screen.Tell(Text::ClassStatusNotChanged);
  });
}

ClassRunner::ClassRunner(CustomUI& screen)
    : screen_(screen),
      chat_(screen),
      type_choice_(screen),
      broadcast_choice_(screen),
      talk_room_(screen) {
  screen.Listen(UIEventId::kAudioRoomNotified,
                [this](const UIEvent& event) { OnAudioRoomNotice(event); });
}

void ClassRunner::SetClass(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  channel_ = channel;
  schedule_ = schedule;
  on_connected_ = on_room_created_ = nullptr;
  is_joining_ = false;
}

// --- Starting ---

void ClassRunner::Start(ScheduleStatus status, LiveType type) {
  if (!schedule_->audio_room_id.empty() ||
      GetGameCenter()->FindScheduleChatSession(schedule_->id)) {
    return status == ScheduleStatus::kLive ? SetStatus(status) : Enter();
  }
  if (type != LiveType::kNone) return SetUp(type, status);
  screen_.ShowDialog(*type_choice_, [=, this] { SetUp(type_choice_->live_type(), status); });
}

void ClassRunner::SetUp(LiveType type, ScheduleStatus status) {
  if (type == LiveType::kVideo) {
    using enum LiveSelectUI::Purpose;
    broadcast_choice_->SetSchedule(schedule_, status == ScheduleStatus::kLive ? kStart : kPrepare);
    screen_.ShowDialog(*broadcast_choice_, [=, this] { SetStatus(status); });
  } else if (type == LiveType::kAudio) {
    CreateAudioRoom([=, this] {
      screen_.Await(GetGameCenter()->setScheduleAudioRoom(*schedule_, schedule_->id),
                    [=, this](const Reply& reply) {
                      reply.ok() ? SetStatus(status) : screen_.Tell(Text::TalkRoomNotCreated);
                    });
    });
  } else {
    SetStatus(status);
  }
}

// Another manager may have started the class meanwhile.
void ClassRunner::SetStatus(ScheduleStatus status) {
  enum class Refusal { kTooEarly = 6 };
  if (schedule_->status != ScheduleStatus::kUpcoming) return;
  screen_.Await(GetGameCenter()->setScheduleStatus(*schedule_, status), [this](const Reply& reply) {
    if (reply.ok()) return;
    screen_.Tell(reply.Is(Refusal::kTooEarly) ? Text::ClassCannotStartYet
                                              : Text::ClassStatusNotChanged);
  });
}

// --- Entering ---

// The server tells the class's rooms and addresses only to those who may attend, and the user may
// have become one of them just now.
void ClassRunner::Enter() {
  if (HasTicketExpired(*schedule_)) return screen_.Tell(Text::RecordingExpired);
  screen_.Await(GetGameCenter()->getSchedule(schedule_->id), [this](const Reply& reply) {
    if (schedule_->status <= ScheduleStatus::kLive && !schedule_->audio_room_id.empty()) {
      WhenConnected([this] { EnterAudioRoom(); });
    } else if (!chat_.Open(*schedule_)) {
      if (!reply.answered()) return screen_.ShowNotice(Text::Offline);
      if (!AttendWithoutRoom()) return;
    }
    GameCenter& store = *GetGameCenter();
    if (const auto ticket = store.FindScheduleTicket(schedule_.get())) {
      store.useScheduleTicket(*ticket);
    }
  });
}

// A class's chat is for the channel's members; its film is for all who have a ticket. Returns
// whether the film plays, and otherwise tells the user why they can't attend.
bool ClassRunner::AttendWithoutRoom() {
  if (GetGameCenter()->channels.FindById(channel_->id)) {
    screen_.ShowNotice(Text::ClassRoomIsClosed);
    return false;
  }
  const std::string film = schedule_->GetPlaybackUrl();
  if (!IsWebAddress(film)) {
    screen_.Tell(GetText(Text::JoinForFreeTicket, channel_->name));
    return false;
  }
  using enum VideoPlayDialog::Kind;
  VideoPlayDialog::GetInstance().Play(film, schedule_->IsLive() ? kLive : kRecorded);
  return true;
}

// --- The audio room ---

void ClassRunner::WhenConnected(std::function<void()> action) {
  if (JanusRTC::GetInstance().IsConnected()) return action();
  on_connected_ = std::move(action);
  JanusRTC::GetInstance().Connect();
}

// The room has the id of its class.
void ClassRunner::CreateAudioRoom(std::function<void()> then) {
  WhenConnected([this, then = std::move(then)] {
    JanusRTC::AudioRoom room;
    NameRoom(room, *channel_, *schedule_);
    on_room_created_ = then;
    JanusRTC::GetInstance().CreateRoom(schedule_->id, room.ToJson());
  });
}

void ClassRunner::EnterAudioRoom() {
  is_joining_ = JoinAudioRoom(schedule_->audio_room_id);
  if (!is_joining_) OpenTalkRoom();
}

void ClassRunner::OpenTalkRoom() {
  const RefPtr<JanusRTC::AudioRoom> room = FindCurrentAudioRoom();
  if (!room) return;
  if (room->name.empty()) NameRoom(*room, *channel_, *schedule_);
  talk_room_->SetRoom(room, schedule_);
  screen_.SlideOutTo(*talk_room_);
}

void ClassRunner::OnAudioRoomNotice(const UIEvent& event) {
  switch (static_cast<AudioRoomNotice>(event.value)) {
    case AudioRoomNotice::kConnected:
      return RunOnce(on_connected_);
    case AudioRoomNotice::kRoomCreated:
      if (const auto* const room = event.Data<RefPtr<JanusRTC::AudioRoom>>()) {
        if (schedule_ && (*room)->id == schedule_->id) RunOnce(on_room_created_);
      } else if (std::exchange(on_room_created_, nullptr)) {
        screen_.Tell(Text::TalkRoomNotCreated);
      }
      return;
    case AudioRoomNotice::kRoomEntered:
      if (std::exchange(is_joining_, false)) OpenTalkRoom();
      return;
    case AudioRoomNotice::kErrorRaised:
      if (!std::exchange(is_joining_, false)) return;
      if (*event.Data<int>() == kUnknownRoomError && channel_->IsManagedByUser()) {
        return CreateAudioRoom([this] { EnterAudioRoom(); });
      }
      return screen_.ShowNotice(Text::ClassRoomIsClosed);
    default:
      return;
  }
}

}  // namespace quorli
