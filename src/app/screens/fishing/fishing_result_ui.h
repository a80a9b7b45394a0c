#pragma once

#include "app/backend/records/item.h"
#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class Bitmap;
class KW_BitPanel;

// Shows a prize. It ends with kYes when the user wants it.
class FishingResultUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "FishingResultUI"; }
  void BindControls(ContextObjects& context) override;

  void SetPrize(RefPtr<Item> item);

 private:
  void DrawPicture() const;

  KW_BitPanel* image_panel_ = nullptr;
  Bitmap* default_picture_ = nullptr;  // for stocks
  RefPtr<Item> item_;
};

}  // namespace quorli
