#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/kept/kept_painter.h"
#include "app/screens/kept/kept_source.h"
#include "app/screens/kept/kept_taps.h"
#include "app/screens/posts/tags/tag_filter.h"

namespace quorli {

class KW_CheckBox;
class PostEditUI;

// What the user keeps, a channel's posts, a room's messages, the media or a class's materials, as
// cards or as a grid of pictures.
//
//   list_->SetSource(KeepSource::kPosts, channel);
//   list_->SetViewStyle(KeepViewStyle::kGrid);
//   SlideOutTo(*list_);
class KeepListUI final : public CustomListUI<KeptCell> {
 public:
  const char* GetClassName() const override { return "KeepListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

  // Chats without a session are those of the channel's own room.
  void SetSource(KeepSource source, RefPtr<Channel> channel = nullptr,
                 RefPtr<ChatSession> session = nullptr);
  // The class whose materials are listed, and to which new ones are added.
  void SetMaterialTarget(RefPtr<Schedule> schedule);
  void SetViewStyle(KeepViewStyle style);
  // For posts and chats; the other sources have their own.
  void SetTitle(std::string title) { title_ = std::move(title); }
  // All three in one, for the materials of a class.
  void ShowMaterialsOf(const RefPtr<Schedule>& schedule);

 private:
  enum Part { kMove = kFirstOwnPart };

  void FillItems() override;
  bool RequestMore() override;
  int MeasureItem(ListItem& item) override;
  void DrawItem(KeptCell& cell, const ItemPainter& painter) override;
  void OnItemClick(KeptCell& cell, int part) override;

  bool IsGrid() const { return style_ == KeepViewStyle::kGrid; }
  bool EditsMaterials() const;
  void ApplyViewStyle();
  CallHandle RequestPage(bool more);
  void FillWindow();
  void ScrollToTop();
  void PlaceTags();
  void OnTagChanged();
  void WritePost();

  void SetSelecting(bool on);
  void AskToRemove();
  void RemoveSelected();
  void AddMaterials(PickOptions options);
  void MoveMaterial(KeptCell& cell, float order);

  KeptSource source_;
  KeepViewStyle style_ = KeepViewStyle::kAll;
  std::string title_;
  bool is_selecting_ = false;
  bool has_more_ = true;
  int pages_without_asking_ = 0;
  // By their records, so that a refill keeps what was laid out, unfolded and selected.
  std::unordered_map<const ContentData*, RefPtr<KeptCell>> cells_;

  std::unique_ptr<KeptPainter> painter_;
  KeptTaps taps_{*this};
  std::unique_ptr<TagFilter> tags_;
  LazyScreen<PostEditUI> post_editor_{*this};
  KW_Control* channel_label_ = nullptr;
  KW_Label* time_label_ = nullptr;
  KW_Control* up_button_ = nullptr;
  KW_CheckBox* card_box_ = nullptr;
  KW_CheckBox* grid_box_ = nullptr;
};

}  // namespace quorli
