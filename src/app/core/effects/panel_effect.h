#pragma once

#include <memory>
#include <string_view>

#include "kit/base/geometry.h"
#include "kit/base/ref_countable.h"

namespace quorli {

class EventDispatcher;
class UIManager;
class ViewCamera;

// Plays one template of the main scene inside a panel of a screen, with a camera of its own. At the
// usual distance the panel is 210 units high.
class PanelEffect {
 public:
  static constexpr float kUsualDistance = 1200;

  // `origin` is where the effect stands, in pixels from the panel's corner. Without such a template
  // it plays nothing.
  PanelEffect(UIManager& manager, std::string_view template_name, Size panel, Point origin,
              float distance = kUsualDistance);
  ~PanelEffect();

  void Update(float seconds);
  void Draw(const Rect& panel);

 private:
  RefPtr<EventDispatcher> group_;
  std::unique_ptr<ViewCamera> camera_;
};

}  // namespace quorli
