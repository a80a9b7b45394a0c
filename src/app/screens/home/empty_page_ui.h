#pragma once

#include <cstdint>

#include "app/core/list/custom_list_ui.h"

namespace quorli {

// A page of the main frame that has nothing to show.
class EmptyPageUI final : public CustomListUI<> {
 public:
  EmptyPageUI(int32_t title, const char* picture) : title_(title), picture_(picture) {}

  const char* GetClassName() const override { return "EmptyPageUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override { return PageBars{title_}; }

 private:
  void FillItems() override {}

  const int32_t title_;
  const char* const picture_;
};

}  // namespace quorli
