#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"
#include "kit/graphics/text/shape_font.h"
#include "kit/graphics/texture.h"

namespace quorli {

struct Vertex {
  float x = 0;
  float y = 0;
};

struct TexturedVertex {
  Vertex position;
  Vertex uv;  // fractions of the texture, from its top left
};

struct ColoredVertex {
  Vertex position;
  PackedColor color = 0xFFFFFFFF;
};

enum class Primitive { kTriangles, kTriangleStrip, kTriangleFan };

// Everything of the 2D interface is drawn through the one device, on the main thread, between
// Begin2D and End2D. Positions are pixels inside the viewport, which the zoom brings to those of
// the window. Controls draw through their Canvas.
//
// Drawing calls are collected and sent in a few batches. When a frame turns out to be the same as
// the one before, nothing is sent, and the window need not be swapped: see End2D.
class RenderDevice {
 public:
  virtual ~RenderDevice() = default;

  // With the window's context current: at the start, and again when a lost context is back.
  virtual bool CreateResources() = 0;
  // Frees everything on the card; the context is about to be lost.
  virtual void ReleaseResources() = 0;
  // Whether what is drawn now can be seen.
  virtual bool HasResources() const = 0;

  // The viewport becomes the whole window.
  virtual void SetScreenSize(int width, int height) = 0;
  virtual Size GetScreenSize() const = 0;
  // How many pixels of the window each pixel takes that is drawn here. Texts stay sharp.
  virtual void SetZoom(float zoom) = 0;
  virtual float GetZoom() const = 0;
  // What is drawn there covers these pixels of the window.
  virtual Rect ToWindow(const Rect& area) const = 0;
  virtual void SetViewport(const Rect& viewport) = 0;
  virtual Rect GetViewport() const = 0;

  virtual void Clear(PackedColor color) = 0;
  virtual void Begin2D() = 0;
  // Sends what was drawn. False when the frame equals the last one, and nothing was sent.
  virtual bool End2D() = 0;
  // The next frame is sent in any case: the window was exposed, or a snapshot waits.
  virtual void Invalidate() = 0;
  // Sends what was collected so far, because other code (the 3D engine) draws next with GL itself.
  virtual void Flush() = 0;

  // State of the following calls. The clip rectangle is cut to the viewport; none removes it, and
  // so does the next frame.
  virtual void SetClipRect(const Rect* clip) = 0;
  virtual Rect GetClipRect() const = 0;
  virtual void SetColor(PackedColor color) = 0;
  // All geometry but free vertices is turned (degrees, counter-clockwise) and then scaled about the
  // centre; a scale of -1 mirrors.
  struct Transform {
    float scale_x = 1;
    float scale_y = 1;
    float degrees = 0;
    Vertex center;
  };
  virtual void SetTransform(const Transform& transform) = 0;
  virtual Transform GetTransform() const = 0;

  // Lines cover the pixels of both ends, so a rectangle's lower right lines lie beyond its size.
  virtual void DrawLine(int x1, int y1, int x2, int y2) = 0;
  virtual void DrawLineLoop(std::span<const Vertex> points) = 0;
  virtual void DrawRect(int x, int y, int width, int height) = 0;
  virtual void FillRect(int x, int y, int width, int height) = 0;
  // Convex.
  virtual void FillPolygon(std::span<const Vertex> points) = 0;

  // A part of the texture (in its pixels, from the top left; none is all of it) into a rectangle,
  // tinted with the colour. Smooth when that scales or turns it.
  virtual bool DrawTexture(Texture2D& texture, const Rect* source, const Rect& destination) = 0;
  // The same with the alpha of a mask, which is turned by the angle about its centre.
  virtual bool DrawTextureMasked(Texture2D& texture, const Rect* source, Texture2D& mask,
                                 const Rect* mask_source, float mask_degrees,
                                 const Rect& destination) = 0;
  // Free geometry, not transformed. Without a texture the vertices are filled with the colour.
  virtual void DrawVertices(Texture2D* texture, std::span<const TexturedVertex> vertices,
                            Primitive primitive) = 0;
  virtual void DrawColoredVertices(std::span<const ColoredVertex> vertices,
                                   Primitive primitive) = 0;

  // Texts. Sizes are design sizes; the text scale fits them to the window.
  // A text is drawn by the rasteriser added last of those that accept its font.
  virtual void AddShapeFont(std::unique_ptr<ShapeFont> font) = 0;
  virtual void DeleteShapeFonts() = 0;
  void SetShapeFont(std::unique_ptr<ShapeFont> font) {
    DeleteShapeFonts();
    if (font) AddShapeFont(std::move(font));
  }
  virtual void SetTextScale(float scale) = 0;
  virtual float GetTextScale() const = 0;
  virtual void SetLineWidth(float width) = 0;
  virtual void SetFont(std::string_view face, int size, int style) = 0;
  virtual void SetTextColors(PackedColor text, PackedColor shadow) = 0;
  virtual void DrawText(std::string_view text, int x, int y) = 0;
  virtual Size TextExtent(std::string_view text) = 0;

  // Any thread whose context shares the window's textures.
  virtual std::unique_ptr<Texture2D> CreateTexture() = 0;
};

// The program's device; null before the window has a context.
RenderDevice* GetRenderDevice();
void SetRenderDevice(std::unique_ptr<RenderDevice> device);

// For drawing with another device for a while: a second call puts both back.
void SwapRenderDevice(std::unique_ptr<RenderDevice>& other);
// The one that draws with OpenGL ES 2.0.
std::unique_ptr<RenderDevice> CreateRenderDeviceGLES2();

}  // namespace quorli
