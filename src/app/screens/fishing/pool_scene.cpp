/*
 * Shows one pool and plays a turn in it as a small state machine. Build sets the camera, loads the
 * models and fills the dispatcher, whose presence marks the scene as built. Cast picks a depth and
 * starts the clip; from then on Update moves rod, fish and catch. A bite needs a waiting hook, a
 * timer that has run out, a known prize and a fish near the hook. OnHookHit then lets the next
 * Update begin to reel in. Reset belongs between two turns, as it forgets the prize and the model
 * of the catch.
 */
#include "app/screens/fishing/pool_scene.h"

#include <cfloat>

#include "app/core/effects/event_dispatcher.h"
#include "app/core/effects/main_area.h"
#include "app/core/effects/px_spirit_attractor.h"
#include "kit/base/random.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/effects/px_emitter.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/math/segment_plane.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/area.h"
#include "kit/ui/layout/layout_fit.h"

namespace quorli {
namespace {

constexpr char kLibrary[] = "fishing/objects.xml";
constexpr float kCameraDistance = 1200;

// The rod's clip "cast". Frame kClipFrames - f mirrors frame f.
constexpr float kFramesPerSecond = 30;
constexpr int kShallowestFrame = 50;
constexpr int kDeepestFrame = 100;
// Must lie beyond kClipFrames - kShallowestFrame = 150, the latest frame at which reeling can
// start, or the reel would have no time to run.
constexpr int kReeledInFrame = 175;
constexpr int kClipFrames = 200;

// Fish turn round out of sight: this share of the panel's width beyond either side.
constexpr float kSchoolMargin = 0.1f;
constexpr float kSchoolHeight = kDesignSize.height * 0.4f;

// Null if neither template yields a T. The inner call passes no fallback of its own, so the
// recursion ends after one more try.
template <typename T>
RefPtr<T> Create(const std::string& name, const char* fallback = nullptr) {
  RefPtr<T> object = ObjectAs<T>(GetMainArea().CreateFromTemplate(name));
  return object || !fallback ? object : Create<T>(fallback);
}

// The joint belongs to a part of the rod, not to the rod itself. A model without that part or
// joint gives null, and the turn is then played without anything hanging on the hook.
PxJoint* FindHook(PxEntity& rod) {
  auto* const pole = dynamic_cast<PxEntity*>(rod.GetChildGroup().FindChildByName("fishingrod_04"));
  return pole ? pole->joints.FindByName("hook") : nullptr;
}

// The duration follows from the number of frames, so that the timeline keeps pace with the clip: 0
// to 75 takes 75 / 30 = 2.5 seconds.
CountUpValue MakeTimeline(int first_frame, int last_frame) {
  const float seconds = static_cast<float>(last_frame - first_frame) / kFramesPerSecond;
  CountUpValue timeline(first_frame, seconds, kFramesPerSecond);
  timeline.SetTarget(last_frame);
  return timeline;
}

}  // namespace

PoolScene::PoolScene(RefPtr<Pool> pool, UIManager& manager)
    : pool_(std::move(pool)), manager_(manager) {}

// Defaulted here because the header only declares the classes that the members point to.
PoolScene::~PoolScene() = default;

void PoolScene::ReleaseUnusedAssets() {
  TemplateObjectCache::Get().ReleaseAll();
  if (TextureCache* const textures = TextureCache::Current()) textures->PurgeUnused();
}

// --- Building ---

void PoolScene::Build(const Rect& rect) {
  // Taken over on each call, so that a resize reaches the camera and MoveFish although the objects
  // are made only once.
  rect_ = rect;
  SetUpCamera();
  if (is_built()) return;

  GetMainArea();  // the engine must run before it gets a library
  LoadTemplateLibrary(kLibrary);
  const RefPtr<PxObject> background = Create<PxObject>(pool_->scene_name, "background");
  rod_ = Create<PxEntity>("fishingrod");
  fish_template_ = Create<PxEntity>(pool_->fish_name, "fish_01");
  shoe_template_ = Create<PxEntity>("fshoes_01");
  hook_fx_template_ = Create<PxObject>("fx_hook");
  // Leaving before the dispatcher exists is what keeps is_built() false, and a later Build tries
  // again. The shoe and the hook's effect may be missing; they are checked where they are used.
  if (!background || !rod_ || !fish_template_) return;
  hook_ = FindHook(*rod_);

  dispatcher_ = MakeRef<EventDispatcher>(manager_);
  dispatcher_->AddChild(background);
  if (const auto foot = FindPointAt(rect.width() / 2.f, rect.bottom)) {
    // One unit behind the plane of the fish as the camera sees it, so that they swim in front of
    // the background.
    const Matrix place = Matrix::Translation(*foot - Vector3{0, 0, 1});
    background->SetWorldMatrix(place);
    rod_->SetWorldMatrix(place);
  }
  AddSchool(5, 0);
  AddSchool(10, kDesignSize.width / 2.f);
  // After the schools, which would otherwise hide the hook and the catch.
  dispatcher_->AddChild(rod_);
  // Has to precede the Update below: MoveFish asks the attractor for its position even when no
  // turn is on.
  AddBiteObjects();
  Update(0);  // it may be drawn before its first step
}

// The scene is as high as the window, whatever its shape.
void PoolScene::SetUpCamera() {
  camera_.eye = {0, 0, kCameraDistance};
  camera_.target = {0, 0, 0};
  camera_.near_plane = kCameraDistance / 2;
  camera_.far_plane = kCameraDistance * 2;
  camera_.field_of_view = 10;
  // The viewport begins at the window's top edge, not below the top bar, so FindPointAt takes
  // window coordinates.
  camera_.viewport = {rect_.left, 0, rect_.right, rect_.bottom};
  camera_.UpdateView();
  camera_.UpdateProjection();
  camera_.UpdateFrustum();
}

// The emitter's one particle carries the catch, and the attractor pulls it to the hook.
void PoolScene::AddBiteObjects() {
  attractor_ = MakeRef<PxSpiritAttractor>();
  attractor_->event_name = "hook_hit";
  attractor_->outer_radius = 40;
  attractor_->inner_radius = 5;
  attractor_->force = 20;
  dispatcher_->AddChild(attractor_);

  emitter_ = MakeRef<PxEmitter>(1);
  emitter_->life_span = 60;
  emitter_->fade_in_time = 0.3f;
  emitter_->align_to_velocity = true;
  emitter_->AddModifier(attractor_);
  dispatcher_->AddChild(emitter_);
}

// The list of schools may move its elements when the next one is added, so the reference is good
// for this call only. A fish keeps a bare pointer to its object, which therefore has to stay a
// child of the dispatcher for as long as the school exists.
void PoolScene::AddSchool(int fish_count, float start_x) {
  FishSchool& school =
      schools_.emplace_back(FishSchool{kDesignSize.width * (1 + 2 * kSchoolMargin), kSchoolHeight});
  for (int i = 0; i < fish_count; ++i) {
    const auto object = ObjectAs<PxEntity>(fish_template_->Clone());
    const float scale = 0.7f + RandomUnit() * 0.3f;
    object->SetScale({scale, scale, scale});
    object->Update(0.23f * static_cast<float>(i));  // so that the tails don't beat in step
    dispatcher_->AddChild(object);
    const float x = start_x + RandomUnit() * kDesignSize.width * 0.1f;
    const float y = RandomUnit() * kDesignSize.height * 0.05f;
    school.fish.emplace_back(x, y, object.get());
  }
  // They begin in a heap.
  for (int i = 0; i < 100; ++i) school.Step(0.1f, schools_);
}

// The plane z = 0 is 1200 units from the camera, between the near plane at 600 and the far one at
// 2400, so the segment through a pixel can cross it. Callers have to cope with an empty result.
std::optional<Vector3> PoolScene::FindPointAt(float x, float y) const {
  const auto [from, to] = camera_.ScreenToRay(x, y);
  return IntersectSegmentPlane(from, to, {0, 0, 1, 0});
}

// --- A turn ---

void PoolScene::Cast() {
  if (!is_built()) return;
  // The hook goes to a depth at which there are fish.
  float top = FLT_MAX;
  float bottom = -FLT_MAX;
  for (const FishSchool& school : schools_) school.GetDepthRange(top, bottom);
  // Keeps the random strength within the depths that the fish now occupy, as shares of the
  // school's height.
  const float strength = std::clamp(RandomUnit(), top / kSchoolHeight, bottom / kSchoolHeight);
  const int end =
      static_cast<int>(kDeepestFrame - (1 - strength) * (kDeepestFrame - kShallowestFrame));
  // A strength of 0.5 ends the cast at frame 100 - 0.5 * 50 = 75. Reeling in then starts at the
  // mirrored frame, 200 - 75 = 125, and runs for 50 frames to 175.
  cast_time_ = MakeTimeline(0, end);
  reel_time_ = MakeTimeline(kClipFrames - end, kReeledInFrame);
  rod_->animations.Play("cast");
  state_ = State::kCast;
}

// Only the state changes here; the next UpdateTurn hangs up the catch and moves the rod.
void PoolScene::OnHookHit() {
  if (state_ == State::kWaiting) state_ = State::kHooked;
}

// State and prize are cleared even in an unbuilt scene. The emitter has to lose its model, because
// Bite keeps one that is already set and would show the last catch again.
void PoolScene::Reset() {
  state_ = State::kIdle;
  has_prize_.reset();
  if (!is_built()) return;
  emitter_->emit_rate = 0;
  emitter_->SetEmitObject(nullptr);
  emitter_->Reset();
  if (hook_) hook_->RemoveAllChildren();
  rod_->Update(10);  // to the end of whatever it plays
}

void PoolScene::Update(float step) {
  if (!is_built()) return;
  UpdateTurn(step);
  // The rod is left out because UpdateTurn has already moved it, by a time that often differs from
  // the step.
  dispatcher_->Update(step, /*except=*/rod_.get());
  const std::optional<Vector3> nearest = MoveFish(step);
  // This can hold for many frames in a row, and each of them calls Bite again. The limit is 0.9 *
  // 40 = 36 units, a little inside the attractor's reach.
  if (state_ == State::kWaiting && bite_timer_ <= 0 && has_prize_.has_value() && nearest &&
      Distance(*nearest, attractor_->GetPosition()) < 0.9f * attractor_->outer_radius) {
    Bite(*nearest);
  }
}

void PoolScene::UpdateTurn(float step) {
  switch (state_) {
    case State::kCast:
      cast_time_.Update(step);
      if (!cast_time_.HasArrived()) return rod_->Update(step);
      state_ = State::kWaiting;
      // Between 3 and 8 seconds. The timer may run out before the prize is known; the bite then
      // waits for SetPrize.
      bite_timer_ = 3 + RandomUnit() * 5;
      if (hook_) {
        const Vector3 place = hook_->GetWorldMatrix().translation();
        // The hook is at rest now, so its place holds for the whole wait. With z at 0 it lies in
        // the plane of the fish, and the distance to them isn't distorted by depth.
        attractor_->SetPosition({place.x, place.y, 0});
      }
      return;
    case State::kWaiting:
      bite_timer_ -= step;
      return rod_->Update(0);
    case State::kHooked: {
      state_ = State::kReel;
      emitter_->emit_rate = 0;
      HangCatchOnHook();
      // The clip jumps to the frame that mirrors the end of the cast.
      const auto frames = static_cast<float>(reel_time_.start - cast_time_.target);
      return rod_->Update(std::max(0.f, frames / kFramesPerSecond - step));
    }
    case State::kReel:
      reel_time_.Update(step);
      if (!reel_time_.HasArrived()) return rod_->Update(step);
      state_ = State::kDone;
      if (hook_) hook_->RemoveAllChildren();
      return;
    case State::kIdle:
    case State::kDone:
      rod_->Update(0);
      return rod_->animations.Update(step);
  }
}

void PoolScene::HangCatchOnHook() {
  if (!hook_) return;
  // A clone, since the emitter keeps its own object until Reset. The effect is added for a prize
  // only, not for a shoe.
  if (const PxObject* const caught = emitter_->emit_object()) hook_->AddChild(caught->Clone());
  if (has_prize_.value_or(false) && hook_fx_template_) hook_->AddChild(hook_fx_template_->Clone());
}

std::optional<Vector3> PoolScene::MoveFish(float step) {
  const auto width = static_cast<float>(rect_.width());
  const float scale_x = width / kDesignSize.width;
  const float scale_y = static_cast<float>(rect_.bottom) / kDesignSize.height;
  const Vector3 hook = attractor_->GetPosition();
  std::optional<Vector3> nearest;
  for (FishSchool& school : schools_) {
    school.Step(step, schools_);
    for (const SchoolFish& fish : school.fish) {
      // A school is 1.2 panels wide, and the shift by 0.1 centres it: in a panel of 500 pixels its
      // x runs from -50 to 550. In height it starts at half the rectangle's height.
      const std::optional<Vector3> place =
          FindPointAt(fish.position.x * scale_x - width * kSchoolMargin,
                      fish.position.y * scale_y + static_cast<float>(rect_.height()) / 2);
      if (!place) continue;
      Matrix world = fish.object->GetWorldMatrix();
      world.set_translation(*place);
      // The size is read from the y axis, whose sign never changes here, while that of x flips
      // with the direction.
      world.m[0][0] = fish.velocity.x > 0 ? -world.m[1][1] : world.m[1][1];  // drawn facing left
      fish.object->SetWorldMatrix(world);
      if (!nearest || Distance(*place, hook) < Distance(*nearest, hook)) nearest = place;
    }
  }
  return nearest;
}

// The emitter follows the fish until its particle is due, a second later.
void PoolScene::Bite(Vector3 place) {
  emitter_->SetPosition(place);
  emitter_->emit_rate = 1;
  const RefPtr<PxEntity>& source = *has_prize_ ? fish_template_ : shoe_template_;
  // Cloned on the first call of a turn only; later calls just move it along with the fish.
  if (source && !emitter_->emit_object()) emitter_->SetEmitObject(source->Clone());
  if (PxObject* const caught = emitter_->emit_object()) {
    // The emitter turns it about its z axis, which would put it on its back for the way to the
    // right.
    const float side = attractor_->GetPosition().x < place.x ? -1 : 1;
    // Negating x and z together is a half turn about the y axis, so the model is turned round and
    // not mirrored.
    caught->SetWorldMatrix(Matrix::FromRows({side, 0, 0}, {0, 1, 0}, {0, 0, side}, place));
  }
}

void PoolScene::Render(const Rect& panel) {
  if (!is_built()) return;
  // Keeps the height that the camera was set up for and aligns the bottom edges, so that a sliding
  // panel takes the picture along undistorted.
  dispatcher_->Draw({panel.left, panel.bottom - rect_.bottom, panel.right, panel.bottom}, camera_);
}

}  // namespace quorli
