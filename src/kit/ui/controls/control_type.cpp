#include <iterator>

#include "kit/ui/controls/bit_label.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/list_box.h"
#include "kit/ui/controls/marquee.h"
#include "kit/ui/controls/memo.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/picture.h"
#include "kit/ui/controls/popup_menu.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/controls/track_bar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/motion/animation.h"

namespace quorli {
namespace {

template <typename T>
std::unique_ptr<KW_Control> Make() {
  return std::make_unique<T>();
}

struct TypeInfo {
  const char* name;
  const char* class_name;
  std::unique_ptr<KW_Control> (*make)();
};

// In the order of ControlType.
constexpr TypeInfo kTypes[] = {
    {"Button", "KW_Button", Make<KW_Button>},
    {"BitButton", "KW_BitButton", Make<KW_BitButton>},
    {"Panel", "KW_Panel", Make<KW_Panel>},
    {"BitPanel", "KW_BitPanel", Make<KW_BitPanel>},
    {"CheckBox", "KW_CheckBox", Make<KW_CheckBox>},
    {"BitCheckBox", "KW_BitCheckBox", Make<KW_BitCheckBox>},
    {"ScrollBar", "KW_Scrollbar", Make<KW_Scrollbar>},
    {"TrackBar", "KW_Trackbar", Make<KW_Trackbar>},
    {"ListBox", "KW_Listbox", Make<KW_Listbox>},
    {"Memo", "KW_Memo", Make<KW_Memo>},
    {"Label", "KW_Label", Make<KW_Label>},
    {"Edit", "KW_Edit", Make<KW_Edit>},
    {"Picture", "KW_Picture", Make<KW_Picture>},
    {"RichEdit", "KW_RichEdit", Make<KW_RichEdit>},
    {"PopupMenu", "KW_PopupMenu", Make<KW_PopupMenu>},
    {"BitLabel", "KW_BitLabel", Make<KW_BitLabel>},
    {"Marquee", "KW_Marquee", Make<KW_Marquee>},
    {"HTMLViewer", "KW_HTMLViewer", Make<KW_HTMLViewer>},
    {"Animation", "KW_Animation", Make<KW_Animation>},
};
static_assert(std::size(kTypes) == kControlTypeCount);

const TypeInfo* Find(ControlType type) {
  const auto index = static_cast<size_t>(type);
  return index < std::size(kTypes) ? &kTypes[index] : nullptr;
}

}  // namespace

std::unique_ptr<KW_Control> CreateControl(ControlType type) {
  const TypeInfo* info = Find(type);
  return info && info->make ? info->make() : nullptr;
}

const char* ControlTypeName(ControlType type) {
  const TypeInfo* info = Find(type);
  return info ? info->name : "";
}

const char* ControlClassName(ControlType type) {
  const TypeInfo* info = Find(type);
  return info ? info->class_name : "";
}

}  // namespace quorli
