/*
 * Puts the photo editor between picking a picture and the field's taking it, and deletes the
 * cropped file afterwards.
 */
#include "app/screens/photo/crop_when_picked.h"

#include <cstdio>

#include "app/core/picture_field.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/photo/edit_photo_ui.h"

namespace quorli {

void CropWhenPicked(PictureField& field) {
  // The lambda owns the editor, which therefore lasts as long as the handler does.
  field.edit = [&field,
                editor = LazyScreen<EditPhotoUI>(field.screen())](const std::string& path) mutable {
    editor->SetImage(path);
    editor->SetTool(PhotoTool::kCrop);
    editor->SetMaxImageSize(field.longest_side());
    field.screen().ShowDialog(*editor, [&field, &shown = *editor] {
      field.Take(shown.result_path());
      std::remove(shown.result_path().c_str());
    });
  };
}

}  // namespace quorli
