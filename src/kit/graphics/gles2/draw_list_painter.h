#pragma once

#include <GLES2/gl2.h>

#include <span>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/gles2/draw_list.h"

namespace quorli {

// Sends a frame to the card. It sets all GL state that it needs, since the 3D engine draws with the
// same context, and leaves it as the engine expects.
class DrawListPainter {
 public:
  bool Create();
  void Release();

  // Only inside these areas of the screen.
  void Paint(const DrawList& list, std::span<const Rect> areas, Size screen, GLTexture& white);

 private:
  struct Program {
    GLuint name = 0;
    GLint scale = -1;
  };
  static Program CreateProgram(const char* variant);
  const Program& ChooseProgram(const DrawSource& source);
  void PaintBatches(const DrawList& list, const Rect& area, Size screen, GLTexture& white);
  void PaintBatch(const DrawSource& source, size_t first_vertex, size_t end, Size screen,
                  GLTexture& white);

  Program plain_;
  Program masked_;
  Program opaque_;
  GLuint vertices_ = 0;
  std::vector<DrawVertex> triangles_;  // to be painted next
  bool has_mipmaps_ = false;           // for pictures of any size
};

}  // namespace quorli
