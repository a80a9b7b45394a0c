#pragma once

#include "app/backend/edits.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/picture_field.h"

namespace quorli {

class KW_Edit;

// Sets the nickname and the picture that the user has in one channel. Its result is kOk when they
// are saved.
class EditAvatarUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "EditAvatarUI"; }
  void BindControls(ContextObjects& context) override;

  // Takes the user's own entry in the channel's member list.
  void SetChannel(RefPtr<Subscriber> entry);

 private:
  static constexpr int kPictureSide = 400;

  void Clear();
  void Send();
  void UpdateRecords(const Subscriber& draft);

  RefPtr<Subscriber> entry_;
  Opened<Subscriber> opened_;  // the entry as the fields were filled
  ImageData avatar_;
  PictureField picture_{*this, kPictureSide};
  KW_Edit* nickname_ = nullptr;
};

}  // namespace quorli
