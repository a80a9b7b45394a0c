#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"
#include "kit/graphics/gles2/gl_texture.h"

namespace quorli {

struct DrawVertex {
  float x = 0;
  float y = 0;
  float u = 0;
  float v = 0;
  float mask_u = 0;
  float mask_v = 0;
  // Multiplied by its alpha. What it adds to the alpha below is a matter of its own: with none, a
  // colour only brings light.
  PackedColor color = 0;
};

// What triangles are filled with.
struct DrawSource {
  std::shared_ptr<GLTexture> texture;  // none: plain colours
  std::shared_ptr<GLTexture> mask;
  Sampling sampling = Sampling::kNearest;
  bool ignores_alpha = false;  // the texture hides what lies below, even where it is transparent
};

// Plain triangles that one frame after the other draws, without copying or comparing them.
struct KeptTriangles {
  std::vector<DrawVertex> vertices;
  Rect area;
};

// The triangles of one frame, in few batches: a triangle joins an earlier batch of the same source
// when nothing that was drawn since lies under it.
class DrawList {
 public:
  struct Batch {
    DrawSource source;
    std::vector<DrawVertex> vertices;           // three for each triangle
    std::shared_ptr<const KeptTriangles> kept;  // instead of them

    // Adds those triangles to the result that reach into the area.
    void CopyTriangles(const Rect& area, std::vector<DrawVertex>& result) const;

   private:
    friend class DrawList;
    const std::vector<DrawVertex>& GetVertices() const { return kept ? kept->vertices : vertices; }
    bool Accepts(const DrawSource& other) const;
    bool Touches(const Rect& area) const;

    std::vector<Rect> areas_;
    Rect bounds_;
    uint64_t texture_id_ = 0;
    uint64_t mask_id_ = 0;
  };

  // Also drops what was drawn so far: it would not be seen.
  void Clear(PackedColor color);
  // Cuts off what lies outside the clip rectangle.
  void Add(const DrawSource& source, std::span<const DrawVertex> triangles, const Rect& clip);

  // The same for triangles that are kept.
  static std::shared_ptr<const KeptTriangles> Keep(std::span<const DrawVertex> triangles,
                                                   const Rect& clip);
  void Add(std::shared_ptr<const KeptTriangles> kept);

  const std::optional<PackedColor>& clear_color() const { return clear_color_; }
  std::span<const Batch> batches() const { return {batches_.data(), count_}; }

  // Lets the textures go and keeps only what tells this frame from the next.
  void Finish();
  // Whether this frame shows the same as one that is finished.
  bool Repeats(const DrawList& finished) const;
  // The parts of the window where it may show something else.
  std::vector<Rect> FindChanges(const DrawList& finished, Size window) const;
  void Reset();

 private:
  Batch& AddBatch(const Rect& area);
  Batch& FindBatch(const DrawSource& source, const Rect& area);
  std::vector<size_t> HashTiles(Size tiles) const;

  std::optional<PackedColor> clear_color_;
  std::vector<Batch> batches_;  // more than count_, to keep their memory
  size_t count_ = 0;
};

}  // namespace quorli
