#pragma once

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

// How a class is held.
enum class LiveType { kNone, kVideo, kAudio, kText };

// Asks a manager how to hold the class. It closes with kOk when they have chosen.
class LiveTypeSelectUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "LiveTypeSelectUI"; }
  LiveType live_type() const { return live_type_; }

  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 private:
  void Choose(LiveType type);

  LiveType live_type_ = LiveType::kNone;
};

}  // namespace quorli
