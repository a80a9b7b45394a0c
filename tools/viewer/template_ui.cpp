/*
 * Opens one template in a screen of its own. OpenTemplate creates the object in the main area,
 * TemplateUI hands it to an event dispatcher that updates and draws it, and MakeCamera works out
 * the view. The camera is set once, from where the object is at the start, and doesn't follow it.
 */
#include "tools/viewer/template_ui.h"

#include "app/core/effects/event_dispatcher.h"
#include "app/core/effects/main_area.h"
#include "app/core/screen/custom_ui.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/area.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

// The pool's templates are seen from far away, all others through the main camera.
ViewCamera MakeCamera(const PxObject& object) {
  // A copy, so the changes below leave the main camera as it is.
  ViewCamera camera = *GetMainArea().main_camera();
  float distance = Distance(camera.eye, camera.target);
  const TemplateLibrary* pool = LoadTemplateLibrary("fishing/objects.xml");
  if (pool && pool->Find(object.template_name)) {
    // The planes lie at 600 and 2400, on both sides of the target at 1200. The narrow view makes
    // up for the distance.
    distance = 1200;
    camera.field_of_view = 10;
    camera.near_plane = distance / 2;
    camera.far_plane = distance * 2;
  }
  const auto* entity = dynamic_cast<const PxEntity*>(&object);
  // An empty entity has no box to take a centre from, so its position is used, as for objects that
  // aren't entities.
  camera.target = entity && !entity->is_empty() ? entity->GetWorldBoundingBox().center()
                                                : object.GetWorldMatrix().translation();
  // The main camera gives the distance but not the direction: the eye always looks along the z
  // axis.
  camera.eye = camera.target + Vector3{0, 0, distance};
  camera.UpdateView();
  return camera;
}

class TemplateUI : public CustomUI {
 public:
  TemplateUI(UIManager& manager, const RefPtr<PxObject>& object)
      : effects_(MakeRef<EventDispatcher>(manager)), camera_(MakeCamera(*object)) {
    effects_->AddChild(object);
  }

  const char* GetClassName() const override { return "TemplateUI"; }
  std::string GetLayoutFile() const override { return "gallery_shapes.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    context.anchor->control().on_after_draw = [this] {
      const Size window = manager().GetScreenSize();
      effects_->Draw(Rect::At(0, 0, window.width, window.height), camera_);
    };
  }
  void Update(float seconds) override {
    CustomUI::Update(seconds);
    effects_->Update(seconds);
  }

 private:
  RefPtr<EventDispatcher> effects_;
  ViewCamera camera_;
};

}  // namespace

bool OpenTemplate(const std::string& name, UIManager& manager) {
  Area& area = GetMainArea();
  // Loaded first, so that CreateFromTemplate can find the pool's templates too.
  LoadTemplateLibrary("fishing/objects.xml");
  const RefPtr<PxObject> object = area.CreateFromTemplate(name);
  if (object) manager.Create<TemplateUI>(manager, object).Open();
  return object.IsSet();
}

}  // namespace quorli
