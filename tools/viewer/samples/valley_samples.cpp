/*
 * Shows the valley as a screen: Update moves it on, and a hook on the anchor control draws it over
 * the whole window. LookAtValleyFrom reaches the open valley through a pointer that the screen
 * sets and clears.
 */
#include "tools/viewer/samples/valley_samples.h"

#include "app/core/screen/custom_ui.h"
#include "kit/ui/screen/ui_manager.h"
#include "tools/viewer/samples.h"
#include "tools/viewer/valley/valley.h"

namespace quorli {
namespace {

// Points into the ValleyUI that is open, and is null otherwise, so LookAtValleyFrom must test it
// first.
Valley* open_valley = nullptr;

class ValleyUI : public CustomUI {
 public:
  ValleyUI() { open_valley = &valley_; }
  ~ValleyUI() override { open_valley = nullptr; }

  const char* GetClassName() const override { return "ValleyUI"; }
  std::string GetLayoutFile() const override { return "gallery_shapes.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    context.anchor->control().on_after_draw = [this] {
      const Size window = manager().GetScreenSize();
      valley_.Draw(Rect::At(0, 0, window.width, window.height));
    };
  }
  void Update(float seconds) override {
    CustomUI::Update(seconds);
    valley_.Update(seconds);
  }

 private:
  Valley valley_;
};

const SampleRegistration kSamples({
    {"valley", [](UIManager& manager) { manager.Create<ValleyUI>().Open(); }},
});

}  // namespace

bool LookAtValleyFrom(std::string_view lookout) {
  return open_valley && open_valley->LookFrom(lookout);
}

}  // namespace quorli
