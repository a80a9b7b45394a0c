/*
 * Adapts the shared class editor to live classes that are video or audio from the start. The live
 * type is derived from a stored schedule or given for a new one, and then decides the page's title
 * and what the base learns through GetLiveType. Showing and reading the form pass through the base
 * first, and this page then adds its own rules for deletion and for the end of signing up.
 */
#include "app/screens/classes/editor/live_schedule_edit_ui.h"

#include "app/backend/date_text.h"
#include "texts/classes.h"

namespace quorli {

void LiveScheduleEditUI::SetSchedule(const RefPtr<Schedule>& schedule) {
  ScheduleEditBase::SetSchedule(schedule);
  // The audio room is looked at first, so a class that has both a room and a video address counts
  // as audio. With neither, the type stays open.
  live_type_ = !schedule                          ? LiveType::kNone
               : !schedule->audio_room_id.empty() ? LiveType::kAudio
               : !schedule->video_url.empty()     ? LiveType::kVideo
                                                  : LiveType::kNone;
}

void LiveScheduleEditUI::NewSchedule(LiveType type) {
  // This has to come first, since SetSchedule with null resets the type to kNone.
  SetSchedule(nullptr);
  live_type_ = type;
}

void LiveScheduleEditUI::BindControls(ContextObjects& context) {
  ScheduleEditBase::BindControls(context);
  sections().Bind(*this, context.anchor->control(),
                  {"TitlePanel", "FuncPanel", "FactsPanel", "FormPanel", "SubmitPanel"});
  OnClick("DeleteButton", [this] {
    // Deleting closes the class through the same call that ends one, so its audio room is closed
    // as well.
    ConfirmLoss(Text::AskDeleteLive,
                [this] { EndClass(*this, *schedule(), ScheduleStatus::kClosed); });
  });
}

std::optional<PageBars> LiveScheduleEditUI::GetBars() {
  std::optional<PageBars> bars = ScheduleEditBase::GetBars();
  if (live_type_ == LiveType::kVideo) bars->title = Text::VideoLive;
  if (live_type_ == LiveType::kAudio) bars->title = Text::AudioLive;
  return bars;
}

void LiveScheduleEditUI::ShowForm(const Schedule& schedule) {
  ScheduleEditBase::ShowForm(schedule);
  // A new class has no id and nothing to delete, and a live one has to be ended instead.
  Require("DeleteButton")->SetVisible(!schedule.id.empty() && !schedule.IsLive());
  // Remembers that signing up was open until the very start, so that ReadForm can keep the two
  // times together.
  ends_at_start_ = !schedule.id.empty() && IsTimeSet(schedule.book_time) &&
                   IsSameTime(schedule.book_time, schedule.start_time);
}

void LiveScheduleEditUI::ReadForm(Schedule& draft) const {
  ScheduleEditBase::ReadForm(draft);
  draft.material_sharable = true;  // of a new one, since there is no field for it
  // If both times were 18:00 and the user moves the start to 19:00, signing up now ends at 19:00
  // too. This comes after the base has read the new start.
  if (ends_at_start_) draft.book_time = draft.start_time;
}

int32_t LiveScheduleEditUI::GetStatusMessage(const Schedule& schedule) const {
  if (schedule.status == ScheduleStatus::kUpcoming) return Text::LiveIsPrepared;
  if (schedule.IsLive()) return Text::LiveHasBegun;
  return schedule.vod_url.empty() ? Text::ClassHasEnded : Text::LiveWasRecorded;
}

}  // namespace quorli
