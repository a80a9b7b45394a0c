/*
 * Fills a form with a new or existing vote, checks what the user entered and has it saved. SetVote
 * has to run before the form is used: it fills the controls and then takes a snapshot of them.
 * Submit builds a draft from the same controls and hands it to SaveChanges together with the
 * snapshot. The stored vote then closes the form or, when the user has left it, goes to the
 * handler given to SetVote.
 */
#include "app/screens/votes/vote_edit_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/dialogs/calendar_ui.h"
#include "app/core/dialogs/time_picker_ui.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/date_time.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/votes.h"

namespace quorli {
namespace {

constexpr size_t kMostOptions = 50;      // the server refuses more
// Bytes, not characters: 400 characters of three bytes each make 1200 and are too many.
constexpr size_t kMostTextBytes = 1000;  // that the server takes, for each

}  // namespace

void VoteEditUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("DescEdit");
  options_ = std::make_unique<OptionGrid>(*this, kMostOptions);
  description_ = Require<KW_RichEdit>("DescEdit");
  description_->on_text_changed = [this] { FitEditToText(*description_); };
  description_->on_key_down = [this](KeyCode key) {
    if (key == KeyCode::kEnter) options_->Focus();
    return key == KeyCode::kEnter;
  };
  multiple_ = Require<KW_CheckBox>("MultipleButton");
  has_deadline_ = Require<KW_CheckBox>("DeadlineButton");
  OnClick("DateButton", [this] { PickDate(); });
  OnClick("TimeButton", [this] { PickTime(); });
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("CancelButton", [this] { Discard([this] { GoBack(); }); });
  AddInput([this] { return FormatVoteDate(deadline_) + FormatTimeOfDay(deadline_, 12); });
}

std::optional<PageBars> VoteEditUI::GetBars() {
  return PageBars{.title = vote_ ? Text::EditVote : Text::NewVote};
}

void VoteEditUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  if (!visible) return;
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
}

void VoteEditUI::SetVote(RefPtr<VoteEvent> vote, RefPtr<Channel> channel,
                         VoteHandler on_stored_later) {
  vote_ = std::move(vote);
  channel_ = std::move(channel);
  on_stored_later_ = std::move(on_stored_later);
  // A new vote is shown as an empty one, so that both cases fill the fields in the same way and
  // nothing of the previous vote remains.
  const VoteEvent none;
  const VoteEvent& shown = vote_ ? *vote_ : none;
  description_->SetText(shown.name);
  FitEditToText(*description_);
  std::vector<std::string> texts;
  for (const RefPtr<VoteOption>& option : shown.options) texts.push_back(option->text);
  options_->SetOptions(std::move(texts),
                       vote_ ? OptionGrid::Mode::kReadOnly : OptionGrid::Mode::kGrowing);
  multiple_->SetChecked(shown.multi_vote);
  deadline_ = shown.expired_time;
  has_deadline_->SetChecked(IsTimeSet(deadline_));
  if (!IsTimeSet(deadline_)) {
    // A day that is picked without a time means its end.
    deadline_.tm_hour = 23;
    deadline_.tm_min = 59;
  }
  ShowDeadline();
  // Must come last, as BuildVote reads the fields back. The snapshot is then made in the same way
  // as the draft in Submit, and an untouched form shows no difference.
  opened_ = *BuildVote();
}

void VoteEditUI::PickDate() {
  calendar_->SetTime(deadline_);
  ShowDialog(*calendar_, [this] {
    calendar_->GetTime(&deadline_);
    // Picking a day implies a deadline; without the tick, BuildVote would leave it out.
    has_deadline_->SetChecked(true);
    ShowDeadline();
  });
}

void VoteEditUI::PickTime() {
  time_picker_->SetTime(deadline_);
  ShowDialog(*time_picker_, [this] {
    time_picker_->GetTime(&deadline_);
    ShowDeadline();
  });
}

void VoteEditUI::ShowDeadline() {
  Require<KW_Label>("DateLabel")->SetCaption(FormatVoteDate(deadline_));
  Require<KW_Label>("TimeLabel")->SetCaption(FormatTimeOfDay(deadline_, /*midnight=*/12));
}

// Makes a fresh record, so the vote being edited stays unchanged while the server may still
// refuse. An existing vote keeps its own id and channel; a new one has no id and takes the channel
// given to SetVote, or none.
RefPtr<VoteEvent> VoteEditUI::BuildVote() const {
  const auto draft = MakeRef<VoteEvent>();
  if (vote_) draft->id = vote_->id;
  draft->channel_id = vote_ ? vote_->channel_id : channel_ ? channel_->id : "";
  draft->name = TrimBlanks(description_->text());
  draft->multi_vote = multiple_->checked();
  if (has_deadline_->checked()) draft->expired_time = deadline_;
  for (std::string& text : options_->GetOptions()) {
    const auto option = MakeRef<VoteOption>();
    option->text = std::move(text);
    draft->options.Add(option);
  }
  return draft;
}

void VoteEditUI::Submit() {
  const RefPtr<VoteEvent> draft = BuildVote();
  const bool is_endless = !has_deadline_->checked();
  size_t longest_text = draft->name.size();
  for (const RefPtr<VoteOption>& option : draft->options) {
    longest_text = std::max(longest_text, option->text.size());
  }
  // The focus goes to the first field that lacks something, the question before the options.
  if (draft->name.empty()) {
    description_->SetFocus();
    KeepFocusVisible(/*force=*/true);
  } else if (draft->options.size() < 2) {
    options_->Focus();
  }
  // An unticked deadline passes both date checks. A ticked one has to be set and later than now in
  // local time: one at 18:00 fails at 18:05.
  if (!CheckForm(
          {{!draft->name.empty(), Text::EnterVoteQuestion},
           {draft->options.size() >= 2, Text::EnterVoteOptions},
           {longest_text <= kMostTextBytes, Text::VoteTooLong},
           {is_endless || IsTimeSet(deadline_), Text::PickVoteDeadline},
           {is_endless || IsEarlier(LocalTimeNow(), deadline_), Text::VoteDeadlinePassed}})) {
    return;
  }
  const auto finish = DuringVisit([this](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::VoteNotSaved));
    // Set before SlideBack, since the opener reads vote() once the form closes with kOk.
    vote_ = *reply.Data<RefPtr<VoteEvent>>();
    ShowNotice(Text::VoteSaved);
    SlideBack(DialogResult::kOk);
  });
  // A false result from finish means that the user has left the form. The handler is copied,
  // because another SetVote may replace on_stored_later_ before the answer comes.
  SaveChanges(opened_, *draft).Then([finish, later = on_stored_later_](const Reply& reply) {
    if (!finish(reply) && reply.ok() && later) later(**reply.Data<RefPtr<VoteEvent>>());
  });
}

}  // namespace quorli
