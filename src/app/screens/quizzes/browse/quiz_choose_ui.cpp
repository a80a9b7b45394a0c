/*
 * Lists the banks of one type, or the activities, as picture cards and leads from a card to the
 * screen that runs the quiz. ShowBanks or ShowActivities sets type_id_, which then picks both the
 * call that fetches the list and the records that fill it. The activity_id of each item decides
 * what a tap does: a bank asks for a confirmation, an activity opens the record dialog, and both
 * go on to Start. BindControls finds the template controls, which the drawing methods place and
 * paint anew for each card.
 */
#include "app/screens/quizzes/browse/quiz_choose_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/screens/quizzes/browse/quiz_record_ui.h"
#include "app/screens/quizzes/exam/quiz_list_ui.h"
#include "app/screens/quizzes/grade.h"
#include "app/screens/quizzes/quiz_text.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/look.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

// The position picks one of four backgrounds in turn: positions 0, 1, 2, 3 and 4 give styles 1, 2,
// 3, 4 and 1. A score that reaches the lowest score of the last grade gets the perfect background
// instead, whatever its position.
Bitmap* GetBackground(const QuizChoiceItem& item) {
  constexpr int kStyles = 4;
  const bool is_perfect = item.score >= kGrades.back().lowest_score;
  return BitmapCache::Get().Find(
      is_perfect ? GetText(Text::PerfectBankBackground)
                 : GetText(Text::QuizBankBackground, item.position % kStyles + 1));
}

}  // namespace

void QuizChooseUI::ShowBanks(std::string type_id, std::string title) {
  type_id_ = std::move(type_id);
  title_ = std::move(title);
}

// The empty type id is the mark by which the source and FillItems choose the activities.
void QuizChooseUI::ShowActivities() { ShowBanks("", GetText(Text::QuizActivities)); }

void QuizChooseUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  RequireTemplate("RightPanel");
  card_ = RequireTemplate("CardPanel");
  medal_ = RequireTemplate("GradePanel");
  stars_ = RequireTemplate<KW_BitPanel>("ScorePanel");
  for (const char* name : {"TitlePanel", "ScoreBasePanel"}) {
    AddMark(name, [](const QuizChoiceItem&) { return true; });
  }
  AddLabel("QuizTitleLabel", &QuizChoiceItem::name);
  AddLabel("DetailsLabel", &QuizChoiceItem::details);
  AddButton(kExam, "ExamButton",
            [](const QuizChoiceItem& item) { return item.activity_id.empty(); });
  SetNoDataMessage("empty_quizzes", Text::NoQuizzes, Text::NoQuizzesHint);
  // The source reads type_id_ when it runs, not when it is bound, so one binding serves both kinds
  // of list.
  SetSource([this] {
    GameCenter& store = *GetGameCenter();
    return type_id_.empty() ? getQuizActivityList(store) : getQuizBankList(store, type_id_);
  });
}

void QuizChooseUI::FillItems() {
  const GameCenter& store = *GetGameCenter();
  if (!type_id_.empty()) {
    for (const RefPtr<QuizBank>& bank : store.quiz_banks) {
      AddCard(bank->id, bank->name, FindBankScore(bank->id)).details = DescribeBank(*bank);
    }
    return;
  }
  for (const RefPtr<QuizActivity>& activity : store.quiz_activities) {
    QuizChoiceItem& item =
        AddCard(activity->bank_id, activity->name, FindActivityScore(activity->id));
    item.activity_id = activity->id;
    item.details = FormatDay(Text::QuizActivityEnd, activity->end_time);
  }
}

// Sets what banks and activities have in common; the caller adds the details, and for an activity
// its id, through the returned reference.
QuizChoiceItem& QuizChooseUI::AddCard(const std::string& bank_id, const std::string& name,
                                      int score) {
  QuizChoiceItem& item = AddItem();
  item.bank_id = bank_id;
  item.name = name;
  item.score = score;
  item.position = static_cast<int>(item_count()) - 1;
  // Odd positions form the right column. With the card template at 10 and RightPanel at 170, cards
  // 1, 3 and 5 move by 160.
  if (item.position % 2 == 1) item.x = Require("RightPanel")->left() - card_->left();
  return item;
}

// Paints in layers: the background has to come before the labels of the base class, and the shade
// of a pressed card after everything else.
void QuizChooseUI::DrawItem(QuizChoiceItem& item, const ItemPainter& painter) {
  const Rect card = painter.GetPlace(*card_);
  DrawRoundImage(card, 0, GetBackground(item), look::kWhite.WithAlpha(card_->opacity()),
                 kBubbleCorner);
  CustomListUI::DrawItem(item, painter);
  if (item.score != 0) DrawScore(item.score, painter);
  if (painter.pressed_part() == kWholeItem) FillRoundRect(card, 0, look::kPress, kBubbleCorner);
}

// The row of stars is cut, not squeezed, because the picture's part and the control's width shrink
// by the same share. With 3 of 5 stars and a width of 100, uv.width is 0.6 and the width 60. The
// width is multiplied before it is divided, since 3 / 5 alone would give 0 in whole numbers.
void QuizChooseUI::DrawScore(int score, const ItemPainter& painter) {
  const Grade& grade = GradeOf(score);
  DrawBitmapInRect(painter.GetPlace(*medal_), grade.GetMedal(), nullptr, card_->opacity(),
                   Fit::kInside);
  const int width = stars_->width();
  const int most = kGrades.back().stars;
  stars_->glyph().uv.width = static_cast<float>(grade.stars) / static_cast<float>(most);
  stars_->SetWidth(width * grade.stars / most);
  painter.Draw(stars_);
  // The control is shared by all cards, so without this the next one would start from the narrowed
  // width.
  stars_->SetWidth(width);
}

void QuizChooseUI::OnItemClick(QuizChoiceItem& item, int part) {
  if (part == kExam) {
    exam_->SetBank(item.bank_id, item.name);
    return SlideOutTo(*exam_);
  }
  // The reference keeps the item alive until the dialog is answered, even if the list is filled
  // anew meanwhile.
  const auto start = [this, chosen = RefPtr(&item)] { Start(*chosen); };
  if (item.activity_id.empty()) {
    return Confirm(GetText(Text::AskStartQuiz, Shorten(item.name)), start);
  }
  // The activity must be set before the dialog is shown, as becoming visible makes it ask for the
  // rewards by that id.
  record_->SetActivity(item.activity_id, item.name);
  ShowDialog(*record_, start);
}

void QuizChooseUI::Start(const QuizChoiceItem& item) {
  thread_->SetTitle(item.name);
  if (item.activity_id.empty()) {
    thread_->SetBank(item.bank_id, ChatQuizUI::Mode::kBank);
  } else {
    thread_->SetActivity(item.bank_id, item.activity_id);
  }
  SlideOutTo(*thread_);
}

}  // namespace quorli
