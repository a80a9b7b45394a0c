#pragma once

#include <string>

#include "app/core/dialogs/dialog_ui.h"
#include "kit/graphics/bitmap.h"

namespace quorli {

// A card with a channel's address as a QR code, and a button that copies it.
class ChannelShareUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "ChannelShareUI"; }
  void BindControls(ContextObjects& context) override;

  void SetChannel(const std::string& id, const std::string& name);

 private:
  std::string address_;
  Bitmap code_;
};

}  // namespace quorli
