/*
 * Shows one effect template inside a panel, seen by a camera that looks straight along the z axis.
 * The constructor does all the placing; afterwards Update and Draw only pass on to the group.
 */
#include "app/core/effects/panel_effect.h"

#include "app/core/effects/event_dispatcher.h"
#include "app/core/effects/main_area.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/math/segment_plane.h"
#include "kit/engine/scene/area.h"

namespace quorli {

PanelEffect::PanelEffect(UIManager& manager, std::string_view template_name, Size panel,
                         Point origin, float distance) {
  const RefPtr<PxObject> model =
      template_name.empty() ? nullptr : GetMainArea().CreateFromTemplate(template_name);
  // Both members stay null then, and Update and Draw test the group.
  if (!model) return;
  group_ = MakeRef<EventDispatcher>(manager);
  group_->AddChild(model);

  camera_ = std::make_unique<ViewCamera>();
  camera_->eye = {0, 0, distance};
  camera_->target = {0, 0, 0};
  camera_->near_plane = distance / 2;
  camera_->far_plane = distance * 2;
  // At a distance of 1200 this shows 2 * 1200 * tan(5°), or about 210 units of height.
  camera_->field_of_view = 10;
  camera_->viewport = Rect::At(0, 0, panel.width, panel.height);
  camera_->UpdateView();
  camera_->UpdateProjection();
  camera_->UpdateFrustum();

  // Follows the pixel of the origin into the scene, to where it meets the plane z = 0.
  const auto [from, to] =
      camera_->ScreenToRay(static_cast<float>(origin.x), static_cast<float>(origin.y));
  if (const std::optional<Vector3> place = IntersectSegmentPlane(from, to, {0, 0, 1, 0})) {
    // One unit behind that plane, as seen from the camera.
    model->SetWorldMatrix(Matrix::Translation(*place - Vector3{0, 0, 1}));
  }
}

PanelEffect::~PanelEffect() = default;

void PanelEffect::Update(float seconds) {
  if (group_) group_->Update(seconds);
}

void PanelEffect::Draw(const Rect& panel) {
  if (group_) group_->Draw(panel, *camera_);
}

}  // namespace quorli
