/*
 * Works out what a list row shows of a message right now: its text, time and pictures, given
 * locks, reports, unsent changes and the state of downloads. Further pictures and link previews
 * are items of their own, kept as parts, and loading, animating and picture sizes pass down to
 * them. Repeated calls of LoadPicture fetch the images, make the blurred preview and settle
 * whether a picture is broken. GetPictureSize relies on that to tell a picture still to come from
 * one that won't.
 */
#include "app/screens/chat/messages/message_item.h"

#include <algorithm>
#include <utility>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/records/schedule.h"
#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/blur_kernel.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/clock.h"
#include "kit/base/printf.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "platform/audio_player.h"
#include "platform/web_address.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// A sticker that the catalogue lacks comes from the server like all others.
EmojiPreset* FindSticker(const std::string& image_path) {
  constexpr int kCategoryOfOthers = 5;
  EmojiPreset* const known = EmojiPresets().FindByKey(image_path);
  return known ? known : CreateEmojiPreset(kCategoryOfOthers, image_path);
}

std::unique_ptr<ChatQuote> MakeQuote(const Chat* chat) {
  // A post arrives here as a null chat and gets no quote. Where both kinds of reply are set, the
  // post wins.
  if (!chat || (!chat->reply_post && !chat->reply_chat)) return nullptr;
  return std::make_unique<ChatQuote>(
      chat->reply_post ? MessageRecord(chat->reply_post) : MessageRecord(chat->reply_chat),
      chat->channel_id);
}

int CountPlays(ContentType type) {
  constexpr int kStickerPlays = 3;
  return type == ContentType::kAnimation ? PictureAnimation::kForever : kStickerPlays;
}

}  // namespace

bool IsLockedForUser(const ChatSession& session) {
  GameCenter& store = *GetGameCenter();
  const RefPtr<Channel> channel = store.channels.FindById(session.channel_id);
  // An unknown channel counts as open, and so does a schedule room even where the channel wants
  // payment.
  return channel && channel->NeedsPayment() && session.type != SessionType::kScheduleRoom &&
         !store.IsTestUser();
}

bool IsLockedForUser(const Post& post) {
  GameCenter& store = *GetGameCenter();
  const RefPtr<Channel> channel = store.channels.FindById(post.channel_id);
  if (!post.locked || !channel || store.IsTestUser()) return false;
  // A cut post stays locked for its author too, and even if the channel asks for no payment. A
  // whole one opens for its author and wherever no payment is needed.
  return post.is_cut || (channel->NeedsPayment() && post.poster->uid != store.GetUid());
}

// Members are set up in the order of their declaration, so record has to stay ahead of is_own,
// quote and animation, which read it after message has been moved from.
MessageItem::MessageItem(MessageRecord message, RefPtr<OutgoingMessage> outgoing)
    : record(std::move(message)),
      outgoing(std::move(outgoing)),
      is_own(record.author().uid == GetGameCenter()->GetUid()),
      quote(MakeQuote(record.chat.get())),
      animation(CountPlays(record->type)) {}

// Deleting blurred_ needs the complete Bitmap, which is included here.
MessageItem::~MessageItem() = default;

// --- Parts ---

MessageItem* MessageItem::GetLinkPreview() const {
  const auto preview = std::ranges::find(parts, ContentType::kCaption,
                                         [](const auto& part) { return part->record->type; });
  return preview == parts.end() ? nullptr : preview->get();
}

bool MessageItem::IsFurtherPicture() const {
  const ContentType type = record->type;
  // Link previews and voice messages would count as pictures too if they carry an image path.
  return HasPicture() && type != ContentType::kCaption && type != ContentType::kVoice;
}

std::vector<MessageItem*> MessageItem::GetPictures() {
  std::vector<MessageItem*> pictures;
  if (HasPicture()) pictures.push_back(this);
  for (const RefPtr<MessageItem>& part : parts) {
    if (part->IsFurtherPicture()) pictures.push_back(part.get());
  }
  return pictures;
}

RefPtr<OutgoingMessage> MessageItem::GetUnsent() const {
  // Starts with the item itself, or else its edit. A part takes over only if nothing was found yet
  // or the part has failed, and the first failure ends the search: with the item and its first
  // part still sending and the second part failed, the second part's message is returned.
  RefPtr<OutgoingMessage> unsent = outgoing ? outgoing : unsent_change;
  for (const RefPtr<MessageItem>& part : parts) {
    if (unsent && unsent->HasFailed()) break;
    if (part->outgoing && (!unsent || part->outgoing->HasFailed())) unsent = part->outgoing;
  }
  return unsent;
}

const std::string& MessageItem::GetLastId() const {
  // While the last part is unsent the item's own id stands in, even if earlier parts have been
  // sent.
  return parts.empty() || parts.back()->outgoing ? record->id : parts.back()->record->id;
}

// --- Content ---

// The change may also be one to a part.
const ContentData& MessageItem::GetNewest() const {
  const bool is_changed = unsent_change && unsent_change->record->id == record->id;
  return is_changed ? *unsent_change->record : *record;
}

std::string MessageItem::GetMarkup() const {
  const ContentType type = GetNewest().type;
  // The order counts: lock and report are checked before the content, so a covered voice message
  // gets a notice where an open one has no text. A sticker has none in either case.
  if (type == ContentType::kSticker) return "";
  if (is_locked) {
    const bool has_lock_mark = type == ContentType::kPicture || type == ContentType::kVideo;
    return has_lock_mark ? "" : GetText(Text::LockedMessage);
  }
  if (record.IsReported()) return GetText(Text::ReportedMessage);
  if (type == ContentType::kVoice) return "";
  if (type == ContentType::kFile) {
    return GetText(Text::FileMessage, is_own ? "attach_file_white.png" : "attach_file_grey.png",
                   MarkupFile(*record), FormatByteSize(record->size));
  }
  if (const RefPtr<VoteEvent> vote = GetVote()) return BuildVoteMarkup(*vote, is_own);
  if (type != ContentType::kCaption) return GetNewest().text;
  // Members may have written it, but a channel's page says itself whose it is.
  const bool leads_to_channel =
      record->content.starts_with(GetGameCenter()->GetChannelShareUrl(""));
  // An empty host, as for the channel pages, leaves just the words without a link. They are
  // stripped before they are escaped, because tags that are already escaped would no longer be
  // found.
  const std::string host = leads_to_channel ? "" : SplitWebAddress(record->content).host;
  const std::string text = EscapeHtml(StripMarkup(record->text));
  if (host.empty()) return text;
  return CleanMarkup(GetText(Text::LinkPreview, record->content, EscapeHtml(host), text));
}

std::string MessageItem::GetTimeText() const {
  const RefPtr<OutgoingMessage> unsent = GetUnsent();
  // A failure takes the place of the time, with words of its own for an edit. What is still on its
  // way keeps the time and adds a note.
  if (unsent && unsent->HasFailed()) {
    return unsent == unsent_change ? GetText(Text::EditNotSent) : DescribeUnsent(unsent->failure());
  }
  const std::string time = FormatTimeOfDay(record->create_time);
  return unsent ? time + GetText(Text::Sending) : time;
}

std::string MessageItem::GetPlainText() const { return StripMarkup(GetNewest().text); }

// The server may withhold the address of a locked picture, and a removed one has none.
bool MessageItem::HasPicture() const {
  // True here doesn't promise a bitmap: without an address, GetPictureSize gives such a picture an
  // empty size.
  if ((is_locked || record.IsHidden()) && record->type == ContentType::kPicture) return true;
  return IsSticker() || record->type == ContentType::kVideo || !record->image_path.empty();
}

RefPtr<VoteEvent> MessageItem::GetVote() const { return FindVote(record); }

// A covered voice message doesn't count, so check record->type where the kind itself matters.
bool MessageItem::IsVoice() const { return record->type == ContentType::kVoice && !IsCovered(); }

bool MessageItem::CanSaveMedia() const {
  const bool is_file = record->type == ContentType::kVoice || record->type == ContentType::kFile;
  return is_file && record.IsSharable() && !record->content.empty();
}

// --- Voice ---

bool MessageItem::IsPlaying() const {
  // Without the first test, an item that has no address would match a player that reports an empty
  // path.
  return !record->content.empty() && AudioPlayer::GetInstance().GetFilePath() == record->content;
}

// The length, or the remaining time while it plays: "0:18", "1:00:00".
std::string MessageItem::GetPlayTimeText() const {
  const int64_t position = IsPlaying() ? AudioPlayer::GetInstance().GetPosition() : 0;
  // Milliseconds are cut down to whole seconds and never fall below zero: 3,725,900 left are 3725
  // seconds, or 62 minutes and 5 seconds, shown as "1:02:05".
  const int seconds = static_cast<int>(std::max<int64_t>(record->duration - position, 0) / 1000);
  const int minutes = seconds / 60;
  return minutes < 60 ? Printf("%d:%02d", minutes, seconds % 60)
                      : Printf("%d:%02d:%02d", minutes / 60, minutes % 60, seconds % 60);
}

// --- Pictures ---

bool MessageItem::LoadPicture() {
  // This early return leaves is_picture_broken as it was, since a missing picture can be judged
  // only when its own loading is over. Quote and parts come later, and any_of stops at the first
  // part that loads, so it takes further calls to reach the rest.
  if (record.author().LoadAvatar() || LoadOwnPicture()) return true;
  is_picture_broken = !GetShownPicture() && !IsPictureBeingStored();
  if (quote && quote->LoadPicture()) return true;
  return std::ranges::any_of(parts, [](const auto& part) { return part->LoadPicture(); });
}

bool MessageItem::LoadOwnPicture() {
  if (IsSticker()) {
    EmojiPreset* const sticker = FindSticker(record->image_path);
    return sticker && sticker->LoadBitmap();
  }
  if (!HasPicture()) return false;
  const bool is_loading = record->LoadImage();
  // The exchange stands last, so the flag is set only when a covered picture has its bitmap, and
  // the preview is made a single time.
  if (IsBlurred() && record->bitmap && !std::exchange(was_blurred_, true)) {
    blurred_ = MakeBlurredPreview(*record->bitmap);
  }
  return is_loading;
}

// A download is over some moments before its picture is there. What is none never is.
bool MessageItem::IsPictureBeingStored() {
  constexpr int64_t kPatience = 2000;  // milliseconds
  if (!record->request || record->request->status() != HTTPRequest::Status::kDone) return false;
  // The wait counts from the first call that finds the download done: noticed at 10,000, it lasts
  // through 11,999. Later calls keep that start and can't extend it.
  if (!downloaded_at_) downloaded_at_ = ClockMilliseconds();
  return ClockMilliseconds() - *downloaded_at_ < kPatience;
}

Bitmap* MessageItem::GetPicture() const {
  if (!IsSticker()) return record->bitmap;
  const EmojiPreset* const sticker = FindSticker(record->image_path);
  return sticker ? sticker->bitmap : nullptr;
}

// What broke on its way may come once the line is back.
bool MessageItem::IsPictureRefused() const {
  using enum HTTPRequest::Status;
  const RefPtr<HTTPRequest>& request = record->request;
  // A broken picture without a request counts as refused at once.
  if (!is_picture_broken || !request) return is_picture_broken;
  // Done without a picture is final, and so is a failure like 404, as 404 / 100 is 4. After a 503
  // the picture may still come.
  return request->status() == kDone ||
         (request->status() == kFailed && request->http_code / 100 == 4);
}

std::optional<Size> MessageItem::GetPictureSize() const {
  if (const Bitmap* const picture = GetPicture()) return Size{picture->width(), picture->height()};
  // A film counts as having an address even when its image path is empty, so its size stays open
  // until the picture is refused.
  const bool has_address = !record->image_path.empty() || record->type == ContentType::kVideo;
  if (has_address && !IsPictureRefused()) return std::nullopt;
  return Size{};
}

std::vector<std::optional<Size>> MessageItem::GetPictureSizes() const {
  // Each item has an entry, with a picture or without, so places stay fixed and a comparison with
  // an earlier list shows when a picture arrives or is given up.
  std::vector<std::optional<Size>> sizes{GetPictureSize()};
  for (const RefPtr<MessageItem>& part : parts) sizes.push_back(part->GetPictureSize());
  return sizes;
}

bool MessageItem::IsBlurred() const {
  return IsCovered() && !IsSticker() && record->type != ContentType::kAnimation;
}

Bitmap* MessageItem::GetShownPicture() const {
  // Null until LoadOwnPicture has made the preview. Falling back to GetPicture here would show a
  // covered picture sharp.
  if (IsBlurred()) return blurred_.get();
  Bitmap* const frame = animation.GetFrame();
  return frame ? frame : GetPicture();
}

void MessageItem::Animate() {
  for (const RefPtr<MessageItem>& part : parts) part->Animate();
  const bool may_move = IsSticker() || record->type == ContentType::kAnimation;
  // Until the bitmap is loaded GetPicture returns null and the animation doesn't advance.
  if (const Bitmap* picture = may_move ? GetPicture() : nullptr) animation.Advance(*picture);
}

void MessageItem::ReleaseAnimation() {
  // Parts keep animations of their own, which Animate advances as well, so they are released along
  // with this one.
  for (const RefPtr<MessageItem>& part : parts) part->ReleaseAnimation();
  animation.Release();
}

}  // namespace quorli
