#pragma once

#include <vector>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_Button;

// A screen with a strip of buttons, each of which shows a page below it.
class ChildFrameUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;
  std::optional<int> GetPageTop(const UI& child) const override;

  // The layout has "PageButton1" and so on.
  virtual int GetPageCount() const = 0;
  // While the frame is hidden, that page will come with it.
  virtual void SelectPage(int index);
  int selected_page() const { return selected_; }

 protected:
  // For BindControls, once for each button in their order: AddPage(MakeChild<ItemListUI>(*this)).
  // Several may show the same page.
  void AddPage(CustomUI& page) { pages_.push_back(&page); }

 private:
  int FindPage(const UIEvent& event) const;
  void RaiseStrip();

  KW_Control* strip_ = nullptr;
  std::vector<KW_Button*> buttons_;
  std::vector<CustomUI*> pages_;
  int selected_ = 0;
};

}  // namespace quorli
