#pragma once

#include "app/backend/records/post.h"
#include "app/core/list/custom_option_list_ui.h"

namespace quorli {

// The sheet that tells who has liked a post, and how.
class PostLikeListUI final : public CustomOptionListUI {
 public:
  void SetPost(RefPtr<Post> post) { post_ = std::move(post); }

  const char* GetClassName() const override { return "PostLikeListUI"; }
  bool UsesFontScale() const override { return false; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 private:
  bool FitHeightToOptions() const override { return true; }
  bool ShowsImages() const override { return true; }
  int GetFooterHeight() const override;
  void DrawMark(OptionItem& option, const ItemPainter& painter) override;

  void ShowLikers();
  void DrawLikeTypes() const;

  RefPtr<Post> post_;
  int awaited_rows_ = 0;  // the sheet keeps room for them until they arrive
};

}  // namespace quorli
