#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_CheckBox;
class KW_HTMLViewer;
class VoteEditUI;

// One vote with its bars. Whoever hasn't voted yet does it here.
//
//   result_->SetVote(vote);
//   SlideOutTo(*result_);
class VoteResultUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "VoteResultUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override { SlideBack(DialogResult::kCancel); }

  void SetVote(RefPtr<VoteEvent> vote);

 private:
  struct OptionRow {
    RefPtr<VoteOption> option;
    std::unique_ptr<HTMLDocument> document;
    int y = 0;  // from the top of the first row
    int height = 0;
  };

  void Refresh();
  void Rebuild();
  void LayOutOptions();
  void SetMarkup(const char* viewer, const std::string& markup);
  bool ChooseByKey(KeyCode key);
  void TickOptionAt(int y);
  // In the window.
  Rect GetPlace(const OptionRow& row) const;
  void DrawOptions();
  void Submit();

  KW_Control* options_panel_ = nullptr;
  KW_HTMLViewer* option_viewer_ = nullptr;
  KW_CheckBox* single_box_ = nullptr;
  KW_CheckBox* multiple_box_ = nullptr;
  LazyScreen<VoteEditUI> editor_{*this};

  RefPtr<VoteEvent> vote_;
  RefPtr<Channel> channel_;  // null when the store doesn't know it
  std::vector<OptionRow> rows_;
  static constexpr int kNoRow = -1;
  int chosen_row_ = kNoRow;       // with the keys
  std::set<std::string> ticked_;  // ids of options, so that ticks outlast a refresh
  int32_t ticked_edition_ = 0;    // of the question that they answer
  bool needs_refresh_ = false;
};

}  // namespace quorli
