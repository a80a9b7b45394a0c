#pragma once

#include <optional>
#include <set>
#include <string>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/stock/stock_opener.h"
#include "app/screens/topics/topic_item.h"

namespace quorli {

class EditTopicUI;

// One topic with its replies.
class TopicContentUI final : public CustomListUI<TopicItem> {
 public:
  // With the id of a reply, the user is led to it.
  void SetTopic(RefPtr<Channel> channel, RefPtr<Topic> topic, std::string reply_id = {});
  const RefPtr<Topic>& topic() const { return topic_; }

  const char* GetClassName() const override { return "TopicContentUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void Update(float seconds) override;

 private:
  bool IsEndSeen() const;
  CallHandle FetchReplies();
  void ShowSoughtReply();
  void FillItems() override;
  bool RequestMore() override;
  int MeasureItem(ListItem& item) override;
  void DrawItem(TopicItem& item, const ItemPainter& painter) override;
  void OnItemClick(TopicItem& item, int part) override;

  KW_HTMLViewer& GetViewer(const TopicItem& item) const;
  Size GetPictureSize(const TopicItem& item) const;
  // With the gap above the picture; 0 without one.
  int GetPictureRoom(const TopicItem& item) const;
  void DrawReply(TopicItem& item, const ItemPainter& painter) const;
  void FollowLink(TopicItem& item);

  void WriteReply();
  void ShowRowMenu(const RefPtr<Topic>& topic);
  void AskToDelete(const RefPtr<Topic>& topic);
  void ConfirmDeletion(const RefPtr<Topic>& topic, ScreenText question);

  RefPtr<Channel> channel_;
  RefPtr<Topic> topic_;
  std::string sought_id_;           // of the reply to which the user is led
  std::optional<int> sought_at_;    // how far the list was scrolled to show it
  bool has_all_replies_ = false;    // that the server had when it last answered
  bool is_reading_ = false;         // whether what the next answer brings counts as read
  std::set<std::string> unfolded_;  // topics and replies by their id
  KW_HTMLViewer* topic_text_ = nullptr;
  KW_HTMLViewer* reply_text_ = nullptr;
  StockOpener stocks_{*this};
  LazyScreen<EditTopicUI> editor_{*this};
};

}  // namespace quorli
