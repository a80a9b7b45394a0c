/*
 * Puts the video of a session's class above its chat, makes room for it in the page, and supplies
 * the menu's functions for running the class. Watch starts the dock and Reset stops it, but the
 * dock can also stop by itself, so its state is compared with the layout on each frame. Opening
 * the chat merely sets flags for the menu and the unsent draft, which the frame callback of the
 * constructor clears and acts on.
 */
#include "app/screens/classes/room/class_room.h"

#include <utility>

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/stream_calls.h"
#include "app/backend/game_center.h"
#include "app/core/copy_text.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/options/function_menu.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/screens/classes/editor/class_runner.h"
#include "app/screens/classes/editor/live_select_ui.h"
#include "app/screens/classes/room/dock_player_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "app/screens/classes/schedule_list_ui.h"
#include "app/screens/classes/schedule_ticket_list_ui.h"
#include "texts/classes.h"

namespace quorli {

// The screen must already have its FunctionMenu, because AddFunctions dereferences it.
ClassRoom::ClassRoom(ChatSessionUI& screen) : SessionPart(screen) {
  AddFunctions();
  screen.EachFrame([this](float) {
    // The dock comes first: a changed layout marks the bars as stale, and they can then be renewed
    // in the same frame. While the screen is disabled, the mark stays set.
    FollowDock();
    // An open function menu has bars of its own.
    if (screen_.IsEnabled() && std::exchange(are_bars_stale_, false)) screen_.UpdateBars();
    if (std::exchange(opens_menu_, false)) OfferMenu();
    if (std::exchange(offers_draft_, false)) TellOfEnd(Text::ClassHasEnded);
  });
  screen.WhenLeft([this] { Reset(); });
  screen.Listen({UIEventId::kScheduleStatusChanged, UIEventId::kLiveStreamChanged},
                [this](const UIEvent& event) { OnClassChanged(event); });
}

// Who comes to a class wants to see it. Its teacher gets the menu instead.
void ClassRoom::OnOpened() {
  // The video goes on while its screen is hidden, so it is shown again and not restarted.
  if (IsDocked()) dock_->SetVisible(true);
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  if (!schedule || screen_.IsReturning()) return;
  // A manager gets the menu until the class is over. For a recorded class this is false, and the
  // manager sees the video like anyone else.
  opens_menu_ = screen_.IsManagerSignedIn() && schedule->status <= ScheduleStatus::kLive;
  if (!opens_menu_ && HasVideo()) Watch(schedule);
  // It may have ended since they wrote there.
  offers_draft_ = schedule->status > ScheduleStatus::kLive &&
                  !GetGameCenter()->GetDraft(*screen_.session()).text.empty();
}

// Nobody has asked for it, so whoever types writes a message and doesn't search.
void ClassRoom::OfferMenu() {
  screen_.FindPart<FunctionMenu>()->ShowOptions();
  screen_.manager().desktop().SetFocus(nullptr);
}

void ClassRoom::Reset() {
  // IsDocked doesn't make the dock, so leaving a chat where nothing was played doesn't create one
  // just to stop it.
  if (IsDocked()) dock_->Stop();
}

// The menu stays outermost.
void ClassRoom::AddButtons(std::vector<BarButton>& buttons) {
  if (HasVideo() && !IsDocked()) {
    buttons.insert(buttons.begin(),
                   {OptionButton::kPlayVideo, [this] { Watch(screen_.FindScheduleOfSession()); }});
  }
  const RefPtr<ChatSession>& room = screen_.session();
  if (room && room->type == SessionType::kChannelRoom && !GetGameCenter()->hosted) {
    // Both buttons go in at the front, this one last: a bar with just the menu becomes
    // kClassVideos, kPlayVideo, menu.
    buttons.insert(buttons.begin(), {OptionButton::kClassVideos, [this] { ChooseVideo(); }});
  }
}

// --- The dock ---

bool ClassRoom::IsDocked() const { return dock_.IfMade() && dock_.IfMade()->schedule(); }

bool ClassRoom::HasVideo() const {
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  // The class's channel must still be in the user's list. Someone without a ticket passes the last
  // test, which holds back just those whose ticket has run out.
  return schedule && GetGameCenter()->channels.FindById(schedule->channel_id) &&
         !schedule->GetPlaybackUrl().empty() && !HasTicketExpired(*schedule);
}

void ClassRoom::Watch(const RefPtr<Schedule>& schedule) {
  // Play takes the video's place from the dock's controls, so the dock is moved first. The
  // schedule must not be null.
  dock_->SetPosition(screen_.GetPosition().x, screen_.GetPosition().y);
  dock_->Play(schedule);
  FollowDock();
}

void ClassRoom::ChooseVideo() {
  videos_->SetMode(ScheduleTicketListUI::Mode::kVideos);
  videos_->SetChannel(screen_.channel());
  screen_.SlideOutTo(*videos_, [this] { Watch(videos_->chosen_video()); });
}

void ClassRoom::PlaceBar(Rect& area) {
  // The exchange returns the former state: when a dock has just appeared, false differs from true
  // and the bars become stale, so that the play button goes. An earlier mark is kept by the |=.
  are_bars_stale_ |= std::exchange(is_dock_placed_, IsDocked()) != IsDocked();
  if (is_dock_placed_) area.top += dock_->client_size().height;
}

// The dock is a screen of its own, and has to be taken along when this one slides.
void ClassRoom::FollowDock() {
  // The dock's close button or a closed player window ends the video without a call to this class,
  // so the difference is looked for here.
  if (IsDocked() != is_dock_placed_) screen_.FitToPage();
  if (IsDocked()) dock_->SetPosition(screen_.GetPosition().x, screen_.GetPosition().y);
}

// --- The class ---

void ClassRoom::OnClassChanged(const UIEvent& event) {
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  const auto* const changed = event.Data<RefPtr<Schedule>>();
  // Events about other classes are dropped. The very same record is meant, not one with an equal
  // id.
  if (!schedule || !changed || *changed != schedule) return;
  if (schedule->status > ScheduleStatus::kLive) {
    // A change of the stream after the end would otherwise tell the news a second time.
    if (event.id != UIEventId::kScheduleStatusChanged) return;
    Reset();
    TellOfEnd(schedule->vod_url.empty() ? Text::ClassHasEnded : Text::ClassWasRecorded);
  } else if (DockPlayerUI::GetAddress(*schedule).empty()) {
    // The class goes on, but there is no address left to play.
    Reset();
  } else if (HasVideo() && !screen_.IsManagerSignedIn() && schedule->stream_state == "started") {
    // Play returns at once if the dock already has this class at this address, so repeated events
    // don't restart the video.
    Watch(schedule);
  }
  // The play button may have to come or go although the dock hasn't changed, which PlaceBar
  // wouldn't notice.
  are_bars_stale_ = true;
}

// Nothing can be written any more, and the input bar goes with what is in it.
void ClassRoom::TellOfEnd(ScreenText news) {
  // A copy, since the answer to the question comes later and needs the text as it was.
  const std::string unsent = GetGameCenter()->GetDraft(*screen_.session()).text;
  if (unsent.empty()) return screen_.Tell(std::move(news));
  screen_.Confirm(news.text + GetText(Text::AskCopyUnsent), [this, unsent] {
    // The input is emptied only once the text has been copied, or it would be lost.
    if (CopyText(screen_, unsent)) screen_.FindPart<Composer>()->input().SetDraft({});
  });
}

// --- The function menu, which knows when each of them is offered ---

void ClassRoom::AddFunctions() {
  using enum ChannelFunction;
  FunctionMenu& menu = *screen_.FindPart<FunctionMenu>();
  menu.SetAction(kSchedules, [this] {
    calendar_->SetChannel(screen_.channel());
    screen_.SlideOutTo(*calendar_);
  });
  menu.SetAction(kWatch, [this] { Watch(screen_.FindScheduleOfSession()); });
  menu.SetAction(kStartStream, [this] { SetUpStream(); });
  menu.SetAction(kStopStream, [this] { StopStream(); });
  menu.SetAction(kStartClass, [this] { Start(); });
  menu.SetAction(kEndClass, [this] { AskToEndClass(screen_, screen_.FindScheduleOfSession()); });
  // Decided anew at each opening, as the dock may have come or gone since.
  menu.WhenOpening([this](ChannelOptionUI& options) { options.ShowFunction(kWatch, !IsDocked()); });
}

void ClassRoom::SetUpStream() {
  broadcast_choice_->SetSchedule(screen_.FindScheduleOfSession(), LiveSelectUI::Purpose::kStart);
  screen_.ShowDialog(*broadcast_choice_);
}

void ClassRoom::StopStream() {
  // The dock isn't touched here. OnClassChanged stops it when the class no longer has an address.
  const CallHandle call =
      setLiveStreamStatus(*GetGameCenter(), *screen_.FindScheduleOfSession(), false, "");
  screen_.Await(call, [this](const Reply& reply) {
    screen_.ShowNotice(DescribeOutcome(reply, Text::StreamStopped, Text::ClassStatusNotChanged));
  });
}

// It has been prepared, so it is known how it is held.
void ClassRoom::Start() {
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  // The callback holds the schedule, so the class that was prepared is the one that goes live,
  // whatever the screen shows by then.
  StartClass(screen_, *schedule, [this, schedule] {
    screen_.Await(setScheduleStatus(*GetGameCenter(), *schedule, ScheduleStatus::kLive),
                  [this](const Reply& reply) {
                    if (!reply.ok()) screen_.Tell(ExplainStatusRefusal(reply));
                  });
  });
}

}  // namespace quorli
