#pragma once

#include <optional>
#include <string>

#include "app/backend/records/quiz.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class EditStudyCardContentListUI;
class EditStudyCardTitleUI;
class EvaluateUI;
class StudyCardViewUI;

struct DeckItem : ItemInfo {
  const RefCountable* GetRecord() const override { return deck.get(); }

  RefPtr<StudyCardList> deck;
  float sort = 0;  // a drag changes this, and the server's answer the record
};

// Five characters for a BitLabel, "1" for each full star of an average rating.
std::string FormatStars(float rating);

// The decks of a channel: to be read and rated, or to be made, renamed, ordered and deleted.
class EditStudyCardListUI final : public CustomListUI<DeckItem> {
 public:
  enum class Mode { kView, kEdit };
  // Whoever may edit can switch between the modes.
  void SetChannel(std::string channel_id, Mode mode, bool may_edit = true);

  const char* GetClassName() const override { return "EditStudyCardListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  enum Part { kMore = kFirstOwnPart };

  void SwitchTo(Mode mode);
  void FillItems() override;
  void OnItemClick(DeckItem& item, int part) override;
  void Read(const std::string& deck_id);
  void AskForRating(const std::string& deck_id);
  void EditPages(const StudyCardList& deck);
  // Null for a new one.
  void EditName(const StudyCardList* deck);
  void Delete(const StudyCardList& deck);

  std::string channel_id_;
  Mode mode_ = Mode::kView;
  bool may_edit_ = false;
  LazyScreen<EditStudyCardTitleUI> name_editor_{*this};
  LazyScreen<EditStudyCardContentListUI> pages_{*this};
  LazyScreen<StudyCardViewUI> viewer_{*this};
  LazyScreen<EvaluateUI> rating_{*this};
};

}  // namespace quorli
