#pragma once

#include <memory>
#include <vector>

#include "app/core/list/custom_option_list_ui.h"
#include "kit/ui/controls/list_item_group.h"

namespace quorli {

class KW_BitCheckBox;
class KW_Edit;

enum class SelectMode { kOne, kSeveral };

// A longer list to choose from: with a search, with pictures, and for several options at once.
class OptionListUI : public CustomOptionListUI {
 public:
  const char* GetClassName() const override { return "OptionListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;
  void OnVisibleChanged(bool visible) override;

  // These take effect when the sheet is next shown.
  void ShowSearchPanel(bool shown) { shows_search_ = shown; }
  void SetShowImages(bool shown) { shows_images_ = shown; }
  // Several are chosen by one tap each, and confirmed together.
  void SetSelectMode(SelectMode mode) { mode_ = mode; }

  std::vector<OptionItem*> GetSelectedOptions() const;

 protected:
  bool ShowsImages() const override { return shows_images_; }
  int GetFooterHeight() const override;
  void DrawMark(OptionItem& option, const ItemPainter& painter) override;
  void OnOptionChosen(OptionItem& option) override;
  virtual void OnSearchChanged();

  KW_Edit& search_edit() const { return *search_; }

 private:
  void PlaceFooter();
  bool ChoosesSeveral() const { return mode_ == SelectMode::kSeveral; }

  std::unique_ptr<ListItemGroup> search_group_;
  KW_Edit* search_ = nullptr;
  KW_Control* clear_button_ = nullptr;
  KW_Control* footer_ = nullptr;
  KW_Control* confirm_button_ = nullptr;
  KW_BitCheckBox* box_ = nullptr;
  SelectMode mode_ = SelectMode::kOne;
  bool shows_search_ = true;
  bool shows_images_ = false;
};

}  // namespace quorli
