#pragma once

#include <string>
#include <utility>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class BlockedUserItem : public ItemInfo {
 public:
  explicit BlockedUserItem(RefPtr<UserDataLite> record) : user(std::move(record)) {}

  bool LoadPicture() override { return user->LoadAvatar(); }
  Bitmap* GetPicture() const override { return user->avatar; }
  const RefCountable* GetRecord() const override { return user.get(); }
  const std::string& name() const { return user->name; }

  const RefPtr<UserDataLite> user;
};

// The people whom the user has blocked, or those who are blocked in a channel. They can be let in
// again.
class BlackListUI final : public CustomListUI<BlockedUserItem> {
 public:
  const char* GetClassName() const override { return "BlackListUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

  // Selects the channel's list, or the user's own for null. Takes effect when next shown.
  void SetChannel(RefPtr<Channel> channel);

 protected:
  void FillItems() override;
  void OnItemClick(BlockedUserItem& item, int part) override;

 private:
  enum Part { kUnblock = kFirstOwnPart };

  RefPtr<Channel> channel_;
};

}  // namespace quorli
