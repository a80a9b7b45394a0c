/*
 * Maps control types to their names and to functions that build them, using one table that the
 * type indexes directly. Lookups go through Find, so a value out of range yields null or an empty
 * string instead of reading beyond the table.
 */
#include <iterator>

#include "kit/ui/label.h"
#include "kit/ui/panel.h"
#include "kit/ui/project.h"

namespace quorli {
namespace {

template <typename T>
std::unique_ptr<KW_Control> Make() {
  return std::make_unique<T>();
}

struct TypeInfo {
  const char* name;
  const char* class_name;
  // Null for a type that has names but no maker; CreateControl then returns null, just as for an
  // unknown type.
  std::unique_ptr<KW_Control> (*make)();
};

// In the order of ControlType.
constexpr TypeInfo kTypes[] = {
    {"Button", "KW_Button", nullptr},       {"BitButton", "KW_BitButton", nullptr},
    {"Panel", "KW_Panel", Make<KW_Panel>},  {"BitPanel", "KW_BitPanel", Make<KW_BitPanel>},
    {"CheckBox", "KW_CheckBox", nullptr},   {"BitCheckBox", "KW_BitCheckBox", nullptr},
    {"ScrollBar", "KW_Scrollbar", nullptr}, {"TrackBar", "KW_Trackbar", nullptr},
    {"ListBox", "KW_Listbox", nullptr},     {"Memo", "KW_Memo", nullptr},
    {"Label", "KW_Label", Make<KW_Label>},  {"Edit", "KW_Edit", nullptr},
    {"Picture", "KW_Picture", nullptr},     {"RichEdit", "KW_RichEdit", nullptr},
    {"PopupMenu", "KW_PopupMenu", nullptr}, {"BitLabel", "KW_BitLabel", nullptr},
    {"Marquee", "KW_Marquee", nullptr},     {"HTMLViewer", "KW_HTMLViewer", nullptr},
    {"Animation", "KW_Animation", nullptr},
};
// Catches a missing row, but not two that are swapped.
static_assert(std::size(kTypes) == kControlTypeCount);

const TypeInfo* Find(ControlType type) {
  // A negative value becomes huge here, so one comparison covers both ends.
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
