/*
 * Shows a channel's decks in one of two modes: a tap reads the deck in the view mode, which may
 * end in a rating, and leads to its pages in the edit mode. SetChannel comes first, as the calls
 * use its channel id. Decks are read from the GameCenter store once a call has filled it, and
 * follow-up steps run in the callback of the step before.
 */
#include "app/screens/study_cards/edit_study_card_list_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/core/dialogs/evaluate_ui.h"
#include "app/core/refusal_text.h"
#include "app/screens/quizzes/editor/list_changes.h"
#include "app/screens/quizzes/quiz_text.h"
#include "app/screens/study_cards/edit_study_card_content_list_ui.h"
#include "app/screens/study_cards/edit_study_card_title_ui.h"
#include "app/screens/study_cards/study_card_view_ui.h"
#include "kit/base/date_time.h"
#include "texts/common.h"
#include "texts/study_cards.h"

namespace quorli {

std::string FormatStars(float rating) {
  std::string stars;
  // A star is full from just over its half: 3.7 passes 0.5, 1.5, 2.5 and 3.5 and gives "11110",
  // while exactly 2.5 gives "11000".
  for (const float threshold : {0.5f, 1.5f, 2.5f, 3.5f, 4.5f}) {
    stars += rating > threshold ? '1' : '0';
  }
  return stars;
}

void EditStudyCardListUI::SetChannel(std::string channel_id, Mode mode, bool may_edit) {
  channel_id_ = std::move(channel_id);
  mode_ = mode;
  may_edit_ = may_edit;
}

void EditStudyCardListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddLabel("StarLabel", [](const DeckItem& item) { return FormatStars(item.deck->difficulty); });
  AddButton(kMore, "MoreButton", [this](const DeckItem&) { return mode_ == Mode::kEdit; });
  EnableDragOrder(&DeckItem::sort, [this](DeckItem& item, float sort) {
    item.sort = sort;
    AwaitNewOrder(*this, updateStudyCardListSort(*GetGameCenter(), item.deck->id, sort));
  });
  SetSource([this] { return getStudyCardList(*GetGameCenter(), channel_id_); });
}

std::optional<PageBars> EditStudyCardListUI::GetBars() {
  PageBars bars{Text::StudyCards};
  if (mode_ == Mode::kEdit) {
    bars.buttons = {{OptionButton::kAction, [this] { SwitchTo(Mode::kView); }, Text::Done},
                    {OptionButton::kNew, [this] { EditName(nullptr); }}};
  } else if (may_edit_) {
    bars.buttons = {{OptionButton::kEdit, [this] { SwitchTo(Mode::kEdit); }}};
  }
  return bars;
}

// The mode decides both the bars and the buttons of the items, so both are made anew.
void EditStudyCardListUI::SwitchTo(Mode mode) {
  mode_ = mode;
  UpdateBars();
  RefreshItems();
}

void EditStudyCardListUI::FillItems() {
  const bool is_editing = mode_ == Mode::kEdit;
  SetNoDataMessage("empty_cards", Text::NoDecks,
                   is_editing ? Text::NoDecksEditHint : Text::NoDecksHint);
  for (const RefPtr<StudyCardList>& deck : GetGameCenter()->study_cards) {
    DeckItem& item = AddItem();
    item.deck = deck;
    item.sort = deck->sort;
    item.text = MakeExcerpt(deck->name);
    item.button = is_editing ? ItemButton::kWorks : ItemButton::kNone;
  }
  SortItems([](const DeckItem& a, const DeckItem& b) {
    return a.sort != b.sort ? a.sort < b.sort : IsEarlier(a.deck->create_time, b.deck->create_time);
  });
}

void EditStudyCardListUI::OnItemClick(DeckItem& item, int part) {
  // The menu's actions run later, so they hold the deck itself; the item may have been replaced by
  // then.
  const RefPtr<StudyCardList> deck = item.deck;
  if (part == kWholeItem) {
    mode_ == Mode::kView ? Read(deck->id) : EditPages(*deck);
  } else if (part == kMore) {
    ShowMenu({{Text::EditDeckPages, [this, deck] { EditPages(*deck); }},
              {Text::RenameDeck, [this, deck] { EditName(deck.get()); }},
              {Text::DeleteDeck, [this, deck] { Delete(*deck); }}},
             deck->name);
  }
}

// --- Reading ---

void EditStudyCardListUI::Read(const std::string& deck_id) {
  GameCenter& store = *GetGameCenter();
  Await(getStudyCardContentList(store, deck_id), [this, &store, deck_id](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::DeckNotLoaded));
    if (store.study_card_pages.empty()) return ShowNotice(Text::DeckIsEmpty);
    // The reply tells whether the deck is rated already. Without that data it counts as not rated,
    // so the question can still come.
    const bool is_rated = reply.Data<bool>() && *reply.Data<bool>();
    // The viewer gets a snapshot, as the store's pages are shared and a call for another deck
    // fills them anew.
    viewer_->SetPages(store.study_card_pages.Snapshot());
    ShowDialog(*viewer_, [this, deck_id, is_rated](DialogResult) {
      // The user is asked to rate only after reaching the end, and not for a deck already rated.
      if (viewer_->HasReachedEnd() && !is_rated) AskForRating(deck_id);
    });
  });
}

void EditStudyCardListUI::AskForRating(const std::string& deck_id) {
  // The dialog is reused, so the score given to the last deck is cleared first.
  rating_->SetScore(0);
  ShowDialog(*rating_, [this, deck_id] {
    Await(evaluateStudyCardList(*GetGameCenter(), deck_id, rating_->GetScore()),
          [this](const Reply& reply) {
            ShowNotice(DescribeOutcome(reply, Text::DeckRated, Text::DeckNotRated));
          });
  });
}

// --- Editing ---

void EditStudyCardListUI::EditPages(const StudyCardList& deck) {
  pages_->SetCard(deck);
  SlideOutTo(*pages_);
}

void EditStudyCardListUI::EditName(const StudyCardList* deck) {
  name_editor_->SetCard(deck, channel_id_);
  if (deck) return SlideOutTo(*name_editor_);
  // A new deck is known here only by its id, so the list is loaded again to get its record, and
  // then its pages open. The reply itself is not looked at: if the id is not found, the user stays
  // on this list.
  SlideOutTo(*name_editor_, [this] {
    Await(getStudyCardList(*GetGameCenter(), channel_id_), [this](const Reply&) {
      const auto created = GetGameCenter()->study_cards.FindById(name_editor_->created_id());
      if (created) EditPages(*created);
    });
  });
}

void EditStudyCardListUI::Delete(const StudyCardList& deck) {
  // Only the id is kept for the answer, as the deck is a reference that may not last until then.
  ConfirmLoss(GetText(Text::AskDeleteDeck, Shorten(deck.name)), [this, id = deck.id] {
    AwaitDeletion(*this, removeStudyCard(*GetGameCenter(), id));
  });
}

}  // namespace quorli
