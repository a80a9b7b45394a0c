/*
 * Declares the page of a class that completes ScheduleEditBase by overriding its hooks for
 * showing, reading, checking and submitting.
 */
#pragma once

#include "app/core/input/radio_group.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/classes/editor/schedule_edit_base.h"

namespace quorli {

class MemberListUI;

// The page of a class, with its price, deadline and description, and ways to share it.
class ScheduleEditUI final : public ScheduleEditBase {
 public:
  const char* GetClassName() const override { return "ScheduleEditUI"; }
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;

 protected:
  void ShowClass(const Schedule& schedule) override;
  void ShowForm(const Schedule& schedule) override;
  void ReadForm(Schedule& draft) const override;
  std::optional<Complaint> CheckDraft(const Schedule& draft) const override;
  void Submit(const Schedule& draft) override;

 private:
  // The values match the order in which the buttons are bound to deadline_.
  enum Deadline { kWithoutDeadline, kWithDeadline };

  void SetStart(const std::tm& start) override;
  void SetDeadline(const std::tm& deadline);
  void OnDeadlineChosen();
  void OnPriceChanged();
  void OnSignupList();
  void OnShare();
  void ShareInRoom(ContentType type);

  RadioGroup deadline_;
  // Keeps its value while no deadline is chosen, so the time is still there when the user switches
  // back.
  std::tm book_time_{};
  NumberField price_;
  // Whether the price was zero at the last change, by which OnPriceChanged recognises a step
  // between free and paid.
  bool is_free_ = true;
  NumberField valid_days_;
  LazyScreen<MemberListUI> members_{*this};
  ChannelPicker rooms_{*this};
};

}  // namespace quorli
