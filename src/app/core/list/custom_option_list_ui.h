#pragma once

#include <memory>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>

#include "app/backend/records/content.h"
#include "app/core/list/item_list.h"
#include "app/core/list/item_painter.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_BitPanel;
class KW_Label;

class OptionItem : public ListItem {
 public:
  OptionItem(std::string text, std::string key, bool chosen = false)
      : text(std::move(text)), key(std::move(key)), chosen(chosen) {}

  bool LoadPicture() override { return record && record->LoadImage(); }
  Bitmap* GetPicture() const override { return record ? record->bitmap : nullptr; }

  std::string text;
  std::string key;  // tells the opener what was chosen
  bool chosen;
  RefPtr<ImageData> record;      // has the picture
  std::function<void()> action;  // runs when it was chosen and the sheet has closed
};

// A sheet that slides up from below and offers options. A tap chooses one and closes it with kOk,
// everything else with kCancel; then the option's action runs, and the opener's handler can read
// it.
class CustomOptionListUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  bool UsesFontScale() const override { return true; }
  void OnResize(int width, int height) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;
  Point GetDefaultPosition() const override;

  void SetTitle(std::string_view title);
  const std::string& GetTitle() const;

  // --- Options ---
  OptionItem& AddOption(std::string text, std::string key = {}, bool chosen = false);
  OptionItem& AddAction(ScreenText text, std::function<void()> action, bool chosen = false);
  OptionItem& AddOption(RefPtr<OptionItem> option);
  void ClearOptions();
  // After options were added or left out; showing the sheet does it too.
  void LayoutOptions();
  // Leaves out the options that don't contain the text.
  void Filter(std::string_view text, bool match_case = false);
  // Null until the user has chosen one.
  const OptionItem* GetChosenOption() const { return chosen_.get(); }

  // Closes the sheet.
  using CustomUI::Confirm;
  void Confirm() { CloseWith(DialogResult::kOk); }
  virtual void Cancel() { CloseWith(DialogResult::kCancel); }

 protected:
  std::string GetInput() const override { return {}; }  // its field searches
  // Whether the sheet shrinks to the height of its options.
  virtual bool FitHeightToOptions() const { return false; }
  // The opening and closing animations.
  virtual void Appear();
  virtual void Disappear();
  // In pixels.
  virtual int GetExtraRowHeight() const { return 0; }
  virtual bool ShowsImages() const { return false; }
  virtual void DrawOption(OptionItem& option, const ItemPainter& painter);
  // Draws the mark of a chosen option.
  virtual void DrawMark(OptionItem& option, const ItemPainter& painter);
  // Called when an option is tapped. The default selects only that one, and confirms.
  virtual void OnOptionChosen(OptionItem& option);
  // Returns the height of a footer that covers the lower end of the list.
  virtual int GetFooterHeight() const { return 0; }

  ItemList& list() { return *list_; }
  // Each as an OptionItem&.
  auto options() const {
    return list_->items() | std::views::transform([](const auto& item) -> OptionItem& {
             return static_cast<OptionItem&>(*item);
           });
  }

 private:
  void CloseWith(DialogResult result);
  void FitHeight();
  void IndentTexts();

  std::unique_ptr<ItemList> list_;
  KW_BitPanel* item_panel_ = nullptr;
  KW_BitPanel* image_ = nullptr;
  KW_Label* label_ = nullptr;
  KW_Control* line_ = nullptr;
  KW_Control* check_ = nullptr;
  KW_Label* title_ = nullptr;
  int full_height_ = 0;   // of the sheet, in the layout
  int label_indent_ = 0;  // behind a picture
  RefPtr<OptionItem> chosen_;
};

// The menu for a few things to do.
class PopupMenuUI : public CustomOptionListUI {
 public:
  const char* GetClassName() const override { return "PopupMenuUI"; }

 protected:
  bool FitHeightToOptions() const override { return true; }
};

}  // namespace quorli
