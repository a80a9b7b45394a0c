#pragma once

#include <string>
#include <utility>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class KW_Edit;

class BlockedUserItem : public ItemInfo {
 public:
  explicit BlockedUserItem(RefPtr<UserDataLite> record) : user(std::move(record)) {}

  bool LoadPicture() override { return user->LoadAvatar(); }
  Bitmap* GetPicture() const override { return user->avatar; }
  const std::string& name() const { return user->name; }

  const RefPtr<UserDataLite> user;
};

// The people whom the user has blocked, or those who are blocked in a channel. They can be let in
// again.
class BlackListUI final : public CustomListUI<BlockedUserItem> {
 public:
  const char* GetClassName() const override { return "BlackListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

  // What a search doesn't find isn't missing.
  void ShowNoData(bool show) override { CustomListUI::ShowNoData(show && item_count() == 0); }

  // Whose list it is from the next time it is shown; without a channel, the user's own.
  void SetChannel(RefPtr<Channel> channel) { channel_ = std::move(channel); }

 protected:
  void FillItems() override;
  void OnItemClick(BlockedUserItem& item, int part) override;

 private:
  enum Part { kUnblock = kFirstOwnPart };

  void Search();

  RefPtr<Channel> channel_;
  KW_Edit* search_ = nullptr;
  KW_Control* clear_button_ = nullptr;
};

}  // namespace quorli
