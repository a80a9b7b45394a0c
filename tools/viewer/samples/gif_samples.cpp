/*
 * Opens the GIF picker with the program's own emoji pictures as its categories, so nothing has to
 * be fetched.
 */
#include "app/screens/gifs/gif_list_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tests/support/scripted_server.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Stickers stand in for the service's pictures.
void OpenPicker(UIManager& manager) {
  // Both objects are static because the picker stays open after this function returns. The service
  // comes first, since the center is built on it.
  static ScriptedServer service;
  static TenorGIF_Center center(service, "http://localhost", "");
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  // The center survives from one opening to the next, so without this the categories would be
  // added again each time.
  center.categories.Clear();
  for (const EmojiCategoryPreset* page : GetEmojiCategories()) {
    for (const EmojiPreset* sticker : GetEmojisInCategory(page->id())) {
      const auto category = MakeRef<TenorGIF_Center::Category>();
      category->searchterm = sticker->name;
      category->bitmap = BitmapCache::Get().Find(sticker->image_path);
      center.categories.Add(category);
    }
  }
  auto& picker = MakeScreen<GIFListUI>(manager);
  picker.ShowModal();
}

const SampleRegistration kSamples({{"giflistui", OpenPicker}});

}  // namespace
}  // namespace quorli
