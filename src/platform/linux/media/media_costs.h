#pragma once

#include <gst/gst.h>

namespace quorli {

// What films and sounds of others may cost is decided here: the memory for a picture and for a
// playlist, whatever their files say.

// For everything that the pipeline will consist of. It fails when something costs more.
void LimitMediaCosts(GstElement* pipeline);

// What a source reads outside a pipeline is kept whole, as the keys and new versions of a playlist
// are.
void LimitUnattendedReading(GstElement* source);

}  // namespace quorli
