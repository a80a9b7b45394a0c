/*
 * Opens the photo editor with the tool chosen by the sample. Viewing works on a row of three
 * images, while cropping and drawing get a single picture and a title. The emoji presets,
 * categories first, are loaded before the editor is made, and the tool is set once the pictures
 * are in.
 */
#include "app/screens/photo/edit_photo_ui.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

constexpr const char* kPicture = "img/wallpapers/wallpaper_sea.png";

void OpenEditor(UIManager& manager, PhotoTool tool) {
  GetSampleStore();
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  auto& editor = MakeScreen<EditPhotoUI>(manager);
  if (tool == PhotoTool::kView) {
    // Only the middle entry carries a video address next to its picture.
    editor.SetImages({{.picture = "img/wallpapers/wallpaper_city.png"},
                      {.picture = kPicture, .videoUrl = "http://localhost/film.mp4"},
                      {.picture = "img/wallpapers/wallpaper_dusk.png"}},
                     1);
  } else {
    editor.SetImage(kPicture, "編輯照片");
  }
  editor.SetTool(tool);
  editor.ShowModal();
}

const SampleRegistration kSamples({
    {"editphotoui", [](UIManager& manager) { OpenEditor(manager, PhotoTool::kView); }},
    {"editphotoui_crop", [](UIManager& manager) { OpenEditor(manager, PhotoTool::kCrop); }},
    {"editphotoui_draw", [](UIManager& manager) { OpenEditor(manager, PhotoTool::kPen); }},
});

}  // namespace
}  // namespace quorli
