/*
 * Works out what one message shows: markup, time, plain text and picture. A reported message gives
 * a fixed text and no picture of its own, whatever its type. LoadPicture does the loading, while
 * GetPicture only hands out the bitmap that is there.
 */
#include "app/screens/chat/chat_item.h"

#include <cstdio>
#include <utility>

#include "app/backend/game_center.h"
#include "app/screens/chat/markup_links.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "kit/graphics/emoji_preset.h"

namespace quorli {
namespace {

// "0:18"
std::string FormatPlayTime(int milliseconds) {
  // Parts of a second are dropped: 125900 ms gives 125 s and so "2:05".
  const int seconds = milliseconds / 1000;
  char text[32];
  std::snprintf(text, sizeof text, "%d:%02d", seconds / 60, seconds % 60);
  return text;
}

// A sticker that the catalogue lacks comes from the server like all others.
EmojiPreset* FindSticker(const std::string& image_path) {
  constexpr int kCategoryOfOthers = 5;
  EmojiPreset* const known = EmojiPresets().FindByKey(image_path);
  return known ? known : CreateEmojiPreset(kCategoryOfOthers, image_path);
}

}  // namespace

// The record is moved into chat, and is_own and quote read it from there, so chat has to be
// declared before them.
ChatItem::ChatItem(RefPtr<Chat> record, RefPtr<OutgoingChat> outgoing)
    : chat(std::move(record)),
      outgoing(std::move(outgoing)),
      is_own(chat->sender->uid == GetGameCenter()->GetUid()),
      quote(chat->reply_chat ? std::make_unique<ChatQuote>(chat->reply_chat) : nullptr) {}

std::string ChatItem::GetMarkup() const {
  if (chat->reported != 0) return GetText(Text::ReportedMessage);
  switch (chat->type) {
    case ContentType::kSticker:
      return "";
    case ContentType::kVoice:
      return GetText(Text::VoiceMessage) + " " + FormatPlayTime(chat->duration);
    case ContentType::kFile:
      return GetText(Text::FileMessage, EscapeHtml(chat->content),
                     is_own ? "attach_file_white.png" : "attach_file_grey.png", chat->text,
                     FormatByteSize(chat->size));
    default:
      return chat->text;
  }
}

std::string ChatItem::GetTimeText() const {
  if (outgoing && outgoing->HasFailed()) return GetText(Text::NotSent);
  const int hour = chat->create_time.tm_hour;
  // Hour 0 stays 0 in the morning, 12 is 12 in the afternoon, and 15 becomes 3.
  const std::string time = GetText(hour < 12 ? Text::MorningTime : Text::AfternoonTime,
                                   hour <= 12 ? hour : hour - 12, chat->create_time.tm_min);
  return outgoing ? time + GetText(Text::Sending) : time;
}

std::string ChatItem::GetPlainText() const {
  // The text can hold markup, so a document parses it and only its lines are joined.
  HTMLDocument text;
  text.SetText(chat->text, KW_Font());
  return JoinText(text.GetTextLines(), '\n');
}

bool ChatItem::HasPicture() const {
  if (chat->reported != 0) return false;
  return IsSticker() || chat->type == ContentType::kVideo || !chat->image_path.empty();
}

bool ChatItem::LoadPicture() {
  // Stops at the first load that returns true. The quote, and then the message's own picture, get
  // their turn in a call where those before them return false.
  if (chat->sender->LoadAvatar()) return true;
  if (quote && quote->LoadPicture()) return true;
  if (!HasPicture()) return false;
  if (!IsSticker()) return chat->LoadImage();
  EmojiPreset* const sticker = FindSticker(chat->image_path);
  return sticker && sticker->LoadBitmap();
}

Bitmap* ChatItem::GetPicture() const {
  if (!HasPicture()) return nullptr;
  if (!IsSticker()) return chat->bitmap;
  const EmojiPreset* const sticker = FindSticker(chat->image_path);
  return sticker ? sticker->bitmap : nullptr;
}

}  // namespace quorli
