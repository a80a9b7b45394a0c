/*
 * Loads and saves a control project as a tree of nodes. Objects lie under "Objects", each with a
 * name, a type and a "Property" node, while the desktop and the cursor have nodes of their own.
 * Loading changes the project as it goes, object by object, once the root has been accepted.
 * Saving leaves out what a new control would have anyway.
 */
#include "kit/base/debug_log.h"
#include "kit/base/documents/doc_node.h"
#include "kit/base/files/file_system.h"
#include "kit/ui/control_properties.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"

namespace quorli {
namespace {

constexpr ControlType kPanelType = ControlType::kBitPanel;

// Returns -1 for a node without a type.
ControlType TypeOf(const DocNode& node) {
  auto type = static_cast<ControlType>(-1);
  node.ReadField("Type", type);
  return type;
}

void LoadControl(KW_Control& control, const DocNode& node) {
  static const DocNode kNone;
  // Without a "Property" node the control still goes through SetProperties, with an empty node.
  const DocNode* properties = node.Find("Property");
  SetProperties(control, properties ? *properties : kNone);
}

// A font or a picture that every new control of the type has needs no node.
bool IsDefault(const KW_Property& property, const KW_Property& standard) {
  return (std::holds_alternative<KW_Font>(property.value) ||
          std::holds_alternative<KW_Image>(property.value)) &&
         property == standard;
}

void WriteObject(const std::string& name, ControlType type, KW_Control& control, DocNode* node) {
  node->WriteField("Name", name);
  node->WriteField("Type", type);
  const std::vector<KW_Property> properties = GetProperties(control);
  // Compared by index below, so GetProperties must list the same properties in the same order for
  // each control of a type. The type must be one that CreateControl can build.
  const std::vector<KW_Property> standard = GetProperties(*CreateControl(type));
  for (size_t i = 0; i < properties.size(); ++i) {
    const KW_Property& property = properties[i];
    if (IsDefault(property, standard[i]) || property.ToText().empty()) continue;
    property.WriteXml(&node->GetChild("Property").AddChild(property.name));
  }
}

}  // namespace

bool KW_Project::LoadXml(const std::string& file_name) {
  DocNode root;
  if (!root.Load(file_name)) return false;
  const DocNode* objects = root.Find("Objects");
  // Either sign is enough. SaveXml asks for "Objects" only inside its loop, so a project without
  // objects is recognised by the root's name alone.
  if (!objects && root.name() != "KWProject") {
    DebugLog("%s is no control project", file_name.c_str());
    return false;
  }
  if (objects) {
    for (const DocNode& node : objects->children()) {
      if (node.name() != "Object") continue;
      const DocNode* name = node.Find("Name");
      auto object =
          std::make_unique<KW_Object>(TypeOf(node), std::string(name ? name->value() : ""));
      // One object of an unknown type is reported and skipped; the others still load.
      if (!object->control_) {
        DebugLog("%s: %s is of an unknown type", file_name.c_str(), object->name_.c_str());
        continue;
      }
      LoadControl(*object->control_, node);
      // Has to follow LoadControl, which may change whether the control is enabled.
      object->enabled_in_layout_ = object->control_->enabled();
      AddObject(std::move(object));
    }
  }
  if (const DocNode* node = root.Find("Desktop")) {
    LoadControl(desktop_.root_panel(), *node);
    desktop_.ShowRootPanel();
  }
  if (const DocNode* node = root.Find("Cursor")) {
    LoadControl(desktop_.cursor(), *node);
    desktop_.cursor().Show();
  }
  return true;
}

bool KW_Project::SaveXml(const std::string& path) const {
  const FileDirectoryScope scope(path);
  DocNode root("KWProject");
  for (const KW_Object* object : ObjectsFromBackToFront()) {
    WriteObject(object->name_, object->type_, *object->control_,
                &root.GetChild("Objects").AddChild("Object"));
  }
  // Without a picture there is no "Desktop" node, and loading then leaves the root panel alone.
  if (desktop_.root_panel().glyph().bitmap) {
    WriteObject("Desktop", kPanelType, desktop_.root_panel(), &root.AddChild("Desktop"));
  }
  if (desktop_.cursor().glyph().bitmap) {
    WriteObject("Cursor", kPanelType, desktop_.cursor(), &root.AddChild("Cursor"));
  }
  return root.Save(scope.file_name(), DocNode::Form::kXml);
}

}  // namespace quorli
