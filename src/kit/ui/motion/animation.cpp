/*
 * Turns a JSON atlas into a sorted list of frames and draws one of them by its index. Loaded
 * properties trigger the reading of the atlas, whose frame count then limits the sequence that the
 * base class plays. Places are kept as fractions of the atlas and become pixels only when a frame
 * is asked for.
 */
#include "kit/ui/motion/animation.h"

#include <algorithm>

#include "kit/base/documents/doc_node.h"
#include "kit/base/documents/json.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"

namespace quorli {
namespace {

float ReadNumber(const DocNode& node, std::string_view name) {
  float number = 0;
  node.ReadField(name, number);
  return number;
}

}  // namespace

void KW_Animation::VisitProperties(PropertyVisitor& visitor) {
  KW_FrameAnimation::VisitProperties(visitor);
  visitor.Visit("JsonFile", json_file_);
}

void KW_Animation::OnPropertiesLoaded() {
  // The path is brought into its final form before the comparison, or the same file could look
  // like a new one.
  json_file_.path = MakeWorkingRelativePath(json_file_.path);
  if (json_file_.path != loaded_file_) LoadAtlas();
  LimitFrames(static_cast<int>(frames_.size()));
}

void KW_Animation::LoadAtlas() {
  frames_.clear();
  // Noted before the attempt, so a file that fails is not read again until the path changes.
  loaded_file_ = json_file_.path;
  glyph_.bitmap = nullptr;
  DocNode atlas;
  if (loaded_file_.empty() || !LoadJsonFile(loaded_file_, &atlas)) return;
  const DocNode* meta = atlas.Find("meta");
  const DocNode* size = meta ? meta->Find("size") : nullptr;
  if (!size) return;
  if (const DocNode* image = meta->Find("image")) {
    glyph_.bitmap = BitmapCache::Get().Find(std::string(image->value()));
  }

  // At least 1, so that a missing or zero size can't cause a division by zero. In an atlas 256
  // wide, an x of 64 becomes 0.25.
  const float width = std::max(ReadNumber(*size, "w"), 1.0f);
  const float height = std::max(ReadNumber(*size, "h"), 1.0f);
  for (const DocNode& node : atlas.children()) {
    const DocNode* place = node.name() == "frames" ? node.Find("frame") : nullptr;
    if (!place) continue;
    Frame& frame = frames_.emplace_back();
    node.ReadField("filename", frame.name);
    frame.uv = {ReadNumber(*place, "x") / width, ReadNumber(*place, "y") / height,
                ReadNumber(*place, "w") / width, ReadNumber(*place, "h") / height};
    if (const DocNode* offset = node.Find("spriteSourceSize")) {
      frame.offset_x = ReadNumber(*offset, "x") / width;
      frame.offset_y = ReadNumber(*offset, "y") / height;
    }
  }
  // Names are compared as text, so "run10" comes before "run2". The stable sort keeps equal names
  // in file order, and of those the first survives.
  std::stable_sort(frames_.begin(), frames_.end(),
                   [](const Frame& a, const Frame& b) { return a.name < b.name; });
  const auto repeated =
      std::unique(frames_.begin(), frames_.end(),
                  [](const Frame& a, const Frame& b) { return a.name == b.name; });
  frames_.erase(repeated, frames_.end());
}

KW_Animation::FrameImage KW_Animation::GetFrameImage(int index) const {
  FrameImage result{glyph_, {}};
  // An index outside the list gives the whole picture without an offset.
  if (index < 0 || index >= static_cast<int>(frames_.size())) return result;
  const Frame& frame = frames_[index];
  result.image.uv = frame.uv;
  // The bitmap may be drawn larger or smaller than its file.
  if (glyph_.bitmap) {
    result.offset = {
        static_cast<int>(frame.offset_x * static_cast<float>(glyph_.bitmap->width())),
        static_cast<int>(frame.offset_y * static_cast<float>(glyph_.bitmap->height()))};
  }
  return result;
}

void KW_Animation::DrawFrame(int index) {
  const auto [image, offset] = GetFrameImage(index);
  canvas_.MoveTo(offset.x, offset.y);
  canvas_.DrawImage(image);
}

}  // namespace quorli
