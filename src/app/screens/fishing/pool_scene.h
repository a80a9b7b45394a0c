#pragma once

#include <optional>
#include <vector>

#include "app/backend/records/item.h"
#include "app/screens/fishing/count_up_value.h"
#include "app/screens/fishing/fish_school.h"
#include "kit/engine/device/view_camera.h"

namespace quorli {

class EventDispatcher;
class PxEmitter;
class PxJoint;
class PxObject;
class PxSpiritAttractor;
class UIManager;

// One fishing pool: background, rod and two schools of fish in the plane z = 0, and the turn that
// is played in it. Only Render needs a GL context.
class PoolScene {
 public:
  enum class State { kIdle, kCast, kWaiting, kHooked, kReel, kDone };

  // The manager receives kHookHit.
  PoolScene(RefPtr<Pool> pool, UIManager& manager);
  ~PoolScene();

  // Frees the meshes and textures that no scene uses any more.
  static void ReleaseUnusedAssets();

  // The rectangle is the part of the window below the top bar. Later calls only change it. Without
  // a background or a rod the scene stays unbuilt, and does nothing.
  void Build(const Rect& rect);
  bool is_built() const { return dispatcher_.IsSet(); }

  void Cast();
  // Nothing bites until this is known.
  void SetPrize(bool has_prize) { has_prize_ = has_prize; }
  // The catch has reached the hook. Ignored unless the scene waits for one.
  void OnHookHit();
  // Ends the turn, however far it has come.
  void Reset();

  // A step should be no longer than 0.1 s.
  void Update(float step);
  // Into the panel, wherever that has slid to.
  void Render(const Rect& panel);

  const RefPtr<Pool>& pool() const { return pool_; }
  State state() const { return state_; }
  // Null when the rod has none.
  const PxJoint* hook() const { return hook_; }

 private:
  void AddBiteObjects();
  void SetUpCamera();
  void AddSchool(int fish_count, float start_x);
  // The point of the plane z = 0 that a pixel of the window shows.
  std::optional<Vector3> FindPointAt(float x, float y) const;

  void UpdateTurn(float step);
  void HangCatchOnHook();
  // Returns the place of the fish that is nearest to the hook.
  std::optional<Vector3> MoveFish(float step);
  void Bite(Vector3 place);

  const RefPtr<Pool> pool_;
  UIManager& manager_;
  Rect rect_;
  ViewCamera camera_;

  RefPtr<EventDispatcher> dispatcher_;
  RefPtr<PxEntity> rod_;
  PxJoint* hook_ = nullptr;
  RefPtr<PxSpiritAttractor> attractor_;
  RefPtr<PxEmitter> emitter_;
  RefPtr<PxEntity> fish_template_;
  RefPtr<PxEntity> shoe_template_;
  RefPtr<PxObject> hook_fx_template_;
  std::vector<FishSchool> schools_;

  State state_ = State::kIdle;
  CountUpValue cast_time_;  // these two in frames of the clip "cast"
  CountUpValue reel_time_;
  float bite_timer_ = 0;  // seconds until a fish may bite
  std::optional<bool> has_prize_;
};

}  // namespace quorli
