/*
 * Instantiates the record code of ContentData and tidies its text, both after reading and for
 * display.
 */
#include "app/backend/records/content_fields.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/records/record_io.h"
#include "kit/base/text_table.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "texts/chat.h"

namespace quorli {

template class Record<ContentData, ImageData>;

void ContentData::AfterRead(const DocNode&) {
  text = type == ContentType::kFile ? CleanFileName(text, content) : CleanMarkup(text);
}

// A sticker whose preset is named "wave" gets the text "[wave]"; an unknown or unnamed one gets
// the general picture message. Other types but voice keep theirs.
void ContentData::DropHiddenText() {
  if (type == ContentType::kVoice) text.clear();
  if (type != ContentType::kSticker) return;
  const EmojiPreset* const sticker = EmojiPresets().FindByKey(image_path);
  const bool has_name = sticker && !sticker->name.empty();
  text = has_name ? "[" + sticker->name + "]" : GetText(Text::PictureMessage);
}

}  // namespace quorli
