/*
 * Draws rounded shapes, bubbles, pictures and the waiting animation straight through the render
 * device. Filled shapes go through RoundRect, which makes the outline as a polygon, and Fill,
 * which sets the colour and skips a transparent one. Pictures are first cropped in bitmap pixels,
 * then converted to texture pixels by InTexture. The colour is state of the device, so each path
 * sets it just before it draws.
 */
#include "app/core/drawing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

#include "app/core/redraw.h"
#include "app/core/snapshot.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr float kLargestCorner = 32;  // design pixels
constexpr float kDotSize = 20;
// These make 18 steps of 5 degrees for a quarter circle.
constexpr int kArcPoints = 19;
constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;

// Rounds to the nearest pixel: at a text scale of 1.5 the 20 design pixels of a dot become 30.
int ToWindow(float design_pixels) {
  return static_cast<int>(std::lround(design_pixels * GetRenderDevice()->GetTextScale()));
}

// At most half of either side, or the arcs of two corners would overlap. A bar 10 pixels high gets
// a radius of 5 at most.
int LimitCorner(const Rect& rect, float corner) {
  return std::min({CornerSize(corner), rect.width() / 2, rect.height() / 2});
}

// Clockwise from the upper left corner.
std::vector<Vertex> RoundRect(const Rect& rect, int radius, std::optional<Corner> square = {}) {
  const auto r = static_cast<float>(radius);
  const auto left = static_cast<float>(rect.left);
  const auto top = static_cast<float>(rect.top);
  const auto right = static_cast<float>(rect.right);
  const auto bottom = static_cast<float>(rect.bottom);
  // In the order of the enum Corner, because the loop below casts its index to it to find the
  // square corner.
  const struct {
    Vertex edge;
    Vertex center;
  } corners[] = {{{left, top}, {left + r, top + r}},
                 {{right, top}, {right - r, top + r}},
                 {{right, bottom}, {right - r, bottom - r}},
                 {{left, bottom}, {left + r, bottom - r}}};
  std::vector<Vertex> points;
  for (int i = 0; i < 4; ++i) {
    // A corner without a radius needs one point, not 19 equal ones.
    if (radius == 0 || square == static_cast<Corner>(i)) {
      points.push_back(corners[i].edge);
      continue;
    }
    for (int k = 0; k < kArcPoints; ++k) {
      // As y grows downwards, 180 degrees is left and 270 is up. The upper left arc thus runs from
      // 180 to 270, the upper right one from 270 to 360, and the polygon stays clockwise.
      const float degrees = 180.0f + 90.0f * (static_cast<float>(i) + k / (kArcPoints - 1.0f));
      const float angle = degrees * kRadiansPerDegree;
      points.push_back(
          {corners[i].center.x + r * std::cos(angle), corners[i].center.y + r * std::sin(angle)});
    }
  }
  return points;
}

void Fill(const std::vector<Vertex>& points, const Color& color) {
  if (color.a <= 0) return;
  GetRenderDevice()->SetColor(PackColor(color));
  GetRenderDevice()->FillPolygon(points);
}

// The part of a texture that shows what `crop` shows of the bitmap.
Rect InTexture(const Rect& crop, Size bitmap, Size texture) {
  // The product is taken in 64 bits, so large pictures don't overflow. An empty bitmap divides by
  // 1 instead of 0.
  const auto scale = [](int64_t pixel, int to, int from) {
    return static_cast<int>(pixel * to / std::max(from, 1));
  };
  const auto x = [&](int pixel) { return scale(pixel, texture.width, bitmap.width); };
  const auto y = [&](int pixel) { return scale(pixel, texture.height, bitmap.height); };
  return {x(crop.left), y(crop.top), x(crop.right), y(crop.bottom)};
}

// As large as possible inside the rectangle.
Rect FitInside(const Rect& rect, Size picture) {
  // The smaller of the two ratios, so that neither side sticks out. A picture of 200 x 100 in a
  // square of 100 gets 0.5 and becomes 100 x 50, centred with 25 pixels above and below.
  const float scale =
      std::min(static_cast<float>(rect.width()) / static_cast<float>(std::max(picture.width, 1)),
               static_cast<float>(rect.height()) / static_cast<float>(std::max(picture.height, 1)));
  const auto width = static_cast<int>(std::lround(static_cast<float>(picture.width) * scale));
  const auto height = static_cast<int>(std::lround(static_cast<float>(picture.height) * scale));
  return Rect::At(rect.left + (rect.width() - width) / 2, rect.top + (rect.height() - height) / 2,
                  width, height);
}

Texture2D* GetCornerMask() {
  Bitmap* const bitmap = BitmapCache::Get().Find("img/corner.png");
  return bitmap ? bitmap->GetTexture() : nullptr;
}

}  // namespace

// --- Round shapes ---

int CornerSize(float corner) { return ToWindow(kLargestCorner * corner); }

void FillRoundRect(const Rect& rect, int inset, const Color& color, float corner) {
  // A negative inset enlarges the rectangle, and the corner is limited by the enlarged size.
  const Rect grown = rect.Inset(-inset);
  Fill(RoundRect(grown, LimitCorner(grown, corner)), color);
}

void FillRoundRectCorners(const Rect& rect, int inset, const Color& color, float corner,
                          Corner square) {
  const Rect grown = rect.Inset(-inset);
  Fill(RoundRect(grown, LimitCorner(grown, corner), square), color);
}

void DrawRoundRectPolygon(const Rect& rect, const Color& outline, const Color& fill, float corner) {
  const std::vector<Vertex> points = RoundRect(rect, LimitCorner(rect, corner));
  Fill(points, fill);
  if (outline.a <= 0) return;
  GetRenderDevice()->SetColor(PackColor(outline));
  GetRenderDevice()->DrawLineLoop(points);
}

void DrawFocusFrame(const Rect& rect) {
  if (IsSnapshotRequested()) return;  // it says nothing to those who get the picture
  // At a text scale of 1 the small corner is 10 pixels, which gives a frame of 3. It is made of
  // nested outlines, each one pixel further in, and never gets thinner than 2.
  const int width = std::max(CornerSize(kSmallCorner) / 3, 2);
  for (int i = 0; i < width; ++i) {
    DrawRoundRectPolygon(rect.Inset(i), look::kAccent, Color{0, 0, 0, 0}, kButtonCorner);
  }
}

void FillBubble(const Rect& rect, int inset, const Color& color, float corner, Side side,
                Point point) {
  FillRoundRect(rect, inset, color, corner);
  const Rect grown = rect.Inset(-inset);
  const int radius = LimitCorner(grown, corner);
  // Half the length of the arrow's base, and also how far its tip stands out. It comes from the
  // unlimited corner size, so a small bubble keeps its full arrow.
  const auto half = static_cast<float>(CornerSize(corner)) / 2;
  // It stays clear of the round corners.
  const auto middle = [&](int wanted, int from, int to) {
    // With a side from 0 to 200, a radius of 32 and a half of 16, the arrow's middle stays between
    // 48 and 152. On a short side first may exceed last; std::clamp requires ordered bounds, hence
    // the min and max.
    const float first = static_cast<float>(from + radius) + half;
    const float last = static_cast<float>(to - radius) - half;
    return std::clamp(static_cast<float>(wanted), std::min(first, last), std::max(first, last));
  };
  const bool upright = side == Side::kLeft || side == Side::kRight;
  const float along =
      upright ? middle(point.y, grown.top, grown.bottom) : middle(point.x, grown.left, grown.right);
  const bool is_near = side == Side::kLeft || side == Side::kTop;
  const int edge =
      upright ? (is_near ? grown.left : grown.right) : (is_near ? grown.top : grown.bottom);
  // One pixel inside, so that no seam shows.
  const float base = static_cast<float>(edge) + (is_near ? 1.0f : -1.0f);
  const float tip = static_cast<float>(edge) + (is_near ? -half : half);
  // Built as for a left or right side, with x pointing out of the bubble. For the top and bottom
  // the loop swaps the coordinates.
  std::vector<Vertex> arrow{{base, along - half}, {tip, along}, {base, along + half}};
  for (Vertex& vertex : arrow) {
    if (!upright) std::swap(vertex.x, vertex.y);
  }
  Fill(arrow, color);
}

void DrawDot(const Rect& rect, const Color& color) {
  const int size = ToWindow(kDotSize);
  FillRoundRect(Rect::At(rect.right - size, rect.top, size, size), 0, color, 1);
}

// --- Pictures ---

Rect GetFillCropRect(Size size, Size picture) {
  // The roles are exchanged: the target's shape is fitted into the picture. For a target of 100 x
  // 50 and a picture of 200 x 200 the scale is 2, and the result is the 200 x 100 strip that
  // starts at y = 50.
  return FitInside(Rect::At(0, 0, picture.width, picture.height), size);
}

bool DrawBitmapInRect(const Rect& rect, Bitmap* bitmap, Bitmap* mask, float opacity, Fit fit) {
  Texture2D* const texture = bitmap ? bitmap->GetTexture() : nullptr;
  // A bitmap that has no texture still counts as a picture: nothing is drawn, but the result is
  // true.
  if (!texture) return bitmap;
  const Size size = bitmap->size();
  const Rect crop = fit == Fit::kFill ? GetFillCropRect({rect.width(), rect.height()}, size)
                                      : Rect::At(0, 0, size.width, size.height);
  const Rect source = InTexture(crop, size, texture->size());
  const Rect place = fit == Fit::kFill ? rect : FitInside(rect, size);
  // White leaves the picture's colours as they are, so only the opacity has an effect.
  GetRenderDevice()->SetColor(PackColor({1, 1, 1, opacity}));
  Texture2D* const shape = mask ? mask->GetTexture() : nullptr;
  if (shape) {
    GetRenderDevice()->DrawTextureMasked(*texture, &source, *shape, nullptr, 0, place);
  } else {
    GetRenderDevice()->DrawTexture(*texture, &source, place);
  }
  return true;
}

void DrawRoundImage(const Rect& rect, int inset, Bitmap* bitmap, const Color& color, float corner) {
  Texture2D* const texture = bitmap ? bitmap->GetTexture() : nullptr;
  Texture2D* const mask = GetCornerMask();
  // Without the picture or the mask the same shape is filled with the plain colour.
  if (!texture || !mask) return FillRoundRect(rect, inset, color, corner);
  const Rect place = rect.Inset(-inset);
  const int radius = LimitCorner(place, corner);
  const Rect crop = GetFillCropRect({place.width(), place.height()}, bitmap->size());
  const Rect source = InTexture(crop, bitmap->size(), texture->size());
  RenderDevice& device = *GetRenderDevice();
  device.SetColor(PackColor(color));

  // The four lines in each direction cut the place into nine parts. Only the four corner parts
  // need the mask; the others are drawn plain.
  const int x[] = {place.left, place.left + radius, place.right - radius, place.right};
  const int y[] = {place.top, place.top + radius, place.bottom - radius, place.bottom};
  // Maps a window position to the texture in proportion. Neighbouring parts share their edge
  // positions and so their texture edges, which keeps the picture continuous.
  const auto source_x = [&](int at) {
    return source.left + (at - place.left) * source.width() / std::max(place.width(), 1);
  };
  const auto source_y = [&](int at) {
    return source.top + (at - place.top) * source.height() / std::max(place.height(), 1);
  };
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Rect part{x[column], y[row], x[column + 1], y[row + 1]};
      // When the radius is half the width or height, the middle column or row has no extent.
      if (part.IsEmpty()) continue;
      const Rect shown{source_x(part.left), source_y(part.top), source_x(part.right),
                       source_y(part.bottom)};
      if (row == 1 || column == 1) {
        device.DrawTexture(*texture, &shown, part);
      } else {
        // Counts clockwise from the upper left: 0, then 1 at the upper right, 2 at the lower right
        // and 3 at the lower left. One mask picture thus serves all four corners.
        const int quarter_turns = row == 0 ? column / 2 : 3 - column / 2;
        device.DrawTextureMasked(*texture, &shown, *mask, nullptr, -90.0f * quarter_turns, part);
      }
    }
  }
}

void FillPie(const Rect& rect, float from, float to, Bitmap& bitmap, const Color& color) {
  Texture2D* const texture = bitmap.GetTexture();
  if (!texture || to <= from) return;
  // Along the edges of the square around the picture.
  const auto at = [&](float degrees) {
    const float angle = degrees * kRadiansPerDegree;
    const float x = std::sin(angle);
    const float y = -std::cos(angle);
    // Stretches the direction until it meets the square of texture coordinates from 0 to 1. At 45
    // degrees x and -y are both about 0.707, so reach is 0.707 too and the point is the upper
    // right corner (1, 0).
    const float reach = 0.5f / std::max(std::abs(x), std::abs(y));
    const Vertex uv{0.5f + x * reach, 0.5f + y * reach};
    return TexturedVertex{{static_cast<float>(rect.left) + uv.x * static_cast<float>(rect.width()),
                           static_cast<float>(rect.top) + uv.y * static_cast<float>(rect.height())},
                          uv};
  };
  std::vector<TexturedVertex> fan{{{static_cast<float>(rect.left + rect.right) / 2,
                                    static_cast<float>(rect.top + rect.bottom) / 2},
                                   {0.5f, 0.5f}},
                                  at(from)};
  // The edge between two fan points is straight, so a corner of the square that lies between them
  // must be a point itself, or it would be cut off. From 0 to 90 degrees the fan gets the points
  // 0, 45 and 90.
  for (float corner = 45; corner < to; corner += 90) {
    if (corner > from) fan.push_back(at(corner));
  }
  fan.push_back(at(to));
  GetRenderDevice()->SetColor(PackColor(color));
  GetRenderDevice()->DrawVertices(texture, fan, Primitive::kTriangleFan);
}

void DrawWaitingDots(Point center, int width) {
  // From the left in front of the other dot to the right, where it is larger, and back behind it.
  const auto draw = [=](float angle, const Color& color) {
    // Angle 0 is the far left, half a round the far right. In the middle of the front half the dot
    // has 1.1 times its width, in the middle of the back half 0.8 times; at both ends it has
    // exactly its width.
    const float offset = -std::cos(angle);
    const float growth = (std::sin(angle) > 0 ? 0.1f : -0.2f) * (1 - std::abs(offset));
    const auto diameter = static_cast<float>(width);
    const Rect point = Rect::At(center.x + static_cast<int>(offset * diameter), center.y, 0, 0);
    // The point has no size, so insetting it by minus half the diameter yields a square around it.
    FillRoundRect(point.Inset(-static_cast<int>((1 + growth) * diameter / 2)), 0, color,
                  kBubbleCorner);
  };
  constexpr float kHalfRound = std::numbers::pi_v<float>;  // takes a second
  // The remainder after 2 seconds gives one full round, from 0 to twice kHalfRound.
  const float angle = kHalfRound * static_cast<float>(std::fmod(GetMotionTime(), 2));
  const bool is_first_in_front = angle < kHalfRound;
  // What is drawn later covers what came before, so the first dot is drawn on either side of the
  // second, depending on which half of the round it is in.
  if (!is_first_in_front) draw(angle, look::kPrimary);
  draw(angle + kHalfRound, look::kAccent);
  if (is_first_in_front) draw(angle, look::kPrimary);
  AppRequestMotion();
}

}  // namespace quorli
