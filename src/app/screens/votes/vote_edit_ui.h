#pragma once

#include <ctime>
#include <functional>
#include <memory>

#include "app/backend/edits.h"
#include "app/core/option_grid.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class CalendarUI;
class KW_CheckBox;
class KW_RichEdit;
class TimePickerUI;

// The form in which a vote is made or changed.
//
//   editor_->SetVote(nullptr, channel);
//   SlideOutTo(*editor_, [this] { Announce(*editor_->vote()); });
class VoteEditUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "VoteEditUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override { SlideBack(DialogResult::kCancel); }

  // Null is a new vote. The options of an existing one can't be changed. `on_stored_later` runs
  // when the vote turns out to be stored after the user has left the form.
  using VoteHandler = std::function<void(const VoteEvent& stored)>;
  void SetVote(RefPtr<VoteEvent> vote, RefPtr<Channel> channel, VoteHandler on_stored_later = {});
  // After kOk: the vote as the server has stored it.
  const RefPtr<VoteEvent>& vote() const { return vote_; }

 private:
  void PickDate();
  void PickTime();
  void ShowDeadline();
  RefPtr<VoteEvent> BuildVote() const;
  void Submit();

  KW_RichEdit* description_ = nullptr;
  KW_CheckBox* multiple_ = nullptr;
  KW_CheckBox* has_deadline_ = nullptr;
  std::unique_ptr<OptionGrid> options_;
  LazyScreen<CalendarUI> calendar_{*this};
  LazyScreen<TimePickerUI> time_picker_{*this};

  RefPtr<Channel> channel_;
  RefPtr<VoteEvent> vote_;
  Opened<VoteEvent> opened_;  // what the fields held at first
  std::tm deadline_{};
  VoteHandler on_stored_later_;
};

}  // namespace quorli
