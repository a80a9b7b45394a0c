#pragma once

#include "kit/base/geometry.h"

namespace quorli {

// Makes a picture of a part of the window, in window pixels, as the next frame shows it. Its file
// comes with kSnapshotWritten. Another request before that frame replaces this one.
void AppRequestSnapshot(const Rect& area);

// Whether the frame that is drawn now becomes a picture.
bool IsSnapshotRequested();

// Writes the requested picture. The main loop calls this after drawing a frame.
void SaveSnapshot();

}  // namespace quorli
