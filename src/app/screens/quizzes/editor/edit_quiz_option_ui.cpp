/*
 * Edits one question with its explanation, options, right answer and a picture or film. NewQuiz
 * and SetQuiz fill the form and keep its first state in opened_. Submit checks the form and
 * uploads the picked file, and then Send passes opened_ and the result of BuildQuiz to
 * SaveChanges. The answer is the number of an option, so FollowOptions corrects it when the
 * options change. Wherever a picture or film is shown or sent, a newly picked file goes before the
 * saved one.
 */
#include "app/screens/quizzes/editor/edit_quiz_option_ui.h"

#include <algorithm>
#include <vector>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/refusal_text.h"
#include "app/core/upload_progress.h"
#include "app/screens/quizzes/editor/quiz_response_list_ui.h"
#include "app/screens/quizzes/quiz_text.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "platform/video_play_dialog.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

// Submit asks for at least this many options, and a question that already has them keeps its rows
// fixed.
constexpr size_t kFewestOptions = 2;
// What the server takes.
constexpr size_t kMostOptions = 20;

}  // namespace

// Puts the question at the end: after a last number of 7 it gets 8, and in an empty bank, where
// the caller passes 0, it gets 1.
void EditQuizOptionUI::NewQuiz(const std::string& bank_id, float last_seq) {
  const auto question = MakeRef<Quiz>();
  question->bank_id = bank_id;
  question->seq = last_seq + 1;
  SetQuiz(*question);
}

// Fills the form from the question and sets opened_ twice. The first time gives BuildQuiz the id,
// the bank and the order number, which no field shows. The second time, after all fields are
// filled, takes the question as the form returns it, so that blanks trimmed from the texts do not
// count as changes.
void EditQuizOptionUI::SetQuiz(const Quiz& question) {
  opened_ = question;
  text_->SetText(question.text);
  explanation_->SetText(question.description);
  // Responses and saved answers name options by their numbers, so those stay.
  has_fixed_options_ = question.options.size() >= kFewestOptions;
  options_->SetOptions(GetOptionTexts(question), has_fixed_options_ ? OptionGrid::Mode::kFixedRows
                                                                    : OptionGrid::Mode::kGrowing);
  answer_->SetValue(question.answer);
  // A file left from the question before would otherwise take the place of the saved picture, here
  // and in the opened_ built below.
  picked_.Clear();
  saved_picture_->SetImagePath(question.image);
  saved_picture_->LoadImage();
  saved_video_ = question.video;
  opened_ = BuildQuiz();
}

void EditQuizOptionUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  text_ = Require<KW_RichEdit>("QuizEdit");
  explanation_ = Require<KW_RichEdit>("ExplainEdit");
  for (KW_RichEdit* edit : {text_, explanation_}) {
    edit->on_text_changed = [this, edit] { FitEditToText(*edit); };
  }
  BindOptions();
  BindPicture();
  responses_button_ = Require<KW_Button>("ResponseLabel");
  // The ids are read at the click, so one binding serves whichever question is open.
  responses_button_->on_click = [this] {
    responses_->SetQuiz(opened_.bank_id, opened_.id);
    SlideOutTo(*responses_);
  };
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("CancelButton", [this] { Discard([this] { SlideBack(); }); });
}

void EditQuizOptionUI::BindOptions() {
  options_.emplace(*this, kMostOptions);
  answer_.emplace(*this, Text::RightAnswer);
  // The choices are made when they are asked for, and so match the options as typed at that
  // moment.
  answer_->get_choices = [this] { return NumberOptions(options_->GetOptions()); };
  answer_->when_empty = Text::EnterQuizOptions;
  // Values count from 1, so value 3 is the option at index 2. The text is remembered because the
  // number can shift.
  answer_->on_chosen = [this] { chosen_text_ = options_->GetOptions()[answer_->value() - 1]; };
  options_->on_text_changed = options_->on_removed = [this] { FollowOptions(); };
  options_->on_empty_left = [this] {
    Tell(Text::QuizOptionIsEmpty, [this] { options_->Focus(); });
  };
}

// Empty rows have no number, so typing can change the number of an option as removing others does.
void EditQuizOptionUI::FollowOptions() {
  if (answer_->value() == MenuField::kNone) return;
  const std::vector<std::string> options = options_->GetOptions();
  // In a growing list the chosen option is found again by its text. If the third of three options
  // is chosen and the first is removed, the value goes from 3 to 2. If the text is no longer
  // there, as after typing in the chosen option itself, the answer becomes empty and has to be
  // chosen again. Of equal texts the first is taken.
  const auto chosen = std::ranges::find(options, chosen_text_);
  const bool is_there = !has_fixed_options_ && chosen != options.end();
  answer_->SetValue(is_there ? static_cast<int>(chosen - options.begin()) + 1 : MenuField::kNone);
}

void EditQuizOptionUI::BindPicture() {
  picked_.takes_videos = true;
  KW_Control* const panel = Require("QuizPicPanel");
  KW_Control* const play = Require("PlayPanel");
  KW_Control* const remove = Require("DeletePicPanel");
  panel->on_after_draw = [this, panel] { DrawPicture(*panel); };
  OnClick("PicButton", [this] { picked_.Pick(); });
  play->on_click = [this] {
    VideoPlayDialog& player = VideoPlayDialog::GetInstance();
    // A picked film plays from its path on the device, and a saved one through the player's media
    // call.
    picked_.IsSet() ? player.Play(picked_.video_path()) : player.PlayMedia(saved_video_);
  };
  // Clears the picked file and both saved ones, since after clearing the picked file alone the
  // saved picture or film would show again.
  remove->on_click = [this] {
    picked_.Clear();
    saved_picture_->SetImagePath("");
    saved_video_.clear();
  };
  // Makes the saved picture and film part of the form's input, so that removing them counts as a
  // change.
  AddInput([this] { return saved_picture_->image_path + saved_video_; });
  // The handler is not told which image has come, so it tries to load its own each time.
  Listen(UIEventId::kImageDownloaded, [this] { saved_picture_->LoadImage(); });
  EachFrame([this, play, remove](float) {
    const bool has_film = !GetVideo().empty();
    // The optional is tested, not its number, so a progress of 0 hides the play button too.
    play->SetVisible(has_film && !picked_.GetFilmProgress());
    remove->SetVisible(picked_.IsSet() || !saved_picture_->image_path.empty() || has_film);
  });
}

std::optional<PageBars> EditQuizOptionUI::GetBars() {
  return PageBars{IsNew() ? Text::NewQuestion : Text::EditQuestion};
}

void EditQuizOptionUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  saved_picture_->LoadImage();  // it may have come before the screen listened
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  for (KW_RichEdit* edit : {text_, explanation_}) FitEditToText(*edit);
  SetScrollBar(bar);
  ShowResponseCount();
  // Coming back from the responses keeps the scroll position and starts no new call, but the count
  // above is renewed, since responses may have been read there.
  if (IsReturning()) return;
  bar->SetValue(bar->min());
  // A new question has no responses to ask for, so the user can start typing.
  if (IsNew()) return text_->SetFocus();
  Await(getQuizResponse(*GetGameCenter(), opened_.bank_id, opened_.id),
        [this](const Reply&) { ShowResponseCount(); });
}

// A picked file decides alone: if it has no film, the result is empty even when a saved film
// exists.
const std::string& EditQuizOptionUI::GetVideo() const {
  return picked_.IsSet() ? picked_.video_path() : saved_video_;
}

void EditQuizOptionUI::DrawPicture(KW_Control& panel) const {
  Bitmap* const picture = picked_.IsSet() ? picked_.bitmap() : saved_picture_->bitmap;
  if (!picture) return;
  DrawRoundImage(panel.bounds(), 0, picture, look::kWhite.WithAlpha(panel.opacity()), kCardCorner);
  // The progress is drawn over the picture, in the place and with the bitmap of CirclePanel.
  if (const std::optional<int> progress = picked_.GetFilmProgress()) {
    const auto& disc = *Require<KW_BitPanel>("CirclePanel");
    DrawUploadProgress(disc.bounds(), *progress, *disc.glyph().bitmap, panel.opacity());
  }
}

// Counts the unread responses only. The store has a single list, which can still be that of
// another question, so the button appears only if the list's subject is the question opened here.
void EditQuizOptionUI::ShowResponseCount() {
  const GCArray<QuizResponse>& responses = GetGameCenter()->quiz_responses;
  const auto unread =
      std::ranges::count_if(responses, [](const auto& response) { return !response->read_flag; });
  responses_button_->SetCaption(GetText(Text::QuizResponseCount, unread));
  responses_button_->SetVisible(unread > 0 && responses.subject == opened_.id);
}

void EditQuizOptionUI::Submit() {
  const size_t options = options_->GetOptions().size();
  // One limit holds for the text and the explanation alike, so testing the longer one covers both.
  // The size is in bytes, and a letter can take several.
  const size_t longest_text = std::max(text_->text().size(), explanation_->text().size());
  // Each row pairs a condition that must hold with the message for when it does not. An empty
  // option matters only among fixed rows, where leaving it out would shift the numbers after it;
  // in a growing list empty rows are simply skipped.
  if (!CheckForm({{!TrimBlanks(text_->text()).empty(), Text::EnterQuestion},
                  {longest_text <= kMostQuizTextBytes, Text::QuizTextTooLong},
                  {!has_fixed_options_ || !options_->HasEmptyOption(), Text::QuizOptionIsEmpty},
                  {options >= kFewestOptions, Text::EnterQuizOptions},
                  {answer_->value() != MenuField::kNone, Text::ChooseRightAnswer}})) {
    return;
  }
  // The input is remembered as it was at the tap, because the form stays open to changes during
  // the upload. An unchanged form is sent right away; after a change the user gets a notice and
  // submits again.
  picked_.Upload([this, input = GetInput()] {
    // Whoever has gone on with the form, or wants to leave it, decides when it is ready.
    const bool is_ready = TakesInput() && GetInput() == input;
    is_ready ? Send() : ShowNotice(Text::QuizFileIsUploaded);
  });
}

// Puts a question together from the form without changing the form or opened_. It serves both as
// the first state in SetQuiz and as the new state in Send.
Quiz EditQuizOptionUI::BuildQuiz() const {
  Quiz quiz;
  quiz.id = opened_.id;
  quiz.bank_id = opened_.bank_id;
  quiz.seq = opened_.seq;
  quiz.text = TrimBlanks(text_->text());
  quiz.description = TrimBlanks(explanation_->text());
  quiz.answer = answer_->value();
  for (const std::string& text : options_->GetOptions()) {
    const auto option = MakeRef<QuizOption>();
    option->text = text;
    quiz.options.Add(option);
  }
  quiz.image = picked_.IsSet() ? picked_.image_url() : saved_picture_->image_path;
  // The film's path only tells whether there is one; for a picked film it is the uploaded address
  // that is sent, so the upload has to be finished before. A picked picture without a film leaves
  // this empty, which drops the saved film.
  if (!GetVideo().empty()) quiz.video = picked_.IsSet() ? picked_.content_url() : saved_video_;
  return quiz;
}

// After a failure the form and opened_ stay as they are, so another try compares with the same
// first state. On success the kOk lets the screen that opened the editor act on the saved
// question.
void EditQuizOptionUI::Send() {
  Await(SaveChanges(opened_, BuildQuiz()), [this](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuestionNotSaved));
    ShowNotice(Text::QuestionSaved);
    SlideBack(DialogResult::kOk);
  });
}

}  // namespace quorli
