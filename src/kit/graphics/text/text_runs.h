#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/gles2/gl_texture.h"
#include "kit/graphics/text/shape_font.h"
#include "kit/graphics/text/shelf_packer.h"

namespace quorli {

// Texts that were painted or measured lately. All painted ones share a few large textures, so that
// a window full of text is drawn at one go.
class TextRuns {
 public:
  // As wide as a line may be, and no higher than the first picture needs: making a page takes time.
  static constexpr int kPageWidth = 1024, kPageHeight = 256;
  // In the white corner that each page has.
  static constexpr float kWhiteUV = 1.0f / kPageWidth;

  explicit TextRuns(std::shared_ptr<GLTexturePool> pool) : pool_(std::move(pool)) {}

  void AddShapeFont(std::unique_ptr<ShapeFont> font);
  void DeleteShapeFonts();
  void BeginFrame() { ++frame_; }
  // Forgets every text; their textures are freed when no frame draws them any more.
  void Clear();

  // Without a font, nothing has a size.
  Size Measure(std::string_view text, const TextStyle& style) { return Find(text, style).size; }

  struct Piece {
    std::shared_ptr<GLTexture> page;
    Rect source;  // from the page's top left
    Rect place;   // from the text's
  };
  struct Run {
    Size size;
    bool has_own_colors = false;  // else it is white, to be tinted
    std::vector<Piece> pieces;
  };
  // Painted when it is new. Valid until the next call. Only a run with colours of its own takes
  // these.
  const Run& Paint(std::string_view text, const TextStyle& style, PackedColor color,
                   PackedColor shadow_color);

 private:
  struct Page {
    std::shared_ptr<GLTexture> texture;
    ShelfPacker packer;
  };
  struct Entry : Run {
    std::string text;
    TextStyle style;
    bool is_painted = false;
    int64_t last_frame = 0;

    size_t MemorySize() const { return sizeof(Entry) + text.size(); }
  };
  struct Key {
    std::string_view text;
    const TextStyle* style;
    friend bool operator==(const Key& a, const Key& b) {
      return a.text == b.text && *a.style == *b.style;
    }
  };
  struct KeyHash {
    size_t operator()(const Key& key) const;
  };

  ShapeFont* FindFont(const TextStyle& style) const;
  Entry& Find(std::string_view text, const TextStyle& style);
  void PaintEntry(Entry& entry);
  void PlaceOnPage(const PixelBuffer& pixels, const Rect& part, Entry& entry);
  struct Room {
    std::shared_ptr<GLTexture> page;
    Point position;  // from the page's bottom left
  };
  Room FindRoom(Size size);
  bool DropOldest();

  std::shared_ptr<GLTexturePool> pool_;
  std::vector<std::unique_ptr<ShapeFont>> fonts_;  // the one added last first
  std::vector<Page> pages_;
  std::list<Entry> entries_;  // the last used one first
  std::unordered_map<Key, std::list<Entry>::iterator, KeyHash> index_;
  size_t memory_size_ = 0;
  int64_t frame_ = 2;
};

}  // namespace quorli
