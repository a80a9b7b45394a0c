/*
 * Shows the types of quiz as cards below a carousel of announcements. The mode decides which types
 * are fetched, the title, and whether there are announcements and an activities card. FillItems
 * gives the carousel its content before it adds cards, because the first card leaves room for the
 * carousel's height, and Update keeps the carousel moving along with the list. A card leads to the
 * list of banks or activities, an announcement to a quiz, the activities or a link.
 */
#include "app/screens/quizzes/browse/quiz_type_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/links.h"
#include "app/screens/quizzes/browse/quiz_choose_ui.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr int kStyles = 4;

}  // namespace

void QuizTypeUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  carousel_.emplace(*this);
  carousel_->on_tap = [this](const QuizAnnouncement& tapped) { OpenAnnounced(tapped); };
  card_ = RequireTemplate("CardPanel");
  // Index 0 serves the odd styles and index 1 the even ones, as DrawItem chooses them.
  arrangements_[0] = {RequireTemplate("LeftImage"), RequireTemplate<KW_Label>("RightNameLabel")};
  arrangements_[1] = {RequireTemplate("RightImage"), RequireTemplate<KW_Label>("LeftNameLabel")};
  for (const Arrangement& arrangement : arrangements_) arrangement.name->SetTextColor(look::kWhite);
  SetNoDataMessage("empty_quizzes", Text::NoQuizzes, Text::NoQuizzesHint);
  SetSource([this] { return Fetch(); });
  // The announcements have a call of their own beside the list's source, so their answer has to be
  // followed separately.
  Follow({UIEventId::kQuizAnnouncementListAnswered});
}

// The list gets only the handle of the call for the types; the one for the announcements runs
// beside it.
CallHandle QuizTypeUI::Fetch() {
  if (mode_ == Mode::kKnowledge) getQuizAnnouncementList(*GetGameCenter());
  return getQuizTypeList(*GetGameCenter(), static_cast<int32_t>(mode_));
}

std::optional<PageBars> QuizTypeUI::GetBars() {
  return PageBars{mode_ == Mode::kLessons ? Text::StudyQuizzes : Text::Quizzes};
}

void QuizTypeUI::FillItems() {
  const GameCenter& store = *GetGameCenter();
  // Until there are types, the announcements and the activities card are held back, so the list
  // stays empty instead of showing a lone card.
  const bool has_extras = mode_ == Mode::kKnowledge && !store.quiz_types.empty();
  carousel_->SetAnnouncements(has_extras ? store.quiz_announcements.Snapshot()
                                         : std::vector<RefPtr<QuizAnnouncement>>());
  if (has_extras) AddCard("", GetText(Text::QuizActivities));
  for (const RefPtr<QuizType>& type : store.quiz_types) AddCard(type->id, type->name);
}

void QuizTypeUI::AddCard(std::string type_id, std::string name) {
  QuizTypeItem& item = AddItem();
  item.type_id = std::move(type_id);
  item.name = std::move(name);
  item.position = static_cast<int>(item_count()) - 1;
  // The space scrolls with the list, and is 0 when the carousel is hidden.
  if (item.position == 0) item.space_above = carousel_->GetHeight();
}

// To a quiz, as links in posts do, or without its id to the activities.
void QuizTypeUI::OpenAnnounced(const QuizAnnouncement& announcement) {
  // With "quiz:42" the bank "42" opens, and "quiz:" alone leads to the activities. Other links are
  // opened outside, and an empty one does nothing.
  constexpr std::string_view kQuiz = "quiz:";
  const std::string& link = announcement.url;
  if (!link.starts_with(kQuiz)) {
    if (!link.empty()) OpenLink(link, /*outside=*/true);
  } else if (link == kQuiz) {
    banks_->ShowActivities();
    SlideOutTo(*banks_);
  } else {
    quiz_->SetTitle(announcement.title);
    quiz_->SetBank(link.substr(kQuiz.size()), ChatQuizUI::Mode::kBank);
    SlideOutTo(*quiz_);
  }
}

void QuizTypeUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  // The carousel is not an item of the list, so it has to follow the scrolling by itself: a card
  // top of 100 and a bar value of 30 put it at 70.
  carousel_->MoveTo(card_->top() - GetScrollCtrl().bar()->value());
}

// The style starts at an offset that depends on the mode. For knowledge, positions 0, 1 and 2 give
// styles 4, 1 and 2; for lessons, they give 3, 4 and 1.
void QuizTypeUI::DrawItem(QuizTypeItem& item, const ItemPainter& painter) {
  // The last style, with the cup, is that of the activities.
  const int style = (item.position + (mode_ == Mode::kKnowledge ? 3 : 2)) % kStyles + 1;
  // Neighbouring cards differ in style by one, so they take different sides. This also holds from
  // style 4 to style 1, because the number of styles is even.
  const auto& [figure, name] = arrangements_[(style - 1) % 2];
  BitmapCache& pictures = BitmapCache::Get();
  const Rect card = painter.GetPlace(*card_);
  DrawRoundImage(card, 0, pictures.Find(GetText(Text::QuizTypeBackground, style)),
                 look::kWhite.WithAlpha(card_->opacity()), kCardCorner);
  DrawBitmapInRect(painter.GetPlace(*figure), pictures.Find(GetText(Text::QuizTypeFigure, style)),
                   nullptr, card_->opacity(), Fit::kInside);
  painter.DrawText(name, item.name);
  if (painter.pressed_part() != kNoPart) FillRoundRect(card, 0, look::kPress, kCardCorner);
}

void QuizTypeUI::OnItemClick(QuizTypeItem& item, int part) {
  item.type_id.empty() ? banks_->ShowActivities() : banks_->ShowBanks(item.type_id, item.name);
  SlideOutTo(*banks_);
}

}  // namespace quorli
