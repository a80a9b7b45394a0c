#pragma once

#include <optional>
#include <string>

#include "app/backend/records/quiz.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class EditStudyCardUI;

struct DeckPageItem : ItemInfo {
  const RefCountable* GetRecord() const override { return card.get(); }

  RefPtr<StudyCardContentList> card;
  float page = 0;  // a drag changes this, and the server's answer the record
};

// The pages of a deck, to be opened, dragged and deleted.
class EditStudyCardContentListUI final : public CustomListUI<DeckPageItem> {
 public:
  // Read-only pages can only be opened and looked at.
  void SetCard(const StudyCardList& deck, bool is_read_only = false);

  const char* GetClassName() const override { return "EditStudyCardContentListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  enum Part { kDelete = kFirstOwnPart };

  void FillItems() override;
  void DrawItem(DeckPageItem& item, const ItemPainter& painter) override;
  void OnItemClick(DeckPageItem& item, int part) override;
  // Null for a new one.
  void Edit(const StudyCardContentList* card);

  std::string deck_id_;
  bool is_read_only_ = false;
  KW_Control* thumbnail_ = nullptr;
  LazyScreen<EditStudyCardUI> editor_{*this};
};

}  // namespace quorli
