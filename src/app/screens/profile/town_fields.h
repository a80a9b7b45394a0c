#pragma once

#include "app/core/lazy_screen.h"
#include "app/core/option_list_ui.h"

namespace quorli {

class KW_EditBase;

// The city and the district of an address form. Each is chosen from a list.
class TownFields {
 public:
  explicit TownFields(UI& form) : list_(form) {}

  void Bind(KW_EditBase& city, KW_EditBase& district);
  void AskForCity();
  // Nothing happens as long as there is no city.
  void AskForDistrict();
  // For OnChildHidden.
  void TakeChoice(const UI& child, DialogResult result);

 private:
  void Ask(KW_EditBase& field, int32_t title, int32_t parent_town);

  LazyScreen<OptionListUI> list_;
  KW_EditBase* city_ = nullptr;
  KW_EditBase* district_ = nullptr;
  KW_EditBase* asked_ = nullptr;  // which the list is for
};

}  // namespace quorli
