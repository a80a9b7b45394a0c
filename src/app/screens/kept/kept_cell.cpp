/*
 * Holds what a card shows of an entry: its markup, the line for time or failure, its tiles and the
 * height of its text. SetEntry derives these from the record and, when the markup differs, sets
 * the laid-out width to zero; Layout compares that width with the viewer's to see whether its
 * stored height still holds. The constructor calls SetEntry, so the other methods read the record
 * without checking for null.
 */
#include "app/screens/kept/kept_cell.h"

#include <algorithm>

#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/line_limit.h"
#include "kit/base/printf.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/kept.h"

namespace quorli {
namespace {

constexpr int kFoldedLines = 5;

bool IsPictureOrFilm(const KeptEntry& entry) {
  return entry.type() == ContentType::kPicture || entry.type() == ContentType::kVideo;
}

// std::tm counts years from 1900 and months from 0: a year of 124, month 0, day 5 at 9:07 gives
// "2024/01/05 09:07".
std::string FormatTime(const std::tm& time) {
  return Printf("%d/%02d/%02d %02d:%02d", time.tm_year + 1900, time.tm_mon + 1, time.tm_mday,
                time.tm_hour, time.tm_min);
}

}  // namespace

void KeptCell::SetEntry(KeptEntry entry) {
  entry_ = std::move(entry);
  std::string markup = BuildMarkup();
  if (markup != markup_) laid_out_width_ = 0;
  markup_ = std::move(markup);
  const RefPtr<OutgoingMessage> unsent = GetUnsent();
  // A failed message or part shows the reason of its failure in place of the time.
  time_text = unsent && unsent->HasFailed() ? DescribeUnsent(unsent->failure())
                                            : FormatTime(entry_.record->create_time);
  right_text = entry_.channel_name;
}

// What costs coins tells what it is; what is for subscribers doesn't.
std::string KeptCell::BuildMarkup() const {
  if (!entry_.is_locked) {
    if (entry_.type() != ContentType::kFile) return entry_.markup;
    // What was bought has its title above the name of the file.
    const size_t title = entry_.markup.size() - entry_.record->text.size();
    // The markup must end with the record's text unchanged, for the title is found by length: 30
    // characters of markup with a text of 10 keep their first 20.
    return entry_.markup.substr(0, title) + GetText(Text::KeptFile, MarkupFile(*entry_.record));
  }
  if (entry_.price <= 0) return IsPictureOrFilm(entry_) ? "" : GetText(entry_.GetLockReason());
  if (IsPictureOrFilm(entry_)) return entry_.markup;
  // Without a "<br>" find gives npos, and substr then keeps the whole markup as the title.
  return entry_.markup.substr(0, entry_.markup.find("<br>")) + "<br>" +
         GetText(Text::UnlockLink, entry_.price);
}

bool KeptCell::HasUnlockButton() const {
  return entry_.is_locked && entry_.price > 0 && IsPictureOrFilm(entry_);
}

// The pointers lead into entry_ and its parts, so they hold only until the next SetEntry. A locked
// entry returns before its parts are added.
std::vector<const KeptEntry*> KeptCell::GetTiles() const {
  std::vector<const KeptEntry*> tiles;
  const bool is_voice = entry_.type() == ContentType::kVoice && !entry_.is_locked;
  if (entry_.HasPicture() || IsPictureOrFilm(entry_) || is_voice) tiles.push_back(&entry_);
  if (entry_.is_locked) return tiles;
  for (const KeptEntry& part : entry_.parts) tiles.push_back(&part);
  return tiles;
}

RefPtr<OutgoingMessage> KeptCell::GetUnsent() const {
  RefPtr<OutgoingMessage> unsent = entry_.outgoing;
  for (const KeptEntry& part : entry_.parts) {
    // A pending part counts only while nothing unsent was found before it, a failed one replaces
    // whatever was: pending A, failed B, pending C give B.
    if (part.outgoing && (!unsent || part.outgoing->HasFailed())) unsent = part.outgoing;
  }
  return unsent;
}

bool KeptCell::LoadPicture() {
  const auto load = [](const KeptEntry& entry) { return entry.record->LoadImage(); };
  // Stops at the first entry whose LoadImage returns true, so one call may leave later parts
  // unasked.
  return load(entry_) || std::ranges::any_of(entry_.parts, load);
}

int KeptCell::Layout(KW_HTMLViewer& viewer) {
  // exchange stores the new width and yields the old one, so the test also records the width for
  // the next call.
  if (std::exchange(laid_out_width_, viewer.width()) == viewer.width()) return text_height_;
  if (markup_.empty()) return text_height_ = 0;
  const KW_HTMLViewer::Loan loan(viewer, document());
  viewer.SetText(markup_, is_expanded_ ? 0 : kFoldedLines);
  if (entry_.type() == ContentType::kCaption) {
    EndWithDots(document(), kFoldedLines);
  } else if (!is_expanded_) {
    EndWithLink(document(), kFoldedLines);
  }
  return text_height_ = viewer.content_height();
}

void KeptCell::Expand() {
  is_expanded_ = true;
  // Without this Layout would find the width unchanged and return the folded height.
  laid_out_width_ = 0;
}

}  // namespace quorli
