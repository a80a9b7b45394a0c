#pragma once

#include <ctime>
#include <memory>
#include <string>

#include "app/core/dialogs/dialog_ui.h"
#include "app/core/dialogs/picker_wheel.h"

namespace quorli {

class KW_Label;

// A dialog in which the user turns an hour and a minute.
class TimePickerUI : public DialogUI {
 public:
  const char* GetClassName() const override { return "TimePickerUI"; }

  void SetTime(const std::tm& time);
  // Writes only hour, minute and second.
  void GetTime(std::tm* time) const;

  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;

 private:
  std::unique_ptr<PickerWheel> MakeWheel(const char* panel, int count, std::string (*format)(int));
  bool OnKey(KeyCode key);

  std::unique_ptr<PickerWheel> hours_;
  std::unique_ptr<PickerWheel> minutes_;
  KW_Label* time_ = nullptr;
};

}  // namespace quorli
