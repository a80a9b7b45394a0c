#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"
#include "app/core/markup_links.h"

namespace quorli {

class MentionItem : public ItemInfo {
 public:
  explicit MentionItem(RefPtr<UserDataLite> member) : member(std::move(member)) {}

  bool LoadPicture() override { return member->LoadAvatar(); }
  Bitmap* GetPicture() const override { return member->avatar; }
  const RefCountable* GetRecord() const override { return member.get(); }
  bool IsEverybody() const { return member->uid == kEverybody; }
  const std::string& GetName() const { return member->name; }

  const RefPtr<UserDataLite> member;
};

// The members whose names match what is typed after "@". It stands on the input bar, as high as
// its rows, and leaves the focus there.
class MentionListUI final : public CustomListUI<MentionItem> {
 public:
  const char* GetClassName() const override { return "MentionListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  Point GetDefaultPosition() const override;
  void ShowNoData(bool show) override {}
  void FitToPage() override;

  std::function<void(const Mention& mention)> on_picked;

  // Shows the list.
  void Search(const RefPtr<Channel>& channel, const std::string& name);
  // Returns the one in the list who has that name; none when there are several.
  std::optional<Mention> FindByName(const std::string& name) const;
  // The arrows mark a member while the user writes, and Enter takes the marked one. Returns false
  // for other keys, and when nobody is in the list.
  bool UseKey(KeyCode key);
  // Its lower edge, in the window.
  void StandOn(int bottom);

 private:
  void FillItems() override;
  void OnItemClick(MentionItem& item, int part) override;
  void Ask();
  void TakeMembers(std::vector<RefPtr<Subscriber>> found);
  void ShowMembers();

  RefPtr<Channel> channel_;
  std::string name_;
  std::optional<std::string> asked_name_;
  const RefPtr<UserDataLite> everybody_ = MakeRef<UserDataLite>();
  std::vector<RefPtr<Subscriber>> members_;
  int bottom_ = 0;
};

}  // namespace quorli
