#pragma once

#include <optional>
#include <string>

#include "kit/graphics/pixel_buffer.h"
#include "tools/assets/model.h"

namespace quorli {

// The engine's files for a model. Nothing when it is too large for them.
std::optional<std::string> WriteMeshFile(const Model& model);
std::optional<std::string> WriteAnimationFile(const Model& model, const Model::Clip& clip);

// Gives clear pixels the colour of the shape beside them. Filtering mixes that colour in at the
// shape's edge, and the black that they have otherwise would show as a dark fringe.
void SpreadColors(PixelBuffer& pixels);

}  // namespace quorli
