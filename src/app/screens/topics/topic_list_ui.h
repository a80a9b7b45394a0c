/*
 * Declares the list from which a channel's topics are opened, liked and written. One text viewer
 * and one thumbnail serve all rows, and the screens for replies and for writing are held as lazy
 * screens.
 */
#pragma once

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/topics/topic_item.h"

namespace quorli {

class EditTopicUI;
class TopicContentUI;

// The topics of a channel, the newest first.
class TopicListUI final : public CustomListUI<TopicItem> {
 public:
  // The list begins with the newest.
  void SetChannel(RefPtr<Channel> channel);

  const char* GetClassName() const override { return "TopicListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  bool RequestMore() override;
  int MeasureItem(ListItem& item) override;
  void DrawItem(TopicItem& item, const ItemPainter& painter) override;
  void OnItemClick(TopicItem& item, int part) override;

  void WriteTopic();

  RefPtr<Channel> channel_;
  // Found in BindControls; lays out the text of each row in turn.
  KW_HTMLViewer* viewer_ = nullptr;
  KW_Control* thumbnail_ = nullptr;
  LazyScreen<TopicContentUI> content_{*this};
  LazyScreen<EditTopicUI> editor_{*this};
};

}  // namespace quorli
