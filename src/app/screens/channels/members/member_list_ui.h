#pragma once

#include <functional>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/backend/records/schedule.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/chat/members/member_actions.h"

namespace quorli {

class ReviewJoinerUI;

class MemberRow : public ItemInfo {
 public:
  explicit MemberRow(RefPtr<Subscriber> member) : member(std::move(member)) {}

  bool LoadPicture() override { return member->LoadAvatar(); }
  Bitmap* GetPicture() const override { return member->avatar; }
  const RefCountable* GetRecord() const override { return member.get(); }

  const RefPtr<Subscriber> member;
  bool is_owner = false;
  bool is_pending = false;  // the user can review their request
  bool has_actions = false;
  bool has_chat = false;  // a tap opens the private room
};

// The members of a channel, or those who have signed up for a class. Managers review requests and
// look after members here. As a picker, it only lets the user choose one.
class MemberListUI final : public CustomListUI<MemberRow> {
 public:
  const char* GetClassName() const override { return "MemberListUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;
  void OnVisibleChanged(bool visible) override;
  Point GetDefaultPosition() const override;

  void SetChannel(RefPtr<Channel> channel) { channel_ = std::move(channel); }
  // Null lists the channel's members again.
  void SetSchedule(RefPtr<Schedule> schedule) { schedule_ = std::move(schedule); }
  // For a list that is shown as a dialog. A tap hides it, and then calls the function.
  void SetPickerMode(std::function<void(const Subscriber&)> on_picked) {
    on_picked_ = std::move(on_picked);
  }

 private:
  enum Part { kReview = kFirstOwnPart, kMore };
  static constexpr size_t kPageSize = 50;

  void FillItems() override;
  bool EnterOpensFirst() const override { return !is_searching_; }
  bool RequestMore() override;
  void DrawItem(MemberRow& row, const ItemPainter& painter) override;
  void OnItemClick(MemberRow& row, int part) override;

  bool Manages() const { return !on_picked_ && !schedule_ && channel_->IsManagedByUser(); }
  CallHandle Search(size_t start_index, size_t count = kPageSize);
  void OnSearchChanged();
  void SetEmailMode(bool on);

  RefPtr<Channel> channel_;
  RefPtr<Schedule> schedule_;
  std::function<void(const Subscriber&)> on_picked_;
  // A copy: other screens search into the same list of the store.
  std::vector<RefPtr<Subscriber>> members_;
  bool has_more_ = false;
  bool is_searching_ = false;
  bool searches_emails_ = false;

  KW_Edit* search_edit_ = nullptr;
  KW_Label* name_ = nullptr;
  KW_Label* footer_ = nullptr;
  KW_Control* owner_mark_ = nullptr;
  KW_Control* paid_mark_ = nullptr;
  PrivateRoom private_room_{*this};
  MemberActions actions_{*this, private_room_};
  LazyScreen<ReviewJoinerUI> review_{*this};
};

}  // namespace quorli
