#pragma once

#include <optional>
#include <string>

#include "app/backend/edits.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_Edit;

// Creates a deck, or renames one.
class EditStudyCardTitleUI final : public CustomUI {
 public:
  // Null for a new deck.
  void SetCard(const StudyCardList* deck, std::string channel_id);
  // Of the deck that it has created, if it has.
  const std::string& created_id() const { return created_id_; }

  const char* GetClassName() const override { return "EditStudyCardTitleUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void Submit();

  Opened<StudyCardList> opened_;
  std::string channel_id_;
  std::string created_id_;
  KW_Edit* name_ = nullptr;
};

}  // namespace quorli
