/*
 * Extends the shared class page with price, signup deadline, theme, description and the options
 * for subscribers and material, and lets users share the class in chat rooms. ShowClass, ShowForm
 * and ReadForm let the base do its part first and then handle the controls added here. Start,
 * price and deadline depend on each other in the form: SetStart may move the deadline, and
 * OnPriceChanged may switch it on or off for a new class. What is chosen in deadline_ decides
 * whether book_time_ reaches the draft.
 */
#include "app/screens/classes/editor/schedule_edit_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/copy_text.h"
#include "app/screens/channels/members/member_list_ui.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/classes/schedule_captions.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/rich_edit.h"
#include "texts/channels.h"
#include "texts/classes.h"

namespace quorli {
namespace {

constexpr int kLowestPrice = 199;
constexpr size_t kShortestPaidName = 5;  // characters

std::string DescribeDeadline(const Schedule& schedule) {
  if (schedule.HasDeadline()) return FormatScheduleMoment(schedule.book_time);
  return GetText(schedule.IsFree() ? Text::FreeClassNeedsNoSignup : Text::NoClassDeadline);
}

}  // namespace

void ScheduleEditUI::BindControls(ContextObjects& context) {
  ScheduleEditBase::BindControls(context);
  sections().Bind(*this, context.anchor->control(),
                  {"TitlePanel", "FuncPanel", "FactsPanel", "PricePanel", "SubscriberPanel",
                   "AboutPanel", "FormPanel", "SignupTimePanel", "PriceFormPanel", "SubmitPanel"});
  deadline_.Bind(*this, {"NoDeadlineButton", "DeadlineButton"});
  deadline_.on_changed = [this] { OnDeadlineChosen(); };
  BindMoment(book_time_, "BookDateButton", "BookTimeButton",
             [this](const std::tm& deadline) { SetDeadline(deadline); });
  // A price of 50 becomes 199, while 0 and anything below become 0, which means free.
  price_.Bind(*Require<KW_Edit>("PriceEdit"),
              [](int price) { return price > 0 ? std::max(price, kLowestPrice) : 0; });
  price_.on_changed = [this] { OnPriceChanged(); };
  valid_days_.Bind(*Require<KW_Edit>("DaysEdit"), [](int days) { return std::max(days, 0); });
  auto* const description = Require<KW_RichEdit>("DescEdit");
  description->on_text_changed = [=, this] { FitEditToText(*description); };
  OnClick("SignupListButton", [this] { OnSignupList(); });
  OnClick("ShareButton", [this] { OnShare(); });
}

void ScheduleEditUI::Update(float seconds) {
  ScheduleEditBase::Update(seconds);
  price_.Update();
  valid_days_.Update();
}

void ScheduleEditUI::ShowClass(const Schedule& schedule) {
  ScheduleEditBase::ShowClass(schedule);
  sections().Show("PricePanel", !GetGameCenter()->IsTestUser());
  sections().Show("SubscriberPanel", schedule.subscriber_only);
  sections().Show("AboutPanel", true);
  // It goes into the channel's room.
  const RefPtr<Channel> joined = GetGameCenter()->channels.FindById(channel()->id);
  const bool may_write = std::ranges::count(ChannelPicker::GetShareTargets(), joined) > 0;
  Require("ShareButton")->SetVisible(may_write);
  SetLabel("ThemeLabel", schedule.theme);
  SetLabel("DeadlineLabel", DescribeDeadline(schedule));
  SetLabel("PriceLabel",
           schedule.price > 0 ? GetText(Text::Price, schedule.price) : GetText(Text::Free));
  // Managers see what is for sale, and others what they have.
  const RefPtr<ScheduleTicket> ticket = GetGameCenter()->FindScheduleTicket(&schedule);
  const int32_t days =
      channel()->IsManagedByUser() ? schedule.valid_days : schedule.GetValidDays(ticket.get());
  // Zero days stand for a recording without a time limit, both here and in the form's field.
  const std::string time =
      days > 0 ? GetText(Text::RecordingDays, days) : GetText(Text::RecordingForEver);
  // Others aren't told where the recording is, but what is over is sold only when there is one.
  const bool is_over = schedule.status > ScheduleStatus::kLive;
  const bool is_reader = joined && !joined->NeedsPayment();
  const bool is_told = IsAdmitted() && (ticket || is_reader) && !HasTicketExpired(schedule);
  const bool is_sold = !schedule.IsFree() && schedule.IsBookable();
  // A ticket holder whose class is over sees the time if there is a recording, and otherwise that
  // there is none. Someone without a ticket sees the time only while the class is still on sale.
  // In the remaining cases, such as an upcoming class, the label speaks of a recording with
  // reservation.
  const bool is_recorded = is_over && (is_told ? !schedule.vod_url.empty() : is_sold);
  SetLabel("DaysLabel", is_recorded          ? time
                        : is_over && is_told ? GetText(Text::NoRecording)
                                             : GetText(Text::RecordingIfAny, time));
  SetLongLabel("DescLabel", schedule.text);
  SetLabel("SignupCountLabel", GetText(Text::SignupCount, schedule.signup_user_count));
  // The server tells the names only to managers.
  Require("SignupListButton")->SetVisible(channel()->IsManagedByUser());
  Require("SignupListIcon")->SetVisible(channel()->IsManagedByUser());
}

void ScheduleEditUI::OnSignupList() {
  members_->SetChannel(channel());
  members_->SetSchedule(schedule());
  SlideOutTo(*members_);
}

// --- The form ---

void ScheduleEditUI::ShowForm(const Schedule& schedule) {
  ScheduleEditBase::ShowForm(schedule);
  sections().Show("PriceFormPanel", !GetGameCenter()->IsTestUser());
  Require("ShareButton")->Hide();
  Require<KW_Edit>("ThemeEdit")->SetText(schedule.theme);
  Require<KW_RichEdit>("DescEdit")->SetText(schedule.text);
  FitEditToText(*Require<KW_RichEdit>("DescEdit"));
  // This has to come after the base has called SetStart, which may move the deadline left over
  // from the form's last use. It has to come before the selection, because OnDeadlineChosen reads
  // it.
  book_time_ = schedule.book_time;
  deadline_.Select(IsTimeSet(book_time_) ? kWithDeadline : kWithoutDeadline);
  price_.SetValue(schedule.price);
  valid_days_.SetValue(schedule.valid_days);
  Require<KW_CheckBox>("SubscriberButton")->SetChecked(schedule.subscriber_only);
  Require<KW_CheckBox>("SharableButton")->SetChecked(schedule.material_sharable);
}

void ScheduleEditUI::OnDeadlineChosen() {
  sections().Show("SignupTimePanel", deadline_.selected() == kWithDeadline);
  // A deadline that was never set begins at the start of the class, and from then on SetStart
  // moves it along. It is set even when no deadline is chosen, which does no harm because ReadForm
  // goes by the selection.
  SetDeadline(IsTimeSet(book_time_) ? book_time_ : start_time());
}

// A new class can be bought until it begins, unless its teacher chooses something else.
void ScheduleEditUI::OnPriceChanged() {
  const bool is_free = price_.GetValue() == 0;
  // Only a step between free and paid counts: 0 to 199 goes on, 199 to 300 returns. The exchange
  // stands first so that is_free_ stays current for a saved class too, whose deadline is otherwise
  // left alone.
  if (std::exchange(is_free_, is_free) == is_free || schedule()) return;
  if (!is_free) {
    deadline_.Select(kWithDeadline);
  } else if (IsSameTime(book_time_, start_time())) {
    deadline_.Select(kWithoutDeadline);
  }
}

void ScheduleEditUI::SetDeadline(const std::tm& deadline) {
  book_time_ = deadline;
  ShowMoment(deadline, "BookDateButton", "BookTimeButton");
}

// A deadline at the start of the class moves along with it.
void ScheduleEditUI::SetStart(const std::tm& start) {
  // The comparison needs the old start, so it has to come before the base overwrites it. With both
  // at 18:00, moving the start to 19:00 takes the deadline along, while a deadline at 12:00 stays.
  const bool ends_at_start = IsSameTime(book_time_, start_time());
  ScheduleEditBase::SetStart(start);
  if (ends_at_start) SetDeadline(start);
}

void ScheduleEditUI::ReadForm(Schedule& draft) const {
  ScheduleEditBase::ReadForm(draft);
  draft.theme = GetFieldText("ThemeEdit");
  draft.text = GetFieldText("DescEdit");
  // Without a deadline the draft keeps its unset time, whatever book_time_ still holds.
  if (deadline_.selected() == kWithDeadline) draft.book_time = book_time_;
  draft.price = price_.GetValue();
  draft.valid_days = valid_days_.GetValue();
  draft.subscriber_only = Require<KW_CheckBox>("SubscriberButton")->checked();
  draft.material_sharable = Require<KW_CheckBox>("SharableButton")->checked();
}

std::optional<ScheduleEditBase::Complaint> ScheduleEditUI::CheckDraft(const Schedule& draft) const {
  // An empty name is left to the base, which has a better message for it. A name of 4 characters
  // is refused at a price of 199 but accepted for a free class.
  const bool is_name_short = !draft.name.empty() && CountChars(draft.name) < kShortestPaidName;
  if (draft.price > 0 && is_name_short) return Complaint{"NameEdit", Text::PaidClassNameTooShort};
  if (const auto complaint = ScheduleEditBase::CheckDraft(draft)) return complaint;
  if (draft.theme.empty()) return Complaint{"ThemeEdit", Text::EnterClassTheme};
  if (draft.text.empty()) return Complaint{"DescEdit", Text::EnterClassText};
  const bool is_closed = draft.HasDeadline() && !draft.IsBookable();
  // A deadline in the past is an obstacle only for a new class or when one of the two times was
  // changed. A manager can thus still correct the description of a class after its signup has
  // ended.
  const bool has_moved = !schedule() || !IsSameTime(draft.start_time, opened().start_time) ||
                         !IsSameTime(draft.book_time, opened().book_time);
  if (is_closed && has_moved) return Complaint{"BookDateButton", Text::ClassDeadlineIsOver};
  return std::nullopt;
}

void ScheduleEditUI::Submit(const Schedule& draft) {
  // When the field has raised the price, nothing is sent yet, so that the user learns of the new
  // price before agreeing to it.
  if (price_.TakeCorrection()) return Tell(GetText(Text::PriceRaised, kLowestPrice));
  if (draft.price > 0) return ScheduleEditBase::Submit(draft);
  // The draft is copied into the callback because the reference points to a local of OnSubmit,
  // which is gone when the user answers.
  Confirm(draft.HasDeadline() ? Text::AskFreeClassWithSignup : Text::AskFreeClass,
          [this, draft] { ScheduleEditBase::Submit(draft); });
}

// --- Sharing ---

void ScheduleEditUI::OnShare() {
  std::vector<MenuAction> actions{{Text::ShareClass, [this] { ShareInRoom(ContentType::kText); }}};
  // The recording's address is offered only to managers, and only once there is one.
  if (channel()->IsManagedByUser() && !schedule()->vod_url.empty()) {
    actions.push_back({Text::ShareRecording, [this] { ShareInRoom(ContentType::kVideo); }});
    actions.push_back(
        {Text::CopyRecordingAddress, [this] { CopyText(*this, schedule()->vod_url); }});
  }
  ShowMenu(std::move(actions));
}

void ScheduleEditUI::ShareInRoom(ContentType type) {
  ContentData message;
  message.type = type;
  message.text = ScheduleShareText(*schedule());
  if (type == ContentType::kVideo) message.content = schedule()->vod_url;
  // The message is captured by value, as the rooms may be chosen after this method has returned.
  rooms_.SendToRooms({channel()}, [message](const OutboxAddress& room) {
    return std::vector{CopyEntry(room, message)};
  });
}

}  // namespace quorli
