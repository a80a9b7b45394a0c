#pragma once

#include <vector>

#include "app/screens/stock/stock_page_ui.h"
#include "app/stock/stock_center.h"

namespace quorli {

// A stock's events as a time line, oldest first. It opens at today, and marks what is to come.
class AnalyseCalendarUI final : public StockPageUI {
 public:
  const char* GetClassName() const override { return "AnalyseCalendarUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;

 private:
  bool RequestMissingData() override;
  void Rebuild() override;
  void DrawRows();

  KW_Control* list_ = nullptr;
  KW_Label* time_ = nullptr;
  KW_Scrollbar* bar_ = nullptr;
  std::vector<PLIX_Center::CalendarData> events_;
  size_t past_ = 0;  // how many of them
};

}  // namespace quorli
