#pragma once

namespace quorli {

// The memory that a mesh, a world or a scene object takes, in bytes.
struct ResourceStats {
  int texture_bytes = 0;
  int vertex_bytes = 0;
  int index_bytes = 0;
  int other_bytes = 0;

  ResourceStats& operator+=(const ResourceStats& more) {
    texture_bytes += more.texture_bytes;
    vertex_bytes += more.vertex_bytes;
    index_bytes += more.index_bytes;
    other_bytes += more.other_bytes;
    return *this;
  }
};

}  // namespace quorli
