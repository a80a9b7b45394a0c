#pragma once

#include <string>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/core/input/radio_group.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class ChannelEditUI;

class FoundChannel : public ItemInfo {
 public:
  // Shows the user's own record of the channel, if they have one.
  explicit FoundChannel(const RefPtr<Channel>& found);

  const std::string& name() const { return channel->name; }
  std::string GetStatus() const;
  bool IsLocked() const { return !channel->is_public && GetStatus().empty(); }

  RefPtr<Channel> channel;
  bool is_joined = false;
};

// Finds channels by name or by id.
class SearchChannelUI final : public CustomListUI<FoundChannel> {
 public:
  const char* GetClassName() const override { return "SearchChannelUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  // These work while the screen is hidden, too. Returns false for a link to anything but a channel.
  bool OpenLink(const std::string& link);
  void OpenCode(const std::string& scanned);
  void OpenById(const std::string& id);

 private:
  enum SearchBy { kById, kByName };

  void FillItems() override;
  void OnItemClick(FoundChannel& item, int part) override;
  void Search();
  void SearchFor(const std::string& text, bool is_id);
  CustomUI& GetOpener();

  KW_Edit* text_edit_ = nullptr;
  RadioGroup search_by_;
  std::vector<RefPtr<Channel>> found_;
  LazyScreen<ChannelEditUI> page_{*this};
};

}  // namespace quorli
