#pragma once

#include <memory>
#include <string>

#include "app/backend/records/content.h"
#include "kit/graphics/bitmap.h"

namespace quorli {

class KW_Control;

// The photo of a document in the payee form: the one that the server has, or a new one on its way
// there. None of them stays on this machine when the form is left.
class PayeePhoto {
 public:
  ~PayeePhoto() { Forget(); }

  // The panel shows it.
  void Bind(KW_Control& panel);
  // That of the payee, or none. It outlives the photo, or is replaced before.
  void SetStored(ImageData* stored) { stored_ = stored; }
  // True while it is on its way here.
  bool LoadStored() { return stored_ && stored_->LoadImage(); }

  // A photo of the user takes its place. False when it can't be read.
  bool Choose(const std::string& path);
  bool Exists() const { return picture_ || (stored_ && !stored_->image_path.empty()); }

  bool NeedsUpload() const { return picture_ && address_.empty(); }
  // Null when it can't begin.
  RefPtr<UploadState> StartUpload();
  bool IsUploading() const { return upload_.IsSet(); }
  // Whether it was this photo's upload that has ended, well or badly.
  bool TakeUpload(const RefPtr<UploadState>& upload);
  // Of the new photo, once it is uploaded.
  const std::string& address() const { return address_; }

  void Forget();

 private:
  void Draw(const KW_Control& panel);
  void ForgetNew();

  ImageData* stored_ = nullptr;
  std::unique_ptr<Bitmap> picture_;  // the new one; its file waits to be uploaded
  RefPtr<UploadState> upload_;
  std::string address_;
};

}  // namespace quorli
