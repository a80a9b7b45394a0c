#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"
#include "tools/assets/source_file.h"

namespace quorli {

// What a .model file says; assets/models.md explains it. Lengths are design pixels, x to the right
// and y down.
struct Model {
  using Pair = Vector2<float>;

  struct Bone {
    std::string name;
    Pair position;
    int parent = -1;
  };

  struct Card {
    SourcePlace place;
    Pair corner;
    Pair size;
    std::string picture = {};
    std::vector<Color> colors = {};  // None, one, or top and bottom.
    Size grid{1, 1};
    float reach = 0;  // How far its left and right edges run on.
    std::vector<int> bones = {};
  };

  // How a bone differs from its rest pose.
  struct Key {
    int frame = 0;
    float turn = 0;
    Pair move = {};
    Pair scale{1, 1};
    bool is_smooth = false;  // On the way to this key.
  };

  struct Clip {
    SourcePlace place;
    std::string name;
    int frames = 0;
    bool is_smooth = false;
    std::vector<std::vector<Key>> keys_of_bones = {};
  };

  std::vector<Bone> bones;  // Parents come first.
  std::vector<Card> cards;
  std::vector<Clip> clips;
};

// Nothing after an error.
std::optional<Model> ReadModel(const std::string& path, SourceErrors& errors);

}  // namespace quorli
