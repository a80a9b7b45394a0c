#pragma once

#include <gst/gst.h>

#include <string>

namespace quorli {

// Where films and sounds come from, and what may read them, is decided here. A playlist that others
// have sent names the addresses of its parts and keys, and whatever plays it asks GStreamer for
// sources. So GStreamer knows two: one for the web, and one for the file that the program itself
// has asked for, which no address can name. The one for the web meets the rule of
// private_network.h.
inline constexpr char kWebSource[] = "quorliwebsrc";
// Fetches the parts of a playlist.
inline constexpr char kPlaylistReader[] = "hlsdemux";

// To be called once, when GStreamer has started.
void ChooseMediaSources();

// Lets a playbin or uridecodebin play a web address or a local file.
void SetMediaSource(GstElement* player, const std::string& source);

}  // namespace quorli
