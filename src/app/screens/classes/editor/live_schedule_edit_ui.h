#pragma once

#include "app/screens/classes/editor/schedule_edit_base.h"

namespace quorli {

// The smaller page that a hosting program has for its live classes: they are free, and planned as
// a video or as an audio room from the beginning.
class LiveScheduleEditUI final : public ScheduleEditBase {
 public:
  const char* GetClassName() const override { return "LiveScheduleEditUI"; }
  void SetSchedule(const RefPtr<Schedule>& schedule) override;
  void NewSchedule(LiveType type);

  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 protected:
  void ShowForm(const Schedule& schedule) override;
  void ReadForm(Schedule& draft) const override;
  LiveType GetLiveType() const override { return live_type_; }
  int32_t GetStatusMessage(const Schedule& schedule) const override;

 private:
  LiveType live_type_ = LiveType::kNone;
  bool ends_at_start_ = false;  // the time for signing up
};

}  // namespace quorli
