/*
 * Measures, hit-tests and draws cards and grid squares with a single set of the screen's controls,
 * which are shifted to each place as they are drawn. LayOut computes the geometry of a card, and
 * MeasureCard, HitCard and DrawCard all go through it, so that a tap meets what was drawn. Squares
 * skip it and go straight to DrawTile, which both ways of drawing share. The painter keeps
 * references to the controls, so they must outlive it.
 */
#include "app/screens/kept/kept_painter.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/links.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/upload_progress.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/picture.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "platform/audio_player.h"
#include "texts/kept.h"

namespace quorli {
namespace {

constexpr int kTileColumns = 3;
constexpr Color kDimmed{0.5f, 0.5f, 0.5f, 1};

Point GetMiddle(const Rect& place) {
  return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

// Shifts by the distance between the middles: a control centred at (50, 20) and wanted at (200,
// 120) is drawn 150 to the right and 100 down.
void DrawCentered(KW_Control& control, Point middle) {
  const Point offset = middle - GetMiddle(control.bounds());
  DrawMovedBy(control, offset.x, offset.y);
}

}  // namespace

// An entry without an address is ruled out first, or it would match a player whose path is empty
// too.
bool IsPlaying(const KeptEntry& entry) {
  const std::string& address = entry.record->content;
  return !address.empty() && AudioPlayer::GetInstance().GetFilePath() == address;
}

KeptPainter::KeptPainter(CustomUI& screen)
    : item_(*screen.Require("ItemPanel")),
      card_(*screen.Require("CardPanel")),
      text_(*screen.Require<KW_HTMLViewer>("ItemHTML")),
      video_mark_(*screen.Require("VideoPanel")),
      lock_mark_(*screen.Require("LockPanel")),
      file_mark_(*screen.Require("FilePanel")),
      file_name_(*screen.Require<KW_Label>("FileLabel")),
      play_(*screen.Require("PlayPanel")),
      pause_(*screen.Require("PausePanel")),
      wave_(*screen.Require("WavePicture")),
      still_wave_(*screen.Require("StillWavePicture")),
      progress_disc_(*screen.Require<KW_BitPanel>("CirclePanel")),
      unlock_(*screen.Require<KW_Button>("UnlockButton")) {
  screen.Require<KW_FrameAnimation>("WavePicture")->Play();
}

// --- Measuring ---

// A picture that is still on its way holds the place of a wide one.
Size KeptPainter::MeasureOnlyTile(const KeptEntry& entry, int width) const {
  if (entry.type() == ContentType::kFile) return {width / 3, width / 3};
  if (entry.type() == ContentType::kVoice && !entry.HasPicture())
    return {width, 2 * play_.height()};
  const Bitmap* const picture = entry.record->bitmap;
  if (!picture || picture->width() <= 0) return {width, width * 9 / 16};
  int highest = card_.height();
  // An animation grows to at most twice its own height, so a small one isn't stretched over the
  // card.
  if (entry.type() == ContentType::kAnimation) highest = std::min(highest, 2 * picture->height());
  const int height = std::max(picture->height() * width / picture->width(), 1);
  // Too high a picture is narrowed in proportion: 400 by 800 at a width of 300 would be 600 high,
  // and with a limit of 450 it becomes 225 by 450. The lower bound of 1 keeps very flat or narrow
  // pictures from vanishing.
  return height <= highest ? Size{width, height}
                           : Size{std::max(width * highest / height, 1), highest};
}

// Uses only the left and top of the place; the width comes from the card control and the height
// from the content. The tiles point into the cell's entry, so a shape must not outlive the next
// SetEntry.
KeptPainter::Shape KeptPainter::LayOut(KeptCell& cell, const Rect& place) const {
  const int top = place.top + card_.top() - item_.top();
  Shape shape{.card = {},
              .text = Rect::At(place.left, top, card_.width(), cell.Layout(text_)),
              .tiles = {}};
  const int gap = CornerSize(kSmallCorner);
  const int width = card_.width() - 2 * gap;
  // With a card 320 wide and a gap of 10, 300 remain between the edges and each side is (300 - 20)
  // / 3 = 93, so the columns start at 10, 113 and 216.
  const int side = (width - (kTileColumns - 1) * gap) / kTileColumns;
  const Point first{place.left + gap, shape.text.height() > 0 ? shape.text.bottom : top + gap};

  const std::vector<const KeptEntry*> tiles = cell.GetTiles();
  for (int i = 0; i < std::ssize(tiles); ++i) {
    const Size size = tiles.size() == 1 ? MeasureOnlyTile(*tiles[i], width) : Size{side, side};
    // A lone picture narrower than the card is centred; a lone file or voice without a picture
    // stays at the left.
    const int indent = tiles.size() == 1 && tiles[i]->HasPicture() ? (width - size.width) / 2 : 0;
    // Tiles fill row by row: number 4 lands in column 1 of row 1, counted from 0.
    shape.tiles.emplace_back(
        tiles[i], Rect::At(first.x + indent + i % kTileColumns * (side + gap),
                           first.y + i / kTileColumns * (side + gap), size.width, size.height));
  }
  // The last tile lies in the lowest row and squares are equally high, so its bottom is that of
  // them all.
  const int bottom = tiles.empty() ? shape.text.bottom : shape.tiles.back().second.bottom + gap;
  shape.card = {place.left, top, shape.text.right, std::max(bottom, top + text_.height())};
  return shape;
}

// Laid out at the origin, the card has its bottom at the height it needs, including the card's
// offset within the item.
int KeptPainter::MeasureCard(KeptCell& cell) const { return LayOut(cell, {}).card.bottom; }

KeptHit KeptPainter::HitCard(KeptCell& cell, const Rect& place, Point point) const {
  const Shape shape = LayOut(cell, place);
  for (const auto& [entry, tile] : shape.tiles) {
    if (tile.Contains(point)) return {.tile = entry};
  }
  if (!shape.text.Contains(point)) return {};
  const KW_HTMLViewer::Loan loan(text_, cell.document());
  // The viewer serves all cards, so it is put over this text before it is asked. ElementAt takes
  // the point relative to the text's corner.
  text_.SetBounds(shape.text);
  const HTMLRun* const run =
      text_.ElementAt(point.x - shape.text.left, point.y - shape.text.top, /*links_only=*/true);
  if (run) return {.link = run->link};
  // A tap beside the links of a file's text still counts as one on the file; for other types it
  // hits nothing.
  return {.tile = cell.entry().type() == ContentType::kFile ? &cell.entry() : nullptr};
}

// --- Drawing ---

// The screen fades in and out with all that is on it.
Color KeptPainter::Faded(const Color& color) const {
  return color.WithAlpha(color.a * card_.opacity());
}

void KeptPainter::DrawCard(KeptCell& cell, const Rect& place) const {
  const Shape shape = LayOut(cell, place);
  FillRoundRect(shape.card, 0, Faded(look::kCard), kCardCorner);
  if (shape.text.height() > 0) {
    const KW_HTMLViewer::Loan loan(text_, cell.document());
    text_.SetBounds(shape.text);
    text_.Draw();
  }
  for (const auto& [entry, tile] : shape.tiles) {
    // Only the cell's own entry is animated; its parts show their still bitmaps.
    DrawTile(*entry, entry == &cell.entry() ? cell.animation.GetFrame() : nullptr, tile, false);
  }
  if (!cell.HasUnlockButton()) return;
  // There is a first tile: the button requires a picture or film, and GetTiles lists the entry
  // itself for those even when locked.
  const Point middle = GetMiddle(shape.tiles.front().second);
  unlock_.SetCaption(GetText(Text::UnlockFor, cell.entry().price));
  // Sets the button right under the lock: with heights of 40 and 30 its middle is 35 lower, so it
  // begins where the lock ends.
  DrawCentered(unlock_, {middle.x, middle.y + (lock_mark_.height() + unlock_.height()) / 2});
}

void KeptPainter::DrawSquare(const KeptCell& cell, const Rect& place, bool is_dimmed) const {
  DrawTile(cell.entry(), cell.animation.GetFrame(), place, is_dimmed);
}

void KeptPainter::DrawTile(const KeptEntry& entry, Bitmap* frame, const Rect& place,
                           bool is_dimmed) const {
  is_dimmed |= entry.is_locked || entry.outgoing;
  Bitmap* const picture = frame ? frame : entry.record->bitmap;
  // A bitmap alone isn't enough: a file may have one, yet HasPicture denies it and the tile gets a
  // plain ground.
  if (picture && entry.HasPicture()) {
    DrawRoundImage(place, 0, picture, Faded(is_dimmed ? kDimmed : look::kWhite), kSmallCorner);
  } else {
    FillRoundRect(place, 0, Faded(is_dimmed ? look::kRing : look::kRowLine), kSmallCorner);
  }
  DrawMark(entry, place);
}

// The order of the branches sets which mark wins, as one is drawn at most. Upload progress hides
// the lock, and a locked video shows the lock, not the video mark. A picture that is neither
// uploading nor locked gets none.
void KeptPainter::DrawMark(const KeptEntry& entry, const Rect& place) const {
  const Point middle = GetMiddle(place);
  if (entry.outgoing && entry.outgoing->IsUploading()) {
    const Point offset = middle - GetMiddle(progress_disc_.bounds());
    DrawUploadProgress(progress_disc_.bounds().MovedBy(offset.x, offset.y),
                       entry.outgoing->GetUploadProgress(), *progress_disc_.glyph().bitmap,
                       card_.opacity());
  } else if (entry.is_locked) {
    DrawCentered(lock_mark_, middle);
  } else if (entry.type() == ContentType::kVideo) {
    DrawCentered(video_mark_, middle);
  } else if (entry.type() == ContentType::kVoice) {
    DrawVoice(entry, place);
  } else if (!entry.HasPicture()) {
    // Mark and name are centred as a pair: with heights of 40 and 20 the mark moves up by 10 and
    // the name down by 20, so they touch.
    DrawCentered(file_mark_, {middle.x, middle.y - file_name_.height() / 2});
    file_name_.SetCaption(GetFileName(*entry.record));
    DrawCentered(file_name_, {middle.x, middle.y + file_mark_.height() / 2});
  }
}

// A button and a wave on a pill, where there is room for both.
void KeptPainter::DrawVoice(const KeptEntry& entry, const Rect& place) const {
  const bool is_playing = IsPlaying(entry);
  const int margin = play_.width() / 3;
  // With a wave of 60 and a button of 30 the place must be wider than 120. The pill is then 30 +
  // 60 + 10 = 100 wide; the button sits at its left end and the wave at its right, which leaves
  // the margin of 10 between them.
  const bool has_wave = place.width() > wave_.width() + 2 * play_.width();
  const int width = play_.width() + (has_wave ? wave_.width() + margin : 0);
  const Point middle = GetMiddle(place);
  const Rect pill =
      Rect::At(middle.x - width / 2, middle.y - play_.height() / 2, width, play_.height());
  FillRoundRect(pill, margin, Faded(look::kCard), kBubbleCorner);
  DrawCentered(is_playing ? pause_ : play_, {pill.left + play_.width() / 2, middle.y});
  if (has_wave)
    DrawCentered(is_playing ? wave_ : still_wave_, {pill.right - wave_.width() / 2, middle.y});
}

}  // namespace quorli
