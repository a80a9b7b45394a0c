#pragma once

#include "app/backend/records/content.h"
#include "app/core/picture_field.h"

namespace quorli {

class KW_Control;

// The photo of a document in the payee form: the one that the server has, or a new one on its way
// there. None of them stays on this machine when the form is left.
class PayeePhoto : public PictureField {
 public:
  explicit PayeePhoto(CustomUI& form) : PictureField(form) {}
  ~PayeePhoto() { Forget(); }

  // The panel shows it.
  void Bind(KW_Control& panel);
  // That of the payee, or none. It outlives the photo, or is replaced before.
  void SetStored(ImageData* stored) { stored_ = stored; }
  // True while it is on its way here.
  bool LoadStored() { return stored_ && stored_->LoadImage(); }
  bool Exists() const { return IsSet() || (stored_ && !stored_->image_path.empty()); }

  void Forget();

 private:
  ImageData* stored_ = nullptr;
};

}  // namespace quorli
