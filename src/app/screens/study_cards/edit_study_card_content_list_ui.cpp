/*
 * Lists the pages of one deck by their page value and opens, moves or deletes them. SetCard only
 * notes the deck; the source set in BindControls fetches its pages into the GameCenter store, and
 * FillItems makes the items from there. Changes go to the server as calls, and the read-only flag
 * leaves out the buttons for adding and deleting.
 */
#include "app/screens/study_cards/edit_study_card_content_list_ui.h"

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/screens/quizzes/editor/list_changes.h"
#include "app/screens/quizzes/quiz_text.h"
#include "app/screens/study_cards/card_wallpaper.h"
#include "app/screens/study_cards/edit_study_card_ui.h"
#include "kit/base/date_time.h"
#include "kit/ui/look.h"
#include "texts/study_cards.h"

namespace quorli {

void EditStudyCardContentListUI::SetCard(const StudyCardList& deck, bool is_read_only) {
  is_read_only_ = is_read_only;
  deck_id_ = deck.id;
}

void EditStudyCardContentListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  thumbnail_ = RequireTemplate("WallpaperPanel");
  AddButton(kDelete, "DeleteButton", [this](const DeckPageItem&) { return !is_read_only_; });
  EnableDragOrder(&DeckPageItem::page, [this](DeckPageItem& item, float page) {
    item.page = page;
    AwaitNewOrder(*this, updateStudyCardPage(*GetGameCenter(), item.card->id, deck_id_, page));
  });
  SetNoDataMessage("empty_cards", Text::NoCards, Text::NoCardsHint);
  SetSource([this] { return getStudyCardContentList(*GetGameCenter(), deck_id_); });
}

std::optional<PageBars> EditStudyCardContentListUI::GetBars() {
  if (is_read_only_) return PageBars{Text::DeckPages};
  return PageBars{Text::DeckPages, {{OptionButton::kNew, [this] { Edit(nullptr); }}}};
}

void EditStudyCardContentListUI::FillItems() {
  for (const RefPtr<StudyCardContentList>& card : GetGameCenter()->study_card_pages) {
    DeckPageItem& item = AddItem();
    item.card = card;
    item.page = card->page;
    item.text = MakeExcerpt(card->title);
    item.button = is_read_only_ ? ItemButton::kNone : ItemButton::kWorks;
  }
  // Equal page values fall back to the creation time, so the order is settled for them too.
  SortItems([](const DeckPageItem& a, const DeckPageItem& b) {
    return a.page != b.page ? a.page < b.page : IsEarlier(a.card->create_time, b.card->create_time);
  });
  int number = 0;
  // Numbers come after sorting and count positions, so page values 1, 2.5 and 7 read as 1, 2 and
  // 3.
  for (DeckPageItem& item : items()) item.left_text = GetText(Text::DeckPageNumber, ++number);
}

void EditStudyCardContentListUI::DrawItem(DeckPageItem& item, const ItemPainter& painter) {
  CustomListUI::DrawItem(item, painter);
  const CardWallpaper wallpaper(item.card->wallpaperId);
  // White leaves a picture's colours as they are; a plain card gives its background colour
  // instead.
  const Color tint = wallpaper.picture ? look::kWhite : wallpaper.background;
  DrawRoundImage(painter.GetPlace(*thumbnail_), 0, wallpaper.picture,
                 tint.WithAlpha(thumbnail_->opacity()), kCardCorner);
}

void EditStudyCardContentListUI::OnItemClick(DeckPageItem& item, int part) {
  if (part == kWholeItem) {
    Edit(item.card.get());
  } else if (part == kDelete) {
    // The id is copied, since the item may be gone by the time the user answers.
    ConfirmLoss(GetText(Text::AskDeleteCard, Shorten(item.card->title)),
                [this, id = item.card->id] {
                  AwaitDeletion(*this, removeStudyCardContent(*GetGameCenter(), id));
                });
  }
}

void EditStudyCardContentListUI::Edit(const StudyCardContentList* card) {
  // One editor serves all the pages, so its content is set before each opening.
  editor_->SetContent(card, deck_id_, is_read_only_);
  SlideOutTo(*editor_);
}

}  // namespace quorli
