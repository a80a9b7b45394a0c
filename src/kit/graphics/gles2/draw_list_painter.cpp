/*
 * Draws a DrawList with OpenGL ES 2, limited to the areas that are to be repainted. Create must
 * succeed before Paint, and both need a current context, as does Release. For each area Paint sets
 * the scissor rectangle and clears, then PaintBatches uploads the triangles of all batches in one
 * buffer and PaintBatch draws each range with its program and textures. The list must be painted
 * before its Finish, because a batch without a texture is drawn with the white one.
 */
#include "kit/graphics/gles2/draw_list_painter.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

// The locations are the same in all programs, so the attributes are set up once for an area and
// stay valid when the program changes.
enum Attribute : GLuint { kPosition, kUV, kMaskUV, kColor };

// Turns pixels with y pointing down into clip space, where y points up. With 800 x 600 pixels the
// scale is 2 / 800 and -2 / 600, so the point (400, 150) lands at (0, 0.5).
constexpr char kVertexShader[] = R"(
attribute vec2 position;
attribute vec2 uv;
attribute vec2 mask_uv;
attribute vec4 color;
uniform vec2 scale;
varying vec2 texture_position;
varying vec4 tint;
#ifdef MASKED
varying vec2 mask_position;
#endif

void main() {
  gl_Position = vec4(position * scale + vec2(-1.0, 1.0), 0.0, 1.0);
  texture_position = uv;
  tint = color;
#ifdef MASKED
  mask_position = mask_uv;
#endif
}
)";

// High precision is also the faster one where no card but the processor draws. The bias prefers the
// next larger mipmap: a little sharper than exact.
constexpr char kFragmentShader[] = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH
precision highp float;
precision highp sampler2D;
#else
precision mediump float;
#endif
varying vec2 texture_position;
varying vec4 tint;
uniform sampler2D picture;
#ifdef MASKED
varying vec2 mask_position;
uniform sampler2D mask;
#endif

void main() {
  vec4 color = texture2D(picture, texture_position, -0.5);
#ifdef OPAQUE
  color = vec4(color.rgb / max(color.a, 0.001), 1.0);
#endif
#ifdef MASKED
  color *= texture2D(mask, mask_position, -0.5).a;
#endif
  gl_FragColor = color * tint;
}
)";

// The variant goes in front of the source, where its define selects the #ifdef parts. Errors are
// not asked for here: a shader that did not compile makes the link in CreateProgram fail.
GLuint CompileShader(GLenum kind, const char* variant, const char* source) {
  const char* parts[] = {variant, source};
  const GLuint shader = glCreateShader(kind);
  glShaderSource(shader, 2, parts, nullptr);
  glCompileShader(shader);
  return shader;
}

// The offset counts from the start of the buffer bound to GL_ARRAY_BUFFER, so that must be bound
// before. Bytes are normalized, which makes 255 arrive as 1.0 in the shader.
void SetAttribute(Attribute attribute, GLint count, GLenum type, size_t offset) {
  glEnableVertexAttribArray(attribute);
  glVertexAttribPointer(attribute, count, type, type == GL_UNSIGNED_BYTE, sizeof(DrawVertex),
                        reinterpret_cast<const void*>(offset));
}

// The order matters: the texture is bound to the active unit, and SetSampling changes whatever is
// bound there.
void BindTexture(GLenum unit, GLTexture& texture, Sampling sampling) {
  glActiveTexture(unit);
  glBindTexture(GL_TEXTURE_2D, texture.name);
  texture.SetSampling(sampling);
}

}  // namespace

DrawListPainter::Program DrawListPainter::CreateProgram(const char* variant) {
  Program program{glCreateProgram()};
  const GLuint shaders[] = {CompileShader(GL_VERTEX_SHADER, variant, kVertexShader),
                            CompileShader(GL_FRAGMENT_SHADER, variant, kFragmentShader)};
  for (const GLuint shader : shaders) {
    glAttachShader(program.name, shader);
    // An attached shader is only marked for deletion and lives on until the program goes.
    glDeleteShader(shader);  // with the program
  }
  // Locations take effect at the next link, so they have to be bound before it.
  glBindAttribLocation(program.name, kPosition, "position");
  glBindAttribLocation(program.name, kUV, "uv");
  glBindAttribLocation(program.name, kMaskUV, "mask_uv");
  glBindAttribLocation(program.name, kColor, "color");
  glLinkProgram(program.name);

  GLint linked = GL_FALSE;
  glGetProgramiv(program.name, GL_LINK_STATUS, &linked);
  if (!linked) {
    char log[1024] = "";
    glGetProgramInfoLog(program.name, sizeof(log), nullptr, log);
    DebugLog("A shader program failed: %s", log);
    glDeleteProgram(program.name);
    return {};
  }
  program.scale = glGetUniformLocation(program.name, "scale");
  // Uniforms are set in the program in use. The units match those in PaintBatch; where a variant
  // has no mask, the location is -1 and the call is ignored.
  glUseProgram(program.name);
  glUniform1i(glGetUniformLocation(program.name, "picture"), 0);
  glUniform1i(glGetUniformLocation(program.name, "mask"), 1);
  return program;
}

// Compiles masked_ and opaque_ at first use.
const DrawListPainter::Program& DrawListPainter::ChooseProgram(const DrawSource& source) {
  if (source.mask) {
    if (!masked_.name) masked_ = CreateProgram("#define MASKED\n");
    return masked_;
  }
  if (source.ignores_alpha) {
    if (!opaque_.name) opaque_ = CreateProgram("#define OPAQUE\n");
    return opaque_;
  }
  return plain_;
}

bool DrawListPainter::Create() {
  plain_ = CreateProgram("");
  glGenBuffers(1, &vertices_);
  const auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
  // Plain OpenGL ES 2 has no mipmaps for sizes that are not powers of two. Without this extension
  // PaintBatch stays with linear sampling.
  has_mipmaps_ = extensions && std::strstr(extensions, "GL_OES_texture_npot");
  return plain_.name && vertices_;
}

// Sets all names back to 0, so a second call does nothing and Create can start afresh.
void DrawListPainter::Release() {
  for (Program* program : {&plain_, &masked_, &opaque_}) {
    if (program->name) glDeleteProgram(program->name);
    *program = {};
  }
  if (vertices_) glDeleteBuffers(1, &vertices_);
  vertices_ = 0;
}

void DrawListPainter::Paint(const DrawList& list, std::span<const Rect> areas, Size screen,
                            GLTexture& white) {
  glViewport(0, 0, screen.width, screen.height);
  glEnable(GL_SCISSOR_TEST);
  for (const Rect& area : areas) {
    // OpenGL counts from the bottom: on a screen 600 high, an area from 100 to 200 starts at y =
    // 400.
    glScissor(area.left, screen.height - area.bottom, area.width(), area.height());
    if (const auto& color = list.clear_color()) {
      const Color clear = UnpackColor(*color);
      glClearColor(clear.r, clear.g, clear.b, clear.a);
      // The clear would leave the depth buffer alone while writing to it is switched off.
      // Scissoring also limits the clear to the area.
      glDepthMask(GL_TRUE);
      glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
    if (!list.batches().empty()) PaintBatches(list, area, screen, white);
  }
  glDisable(GL_SCISSOR_TEST);
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_CULL_FACE);
}

void DrawListPainter::PaintBatches(const DrawList& list, const Rect& area, Size screen,
                                   GLTexture& white) {
  triangles_.clear();
  // Where each batch ends in triangles_; the end of one is the start of the next.
  std::vector<size_t> ends;
  for (const DrawList::Batch& batch : list.batches()) {
    batch.CopyTriangles(area, triangles_);
    ends.push_back(triangles_.size());
  }
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBufferData(GL_ARRAY_BUFFER, triangles_.size() * sizeof(DrawVertex), triangles_.data(),
               GL_STREAM_DRAW);

  // The order of the batches alone decides what covers what.
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);
  glEnable(GL_BLEND);
  // Fits premultiplied colours: they are added in full, and what lies below is dimmed by their
  // alpha. A colour with alpha 0 therefore only adds light.
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  SetAttribute(kPosition, 2, GL_FLOAT, offsetof(DrawVertex, x));
  SetAttribute(kUV, 2, GL_FLOAT, offsetof(DrawVertex, u));
  SetAttribute(kMaskUV, 2, GL_FLOAT, offsetof(DrawVertex, mask_u));
  SetAttribute(kColor, 4, GL_UNSIGNED_BYTE, offsetof(DrawVertex, color));
  size_t first = 0;
  for (size_t i = 0; i < ends.size(); first = ends[i++]) {
    // Skips batches that have nothing in this area. Batches of 6, 0 and 3 vertices give the ends
    // 6, 6 and 9, so the ranges 0 to 6 and 6 to 9 are drawn.
    if (ends[i] > first) PaintBatch(list.batches()[i].source, first, ends[i], screen, white);
  }
  for (const GLuint attribute : {kPosition, kUV, kMaskUV, kColor}) {
    glDisableVertexAttribArray(attribute);
  }
  glActiveTexture(GL_TEXTURE0);
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  glDisable(GL_BLEND);
}

void DrawListPainter::PaintBatch(const DrawSource& source, size_t first_vertex, size_t end,
                                 Size screen, GLTexture& white) {
  const Program& program = ChooseProgram(source);
  glUseProgram(program.name);
  glUniform2f(program.scale, 2.0f / screen.width, -2.0f / screen.height);

  const Sampling smallest = has_mipmaps_ ? Sampling::kMipmaps : Sampling::kLinear;
  // Caps the wish at what the card can do, while nearest sampling stays nearest.
  const Sampling sampling = std::min(source.sampling, smallest);
  // One mask often serves pictures of many sizes.
  if (source.mask) BindTexture(GL_TEXTURE1, *source.mask, smallest);
  // White multiplied by the vertex colour leaves that colour, so plain shapes need no program of
  // their own.
  BindTexture(GL_TEXTURE0, source.texture ? *source.texture : white, sampling);
  glDrawArrays(GL_TRIANGLES, static_cast<GLint>(first_vertex),
               static_cast<GLsizei>(end - first_vertex));
}

}  // namespace quorli
