/*
 * Answers what the list needs to know about one message: its text, time, pictures, sending state
 * and whether it is playing. Much of this is worked out anew from the chat, the outbox entry, the
 * store and the audio player on each call, so it follows their changes. Further pictures and link
 * previews hang below it as parts, and questions about sending and pictures take them into
 * account. The lock and a report override the content.
 */
#include "app/screens/chat/messages/chat_item.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/screens/chat/messages/markup_links.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "platform/audio_player.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// A sticker that the catalogue lacks comes from the server like all others.
EmojiPreset* FindSticker(const std::string& image_path) {
  constexpr int kCategoryOfOthers = 5;
  EmojiPreset* const known = EmojiPresets().FindByKey(image_path);
  return known ? known : CreateEmojiPreset(kCategoryOfOthers, image_path);
}

}  // namespace

// A room counts as open when its channel isn't in the store, costs nothing, or the room is a
// schedule room. Otherwise only test users and subscribers get in.
bool IsLockedForUser(const ChatSession& session) {
  GameCenter& store = *GetGameCenter();
  const RefPtr<Channel> channel = store.channels.FindById(session.channel_id);
  if (!channel || !channel->NeedsPayment() || session.type == SessionType::kScheduleRoom) {
    return false;
  }
  return !store.IsTestUser() && !store.FindChannelSubscription(channel.get());
}

// The members is_own and quote read the member chat, which is set before them because the header
// declares it first. The parameter record has been moved from by then.
ChatItem::ChatItem(RefPtr<Chat> record, RefPtr<OutgoingChat> outgoing)
    : chat(std::move(record)),
      outgoing(std::move(outgoing)),
      is_own(chat->sender->uid == GetGameCenter()->GetUid()),
      quote(chat->reply_chat ? std::make_unique<ChatQuote>(chat->reply_chat) : nullptr) {}

// --- Parts ---

bool ChatItem::CanBePart() const { return chat->type == ContentType::kCaption || HasPicture(); }

ChatItem* ChatItem::GetPreview() const {
  const auto preview = std::ranges::find(parts, ContentType::kCaption,
                                         [](const auto& part) { return part->chat->type; });
  return preview == parts.end() ? nullptr : preview->get();
}

std::vector<const ChatItem*> ChatItem::GetPictures() const {
  std::vector<const ChatItem*> pictures;
  if (HasPicture()) pictures.push_back(this);
  for (const RefPtr<ChatItem>& part : parts) {
    // Whatever isn't a caption is taken for a picture, which matches the two kinds that CanBePart
    // lets in.
    if (part->chat->type != ContentType::kCaption) pictures.push_back(part.get());
  }
  return pictures;
}

RefPtr<OutgoingChat> ChatItem::GetUnsent() const {
  RefPtr<OutgoingChat> unsent = outgoing;
  for (const RefPtr<ChatItem>& part : parts) {
    // A failure ends the search. Until then the first entry still being sent is kept, and only a
    // failed one replaces it: with the message sent, part one on its way and part two failed, the
    // result is part two.
    if (unsent && unsent->HasFailed()) break;
    if (part->outgoing && (!unsent || part->outgoing->HasFailed())) unsent = part->outgoing;
  }
  return unsent;
}

const std::string& ChatItem::GetLastId() const {
  // A last part that is still in the outbox can't give the id, so the message's own id is used.
  return parts.empty() || parts.back()->outgoing ? chat->id : parts.back()->chat->id;
}

// --- What it says ---

std::string ChatItem::GetMarkup() const {
  // The lock and the report are checked before the type, so that nothing of the content shows in
  // the bubble, whatever kind of message it is.
  if (is_locked) return GetText(Text::LockedMessage);
  if (chat->reported != 0) return GetText(Text::ReportedMessage);
  switch (chat->type) {
    case ContentType::kSticker:
    case ContentType::kVoice:
      return "";
    case ContentType::kFile:
      return GetText(Text::FileMessage, EscapeHtml(chat->content),
                     is_own ? "attach_file_white.png" : "attach_file_grey.png", chat->text,
                     FormatByteSize(chat->size));
    default:
      break;
  }
  // When the text names a vote that the store doesn't have, the text itself is shown; LoadPicture
  // asks the server for the vote.
  const auto vote = GetGameCenter()->votes.FindById(FindVoteId(chat->text));
  return vote ? BuildVoteMarkup(*vote, is_own) : chat->text;
}

std::string ChatItem::GetTimeText() const {
  const RefPtr<OutgoingChat> unsent = GetUnsent();
  if (unsent && unsent->HasFailed()) return GetText(Text::NotSent);
  const std::string time = FormatTimeOfDay(chat->create_time);
  return unsent ? time + GetText(Text::Sending) : time;
}

std::string ChatItem::GetPlainText() const {
  HTMLDocument text;
  // The text may hold markup, so it goes through an HTML document, and only the lines of text are
  // taken out.
  text.SetText(chat->text, KW_Font());
  return JoinText(text.GetTextLines(), '\n');
}

bool ChatItem::IsVote() const { return !FindVoteId(chat->text).empty(); }

bool ChatItem::IsVoice() const {
  return chat->type == ContentType::kVoice && chat->reported == 0 && !is_locked;
}

bool ChatItem::IsPlaying() const {
  // There is one player for all messages, so the path of its file tells whether it is playing this
  // one.
  return !chat->content.empty() && AudioPlayer::GetInstance().GetFilePath() == chat->content;
}

// What is left of it while it plays: "0:18", "1:00:00".
std::string ChatItem::GetPlayTimeText() const {
  const int64_t position = IsPlaying() ? AudioPlayer::GetInstance().GetPosition() : 0;
  // Both values are in milliseconds, and the maximum keeps a position past the end from giving a
  // negative time. 18,700 left gives 18 seconds and "0:18"; 3,600,000 gives 60 minutes and so the
  // long form, "1:00:00".
  const int seconds = static_cast<int>(std::max<int64_t>(chat->duration - position, 0) / 1000);
  const int minutes = seconds / 60;
  char text[32];
  if (minutes < 60) {
    std::snprintf(text, sizeof text, "%d:%02d", minutes, seconds % 60);
  } else {
    std::snprintf(text, sizeof text, "%d:%02d:%02d", minutes / 60, minutes % 60, seconds % 60);
  }
  return text;
}

bool ChatItem::HasPicture() const {
  if (chat->reported != 0 || is_locked) return false;
  // Stickers and videos count even without an image path, so callers must expect GetPicture to
  // return null.
  return IsSticker() || chat->type == ContentType::kVideo || !chat->image_path.empty();
}

bool ChatItem::LoadPicture() {
  // Stops at the first source that returns true, so the later ones get their turn only in calls
  // where those before them return false.
  if (chat->sender->LoadAvatar()) return true;
  if (quote && quote->LoadPicture()) return true;
  for (const RefPtr<ChatItem>& part : parts) {
    if (part->LoadPicture()) return true;
  }
  if (IsVote() && !was_vote_requested_) {
    const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(chat->channel_id);
    const std::string id(FindVoteId(chat->text));
    // The flag is set only when the request returns true; otherwise the next call tries again.
    was_vote_requested_ = GetGameCenter()->getVoteEventList(channel.get(), id, 1);
  }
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
