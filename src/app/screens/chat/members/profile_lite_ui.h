#pragma once

#include "app/backend/records/user.h"
#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

// A small card that tells who a member of a channel is. A press anywhere puts it away.
class ProfileLiteUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "ProfileLiteUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

  // Before it is shown.
  void SetUser(const Subscriber& member, bool is_owner);

 private:
  void DrawPhoto();

  KW_Control* photo_panel_ = nullptr;
  ImageData photo_;
};

}  // namespace quorli
