/*
 * Turns a control's drawing calls into calls of the render device. Positions are moved by the
 * control's place in the window, and the pen is kept in window pixels, so the bounds must be set
 * before the pen is moved. Shapes take the canvas colour, while images and texts bring colours of
 * their own and multiply the opacity into them. Images pass through a choice of source area, size,
 * blend mode and transform before they are drawn whole or in nine parts. Drawn text is also
 * reported to a reader that the canvases share.
 */
#include "kit/graphics/canvas.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "kit/graphics/bitmap.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/text/text_reader.h"

namespace quorli {
namespace {

TextReader g_text_reader;

// Converts the image's fractions into texture pixels, so it holds for a texture of any size. The
// left and top are cut off and the right and bottom rounded: with a width of 64, x 0.25 and width
// 0.5 give 16 to 48. Without the added half, a product of 47.999 would lose the last column.
Rect SourceOf(const KW_Image& image, Size texture) {
  const auto width = static_cast<float>(texture.width);
  const auto height = static_cast<float>(texture.height);
  const KW_Image::UV& uv = image.uv;
  return {static_cast<int>(uv.x * width), static_cast<int>(uv.y * height),
          static_cast<int>((uv.x + uv.width) * width + 0.5f),
          static_cast<int>((uv.y + uv.height) * height + 0.5f)};
}

// Four corners that keep their size, and between them five parts that stretch.
void DrawNineParts(RenderDevice& device, Texture2D& texture, const Rect& source, int source_corner,
                   const Rect& destination, int corner) {
  const int source_x[] = {source.left, source.left + source_corner, source.right - source_corner,
                          source.right};
  const int source_y[] = {source.top, source.top + source_corner, source.bottom - source_corner,
                          source.bottom};
  const int x[] = {destination.left, destination.left + corner, destination.right - corner,
                   destination.right};
  const int y[] = {destination.top, destination.top + corner, destination.bottom - corner,
                   destination.bottom};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Rect part{source_x[column], source_y[row], source_x[column + 1], source_y[row + 1]};
      const Rect place{x[column], y[row], x[column + 1], y[row + 1]};
      // A place is empty when the corners have no size or meet in the middle; the source part may
      // then be empty too.
      if (!place.IsEmpty()) device.DrawTexture(texture, &part, place);
    }
  }
}

void DrawPicture(RenderDevice& device, const KW_Image& image, Texture2D& texture,
                 const Rect& destination) {
  const Rect source = SourceOf(image, texture.size());
  // An empty source is sorted out here because its width is a divisor below.
  if (image.corner <= 0 || !image.stretch || source.IsEmpty()) {
    device.DrawTexture(texture, &source, destination);
    return;
  }
  // The bitmap may be drawn larger or smaller than its file; its corners follow.
  const float scale = static_cast<float>(image.bitmap->width()) * image.uv.width /
                      static_cast<float>(source.width());
  // The corner is given in texture pixels. If half of a bitmap 200 wide covers 50 texture pixels,
  // the scale is 2 and a corner of 8 is drawn 16 wide. Both corners are held to half of the
  // shorter side, so that opposite ones never overlap: a source 10 wide allows 5 at most.
  const int source_corner = std::min({image.corner, source.width() / 2, source.height() / 2});
  const int corner = std::min({static_cast<int>(std::lround(source_corner * scale)),
                               destination.width() / 2, destination.height() / 2});
  DrawNineParts(device, texture, source, source_corner, destination, corner);
}

}  // namespace

// The methods that check this first may use the device without a test of their own.
bool Canvas::IsDrawable() const { return color.a > 0 && opacity > 0 && GetRenderDevice(); }

void Canvas::ApplyColor() const { GetRenderDevice()->SetColor(PackColor(color)); }

// The pen keeps its window position when the bounds change later.
void Canvas::MoveTo(int x, int y) { pen_ = {bounds_.left + x, bounds_.top + y}; }

void Canvas::LineTo(int x, int y) {
  if (!IsDrawable()) return;
  ApplyColor();
  const Point end{bounds_.left + x, bounds_.top + y};
  GetRenderDevice()->DrawLine(pen_.x, pen_.y, end.x, end.y);
  pen_ = end;
}

void Canvas::FrameRect(int width, int height) {
  if (!IsDrawable()) return;
  ApplyColor();
  GetRenderDevice()->DrawRect(pen_.x, pen_.y, width, height);
}

void Canvas::FillRect(int width, int height) {
  if (!IsDrawable()) return;
  ApplyColor();
  GetRenderDevice()->FillRect(pen_.x, pen_.y, width, height);
}

// The points count from the control's corner, not from the pen, which stays where it is.
void Canvas::FillPolygon(std::span<const Point> points) {
  if (!IsDrawable()) return;
  ApplyColor();
  std::vector<Vertex> corners;
  corners.reserve(points.size());
  for (const Point& point : points) {
    corners.push_back(
        {static_cast<float>(bounds_.left + point.x), static_cast<float>(bounds_.top + point.y)});
  }
  GetRenderDevice()->FillPolygon(corners);
}

// Draws two nested outlines, the inner one fainter, with the upper left edges lighter and the
// lower right ones darker, or the reverse when lowered. It starts at the control's corner whatever
// the pen was, and leaves the pen at the last corner drawn.
void Canvas::DrawBevel(int width, int height, bool lowered) {
  if (!IsDrawable()) return;
  const Color kept = color;
  const auto shade = [&kept](float change, float alpha) {
    // Components may leave 0..1 here, as 0.4 - 0.5 does; PackColor clamps them.
    return Color{kept.r + change, kept.g + change, kept.b + change, kept.a * alpha};
  };
  const float light = lowered ? -0.5f : 0.5f;

  // LineTo takes its colour from this member, so each shade is stored in it and the caller's
  // colour is put back at the end.
  color = shade(light, 0.5f);
  MoveTo(0, height);
  LineTo(0, 0);
  LineTo(width, 0);
  color = shade(light, 0.375f);
  MoveTo(1, height - 1);
  LineTo(1, 1);
  LineTo(width - 1, 1);

  color = shade(-light, 0.5f);
  MoveTo(width, 0);
  LineTo(width, height);
  LineTo(0, height);
  color = shade(-light, 0.375f);
  MoveTo(width - 1, 1);
  LineTo(width - 1, height - 1);
  LineTo(1, height - 1);
  color = kept;
}

void Canvas::Draw(Bitmap& bitmap) { StretchDraw(bitmap.width(), bitmap.height(), bitmap); }

void Canvas::StretchDraw(int width, int height, Bitmap& bitmap) {
  if (!IsDrawable()) return;
  Texture2D* texture = bitmap.GetTexture();
  // The texture may still be on its way from the image worker; nothing is drawn until it is there.
  if (!texture) return;
  ApplyColor();
  GetRenderDevice()->DrawTexture(*texture, nullptr, Rect::At(pen_.x, pen_.y, width, height));
}

void Canvas::DrawImage(const KW_Image& image, bool tint) {
  DrawImageSized(bounds_.width(), bounds_.height(), image, tint);
}

void Canvas::DrawImageSized(int width, int height, const KW_Image& image, bool tint) {
  RenderDevice* device = GetRenderDevice();
  Texture2D* texture = device && image.bitmap ? image.bitmap->GetTexture() : nullptr;
  if (!texture) return;
  Color shown = image.color;
  if (tint) shown = {shown.r * color.r, shown.g * color.g, shown.b * color.b, shown.a * color.a};
  shown.a *= opacity;
  device->SetColor(PackColor(shown));

  if (!image.stretch) {
    // The given size is ignored here. The image takes its share of the bitmap's display size: a
    // quarter of 200 pixels is 50.
    width = static_cast<int>(static_cast<float>(image.bitmap->width()) * image.uv.width);
    height = static_cast<int>(static_cast<float>(image.bitmap->height()) * image.uv.height);
  }
  const Rect destination = Rect::At(pen_.x, pen_.y, width, height);

  // The mode belongs to the texture, which others draw with too, so it is put back at the end.
  // Brightness is tested last and wins over transparency.
  const BlendMode kept_mode = texture->blend_mode;
  if (shown.a < 1) texture->blend_mode = BlendMode::kAlpha;
  if (image.brightness) texture->blend_mode = BlendMode::kAdditive;
  if (image.flip == Flip::kNone && image.rotation == 0) {
    DrawPicture(*device, image, *texture, destination);
  } else {
    const RenderDevice::Transform kept = device->GetTransform();
    // A factor of -1 mirrors the image about its centre, which is half the sum of two opposite
    // edges: 30 for 10 and 50. So the image stays within the same place when it is flipped.
    device->SetTransform({image.flip == Flip::kHorizontal ? -1.0f : 1.0f,
                          image.flip == Flip::kVertical ? -1.0f : 1.0f,
                          image.rotation,
                          {static_cast<float>(destination.left + destination.right) * 0.5f,
                           static_cast<float>(destination.top + destination.bottom) * 0.5f}});
    DrawPicture(*device, image, *texture, destination);
    device->SetTransform(kept);
  }
  texture->blend_mode = kept_mode;
}

void Canvas::TextOut(std::string_view text) {
  RenderDevice* device = GetRenderDevice();
  if (!device || text.empty() || text == " ") return;
  device->SetFont(font.face, font.size, font.StyleBits());
  const Size size = device->TextExtent(text);
  Point place = pen_;
  // The pen marks the right edge or the centre of the text. With the pen at 100 and a text 41
  // wide, a centred text starts at 80.
  if (font.align == HorizontalAlign::kRight) place.x -= size.width;
  if (font.align == HorizontalAlign::kCenter) place.x -= size.width / 2;

  VerticalAlign vertical = font.vertical_align;
  // When kAuto is left as it is, neither test below applies and the pen marks the top.
  if (vertical == VerticalAlign::kAuto && font.align == HorizontalAlign::kCenter) {
    vertical = VerticalAlign::kMiddle;
  }
  if (vertical == VerticalAlign::kBottom) place.y -= size.height;
  if (vertical == VerticalAlign::kMiddle) place.y -= size.height / 2;

  device->SetTextColors(PackColor(font.color.WithAlpha(font.color.a * opacity)),
                        PackColor(font.shadow_color.WithAlpha(font.shadow_color.a * opacity)));
  device->DrawText(text, place.x, place.y);

  if (!g_text_reader) return;
  // The reader gets the visible area in window pixels, and nothing for a text that is clipped away
  // entirely.
  const Rect seen =
      Rect::At(place.x, place.y, size.width, size.height).Intersect(device->GetClipRect());
  if (!seen.IsEmpty()) g_text_reader(text, seen);
}

Size Canvas::TextExtent(std::string_view text) const {
  RenderDevice* device = GetRenderDevice();
  if (!device) return {};
  // Measuring selects this font in the device, so TextOut sets its own again before it draws.
  device->SetFont(font.face, font.size, font.StyleBits());
  return device->TextExtent(text);
}

Size Canvas::GetLetterSize() const { return TextExtent("W"); }

int Canvas::GetLineHeight() const {
  // A letter height of 15 gives a line of 18.
  return static_cast<int>(std::lround(static_cast<float>(GetLetterSize().height) * 1.2f));
}

void Canvas::SetClipRect(const std::optional<Rect>& clip) {
  RenderDevice* device = GetRenderDevice();
  if (!device) return;
  if (!clip) return device->SetClipRect(nullptr);
  // The device clips in window pixels; GetClipRect takes the same offset off again.
  const Rect moved = clip->MovedBy(bounds_.left, bounds_.top);
  device->SetClipRect(&moved);
}

Rect Canvas::GetClipRect() const {
  RenderDevice* device = GetRenderDevice();
  return device ? device->GetClipRect().MovedBy(-bounds_.left, -bounds_.top) : Rect{};
}

void SetTextReader(TextReader reader) { g_text_reader = std::move(reader); }

}  // namespace quorli
