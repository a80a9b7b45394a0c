/*
 * Runs the page of one class in two modes: a view of the class, and the form in which a manager
 * plans it. ShowMode switches between them and fills the controls from schedule_, or from a fresh
 * draft when there is none. In the view, Update asks the server for the class at intervals, and
 * the events bound in BindControls repaint it through Reload, which leaves the form alone.
 * OnSubmit reads the controls into a draft, has CheckDraft judge it, and hands it to Submit. The
 * channel and the schedule have to be set before the page becomes visible, because ShowMode reads
 * both.
 */
#include "app/screens/classes/editor/schedule_edit_base.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/core/dialogs/calendar_ui.h"
#include "app/core/dialogs/time_picker_ui.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "app/screens/classes/schedule_captions.h"
#include "app/screens/kept/keep_list_ui.h"
#include "app/screens/payee/payee_form_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/chat.h"
#include "texts/classes.h"

namespace quorli {
namespace {

// Update starts its timer from this after each request. Code that wants news sooner sets
// seconds_to_refresh_ to 0, and the next Update in the view asks at once.
constexpr float kSecondsBetweenRefreshes = 60;

// Codes in a server's reply that get an answer of their own. Other refusals end in the text from
// ExplainFailure.
enum class SubmitRefusal { kNoPayee = 942 };
enum class SignupRefusal { kHasTicket = 4, kSubscribersOnly = 5, kOtherAppOnly = 6 };

// It begins at the next full hour.
Schedule MakeNewSchedule() {
  Schedule schedule;
  // Adding the hour before cutting off minutes and seconds keeps the start in the future: 14:20:35
  // becomes 15:20:35 and then 15:00:00.
  schedule.start_time = AddSeconds(LocalTimeNow(), 3600);
  schedule.start_time.tm_min = schedule.start_time.tm_sec = 0;
  schedule.est_hours = kScheduleDefaultHours;
  return schedule;
}

}  // namespace

void ScheduleEditBase::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  // The derived page reads this anchor when it binds its sections, so it has to be set before this
  // method returns.
  context.anchor = project().FindObject("BgPanel");
  // The callback looks at channel_ when it runs, so it follows a channel set later by SetChannel
  // or OnJoined. A channel without a picture shows its owner's avatar.
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [this] {
    const bool shows_owner = channel_->image_path.empty();
    shows_owner ? channel_->owner->LoadAvatar() : channel_->LoadImage();
    return shows_owner ? channel_->owner->avatar : channel_->bitmap;
  });
  // A picked time goes through the virtual SetStart rather than straight into start_time_, so that
  // the derived page can move its deadline along.
  BindMoment(start_time_, "StartDateButton", "StartTimeButton",
             [this](const std::tm& start) { SetStart(start); });
  // The limit is asked for inside the lambda because it depends on the schedule, which can be set
  // after binding. For a saved class of 3 hours, 5 becomes 3 and 0 becomes 1.
  hours_.Bind(*Require<KW_Edit>("HoursEdit"),
              [this](int hours) { return std::clamp(hours, 1, GetMaxHours()); });

  OnClick("SubmitButton", [this] { OnSubmit(); });
  OnClick("CancelButton", [this] { Discard([this] { OnCancel(); }); });
  OnClick("SignupButton", [this] { OnSignup(); });
  OnClick("PrepareButton", [this] { runner_.Start(ScheduleStatus::kUpcoming, GetLiveType()); });
  OnClick("StartButton", [this] {
    StartClass(*this, *schedule_, [this] { runner_.Start(ScheduleStatus::kLive, GetLiveType()); });
  });
  OnClick("EnterButton", [this] { EnterClass(); });
  OnClick("MaterialListButton", [this] { OnMaterialList(); });
  OnClick("StopButton", [this] { AskToEndClass(*this, schedule_); });

  Listen({UIEventId::kScheduleListChanged, UIEventId::kScheduleAnswered,
          UIEventId::kScheduleTicketListAnswered, UIEventId::kSignupScheduleAnswered,
          UIEventId::kSignup3rdPartyScheduleAnswered, UIEventId::kSubscribeListAnswered,
          UIEventId::kLiveStreamChanged},
         [this] { Reload(); });
  Listen(UIEventId::kRefreshRequested, [this] { seconds_to_refresh_ = 0; });
  Listen(UIEventId::kScheduleStatusChanged, [this](const UIEvent& event) {
    const auto* const changed = event.Data<RefPtr<Schedule>>();
    // The classes are compared by id, since the event may carry another object for the same class.
    // Events about other classes are ignored.
    if (event.value == 1 && changed && schedule_ && (*changed)->id == schedule_->id) {
      OnStatusChanged();
    }
  });
}

std::optional<PageBars> ScheduleEditBase::GetBars() {
  // This test comes first because a new class is in the form too, and would otherwise get the
  // title for editing.
  if (!schedule_) return PageBars{Text::NewClass};
  if (is_editing_) return PageBars{Text::EditClass};
  PageBars bars{Text::AboutClass};
  if (channel_->IsManagedByUser()) {
    bars.buttons.push_back({OptionButton::kEdit, [this] { ShowMode(/*editing=*/true); }});
  }
  return bars;
}

void ScheduleEditBase::OnVisibleChanged(bool visible) {
  if (!visible) return;
  // Coming back to the form, from the payee form for instance, must not fill it again, or what the
  // manager has typed would be lost. Only the scrollbar is attached anew.
  if (IsReturning() && is_editing_) return SetScrollBar(Require<KW_Scrollbar>("ScrollBar"));
  // A fresh opening may show another channel, so the membership seen before says nothing about
  // this one. HasLeftChannel must first find the user among its members before it can report a
  // loss.
  if (!IsReturning()) is_member_ = false;
  runner_.SetClass(channel_, schedule_);
  seconds_to_refresh_ = 0;
  ShowMode(/*editing=*/!schedule_);
}

void ScheduleEditBase::Update(float seconds) {
  CustomUI::Update(seconds);
  hours_.Update();
  // This runs before the test for the form, so a manager who loses the channel while typing is
  // sent back as well.
  if (HasLeftChannel()) {
    ShowNotice(Text::UserWasRemoved);
    return SlideBack();
  }
  // The return also covers a new class, for which schedule_ is null and the lines below would have
  // nothing to read.
  if (is_editing_ || !IsVisible()) return;
  SetLabel("CountdownLabel", ScheduleCountdownCaption(*schedule_, LocalTimeNow()));
  seconds_to_refresh_ -= seconds;
  if (seconds_to_refresh_ > 0) return;
  // The timer is set again before the request goes out, so a slow or failed answer doesn't cause a
  // request on every frame.
  seconds_to_refresh_ = kSecondsBetweenRefreshes;
  getSchedule(*GetGameCenter(), schedule_->id);
}

// Visitors may look at the classes of a public channel. Whoever was a member and no longer is has
// been shown more than that.
bool ScheduleEditBase::HasLeftChannel() {
  // is_member_ isn't touched while the page is hidden, disabled or sliding, so a loss in that time
  // is noticed by the first call afterwards.
  if (!IsVisible() || !IsEnabled() || IsSliding()) return false;
  // The exchange stores the present state and yields the one before. Going from member to
  // non-member therefore gives true once, and the next call gives false.
  const bool was_member =
      std::exchange(is_member_, GetGameCenter()->channels.FindById(channel_->id) != nullptr);
  return was_member && !is_member_;
}

// --- The two modes ---

void ScheduleEditBase::ShowMode(bool editing) {
  // The mode has to be set before the bars are updated, because GetBars picks the title and the
  // edit button by it.
  is_editing_ = editing;
  UpdateBars();
  sections_.CollapseAll();
  if (editing) {
    ShowForm(schedule_ ? *schedule_ : MakeNewSchedule());
    // The snapshot is read back from the controls instead of copied from the schedule, so it has
    // gone through the same fields and trimming as the draft that OnSubmit reads later. Clearing
    // it first matters for fields that ReadForm may leave unwritten, such as the deadline.
    opened_ = {};
    ReadForm(opened_);
  } else {
    ShowClass(*schedule_);
  }
  SetLabel("ChannelLabel", channel_->name);
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  // The focus may be in a field of the mode that has just been left. It is dropped before a new
  // class puts it into the name field.
  if (ContainsControl(manager().desktop().focus())) manager().desktop().SetFocus(nullptr);
  if (!schedule_) Require("NameEdit")->SetFocus();
  // This has to follow the filling of the fields, so that the values put there by the page don't
  // count as the user's input.
  RememberInput();
}

// What a manager is typing is left alone.
void ScheduleEditBase::Reload() {
  if (!is_editing_) ShowClass(*schedule_);
}

// Reload comes here without collapsing the sections first. A section that may stop applying while
// the page is open therefore needs a Show call with false, as in ShowActions.
void ScheduleEditBase::ShowClass(const Schedule& schedule) {
  sections_.Show("TitlePanel", true);
  sections_.Show("FactsPanel", true);
  SetLongLabel("NameLabel", schedule.name);
  const StatusCaption status = ScheduleStatusCaption(schedule);
  const int32_t invitation =
      NeedsNoSignup(*channel_, schedule) ? Text::ClassNeedsNoSignup : Text::ClassIsOpen;
  SetLabel("StatusLabel", status.text.empty() ? GetText(invitation) : status.text);
  Require<KW_Label>("StatusLabel")->SetTextColor(status.color);
  SetLongLabel("SpeakerLabel", schedule.speaker);  // whoever shares the class says all of it
  SetLabel("StartLabel", FormatScheduleMoment(schedule.start_time));
  SetLabel("HoursLabel", GetText(Text::ClassHours, schedule.est_hours));
  SetLabel("MaterialCountLabel", GetText(Text::MaterialCount, schedule.material_count));
  ShowActions(schedule);
}

void ScheduleEditBase::ShowActions(const Schedule& schedule) {
  using enum ScheduleStatus;
  const ScheduleStatus status = schedule.status;
  const bool is_manager = channel_->IsManagedByUser();
  const bool is_admitted = IsAdmitted();
  // A recorded class keeps its buttons as long as they lead somewhere: an admitted user can enter
  // it, and others can still sign up if it is bookable. A closed class has none.
  const bool is_over =
      status == kClosed || (status == kRecorded && !is_admitted && !schedule.IsBookable());
  sections_.Show("FuncPanel", !is_over);
  if (is_over) return;
  // Users who aren't admitted see only the signup button. Managers get prepare and start while the
  // class is upcoming, stop and enter while it is live, and enter once it is recorded. Other
  // admitted users get the countdown first and then the enter button.
  Require("SignupButton")->SetVisible(!is_admitted);
  Require("PrepareButton")->SetVisible(is_manager && status == kUpcoming);
  Require("StartButton")->SetVisible(is_manager && status == kUpcoming);
  Require("StopButton")->SetVisible(is_manager && status == kLive);
  Require("CountdownPlate")->SetVisible(!is_manager && is_admitted && status == kUpcoming);
  Require("CountdownLabel")->SetVisible(!is_manager && is_admitted && status == kUpcoming);

  auto* const enter = Require<KW_Button>("EnterButton");
  enter->SetVisible(is_admitted && status != kUpcoming);
  enter->SetWidth(Require(is_manager && status == kLive ? "StartButton" : "SignupButton")->width());
  const bool has_recording = status == kRecorded && !schedule.vod_url.empty();
  enter->SetCaption(GetText(has_recording ? Text::WatchRecording : Text::EnterClassRoom));
}

void ScheduleEditBase::SetLabel(std::string_view label, std::string_view text) {
  Require<KW_Label>(label)->SetCaption(text);
}

void ScheduleEditBase::SetLongLabel(std::string_view label, std::string_view text) {
  SetLabel(label, text);
  FitLabelToText(*Require<KW_Label>(label));
}

// --- The form ---

int ScheduleEditBase::GetMaxHours() const {
  // The lower bound of 1 keeps the range in the hours field valid, since std::clamp is undefined
  // when its upper limit is below its lower one.
  return schedule_ ? std::max(schedule_->hours, 1) : kScheduleDefaultHours;
}

void ScheduleEditBase::ShowForm(const Schedule& schedule) {
  sections_.Show("FormPanel", true);
  sections_.Show("SubmitPanel", true);
  // The test is on schedule_ and not on the parameter, which for a new class is a made-up draft
  // whose status means nothing to the user.
  SetLabel("StatusLabel", schedule_ ? ScheduleStatusCaption(schedule).text : "");
  Require<KW_Edit>("NameEdit")->SetText(schedule.name);
  Require<KW_Edit>("SpeakerEdit")->SetText(schedule.speaker);
  SetStart(schedule.start_time);
  hours_.SetValue(schedule.est_hours);
  SetLabel("HoursHintLabel", GetText(Text::MaxClassHours, GetMaxHours()));
}

void ScheduleEditBase::SetStart(const std::tm& start) {
  start_time_ = start;
  ShowMoment(start, "StartDateButton", "StartTimeButton");
}

// The click handlers keep moment by reference, so they open the pickers at its latest value. It
// must be a member that lives as long as the page. The button names are kept as bare pointers and
// should be string literals.
void ScheduleEditBase::BindMoment(const std::tm& moment, const char* date_button,
                                  const char* time_button,
                                  std::function<void(const std::tm&)> on_picked) {
  AddInput([=, this] {
    return Require<KW_Button>(date_button)->caption() + Require<KW_Button>(time_button)->caption();
  });
  OnClick(date_button, [=, this, &moment] {
    calendar_->SetTime(moment);
    ShowDialog(*calendar_, [=, this, &moment] {
      // Picking starts from a copy of the present moment, so any part that the calendar doesn't
      // write stays as it was.
      std::tm picked = moment;
      calendar_->GetTime(&picked);
      on_picked(picked);
    });
  });
  OnClick(time_button, [=, this, &moment] {
    time_picker_->SetTime(moment);
    ShowDialog(*time_picker_, [=, this, &moment] {
      std::tm picked = moment;
      time_picker_->GetTime(&picked);
      on_picked(picked);
    });
  });
}

void ScheduleEditBase::ShowMoment(const std::tm& moment, const char* date_button,
                                  const char* time_button) {
  Require<KW_Button>(date_button)->SetCaption(FormatScheduleDate(moment));
  Require<KW_Button>(time_button)->SetCaption(FormatScheduleTime(moment));
}

std::string ScheduleEditBase::GetFieldText(std::string_view edit) const {
  // Because of the trimming, a field that holds nothing but blanks counts as empty in CheckDraft.
  return std::string(TrimBlanks(Require<KW_EditBase>(edit)->text()));
}

void ScheduleEditBase::ReadForm(Schedule& draft) const {
  draft.id = schedule_ ? schedule_->id : "";
  draft.channel_id = channel_->id;
  draft.name = GetFieldText("NameEdit");
  draft.speaker = GetFieldText("SpeakerEdit");
  draft.start_time = start_time_;
  draft.est_hours = hours_.GetValue();
}

// Reports only the first problem found, since OnSubmit can lead the user to just one control.
std::optional<ScheduleEditBase::Complaint> ScheduleEditBase::CheckDraft(
    const Schedule& draft) const {
  if (draft.name.empty()) return Complaint{"NameEdit", Text::EnterClassName};
  if (draft.speaker.empty()) return Complaint{"SpeakerEdit", Text::EnterClassSpeaker};
  if (!IsTimeSet(draft.start_time)) return Complaint{"StartDateButton", Text::ChooseClassStart};
  return std::nullopt;
}

void ScheduleEditBase::OnSubmit() {
  Schedule draft;
  ReadForm(draft);
  const std::optional<Complaint> complaint = CheckDraft(draft);
  if (!complaint) return Submit(draft);
  KW_Control* const control = Require(complaint->control);
  ScrollToControl(*control);
  // The page scrolls at once, but the focus waits until the message has been dealt with.
  Tell(complaint->text, [control] { control->SetFocus(); });
}

void ScheduleEditBase::Submit(const Schedule& draft) {
  Await(SaveChanges(opened_, draft), [this](const Reply& reply) {
    if (reply.ok()) {
      // The saved input becomes the remembered one before the page is left. OnCancel then returns
      // to the view, or slides back after a new class, as schedule_ is still null then.
      RememberInput();
      return Tell(Text::ClassSaved, [this] { OnCancel(); });
    }
    if (!reply.Is(SubmitRefusal::kNoPayee)) {
      return Tell(ExplainFailure(reply, Text::ClassNotSaved));
    }
    // Only the creator of the channel is led to the payee form. Other managers are told that the
    // owner has to fill it in.
    if (!channel_->IsCreatedByUser()) return Tell(Text::PaidClassNeedsOwnersPayee);
    Tell(Text::PaidClassNeedsPayee, [this] { OpenPayeeForm(); });
  });
}

void ScheduleEditBase::OpenPayeeForm() {
  Await(getPayeeInfo(*GetGameCenter()), [this](const Reply& reply) {
    if (!reply.ok()) return ShowNotice(ExplainFailure(reply));
    payee_form_->SetPayee(GetGameCenter()->payee);
    SlideOutTo(*payee_form_);
  });
}

void ScheduleEditBase::OnCancel() { schedule_ ? ShowMode(/*editing=*/false) : SlideBack(); }

// --- The class's status ---

int32_t ScheduleEditBase::GetStatusMessage(const Schedule& schedule) const {
  if (schedule.status == ScheduleStatus::kUpcoming) return Text::ClassIsPrepared;
  if (schedule.IsLive()) return Text::ClassHasBegun;
  return schedule.vod_url.empty() ? Text::ClassHasEnded : Text::ClassWasRecorded;
}

void ScheduleEditBase::OnStatusChanged() {
  // A closed class ends the page in either mode. Other changes don't disturb an open form.
  if (schedule_->status == ScheduleStatus::kClosed) return SlideBack();
  if (is_editing_) return;
  Reload();
  seconds_to_refresh_ = 0;
  if (schedule_->status == ScheduleStatus::kRecorded) {
    // A recorded class is only announced. When it is prepared or live, admitted users are taken
    // into it after the message, and others just see the page repainted.
    Tell(GetStatusMessage(*schedule_));
  } else if (IsAdmitted()) {
    Tell(GetStatusMessage(*schedule_), [this] { EnterClass(); });
  }
}

// --- Signing up ---

bool ScheduleEditBase::NeedsSubscription() const {
  return schedule_->subscriber_only && channel_->NeedsPayment();
}

bool ScheduleEditBase::IsAdmitted() const {
  return channel_->IsManagedByUser() || GetGameCenter()->FindScheduleTicket(schedule_.get()) ||
         NeedsNoSignup(*channel_, *schedule_);
}

void ScheduleEditBase::OnSignup() {
  // The order decides what is offered: a class for subscribers leads to the subscription before
  // its price is looked at, so nobody is sold a ticket that wouldn't replace it.
  if (!schedule_->IsBookable()) return Tell(Text::ClassCannotBeBooked);
  if (NeedsSubscription()) return OfferSubscription();
  if (!schedule_->IsFree()) return OfferTicket([this] { seconds_to_refresh_ = 0; });
  SignUpForFree([this] { Tell(Text::SignedUpForClass); });
}

void ScheduleEditBase::OfferTicket(std::function<void()> then) {
  // The same dialog sells subscriptions in OfferSubscription, so what it sells has to be set
  // before each opening.
  purchase_->SetSchedule(schedule_);
  ShowDialog(*purchase_, std::move(then));
}

void ScheduleEditBase::SignUpForFree(std::function<void()> then) {
  Await(signupSchedule(*GetGameCenter(), *schedule_, ""), [this, then](const Reply& reply) {
    const std::string* const payment_page = reply.Data<std::string>();
    if (reply.ok() && payment_page && !payment_page->empty()) {
      // The class has got a price meanwhile.
      Await(getSchedule(*GetGameCenter(), schedule_->id),
            [=, this](const Reply&) { OfferTicket(then); });
    } else if (reply.ok()) {
      then();
    } else if (reply.Is(SignupRefusal::kHasTicket)) {
      // The server knows of a ticket that the local list lacks. The list is requested again, and
      // the user goes on as if the signup had just succeeded.
      getScheduleTicketList(*GetGameCenter(), /*only_when_due=*/false);
      then();
    } else if (reply.Is(SignupRefusal::kSubscribersOnly)) {
      OfferSubscription();
    } else if (reply.Is(SignupRefusal::kOtherAppOnly)) {
      Tell(GetText(Text::ClassSoldElsewhere, schedule_->ex_schedule_name));
    } else {
      Tell(ExplainFailure(reply, Text::NotSignedUpForClass));
    }
  });
}

void ScheduleEditBase::OfferSubscription() {
  Tell(Text::ClassIsForSubscribers, [this] {
    // Someone outside the channel has to join it before there is a subscription to buy, and a
    // member goes straight to the purchase.
    if (!GetGameCenter()->channels.FindById(channel_->id)) {
      return joining_.Join(channel_, [this] { OnJoined(); });
    }
    purchase_->SetChannel(channel_);
    ShowDialog(*purchase_, [this] { seconds_to_refresh_ = 0; });
  });
}

// The user has a record of their own of the channel now.
void ScheduleEditBase::OnJoined() {
  if (const auto joined = GetGameCenter()->channels.FindById(channel_->id)) channel_ = joined;
  Reload();
  seconds_to_refresh_ = 0;
}

// A free ticket from before the channel began to charge doesn't replace the subscription.
void ScheduleEditBase::EnterClass() {
  if (schedule_->IsFree() && NeedsSubscription()) return OfferSubscription();
  if (channel_->IsManagedByUser() || GetGameCenter()->FindScheduleTicket(schedule_.get())) {
    return runner_.Enter();
  }
  const auto enter = [this] { runner_.Enter(); };
  // Whoever gets this far has no ticket, perhaps because the class needs no signup. They get a
  // free one or buy one, and enter only once that has worked.
  schedule_->IsFree() ? SignUpForFree(enter) : OfferTicket(enter);
}

void ScheduleEditBase::OnMaterialList() {
  if (!IsAdmitted()) return Tell(Text::MaterialsNeedTicket);
  materials_->ShowMaterialsOf(schedule_);
  SlideOutTo(*materials_);
}

}  // namespace quorli
