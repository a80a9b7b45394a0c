#pragma once

#include <cstdint>

#include "app/backend/edits.h"
#include "app/core/picture_field.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/personal_form_ui.h"
#include "kit/base/text_table.h"
#include "texts/profile.h"

namespace quorli {

class EditPhotoUI;
class PayeeFormUI;

// The user's own profile, to be read and edited.
//
//   profile_->ShowUser();
//   SlideOutTo(*profile_);
class ProfileUI final : public PersonalFormUI {
 public:
  const char* GetClassName() const override { return "ProfileUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // Fills the form with what the store knows, to be read.
  void ShowUser();

 protected:
  int32_t GetTitle() const override { return Text::Profile; }
  void Save() override;
  void Restore() override;

 private:
  UserData ReadForm() const;
  void AskForGender();
  Bitmap* GetPortrait() const;
  void ViewPortrait();
  void DrawPortrait();
  void OnSaved(const Reply& reply);
  void ShowPayee();

  Opened<UserData> opened_;  // as the form was filled
  KW_Control* portrait_ = nullptr;
  PictureField new_photo_{*this};  // also shown after the save, until the server has sent it back
  bool is_photo_unsaved_ = false;
  LazyScreen<EditPhotoUI> viewer_{*this};
  LazyScreen<PayeeFormUI> payee_form_{*this};
};

}  // namespace quorli
