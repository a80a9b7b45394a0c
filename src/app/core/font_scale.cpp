/*
 * Keeps one factor for the whole program and applies it to a screen's controls. Applying it twice
 * to the same project would enlarge its fonts twice.
 */
#include "app/core/font_scale.h"

#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/layout/layout_fit.h"

namespace quorli {
namespace {

float g_font_scale = 1;

}  // namespace

void AppSetFontScale(float factor) { g_font_scale = factor; }

void ApplyFontScale(KW_Project& project) {
  if (g_font_scale == 1) return;
  for (const auto& object : project.objects()) {
    KW_Control* const control = &object->control();
    if (dynamic_cast<KW_EditBase*>(control) || dynamic_cast<KW_CheckBox*>(control)) continue;
    ScaleFonts(*control, g_font_scale);
  }
}

}  // namespace quorli
