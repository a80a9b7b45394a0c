#pragma once

#include <string>
#include <utility>

#include "app/backend/edits.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class TagItem : public ItemInfo {
 public:
  explicit TagItem(RefPtr<HashTag> tag) : tag(std::move(tag)) {}
  const RefCountable* GetRecord() const override { return tag.get(); }

  const RefPtr<HashTag> tag;
  float seq = tag->seq;  // where it was dragged to, before the server has agreed
};

// A channel's tags: to choose one for a post, and for managers to add, rename, order and delete.
class HashTagListUI final : public CustomListUI<TagItem> {
 public:
  // From kPick, managers can go on to editing and come back.
  enum class Mode { kPick, kEdit };

  void SetChannel(RefPtr<Channel> channel, Mode mode);
  // Set it before the list is shown, and read it after kOk. Empty for none.
  std::string chosen_tag_id;

  const char* GetClassName() const override { return "HashTagListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;

 protected:
  std::string GetInput() const override;

 private:
  void FillItems() override;
  void OnItemClick(TagItem& item, int part) override;

  void SetEditMode(bool is_editing);
  void AddTag();
  void StartEdit(const RefPtr<HashTag>& tag);
  void FinishEdit(bool save);
  void PlaceEdit();
  void Submit(Opened<HashTag>& opened, const HashTag& tag);
  void AskToDelete(const RefPtr<HashTag>& tag);

  RefPtr<Channel> channel_;
  Mode mode_ = Mode::kPick;
  bool is_editing_ = false;
  RefPtr<HashTag> edited_;  // whose text is being typed; a new one has no id
  Opened<HashTag> opened_;  // the same as it was before
  KW_Edit* edit_ = nullptr;
};

}  // namespace quorli
