/*
 * Runs a quiz as a growing chat thread. Showing the page fetches the questions, and Begin starts a
 * run or resumes a saved one. A tapped option goes through CheckAnswer, which adds the outcome and
 * starts a pause; Update ends the pause with the next question, and after the last answer
 * ShowResult sums up and sends the score. The number of answers in run_ is also the index of the
 * next question. SetBank or SetActivity has to be called before the page is shown.
 */
#include "app/screens/quizzes/thread/chat_quiz_ui.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "app/core/redraw.h"
#include "app/core/refusal_text.h"
#include "app/screens/quizzes/grade.h"
#include "app/screens/quizzes/loaded_questions.h"
#include "app/screens/quizzes/quiz_text.h"
#include "app/screens/quizzes/thread/edit_quiz_response_ui.h"
#include "app/screens/quizzes/thread/quiz_explain_ui.h"
#include "app/screens/quizzes/thread/quiz_result_popup_ui.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "platform/video_play_dialog.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr float kSecondsBetweenQuestions = 2;
constexpr size_t kSummaryChars = 15;

// The links of the closing texts.
constexpr std::string_view kAgainLink = "#1";
constexpr std::string_view kLeaveLink = "#2";
constexpr std::string_view kShareLink = "#3";

// The key joins the two ids with a comma, the separator after which OnLink looks for the
// question's id in a "response:" link.
std::string DescribeAnswer(const std::string& bank_id, const Quiz& question, bool is_right) {
  const std::string key = bank_id + "," + question.id;
  if (question.description.empty()) {
    return is_right ? GetText(Text::AnswerRight, key)
                    : GetText(Text::AnswerWrong, question.answer, key);
  }
  return is_right ? GetText(Text::AnswerRightExplained, key, question.id)
                  : GetText(Text::AnswerWrongExplained, question.answer, key, question.id);
}

// Meant for a finished run, as it asks for the outcome of each question, answered or not.
std::string Summarize(const QuizRun& run) {
  std::string summary = GetText(Text::QuizSummary);
  for (size_t i = 0; i < run.questions().size(); ++i) {
    const Quiz& question = *run.questions()[i];
    const char* const mark = run.IsRight(i) ? "img/complete_yx50.png" : "img/complete_nx50.png";
    summary += GetText(Text::QuizSummaryLine, mark, i + 1, question.id,
                       MakeExcerpt(question.text, kSummaryChars));
  }
  return summary;
}

}  // namespace

std::string ChatQuizUI::GetTitle() const {
  return title_.empty() ? GetText(Text::UntitledQuiz) : title_;
}

void ChatQuizUI::SetBank(std::string bank_id, Mode mode) {
  scored_id_ = bank_id_ = std::move(bank_id);
  mode_ = mode;
}

void ChatQuizUI::SetActivity(std::string bank_id, std::string activity_id) {
  // SetBank writes scored_id_ as well, so the activity's id has to follow it or it would be lost.
  SetBank(std::move(bank_id), Mode::kActivity);
  scored_id_ = std::move(activity_id);
}

void ChatQuizUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  list().get_stops = [this](ListItem& item) { return GetStops(static_cast<QuizBubble&>(item)); };
  list().StackStops();
  list().EnterAtEnd();
  controls_ = {.text = Require<KW_HTMLViewer>("ItemHTML"),
               .photo = Require("PhotoPanel"),
               .option = RequireTemplate("OptionPanel"),
               .play = RequireTemplate("PlayPanel")};
  // The order counts: OnVisibleChanged replaces the entry at index 1, the mark, for quizzes in a
  // room.
  for (const char* name : {"PhotoPanel", "MarkPanel", "NameLabel"}) {
    speaker_.push_back(RequireTemplate(name));
  }
  room_mark_ = RequireTemplate("RoomMarkPanel");
  separator_ = RequireTemplate<KW_Label>("SeparatorLabel");
  separator_->SetCaption(GetText(Text::QuizIsOver));
  list().SetFooter(controls_.text->margin());
  down_button_ = Require("DownPanel");
  down_button_->on_click = [this] { ScrollToEnd(); };
  SetNoDataMessage("empty_quizzes", Text::NoQuestions);
}

void ChatQuizUI::OnVisibleChanged(bool visible) {
  CustomListUI::OnVisibleChanged(visible);
  // A question that was still due belongs to the thread of the earlier visit; the new one starts
  // over with Load.
  seconds_to_question_.reset();
  if (!visible) return;
  if (mode_ == Mode::kRoom) {
    // Members write these, so they don't speak as the program.
    speaker_[1] = room_mark_;
    Require<KW_Label>("NameLabel")->SetCaption(GetText(Text::RoomQuizSpeaker));
  }
  Load();
}

// --- The run ---

void ChatQuizUI::Load() {
  LayoutItems();
  follows_end_ = true;
  Await(getQuizList(*GetGameCenter(), bank_id_), [this](const Reply& reply) {
    if (reply.ok()) return Begin();
    Tell(ExplainFailure(reply, Text::QuizNotLoaded), [this] { SlideBack(DialogResult::kCancel); });
  });
}

void ChatQuizUI::Begin() {
  // GetLoadedQuestions gives what was fetched last, so the run is made only here, once the reply
  // for this bank is in.
  run_ = QuizRun(scored_id_, GetLoadedQuestions());
  if (run_.questions().empty()) return ShowNoData(true);
  if (mode_ == Mode::kRoom) {
    SetTitle(GetGameCenter()->quiz_lists.At(0)->name);
    // SetTitle changes just the string; the bar shows it after GetBars has been asked again.
    UpdateBars();
  }
  const RefPtr<QuizBank> bank = GetGameCenter()->quiz_banks.FindById(bank_id_);
  if (bank && !bank->description.empty()) Say(MarkupLinks(bank->description));
  const std::optional<QuizRun> saved = run_.FindSaved();
  // Without saved answers the quiz starts at once. A finished run goes on to its result without a
  // question to the user, and a partial one lets the user decide.
  if (!saved) return ShowQuestion();
  if (saved->IsOver()) return Resume(*saved);  // its score is still to be sent
  // The other ways place the rows in ShowQuestion or ShowResult. Here the description has to be in
  // place while the box is open.
  PlaceItems();
  ShowMessageBox({.text = GetText(Text::AskResumeQuiz),
                  .buttons = MessageButtons::kYesNo,
                  .on_result = DuringVisit([this, saved](DialogResult answer) {
                    if (answer == DialogResult::kClose) return SlideBack(answer);  // not now
                    // No leads to ShowQuestion with an empty run, which drops the saved answers.
                    // Closing the box keeps them for another visit.
                    answer == DialogResult::kYes ? Resume(*saved) : ShowQuestion();
                  })});
}

void ChatQuizUI::Resume(QuizRun run) {
  run_ = std::move(run);
  // Rebuilds the thread from the answers: with two of five given, the first two questions and
  // their outcomes are added here, and ShowQuestion adds the third.
  for (size_t i = 0; i < run_.answers().size(); ++i) {
    AddQuestion(i).SetAnswer(run_.answers()[i]);
    SayOutcome(i);
  }
  run_.IsOver() ? ShowResult() : ShowQuestion();
  KW_Scrollbar& bar = *GetScrollCtrl().bar();
  bar.SetValue(bar.max());  // past what they know
}

QuizBubble& ChatQuizUI::Say(std::string markup) { return AddItem(controls_, std::move(markup)); }

QuizBubble& ChatQuizUI::AddQuestion(size_t index) {
  const RefPtr<Quiz>& question = run_.questions()[index];
  QuizBubble& bubble = Say(GetText(Text::ThreadQuestion, index + 1, run_.questions().size(),
                                   MarkupLinks(question->text)));
  bubble.SetQuestion(question);
  return bubble;
}

void ChatQuizUI::ShowQuestion() {
  seconds_to_question_.reset();
  // Before the first answer, whatever is saved comes from an earlier run that the user hasn't
  // resumed.
  if (run_.answers().empty()) run_.DropSavedAnswers();
  AddQuestion(run_.answers().size());
  list().LoadPictures();
  PlaceItems();
}

// With the ways to its explanation, and to disagree.
void ChatQuizUI::SayOutcome(size_t index) {
  Say(DescribeAnswer(bank_id_, *run_.questions()[index], run_.IsRight(index)));
}

void ChatQuizUI::CheckAnswer(QuizBubble& bubble, int option) {
  bubble.SetAnswer(option);
  list().BeginAt(nullptr);
  run_.Answer(option);
  // Answer has just added to the run, so the last index is that of this question.
  SayOutcome(run_.answers().size() - 1);
  follows_end_ = true;
  // Returns before the pause is set, since Update would otherwise ask for a question past the last
  // one.
  if (run_.IsOver()) return ShowResult();
  seconds_to_question_ = kSecondsBetweenQuestions;
  PlaceItems();
}

void ChatQuizUI::ShowResult() {
  Say(Summarize(run_));
  // Whoever shares the result says the whole name, of which the bar may show a part only.
  Say(mode_ == Mode::kRoom ? GetText(Text::RoomQuizClosing, EscapeHtml(GetTitle()), run_.GetScore())
                           : GetText(Text::QuizClosing, run_.GetScore()))
      .space_above = separator_->height();
  list().LoadPictures();
  PlaceItems();
  // Sent after the result is in the thread, so the user can read it while the reply is awaited or
  // if it fails.
  SendScore();
}

void ChatQuizUI::Celebrate() {
  // In a room the closing text takes the place of the popup.
  if (mode_ == Mode::kRoom) return;
  const bool is_activity = mode_ == Mode::kActivity;
  result_->SetResult(run_.CountRight(), run_.CountWrong(), run_.GetScore(),
                     is_activity ? std::optional(FindActivityScore(scored_id_)) : std::nullopt);
  ShowDialog(*result_);
}

void ChatQuizUI::SendScore() {
  const bool is_activity = mode_ == Mode::kActivity;
  const int score = run_.GetScore();
  // Stays null outside activities and for a grade without a reward; the call then gets 0 for both
  // count and type.
  const RefPtr<QuizReward> reward = is_activity ? GradeOf(score).FindReward() : nullptr;
  const CallHandle call =
      sendQuizLog(*GetGameCenter(), scored_id_, score, is_activity, reward ? reward->count : 0,
                  reward ? static_cast<int32_t>(reward->type) : 0);
  // Also when the user has left.
  call.Then([run = run_](const Reply& reply) {
    // Works on a copy of the run, as this page may have begun another by then. Without an answer
    // the run stays saved, and the next Begin finds it finished and sends it again.
    if (reply.answered()) run.DropSavedAnswers();
  });
  Await(call, [this, reward](const Reply& reply) {
    // No answer at all can be tried again. A refusal is only explained, because the handler above
    // has already dropped the saved answers.
    if (!reply.answered()) return Confirm(Text::QuizScoreNotSent, [this] { SendScore(); });
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuizScoreNotCounted));
    // The answer doesn't say how many coins and rods the user has now.
    if (reward) getUserData(*GetGameCenter(), "");
    // Comes before the reward list is fetched anew, so that the popup compares with the earlier
    // score and not with this one.
    Celebrate();
    // The next try is compared with this one, too.
    if (mode_ == Mode::kActivity) getQuizRewardList(*GetGameCenter(), scored_id_);
  });
}

// --- The thread ---

void ChatQuizUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  if (!IsVisible()) return;
  if (seconds_to_question_) {
    *seconds_to_question_ -= seconds;
    // Also reached by a tap, which sets the pause to 0. ShowQuestion clears it, so one question is
    // added and not one per update.
    if (*seconds_to_question_ <= 0) ShowQuestion();
    AppRequestRedraw();
  }
  FollowEnd();
}

// The thread grows by new rows and by pictures. It moves along unless the user has scrolled back. A
// question that is taller than the page is shown from its beginning.
void ChatQuizUI::FollowEnd() {
  const UI_ScrollCtrl& scroll = GetScrollCtrl();
  const int end = scroll.bar()->max();
  // The exchange stands first so that the new end is noted even while the user reads further up;
  // otherwise that old growth would count as new once they return.
  if (std::exchange(known_end_, end) != end && follows_end_) {
    const auto& rows = list().items();
    const auto* const newest =
        rows.empty() ? nullptr : static_cast<const QuizBubble*>(rows.back().get());
    const bool is_too_tall = newest && newest->height > context().anchor->control().height();
    is_too_tall ? ScrollToRow(*newest) : ScrollToEnd();
  } else if (!scroll.IsMoving()) {
    // Judged only at rest. During a scroll to the end the value is still below it, which would
    // look as if the user had scrolled back.
    follows_end_ = scroll.bar()->value() >= end;
  }
  // Leaves a third of the button's height below it: one of 60 starts 80 above the bottom, with a
  // gap of 20.
  down_button_->SetTop(context().anchor->control().bottom() - down_button_->height() * 4 / 3);
  down_button_->SetVisible(!follows_end_);
}

// To the middle of the page, or to its top when it is taller than that.
void ChatQuizUI::ScrollToRow(const QuizBubble& bubble) {
  const int page = context().anchor->control().height();
  KW_Scrollbar& bar = *GetScrollCtrl().bar();
  // On a page of 600, a row of 200 at 1000 gives 1000 - 200 = 800 and so stands in the middle. For
  // a row of 800 the minimum is 0, and its top meets the top of the page. The clamp covers rows
  // near either end.
  const int target = std::clamp(bubble.y + std::min(bubble.height - page, 0) / 2, 0, bar.max());
  const int distance = std::abs(target - bar.value());
  GetScrollCtrl().ScrollTo(target, static_cast<float>(2 * std::max(distance, page)));
}

// Relative to the text's corner, the same origin from which GetStops moves the bubble's places
// into the window.
Point ChatQuizUI::GetPointerOn(const QuizBubble& bubble) const {
  const Rect place = list().GetPlace(bubble, *controls_.text);
  return list().pointer() - Point{place.left, place.top};
}

QuizBubble* ChatQuizUI::FindQuestion(std::string_view id) const {
  for (QuizBubble& bubble : items()) {
    if (bubble.question() && bubble.question()->id == id) return &bubble;
  }
  return nullptr;
}

void ChatQuizUI::DrawItem(QuizBubble& bubble, const ItemPainter& painter) {
  if (bubble.space_above > 0) {
    // The height that ShowResult has reserved above its closing row is where the separator goes.
    const int top = painter.GetPlace(*separator_).top - bubble.space_above;
    DrawMovedBy(*separator_, 0, top - separator_->top());
  }
  for (KW_Control* control : speaker_) painter.Draw(control);
  // The pointer is passed on for a pressed row only, so the others draw without one.
  const bool is_pressed = painter.pressed_part() != kNoPart;
  bubble.Draw(painter, is_pressed ? std::optional(GetPointerOn(bubble)) : std::nullopt);
}

std::vector<ItemList::Stop> ChatQuizUI::GetStops(QuizBubble& bubble) const {
  const Rect origin = list().GetPlace(bubble, *controls_.text);
  std::vector<ItemList::Stop> stops;
  for (const Rect& place : bubble.GetPlacesToPress()) {
    const Rect in_window = place.MovedBy(origin.left, origin.top);
    stops.push_back({kFirstOwnPart + static_cast<int>(stops.size()), in_window, in_window});
  }
  // A bubble with nothing to press is still one stop as a whole, so the list of stops is never
  // empty.
  if (stops.empty()) stops.push_back({kWholeItem, list().GetPlace(bubble), origin});
  return stops;
}

void ChatQuizUI::OnItemClick(QuizBubble& bubble, int part) {
  // A tap cuts the pause short. The next Update adds the question, not this handler, which still
  // has the tap itself to deal with.
  if (seconds_to_question_) seconds_to_question_ = 0;
  const Point point = GetPointerOn(bubble);
  if (const std::optional<int> option = bubble.FindOption(point)) {
    CheckAnswer(bubble, *option);
  } else if (bubble.IsOnVideo(point)) {
    VideoPlayDialog::GetInstance().PlayMedia(bubble.question()->video);
  } else {
    OnLink(bubble.FindLink(point));
  }
}

void ChatQuizUI::OnLink(std::string_view link) {
  const auto find_question = [&](char separator) {
    // When the separator is missing, npos + 1 wraps to 0 and the whole link is taken as the id.
    return FindQuestion(link.substr(link.find(separator) + 1));
  };
  // The fixed links are compared before the general '#' case, which would take "#1" for a link to
  // the question with the id 1.
  if (link == kAgainLink) {
    run_.DropSavedAnswers();  // even if their score hasn't arrived
    Load();
  } else if (link == kLeaveLink) {
    SlideBack(DialogResult::kCancel);
  } else if (link == kShareLink) {
    Confirm(GetText(Text::AskShareQuizResult, room_name_), [this] {
      SetParentScreen(nullptr);  // straight to the room, past the list that has led here
      // This result is what lets the opener share the score; the other ways out of the page give
      // kCancel or kClose.
      SlideBack(DialogResult::kOk);
    });
  } else if (link.starts_with('#')) {
    if (const QuizBubble* bubble = find_question('#')) ScrollToRow(*bubble);
  } else if (link.starts_with("response:")) {
    const QuizBubble* const bubble = find_question(',');
    if (!bubble) return;
    // value() needs an answered question. The link comes with the outcome, which is added after
    // SetAnswer, both in CheckAnswer and in Resume.
    response_->SetQuiz(bank_id_, bubble->question(), bubble->answer().value());
    ShowDialog(*response_);
  } else if (link.starts_with("explain:")) {
    const QuizBubble* const bubble = find_question(':');
    if (!bubble) return;
    explanation_->SetText(bubble->question()->description);
    ShowDialog(*explanation_);
  } else if (!link.empty()) {
    // What is left are ordinary links, such as those in a bank's description. A tap beside any
    // link gives an empty one and does nothing.
    OpenLink(std::string(link));
  }
}

}  // namespace quorli
