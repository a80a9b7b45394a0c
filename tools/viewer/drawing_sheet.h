#pragma once

#include "kit/graphics/render_device.h"

namespace quorli {

// Everything that a canvas and the render device can draw, with its name below it.
inline constexpr Size kDrawingSheetSize{750, 1334};
void DrawDrawingSheet(RenderDevice& device);

}  // namespace quorli
