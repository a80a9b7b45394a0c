#pragma once

#include "app/core/dialogs/dialog_ui.h"
#include "platform/janus_rtc.h"

namespace quorli {

// Opens a talk room, or renames one. It ends with kOk when the service has confirmed that.
class TalkRoomEditUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "TalkRoomEditUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // Null for a new room.
  void SetRoom(RefPtr<JanusRTC::AudioRoom> room) { room_ = std::move(room); }

 private:
  void FitNameEdit();
  void Submit();
  void OnAnswer(const Reply& reply);

  RefPtr<JanusRTC::AudioRoom> room_;
  RunningCall call_;
  KW_RichEdit* name_ = nullptr;
};

}  // namespace quorli
