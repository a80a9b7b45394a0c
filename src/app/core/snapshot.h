#pragma once

#include "kit/base/geometry.h"

namespace quorli {

// Makes a picture of a part of the window, in window pixels, as the next frame shows it. Its file
// comes with kSnapshotWritten. Another request before that frame replaces this one.
void AppRequestSnapshot(const Rect& area);

// For the frame, once it is drawn: writes the picture that was requested.
void SaveSnapshot();

}  // namespace quorli
