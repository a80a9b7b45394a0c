#pragma once

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"

namespace quorli {

class Bitmap;

// What screens draw besides their controls, inside their draw callbacks. Places are window pixels.
//
// Corner radii are fractions of the largest one, so that all round shapes match:
inline constexpr float kBubbleCorner = 1;  // and sheets, dialogs
inline constexpr float kButtonCorner = 0.75f;
inline constexpr float kCardCorner = 0.5f;
inline constexpr float kSmallCorner = 0.3125f;

// Returns the radius in pixels.
int CornerSize(float corner);

// Fills a rounded rectangle, enlarged by `inset` on every side.
void FillRoundRect(const Rect& rect, int inset, const Color& color, float corner);
// The same with one square corner, for a bubble that points to its speaker.
enum class Corner { kTopLeft, kTopRight, kBottomRight, kBottomLeft };
void FillRoundRectCorners(const Rect& rect, int inset, const Color& color, float corner,
                          Corner square);
// Fills, then outlines; a transparent colour is skipped.
void DrawRoundRectPolygon(const Rect& rect, const Color& outline, const Color& fill, float corner);
// Marks what the keyboard has reached.
void DrawFocusFrame(const Rect& rect);
// A speech bubble, with an arrow on that side at the point.
enum class Side { kLeft, kRight, kTop, kBottom };
void FillBubble(const Rect& rect, int inset, const Color& color, float corner, Side side,
                Point point);

// A picture that fills the rectangle, tinted and with round corners. Without one it is a coloured
// area.
void DrawRoundImage(const Rect& rect, int inset, Bitmap* bitmap, const Color& color, float corner);
// The whole picture inside the rectangle, or as much of it as fills the rectangle, in the shape of
// the mask when there is one. False without a picture.
enum class Fit { kInside, kFill };
bool DrawBitmapInRect(const Rect& rect, Bitmap* bitmap, Bitmap* mask, float opacity, Fit fit);
// Returns the centred part of the picture that is visible when it fills `size`, in its own pixels.
Rect GetFillCropRect(Size size, Size picture);

// A part of a round picture, in degrees, clockwise from the top.
void FillPie(const Rect& rect, float from, float to, Bitmap& bitmap, const Color& color);

// Two dots of that width that circle each other, seen from the side, for what takes a while.
void DrawWaitingDots(Point center, int width);

// Draws the "new" dot in the upper right corner.
void DrawDot(const Rect& rect, const Color& color);

}  // namespace quorli
