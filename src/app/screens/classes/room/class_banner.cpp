/*
 * Shows a banner for the channel's current class at the bottom of its chat room, and offers
 * managers live classes from the input bar. PlaceBar looks the class up afresh and keeps it in
 * schedule_, which the button handlers then use. Events about schedules and tickets make the
 * screen fit itself to the page again, so that the banner follows them.
 */
#include "app/screens/classes/room/class_banner.h"

#include "app/backend/game_center.h"
#include "app/core/control_group.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/screens/classes/editor/live_type_select_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "texts/classes.h"

namespace quorli {
namespace {

constexpr int kBanner = 4;  // a group of the layout

}  // namespace

ClassBanner::ClassBanner(ChatSessionUI& screen) : SessionPart(screen), door_(screen) {
  for (const char* name : {"BcastPanel", "CourseButton", "SignupButton"}) {
    screen.OnClick(name, [this] { door_.OpenForHost(screen_.channel(), schedule_); });
  }
  screen.OnClick("BcastCloseButton", [this] {
    // Only the id of the class closed last is kept, so the banner returns when the channel has
    // another current class.
    closed_id_ = schedule_->id;
    screen_.FitToPage();
  });
  screen.Listen({UIEventId::kScheduleListChanged, UIEventId::kScheduleStatusChanged,
                 UIEventId::kScheduleTicketListAnswered},
                [this] { screen_.FitToPage(); });
  screen.Listen(UIEventId::kRefreshRequested, [this] { OnOpened(); });
}

// A hosting program names the channels whose managers can go live from the input bar.
void ClassBanner::OnOpened() {
  Composer* const composer = screen_.FindPart<Composer>();
  const GameCenter& store = *GetGameCenter();
  if (!composer || !screen_.channel()) return;
  // While the channel has a current class, no further one is offered.
  const bool is_offered =
      screen_.IsManagerSignedIn() && !store.FindChannelCurrentSchedule(screen_.channel().get());
  const auto offer = [&](ChatFeature feature, int32_t caption, LiveType type,
                         const std::set<std::string>& channels) {
    // The feature is added in either case and then enabled or disabled. Its action copies the live
    // type, because it runs after this method has returned.
    composer->input().AddFeature(
        feature, {caption, [=, this] { door_.PlanLiveClass(screen_.channel(), type); }});
    composer->input().SetFeatureEnabled(feature,
                                        is_offered && channels.contains(screen_.channel()->id));
  };
  offer(ChatFeature::kNewLiveStream, Text::VideoLive, LiveType::kVideo, store.video_live_channels);
  offer(ChatFeature::kNewClass, Text::AudioLive, LiveType::kAudio, store.audio_live_channels);
}

RefPtr<Schedule> ClassBanner::FindSchedule() const {
  const RefPtr<ChatSession>& room = screen_.session();
  const GameCenter& store = *GetGameCenter();
  if (!room || room->type != SessionType::kChannelRoom) return nullptr;
  if (!store.channels.FindById(room->channel_id)) return nullptr;  // the user has left
  const auto schedule = store.FindChannelCurrentSchedule(screen_.channel().get());
  return schedule && schedule->id != closed_id_ ? schedule : nullptr;
}

void ClassBanner::PlaceBar(Rect& area) {
  schedule_ = FindSchedule();
  const KW_Control& panel = *screen_.Require("BcastPanel");
  const ControlGroup banner(screen_.project(), kBanner);
  // The whole group moves by the distance between the panel's bottom and that of the area. With
  // 580 and 600 it moves down by 20, and a second pass with the same area moves it by 0.
  banner.MoveBy(0, area.bottom - panel.bottom());
  banner.SetVisible(schedule_ != nullptr);
  if (!schedule_) return;
  // The banner takes its space from the area, so this must be read after the move. Without a class
  // the area stays whole.
  area.bottom = panel.top();

  const bool is_live = schedule_->IsLive();
  // Decides which of two buttons is shown: the one that leads to the class, or the one for signing
  // up. A live class leads in even without a ticket.
  const bool leads_in = is_live || GetGameCenter()->MayWatch(*schedule_) ||
                        NeedsNoSignup(*screen_.channel(), *schedule_);
  screen_.Require<KW_Label>("BcastNameLabel")->SetCaption(schedule_->name);
  screen_.Require<KW_Label>("BcastStateLabel")
      ->SetCaption(is_live ? ScheduleStatusCaption(*schedule_).text
                           : FormatScheduleMoment(schedule_->start_time));
  screen_.Require("BcastIcon")->SetVisible(!is_live);
  screen_.Require("LivePanel")->SetVisible(is_live);
  screen_.Require("SignupButton")->SetVisible(!leads_in);
  auto* const course = screen_.Require<KW_Button>("CourseButton");
  course->SetVisible(leads_in);
  course->SetCaption(GetText(is_live ? Text::GoToClass : Text::LookAtClass));
}

}  // namespace quorli
