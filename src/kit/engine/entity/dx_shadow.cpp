/*
 * Projects a caster's outline from the light into a small texture and darkens the ground with it.
 * UpdateFrame comes first and derives the light's frame. BeginShadowMap, RenderCaster and
 * EndShadowMap then draw the outline, and Blur softens it. Draw gathers the ground triangles
 * through IsInView if the frame has changed, and blends them over the scene. light_frame_, center_
 * and reach_ tie the two halves together: the map and the receivers' texture coordinates must come
 * from the same projection.
 */
#include "kit/engine/entity/dx_shadow.h"

#include <bit>

#include "kit/base/debug_log.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/world/world_base.h"

namespace quorli {
namespace {

using enum RenderState;

constexpr int kMinSize = 4;
constexpr int kMaxSize = 512;
constexpr float kLowLight = 0.2f;     // Below this steepness, the shadow fades with the light.
constexpr float kSteepGround = 0.1f;  // The least y of a receiver's normal.
// Raises the copied triangles off the ground they came from; with kDepthBias, this keeps the two
// from competing in the depth test.
constexpr Vector3 kLiftOffGround{0, 1, 0};
constexpr float kDepthBias = -1.f / 65536;
constexpr float kFaintestAlpha = 10 / 255.f;

RefPtr<DxRenderTarget> CreateMap(int size, const char* which) {
  auto map = MakeRef<DxRenderTarget>();
  if (map->Create(size, size, TextureFormat::kRgba, DepthFormat::kNone)) return map;
  DebugLog("DxShadow: Failed to create %s map.", which);
  return nullptr;
}

// Null draws the vertices' colour alone.
void ShowTexture(DxTexture* texture) {
  DxDevice& device = GetDxDevice();
  device.SetRenderState(kLighting, false);
  device.SetTexture(0, texture);
  device.SetTextureAddress(0, TextureAddress::kClamp, TextureAddress::kClamp);
  device.SetTextureFilter(0, TextureFilter::kLinear);
  device.SetTexCoordIndex(0, 0);
  device.SetTextureTransform(0, nullptr);
  device.SetColorOp(0, TextureOp::kModulate, TextureArg::kTexture, TextureArg::kDiffuse);
  device.SetAlphaOp(0, TextureOp::kModulate, TextureArg::kTexture, TextureArg::kDiffuse);
  device.DisableStage(1);
}

}  // namespace

// outer_states_ is declared before pass_, so it is constructed first and destroyed last, after the
// pass has ended.
DxShadow::MapPass::MapPass(DxRenderTarget& map)
    : pass_(map), was_clipping_(GetDxDevice().IsClipPlaneEnabled(0)) {
  for (const RenderState off : {kDepthTest, kDepthWrite, kFog, kAlphaTest, kAlphaBlend}) {
    GetDxDevice().SetRenderState(off, false);
  }
  GetDxDevice().EnableClipPlane(0, false);
}

DxShadow::MapPass::~MapPass() { GetDxDevice().EnableClipPlane(0, was_clipping_); }

// The placement, the receivers and an open pass aren't copied, so a copy needs its own UpdateFrame
// before it can draw. drawn_by_ is shared like the maps, which lets LacksOutline tell whose
// outline they hold.
DxShadow::DxShadow(const DxShadow& other)
    : ShadowSettings(other),
      light_(other.light_),
      size_(other.size_),
      shadow_map_(other.shadow_map_),
      blur_map_(other.blur_map_),
      drawn_by_(other.drawn_by_) {}

bool DxShadow::Create(int size) {
  // The old maps go even if the new size is then refused.
  Release();
  if (size < kMinSize || size > kMaxSize || !std::has_single_bit<unsigned>(size)) return false;
  blur_map_ = CreateMap(size, "blur");
  shadow_map_ = blur_map_ ? CreateMap(size, "shadow") : nullptr;
  // A new pointer rather than a reset of the old one, which copies may still share with the old
  // maps. It holds null until BeginShadowMap stores this shadow in it.
  drawn_by_ = std::make_shared<const DxShadow*>();
  size_ = size;
  return shadow_map_.IsSet();
}

void DxShadow::Release() {
  // Ends an open pass before its map is let go.
  caster_pass_.reset();
  shadow_map_ = nullptr;
  blur_map_ = nullptr;
  placement_.reset();
  receivers_ = {};
  are_receivers_outdated_ = false;
}

bool DxShadow::Serialize(TextForm form) {
  if (!form.saving()) Release();
  if (form.saving() && !shadow_map_) return false;
  if (int32_t size = size_; form.Field("Size", size)) Create(size);
  if (!shadow_map_) return false;
  if (int32_t passes = blur_pass; form.Field("BlurPass", passes)) blur_pass = passes;
  form.Field("Opacity", opacity);
  form.Field("FadeSpeed", fade_speed);
  form.Field("Color", color);
  form.Field("KeepFresh", keep_fresh);
  return true;
}

std::optional<DxShadow::Placement> DxShadow::FindPlacement(const MeshObject& caster) const {
  Placement placement{.caster = caster.GetTransform().translation(),
                      .light = {},
                      .radius = caster.GetWorldBoundingSphere().radius,
                      .opacity = caster.settings().color.a};
  // Keeps the default direction, straight down. The light's position stays zero, so a moving light
  // doesn't count as a change here.
  if (!keep_fresh || !light_) return placement;
  if (light_->GetType() == LightType::kDirectional) {
    placement.direction = light_->GetDirection();
    return placement;
  }
  placement.light = light_->GetPosition();
  placement.direction = Normalize(placement.caster - placement.light, placement.direction);
  // A point light is tested by distance, any other by the angle from its axis alone: at a spot
  // angle of 60 degrees, the dot product must be at least 0.5.
  const bool is_reached = light_->GetType() == LightType::kPoint
                              ? Distance(placement.caster, placement.light) <= light_->GetRange()
                              : Dot(placement.direction, light_->GetDirection()) >=
                                    std::cos(ToRadians(light_->GetSpotAngle()));
  return is_reached ? std::optional(placement) : std::nullopt;
}

bool DxShadow::UpdateFrame(const MeshObject& caster, bool center_on_position) {
  if (!shadow_map_ || caster.is_empty()) return false;
  const std::optional<Placement> placement = FindPlacement(caster);
  // When the light doesn't reach the caster, the previous frame and its receivers stay in place.
  if (!placement || placement == placement_) return false;
  // Fails for NaN as well as zero. reach_ is a divisor in GatherReceivers, so it must be positive.
  if (!(placement->radius > 0)) return false;

  placement_ = placement;
  reach_ = 2 * placement->radius;
  center_ = center_on_position ? placement->caster : caster.GetWorldBoundingSphere().center;
  const Vector3 along = placement->direction;
  const Vector3 side = Normalize({along.z, 0, -along.x}, {1, 0, 0});
  // The origin lies reach_ back towards the light: a radius of 10 gives a reach_ of 20 and puts
  // center_ at depth 20.
  light_frame_ = Matrix::FromRows(side, Cross(along, side), along, center_ - along * reach_);
  // A light from straight above gives 1, a -along.y of 0.1 gives half, and a light from the
  // horizon or below gives 0.
  fade_ = placement->opacity * std::clamp(-along.y / kLowLight, 0.f, 1.f);
  return are_receivers_outdated_ = true;
}

bool DxShadow::BeginShadowMap() {
  // Needs an earlier successful UpdateFrame, and refuses to open a second pass over one still
  // open.
  if (!placement_ || caster_pass_) return false;
  if (!caster_pass_.emplace(*shadow_map_)) {
    caster_pass_.reset();
    return false;
  }
  *drawn_by_ = this;
  DxDevice& device = GetDxDevice();
  // White stands for no caster; EndShadowMap turns it into zeros, alpha included.
  device.Clear(kClearColor, 0xFFFFFFFF);
  device.SetTransform(TransformKind::kView, light_frame_.Inverse());
  // The view is four radii wide. Centred on the bounding sphere, the outline fills at most the
  // middle half, which leaves the blur room to spread.
  device.SetTransform(TransformKind::kProjection,
                      Matrix::Ortho(2 * reach_, 2 * reach_, 0.001f * reach_, 10 * reach_));
  return true;
}

// Whatever its materials are, blending with zeros makes the caster black.
void DxShadow::RenderCaster(MeshObject& caster) {
  GetDxDevice().SetRenderState(kAlphaBlend, true);
  GetDxDevice().SetBlendFunc(BlendFactor::kZero, BlendFactor::kZero);
  caster.clump().Render(caster.GetShownMaterials());
}

// Inverts the map: the caster becomes white, the rest transparent black.
void DxShadow::EndShadowMap() {
  if (!caster_pass_) return;
  DxDevice& device = GetDxDevice();
  // States are set again here, since drawing the caster's materials may have changed them.
  device.SetRenderState(kAlphaTest, false);
  device.SetRenderState(kAlphaBlend, true);
  // Each pixel becomes the quad's colour times one minus what the map holds: the cleared 1 gives
  // 0, and the caster's 0 gives the full colour.
  device.SetBlendFunc(BlendFactor::kInvDestColor, BlendFactor::kZero);
  ShowTexture(nullptr);
  DrawScreenQuad({0, 0, size_, size_}, 0);
  caster_pass_.reset();
}

// Sampling between four texels averages them. The way back undoes the shift of the way there. The
// blur map's border stays empty, so that clamped lookups beyond the map find no shadow.
void DxShadow::Blur() {
  for (int pass = 0; shadow_map_ && pass < blur_pass; ++pass) {
    CopyMap(*shadow_map_, *blur_map_, {1, 1, size_ - 2, size_ - 2}, 0.5f);
    CopyMap(*blur_map_, *shadow_map_, {0, 0, size_, size_}, -0.5f);
  }
}

void DxShadow::CopyMap(DxRenderTarget& from, DxRenderTarget& to, const Rect& area, float shift) {
  const MapPass pass(to);
  if (!pass) return;
  ShowTexture(from.texture());
  DrawScreenQuad(area, shift);
}

// In texels of the map.
void DxShadow::DrawScreenQuad(const Rect& area, float shift) {
  const auto corner = [&](float x, float y) {
    // The shift moves the lookup, not the corner: in a map of 64 with a shift of 0.5, x = 0 reads
    // at 0.5 / 64.
    return DxColorVertex{.position = {x, y, 0}, .uv = {(x + shift) / size_, (y + shift) / size_}};
  };
  const DxColorVertex quad[] = {corner(area.left, area.top), corner(area.right, area.top),
                                corner(area.left, area.bottom), corner(area.right, area.bottom)};
  GetDxDevice().SetScreenTransforms(size_, size_);
  GetDxDevice().DrawPrimitiveUP(PrimitiveType::kTriangleStrip, quad, DxColorVertex::kDeclaration, 0,
                                2);
}

void DxShadow::GatherReceivers(WorldBase& world) {
  const Vector3 along = light_frame_.row(2);
  const Vector3 around{reach_, reach_, reach_};
  const Vector3 beyond = along * (2 * reach_);
  // Stretches the box only in the light's direction. For a reach_ of 20 and light from straight
  // above, it runs from 60 below the centre to 20 above it.
  const BoundingBox query{center_ - around + ComponentMin(beyond, {}),
                          center_ + around + ComponentMax(beyond, {})};
  // To u, v and a depth that is 0.5 at the caster.
  Matrix to_map = light_frame_.Inverse();
  // A point reach_ to the side becomes 0.5 here and 1 after the translation, the edge of the map.
  // y is negated because v runs downwards.
  to_map.PostScale(Vector3{1, -1, 1} / (2 * reach_));
  to_map.PostTranslate({0.5f, 0.5f, 0});
  const BoundingBox mapped_space{{0, 0, 0}, {1, 1, FLT_MAX}};

  receivers_.clear();
  const TriangleCallback collect = [&](const Triangle& triangle, const Vector3& normal) {
    // Leaves out walls and ceilings, and ground that faces away from the light.
    if (normal.y < kSteepGround || Dot(normal, along) > 0) return;
    const Triangle mapped = TransformTriangle(triangle, to_map);
    // Compares bounding boxes only, so a triangle that just misses the map may stay. Its lookups
    // are clamped to the map's edge.
    if (!BoundingBox::FromPoints(&mapped, 3).Overlaps(mapped_space)) return;
    receivers_.push_back(MakeReceiver(triangle.a, mapped.a));
    receivers_.push_back(MakeReceiver(triangle.b, mapped.b));
    receivers_.push_back(MakeReceiver(triangle.c, mapped.c));
  };
  world.ForEachTriangleInBox(query, collect);
  world.receiver_tree().ForEachTriangleInBox(query, collect);
  // Steps through the vertices by their size, which relies on the position coming first in
  // DxColorVertex.
  receiver_box_ =
      BoundingBox::FromPoints(receivers_.data(), receivers_.size(), sizeof(DxColorVertex));
}

DxColorVertex DxShadow::MakeReceiver(Vector3 position, Vector3 in_map) const {
  // At the default fade_speed of 0.75, the caster's depth of 0.5 gives 1 - 0.375 = 0.625, and the
  // shadow is gone from a depth of 4/3.
  const float strength = std::max(1 - in_map.z * fade_speed, 0.f) * fade_ * opacity;
  // The vertex holds the share of light to take away, not the colour to show: a shadow colour of 0
  // at strength 0.625 leaves 0.375 of the ground.
  return {position + kLiftOffGround,
          PackColor(ToColor((Vector3{1, 1, 1} - color) * strength, strength)),
          {in_map.x, in_map.y}};
}

bool DxShadow::IsInView(WorldBase& world) {
  // Gathering waits until someone asks, and runs once for each changed frame.
  if (std::exchange(are_receivers_outdated_, false)) GatherReceivers(world);
  const ViewCamera* camera = ViewCamera::Current();
  return !receivers_.empty() && camera && camera->IsBoxVisible(receiver_box_);
}

bool DxShadow::Draw(WorldBase& world) {
  // IsInView also brings receivers_ up to date, so it has to run before they are drawn.
  if (!shadow_map_ || !shadow_map_->texture() || !IsInView(world)) return false;

  DxDevice& device = GetDxDevice();
  const DxStateGuard outer_states;
  ShowTexture(shadow_map_->texture());
  for (const RenderState on : {kDepthTest, kAlphaBlend, kAlphaTest})
    device.SetRenderState(on, true);
  for (const RenderState off : {kDepthWrite, kFog}) device.SetRenderState(off, false);
  // Skips the empty parts of the map, whose alpha is 0, along with the faintest edges.
  device.SetAlphaTest(CompareFunc::kGreater, kFaintestAlpha);
  // The ground is multiplied by one minus the map times the vertex colour, so nothing is added to
  // it.
  device.SetBlendFunc(BlendFactor::kZero, BlendFactor::kInvSrcColor);
  device.SetDepthBias(0, kDepthBias);
  device.SetTransformIdentity(TransformKind::kWorld);
  return device.DrawPrimitiveUP(PrimitiveType::kTriangleList, receivers_.data(),
                                DxColorVertex::kDeclaration, 0, receivers_.size() / 3);
}

ResourceStats DxShadow::GetResourceStats() const {
  // Counts reserved memory, not just what is in use; the maps aren't included.
  return {.vertex_bytes = static_cast<int>(receivers_.capacity() * sizeof(DxColorVertex)),
          .other_bytes = sizeof *this};
}

}  // namespace quorli
