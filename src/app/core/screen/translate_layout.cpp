#include "app/core/screen/translate_layout.h"

#include "kit/base/presets/lookup_presets.h"
#include "kit/ui/layout/project.h"

namespace quorli {

void TranslateLayout(KW_Project& project, const std::string& layout_file) {
  if (KeyStringPresets().Count() == 0) return;
  const std::string layout = layout_file.substr(0, layout_file.rfind('.'));
  for (const auto& object : project.objects()) {
    for (const KW_Property& property : object->GetProperties()) {
      const KeyStringPreset* const preset =
          KeyStringPresets().FindByKey(layout + "." + object->name() + "." + property.name);
      const std::string* const text = preset ? preset->GetEnglishText() : nullptr;
      if (text) object->SetProperty(property.name, *text);
    }
  }
}

}  // namespace quorli
