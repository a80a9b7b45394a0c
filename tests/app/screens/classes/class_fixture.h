/*
 * Puts one class that starts a day ahead into store_ and gives tests the steps to open it, change
 * it and read what came of it. Pages are opened through door_, news arrives as posted events, and
 * results are read from visible screens, the sample player and audio rooms, or the parameters of
 * sent requests. Tests change class_ and channel_ in place, so a field has to be set before the
 * step that reads it.
 */
#pragma once

#include <algorithm>
#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/screens/classes/class_door.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "tools/viewer/sample_audio_rooms.h"
#include "tools/viewer/sample_services.h"

namespace quorli {

// Somebody else's channel, with a free class tomorrow.
class ClassTest : public ChatTest {
 protected:
  ClassTest() { class_ = AddClass("s1", "共讀第 5 章", 24); }

  RefPtr<Schedule> AddClass(const std::string& id, const std::string& name, int hours_ahead) {
    const auto schedule = MakeRef<Schedule>();
    schedule->id = id;
    schedule->channel_id = channel_->id;
    schedule->channel = channel_;
    schedule->name = name;
    schedule->speaker = schedule->theme = schedule->text = "內容";
    // The offset may be zero or negative: 24 gives tomorrow, 0 gives now and -1 gives an hour ago.
    schedule->start_time = AddSeconds(LocalTimeNow(), 3600 * hours_ahead);
    schedule->hours = 3;
    schedule->est_hours = 2;
    store_.schedules.Add(schedule);
    return schedule;
  }
  void AddTicket(const Schedule& schedule) {
    const auto ticket = MakeRef<ScheduleTicket>();
    ticket->id = "t" + schedule.id;
    ticket->schedule_id = schedule.id;
    ticket->status = TicketStatus::kPaid;
    store_.schedule_tickets.Add(ticket);
  }
  RefPtr<ChatSession> AddClassRoom() {
    const auto room = MakeRef<ChatSession>();
    room->id = "71";
    room->channel_id = channel_->id;
    room->type = SessionType::kScheduleRoom;
    room->schedule_id = class_->id;
    store_.chat_sessions.Add(room);
    return room;
  }
  void BecomeOwner() { channel_->creator = store_.GetUid(); }
  void OpenClass(const RefPtr<Schedule>& schedule) {
    door_.OpenForHost(channel_, schedule);
    stage_.Wait(1);
    // A new class is opened with null and has no details to fetch, so no request waits for an
    // answer.
    if (schedule) Answer("getSchedule");
  }
  // As the chat server tells it.
  void RelayStatus(const RefPtr<Schedule>& schedule, ScheduleStatus status) {
    // The record changes before the event goes out, so listeners already find the new status in
    // it.
    schedule->status = status;
    stage_.manager().PostEvent(UIEventId::kScheduleStatusChanged, 1, schedule);
    stage_.Wait(0.1f);
  }

  void Click(const std::string& what) {
    Do("click=" + what);
    stage_.Wait(0.6f);
  }
  UI* FindShown(const std::string& name) {
    for (UI* screen : stage_.manager().screens()) {
      if (screen->name() == name && screen->IsVisible()) return screen;
    }
    return nullptr;
  }
  bool IsWaiting(const std::string& call) {
    return std::ranges::count(server_.waiting(), call) > 0;
  }
  std::string GetSent(const std::string& call, const std::string& param) {
    const HTTPRequest* const request = server_.Find(call);
    // A missing request and a missing parameter give the same text, so a comparison fails instead
    // of dereferencing null.
    return request && request->GetParam(param) ? *request->GetParam(param) : "(not sent)";
  }

  SampleAudioRooms& audio_ = SampleAudioRooms::Create();
  SamplePlayer& player_ = InstallSample<SamplePlayer>();
  RefPtr<Schedule> class_;
  // Members are built in this order: the samples are in place before the page opens, and door_
  // needs page_.
  TestPage& page_ = Open<TestPage>();
  ClassDoor door_{page_};
};

}  // namespace quorli
