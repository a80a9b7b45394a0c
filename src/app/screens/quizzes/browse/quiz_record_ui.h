#pragma once

#include <string>
#include <vector>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

struct Grade;

// The user's grade in an activity, and the reward of each grade. kOk starts the activity.
class QuizRecordUI final : public DialogUI {
 public:
  void SetActivity(std::string activity_id, const std::string& name);

  const char* GetClassName() const override { return "QuizRecordUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 private:
  void ShowRecord();
  void ShowReward(const Grade& grade);
  bool HasReached(const Grade& grade) const;

  std::string activity_id_;
  int score_ = 0;
  std::vector<KW_Control*> check_points_;  // one for each grade
};

}  // namespace quorli
