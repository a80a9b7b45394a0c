/*
 * Remembers measured texts and paints them, when first drawn, onto shared texture pages. Find
 * looks an entry up or measures a new one; Paint renders it, cuts the picture into pieces and
 * finds room for them. The entries stand in order of use, and index_ points into them, so both
 * must change together. Space comes back through DropOldest, which spares what this frame or the
 * last one used.
 */
#include "kit/graphics/text/text_runs.h"

#include <algorithm>
#include <cstring>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

// Texts that aren't on the screen make room for new ones before there are more pages than these.
constexpr size_t kPagesToFill = 16;
// Of the entries without their pixels: some ten thousand labels.
constexpr size_t kMaxMemory = 4 << 20;
// Nobody reads a longer line; it comes from pasted data.
constexpr int64_t kMaxPixels = 16 << 20;

// Pieces keep a transparent pixel around them, so that nothing of their neighbours shows when they
// are turned.
constexpr int kBorder = 1;
// Rows at the bottom of a page that hold nothing but the white corner.
constexpr int kWhiteRows = 4;
// 1022 by 250: with its border such a piece just fits an empty page above the white rows.
constexpr Size kMaxPiece = {TextRuns::kPageWidth - 2 * kBorder,
                            TextRuns::kPageHeight - kWhiteRows - 2 * kBorder};

}  // namespace

// Colours, face and zoom are left to the comparison; texts that differ only there share a hash.
size_t TextRuns::KeyHash::operator()(const Key& key) const {
  const size_t style = static_cast<size_t>(key.style->size) * 64 + key.style->style;
  return std::hash<std::string_view>()(key.text) ^ (style * 0x9E3779B97F4A7C15u);
}

void TextRuns::AddShapeFont(std::unique_ptr<ShapeFont> font) {
  // Known sizes and pictures came from the fonts so far, and the new one is asked before them.
  Clear();
  fonts_.insert(fonts_.begin(), std::move(font));
}

void TextRuns::DeleteShapeFonts() {
  Clear();
  fonts_.clear();
}

ShapeFont* TextRuns::FindFont(const TextStyle& style) const {
  for (const auto& font : fonts_) {
    if (font->Accepts(style.face, style.size)) return font.get();
  }
  return nullptr;
}

void TextRuns::Clear() {
  // The index goes first, as its keys point into the entries.
  index_.clear();
  entries_.clear();
  pages_.clear();
  memory_size_ = 0;
}

TextRuns::Entry& TextRuns::Find(std::string_view text, const TextStyle& style) {
  if (const auto found = index_.find({text, &style}); found != index_.end()) {
    // Moving a list node keeps its iterator valid, so the index needs no change.
    entries_.splice(entries_.begin(), entries_, found->second);
  } else {
    while (memory_size_ > kMaxMemory && DropOldest()) {
    }
    Entry& entry = entries_.emplace_front();
    entry.text = text;
    entry.style = style;
    if (ShapeFont* const font = FindFont(style)) {
      entry.size = font->TextExtent(text, style);
      entry.has_own_colors = font->UsesBakedColors(text, style);
    }
    // The key must refer to the entry's own copies, since the caller's text and style may be gone
    // later.
    index_.emplace(Key{entry.text, &entry.style}, entries_.begin());
    memory_size_ += entry.MemorySize();
  }
  entries_.front().last_frame = frame_;
  return entries_.front();
}

const TextRuns::Run& TextRuns::Paint(std::string_view text, const TextStyle& style,
                                     PackedColor color, PackedColor shadow_color) {
  Entry* entry = &Find(text, style);
  // White texts share one entry whatever colour they are drawn in. Others need one for each pair
  // of colours, and the entry found first serves to tell which kind it is.
  if (entry->has_own_colors) {
    // The opacity is left to the drawing.
    constexpr PackedColor kOpaque = 0xFF000000;
    TextStyle colored = style;
    colored.color = color | kOpaque;
    colored.shadow_color = shadow_color | kOpaque;
    entry = &Find(text, colored);
  }
  if (!entry->is_painted) PaintEntry(*entry);
  return *entry;
}

void TextRuns::PaintEntry(Entry& entry) {
  // Set before anything can fail, so that a text that can't be drawn isn't tried again in each
  // frame.
  entry.is_painted = true;
  ShapeFont* const font = FindFont(entry.style);
  if (!font) return;
  if (static_cast<int64_t>(entry.size.width) * entry.size.height > kMaxPixels) {
    DebugLog("A text of %zu bytes is too long to be drawn", entry.text.size());
    return;
  }
  const std::optional<PixelBuffer> pixels = font->Render(entry.text, entry.style);
  if (!pixels) return;
  for (int top = 0; top < pixels->height; top += kMaxPiece.height) {
    for (int left = 0; left < pixels->width; left += kMaxPiece.width) {
      PlaceOnPage(*pixels,
                  {left, top, std::min(left + kMaxPiece.width, pixels->width),
                   std::min(top + kMaxPiece.height, pixels->height)},
                  entry);
    }
  }
}

void TextRuns::PlaceOnPage(const PixelBuffer& pixels, const Rect& part, Entry& entry) {
  PixelBuffer piece(part.width() + 2 * kBorder, part.height() + 2 * kBorder, 4);
  for (int row = 0; row < part.height(); ++row) {
    std::memcpy(piece.Row(row + kBorder) + 4 * kBorder,
                pixels.Row(pixels.height - part.bottom + row) + 4 * part.left, 4 * part.width());
  }
  const Room room = FindRoom({piece.width, piece.height});
  if (!room.page) return;
  pool_->Update(*room.page, room.position.x, room.position.y, piece);
  // Flipped to count from the top: a piece of 24 rows at 4 from the bottom lies from 228 to 252.
  // The inset leaves the border out of what is drawn.
  const Rect source = Rect::At(room.position.x, kPageHeight - room.position.y - piece.height,
                               piece.width, piece.height);
  entry.pieces.push_back({room.page, source.Inset(kBorder), part});
}

TextRuns::Room TextRuns::FindRoom(Size size) {
  do {
    for (Page& page : pages_) {
      if (const auto room = page.packer.Add(size)) {
        return {page.texture, {room->x, room->y + kWhiteRows}};
      }
    }
  } while (pages_.size() >= kPagesToFill && DropOldest());

  auto texture = pool_->CreateUnfilled({kPageWidth, kPageHeight});
  if (!texture) return {};
  PixelBuffer white(2, 2, 4);
  white.bytes.assign(white.bytes.size(), 255);
  pool_->Update(*texture, 0, 0, white);
  texture->has_white_corner = true;
  pages_.push_back({texture, ShelfPacker(kPageWidth, kPageHeight - kWhiteRows)});
  // Ends at the new page, since no piece is larger than kMaxPiece.
  return FindRoom(size);
}

bool TextRuns::DropOldest() {
  // What the last frame showed will most likely be drawn again in this one.
  if (entries_.empty() || entries_.back().last_frame >= frame_ - 1) return false;
  Entry& oldest = entries_.back();
  for (const Piece& piece : oldest.pieces) {
    const auto page = std::find_if(pages_.begin(), pages_.end(), [&piece](const Page& each) {
      return each.texture == piece.page;
    });
    const Rect room = piece.source.Inset(-kBorder);
    // Undoes the inset, the flip and the white rows to get the packer's own position: a bottom of
    // 252 gives 256 - 252 - 4 = 0.
    page->packer.Remove({room.left, kPageHeight - room.bottom - kWhiteRows},
                        {room.width(), room.height()});
  }
  memory_size_ -= oldest.MemorySize();
  // Must come before the entry goes, as the lookup reads its text and style.
  index_.erase({oldest.text, &oldest.style});
  entries_.pop_back();
  return true;
}

}  // namespace quorli
