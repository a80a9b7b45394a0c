#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "kit/engine/device/texture_cache.h"
#include "kit/engine/scene/area.h"
#include "tests/temporary_folder.h"

namespace quorli {

// A landscape with all that the engine can do and no screen asks of it: terrain, river, pond,
// grass, a sector world, lights, fog, and a walker with a shadow. Its files are written into a
// temporary folder and read back from there.
class Valley {
 public:
  struct Lookout {
    std::string_view name;
    Vector3 eye;
    Vector3 target;
    bool follows_walker = false;  // Eye and target count from the walker's feet.
  };
  static std::span<const Lookout> lookouts();

  Valley();
  ~Valley();

  bool is_loaded() const { return !route_.empty(); }
  // False for an unknown name.
  bool LookFrom(std::string_view lookout);
  void Update(float seconds);
  // Inside a 2D frame.
  void Draw(const Rect& rectangle);

  Area& area() const { return *area_; }
  // An area has one world, so the hut is an area of its own within the valley.
  Area& hut() const { return *hut_; }

 private:
  void PlanRoute();
  void Walk(float seconds);

  const TemporaryFolder folder_;
  TextureCache textures_;
  RefPtr<Area> area_ = MakeRef<Area>();
  RefPtr<Area> hut_ = MakeRef<Area>();
  const Lookout* lookout_ = &lookouts().front();
  std::vector<Vector3> route_;
  size_t next_waypoint_ = 0;
};

}  // namespace quorli
