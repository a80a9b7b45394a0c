/*
 * Leads from a screen to the page of a class, given its record, its id or a link. Records go to
 * one of two editor pages, which gets the channel first and the schedule second before it slides
 * in. An id is fetched from the server, then looked up in the shared store, because the reply
 * itself only tells whether the call was answered.
 */
#include "app/screens/classes/class_door.h"

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/game_center.h"
#include "app/screens/classes/editor/live_schedule_edit_ui.h"
#include "app/screens/classes/editor/schedule_edit_ui.h"
#include "app/screens/kept/kept_taps.h"
#include "texts/classes.h"

namespace quorli {

void ClassDoor::Open(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  Show(*editor_, channel, schedule);
}

void ClassDoor::OpenForHost(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  if (!GetGameCenter()->hosted) return Open(channel, schedule);
  Show(*live_editor_, channel, schedule);
}

void ClassDoor::OpenById(const std::string& schedule_id) {
  // The lambda copies the id, since the caller's string may be gone when the reply comes.
  screen_.Await(getSchedule(*GetGameCenter(), schedule_id), [=, this](const Reply& reply) {
    const GameCenter& store = *GetGameCenter();
    const RefPtr<Schedule> schedule = store.schedules.FindById(schedule_id);
    // The store is asked before the reply is judged, so a class that is already known opens even
    // when the fetch fails.
    if (schedule && schedule->channel) return Open(schedule->channel, schedule);
    if (!reply.answered()) return screen_.ShowNotice(Text::Offline);
    // A class with tickets is there, but a private channel keeps it from those who aren't in.
    for (const RefPtr<ScheduleTicket>& ticket : store.schedule_tickets) {
      if (ticket->schedule_id != schedule_id) continue;
      return screen_.Tell(GetText(Text::JoinForFreeTicket, ticket->channel_name));
    }
    screen_.ShowNotice(Text::ClassIsGone);
  });
}

bool ClassDoor::OpenLink(const std::string& link) {
  constexpr std::string_view kScheme = "sch:";
  if (!link.starts_with(kScheme)) return false;
  // For "sch:42" the id is "42". The link counts as handled from here on, whether or not the class
  // is found.
  OpenById(link.substr(kScheme.size()));
  return true;
}

LinkOpener MakeClassLinkOpener(CustomUI& screen) {
  // The shared pointer keeps the door and its pages alive as long as the opener. The screen is
  // held by reference and has to outlive both.
  return [door = std::make_shared<ClassDoor>(screen)](const std::string& link) {
    return door->OpenLink(link);
  };
}

void ClassDoor::PlanLiveClass(const RefPtr<Channel>& channel, LiveType type) {
  live_editor_->SetChannel(channel);
  live_editor_->NewSchedule(type);
  screen_.SlideOutTo(*live_editor_);
}

void ClassDoor::Show(ScheduleEditBase& editor, const RefPtr<Channel>& channel,
                     const RefPtr<Schedule>& schedule) {
  editor.SetChannel(channel);
  editor.SetSchedule(schedule);
  screen_.SlideOutTo(editor);
}

}  // namespace quorli
