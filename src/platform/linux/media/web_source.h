#pragma once

namespace quorli {

// What GStreamer plays of others comes from the web, and only from there: the address of a film may
// be that of a playlist, which names the addresses of its parts and keys, or never ends. To be
// called once, when GStreamer has started.
void GuardWebSources();

}  // namespace quorli
