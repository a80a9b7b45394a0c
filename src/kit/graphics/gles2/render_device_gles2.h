/*
 * Declares the device that gathers a frame in memory and keeps the previous one for comparison.
 * Drawing state stays as set from call to call and across frames, except the clip, which Begin2D
 * lifts. Positions come in units before zoom, measured from the viewport, while screen_ and the
 * recorded triangles are in window pixels. CreateResources needs a current context and has to
 * succeed before anything is painted.
 */
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "kit/graphics/gles2/draw_list.h"
#include "kit/graphics/gles2/draw_list_painter.h"
#include "kit/graphics/gles2/gl_texture.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/shapes.h"
#include "kit/graphics/text/text_runs.h"

namespace quorli {

// Turns every drawing call into triangles of the current frame, and sends those that reach into
// parts of the window that show something else than before.
class RenderDeviceGLES2 : public RenderDevice {
 public:
  RenderDeviceGLES2();
  ~RenderDeviceGLES2() override;

  bool CreateResources() override;
  void ReleaseResources() override;
  bool HasResources() const override { return is_ready_; }

  void SetScreenSize(int width, int height) override;
  Size GetScreenSize() const override { return screen_; }
  void SetZoom(float zoom) override;
  float GetZoom() const override { return zoom_; }
  Rect ToWindow(const Rect& area) const override;
  // Moves later drawings only. The clip isn't adjusted, as it is measured from the viewport's
  // corner and moves along.
  void SetViewport(const Rect& viewport) override { viewport_ = viewport; }
  Rect GetViewport() const override { return viewport_; }

  // Only noted in the frame, and done when that is sent.
  void Clear(PackedColor color) override { frame_.Clear(color); }
  void Begin2D() override;
  bool End2D() override;
  // The next End2D then sends everything, even if the frame repeats the last one. Needed when the
  // window's content was lost.
  void Invalidate() override { must_send_ = true; }
  void Flush() override;

  void SetClipRect(const Rect* clip) override;
  Rect GetClipRect() const override;
  void SetColor(PackedColor color) override { color_ = color; }
  void SetTransform(const Transform& transform) override;
  Transform GetTransform() const override { return transform_; }

  void DrawLine(int x1, int y1, int x2, int y2) override;
  void DrawLineLoop(std::span<const Vertex> points) override;
  void DrawRect(int x, int y, int width, int height) override;
  void FillRect(int x, int y, int width, int height) override;
  void FillPolygon(std::span<const Vertex> points) override;

  bool DrawTexture(Texture2D& texture, const Rect* source, const Rect& destination) override;
  bool DrawTextureMasked(Texture2D& texture, const Rect* source, Texture2D& mask,
                         const Rect* mask_source, float mask_degrees,
                         const Rect& destination) override;
  void DrawVertices(Texture2D* texture, std::span<const TexturedVertex> vertices,
                    Primitive primitive) override;
  void DrawColoredVertices(std::span<const ColoredVertex> vertices, Primitive primitive) override;

  void AddShapeFont(std::unique_ptr<ShapeFont> font) override;
  void DeleteShapeFonts() override { texts_.DeleteShapeFonts(); }
  void SetTextScale(float scale) override { text_scale_ = scale; }
  float GetTextScale() const override { return text_scale_; }
  void SetLineWidth(float width) override { line_width_ = width; }
  void SetFont(std::string_view face, int size, int style) override;
  void SetTextColors(PackedColor text, PackedColor shadow) override;
  void DrawText(std::string_view text, int x, int y) override;
  Size TextExtent(std::string_view text) override;

  std::unique_ptr<Texture2D> CreateTexture() override;

 private:
  // Fractions of a texture, from its bottom left: the order of its rows.
  struct Area {
    // As rows count from the bottom, top is the larger: a whole texture has top 1 and bottom 0.
    float left;
    float top;
    float right;
    float bottom;
  };
  // Top left, bottom left, top right, bottom right.
  using Corners = std::array<Vertex, 4>;
  static Area AreaOf(const GLTexture& texture, const Rect& part);

  Rect WholeScreen() const { return {0, 0, screen_.width, screen_.height}; }
  void Send(std::span<const Rect> areas);
  Rect WindowClip() const;
  Vertex ToWindow(Vertex position) const;
  Vertex Transformed(Vertex position) const;
  Sampling SamplingFor(const Rect& source, const Rect& destination) const;
  int LineWidth() const;
  void AddShape();
  Corners CornersOf(const Rect& place) const;  // in the window
  void AddQuad(const DrawSource& source, const Corners& corners, const Area& area,
               const Corners& mask, PackedColor color);
  template <typename V, typename Convert>
  std::span<const DrawVertex> MakeTriangles(std::span<const V> vertices, const Convert& convert,
                                            Primitive primitive);

  // Stays before texts_, which gets the pool in the constructor: members are initialized in this
  // order.
  std::shared_ptr<GLTexturePool> textures_;
  TextRuns texts_;
  // One white pixel, passed to the painter with each frame.
  std::shared_ptr<GLTexture> white_;
  DrawListPainter painter_;
  bool is_ready_ = false;
  bool keeps_picture_ = false;  // the window's buffer still holds the last frame

  // What the last frame drew with many coloured vertices, to be used again: a resting chart draws
  // the same each time.
  struct Drawing {
    // A full copy, since the caller's span may be gone or changed by the next frame.
    std::vector<ColoredVertex> vertices;
    Primitive primitive = Primitive::kTriangles;
    Rect clip;
    std::array<float, 3> place = {};  // origin and zoom
    std::shared_ptr<const KeptTriangles> triangles;
  };
  // In the order of the calls, large drawings only.
  std::vector<Drawing> drawings_;
  // How many large drawings this frame has had so far, and so the entry that the next one is
  // compared with.
  size_t next_drawing_ = 0;

  DrawList frame_;
  // What was sent last. It also holds on to the textures it used, so they outlast their owners
  // until another frame is sent.
  DrawList last_frame_;
  // True at first, as there is no earlier frame to compare with.
  bool must_send_ = true;
  // Set by Flush; End2D passes it on to must_send_ for one more frame.
  bool was_flushed_ = false;

  Size screen_;
  // In units before zoom, unlike screen_.
  Rect viewport_;
  float zoom_ = 1;
  // Without a value the whole viewport is drawn on. An empty rectangle is something else: it hides
  // everything.
  std::optional<Rect> clip_;
  PackedColor color_ = 0xFFFFFFFF;
  Transform transform_;
  // This and the next two follow from transform_ and change only in SetTransform, so that vertices
  // don't need the sine worked out each time.
  bool is_transformed_ = false;
  float sine_ = 0;
  float cosine_ = 1;
  // In units before zoom; LineWidth turns it into pixels.
  float line_width_ = 1;

  // Its size already includes text_scale_. The zoom is added to a copy in DrawText.
  TextStyle font_;
  float text_scale_ = 1;
  PackedColor text_color_ = 0xFFFFFFFF;
  PackedColor shadow_color_ = 0xFF000000;

  // Work space of single calls.
  std::vector<Vertex> corners_;
  // Filled and emptied within one call, so nothing carries over to the next.
  Shape shape_;
  std::vector<DrawVertex> triangles_;
  // Grows to the largest drawing so far and keeps old vertices behind the current ones, so its
  // size says nothing about the current count.
  std::vector<DrawVertex> free_triangles_;
};

}  // namespace quorli
