#pragma once

#include "app/core/list/option_list_ui.h"

namespace quorli {

// Lets the user choose an index or a stock. An option's key is its code.
class StockOptionListUI final : public OptionListUI {
 public:
  const char* GetClassName() const override { return "StockOptionListUI"; }
  std::string GetLayoutFile() const override { return "optionlistui.xml"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 private:
  void FillOptions();
};

}  // namespace quorli
