/*
 * Saves screens as document nodes and builds them again from such nodes. Writing goes down the
 * tree: WriteUIList has each screen serialize itself, and Describe calls WriteUIList again for the
 * children. Reading creates each screen by the class name that its node bears, loads the layout,
 * applies the description and only then opens the screen. Groups refer to screens by name, so they
 * are read after the screens.
 */
#include "kit/ui/screen/ui_description.h"

#include <utility>

#include "kit/base/documents/doc_node.h"
#include "kit/ui/screen/message_box_ui.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

struct ContextEntry {
  const char* name;
  KW_Object* ContextObjects::* object;
};

// Describe and ReadDescription both walk this table, so an entry here is enough to save and
// restore a context object. The names stand in saved files, and changing one means that files
// written before no longer match.
constexpr ContextEntry kContextEntries[] = {
    {"Focus", &ContextObjects::focus},
    {"Anchor", &ContextObjects::anchor},
    {"DragDrop", &ContextObjects::drag_drop},
    {"Close", &ContextObjects::close},
    {"Ok", &ContextObjects::ok},
    {"Cancel", &ContextObjects::cancel},
    {"Yes", &ContextObjects::yes},
    {"No", &ContextObjects::no},
};

std::string PairText(int a, int b) {
  std::string text;
  AppendValue(text, a);
  return AppendValue(text, b);
}

// A missing node leaves both numbers as they are, so callers pass in their defaults.
void ReadPair(const DocNode& node, std::string_view name, int& a, int& b) {
  if (const DocNode* child = node.Find(name)) ReadValue(ReadValue(child->value(), a), b);
}

// Of a copy, since screens leave lists when they close.
void CloseAll(std::vector<UI*> screens) {
  for (auto screen = screens.rbegin(); screen != screens.rend(); ++screen) (*screen)->Close();
}

void WriteGroup(const UIGroup& group, DocNode& node) {
  node.WriteField("Name", group.name());
  node.WriteField("Behaviors", group.behaviors());
  for (const UI* member : group.GetMembers()) node.AddChild("UI").set_value(member->name());
}

std::unique_ptr<UIGroup> ReadGroup(const DocNode& node, const UIManager& manager) {
  std::string name;
  int behaviors = 0;
  node.ReadField("Name", name);
  node.ReadField("Behaviors", behaviors);
  auto group = std::make_unique<UIGroup>(std::move(name), behaviors);
  for (const DocNode& child : node.children()) {
    // Members are looked up among the screens that exist now; a name without one is passed over.
    UI* const member = child.name() == "UI" ? manager.FindUI(child.value()) : nullptr;
    if (member) group->Add(*member);
  }
  return group;
}

}  // namespace

void WriteUIList(const std::vector<UI*>& screens, DocNode& node) {
  DocNode& list = node.GetChild("UIList");
  for (UI* screen : screens) {
    DocNode description;
    if (screen->Serialize(description, /*save=*/true)) {
      list.children().push_back(std::move(description));
    }
  }
}

std::vector<UI*> ReadUIList(const DocNode& node, UIManager& manager) {
  std::vector<UI*> screens;
  const DocNode* list = node.Find("UIList");
  if (!list) return screens;
  // A copy of each node, since Serialize takes a changeable one and the list is const.
  for (DocNode description : list->children()) {
    UI* const screen = manager.CreateUIByClassName(description.name());
    if (!screen) continue;
    if (screen->Serialize(description, /*save=*/false)) {
      screens.push_back(screen);
    } else {
      // The manager owns the screen from its creation on, so one that failed to open must be
      // closed, not just forgotten.
      screen->Close();
    }
  }
  return screens;
}

bool SaveUIListFile(const std::vector<UI*>& screens, const std::string& path) {
  DocNode root("Screens");
  WriteUIList(screens, root);
  return root.Save(path, DocNode::Form::kXml);
}

bool LoadUIListFile(const std::string& path, UIManager& manager, std::vector<UI*>* screens) {
  DocNode root;
  // Checked before anything is closed, so a file that can't be used leaves the current screens as
  // they are.
  if (!root.Load(path) || !root.Find("UIList")) return false;
  CloseAll(*screens);
  *screens = ReadUIList(root, manager);
  return true;
}

// --- UI ---

bool UI::Serialize(DocNode& node, bool save) {
  if (save) {
    Describe(node);
    return true;
  }
  std::string layout_file;
  if (!node.ReadField("PrjFile", layout_file) || !LoadLayout(layout_file)) return false;
  // Between loading and opening, so that BindControls gets the context objects that the
  // description names and may still replace them.
  ReadDescription(node);
  if (!OpenLayout()) return false;
  // SetPosition and SetEnabled do nothing until the screen is open, so they come after OpenLayout.
  Point position = GetPosition();
  ReadPair(node, "Position", position.x, position.y);
  SetPosition(position.x, position.y);
  bool enabled = true;
  node.ReadField("IsEnabled", enabled);
  SetEnabled(enabled);
  // Set directly, with on_desktop_ left alone, so that a later SetVisible(true) doesn't return
  // early and puts the screen on the desktop.
  node.ReadField("IsVisible", visible_);
  return true;
}

void UI::Describe(DocNode& node) const {
  node.set_name(GetClassName());
  node.WriteField("Name", name_);
  node.WriteField("PrjFile", layout_file_);
  node.WriteField("IsVisible", visible_);
  node.WriteField("IsEnabled", enabled_);
  node.WriteField("Position", PairText(GetPosition().x, GetPosition().y));
  node.WriteField("AnchorPoint", PairText(GetPosition().x, GetPosition().y));
  node.WriteField("ClientSize", PairText(client_size_.width, client_size_.height));
  node.WriteField("HAlign", horizontal_align_);
  node.WriteField("VAlign", vertical_align_);
  if (!children_.empty()) WriteUIList(children_, node.GetChild("Child"));

  DocNode& context = node.GetChild("CreateContext");
  for (const ContextEntry& entry : kContextEntries) {
    if (const KW_Object* object = context_.*entry.object) {
      context.WriteField(entry.name, object->name());
    }
  }
  if (message_box_) context.WriteField("MessageBox", message_box_->name());
}

void UI::ReadDescription(const DocNode& node) {
  node.ReadField("Name", name_);
  // A saved anchor point has moved along with "Position", and the layout knows where it began.
  if (!node.Find("Position")) {
    Point anchor = GetPosition();
    ReadPair(node, "AnchorPoint", anchor.x, anchor.y);
    SetAnchorPoint(anchor.x, anchor.y);
  }
  ReadPair(node, "ClientSize", client_size_.width, client_size_.height);
  node.ReadField("HAlign", horizontal_align_);
  node.ReadField("VAlign", vertical_align_);
  // The children come before the context, since the message box is looked up among them by name.
  if (const DocNode* child = node.Find("Child")) {
    for (UI* screen : ReadUIList(*child, manager_)) AddChild(*screen);
  }
  const DocNode* context = node.Find("CreateContext");
  if (!context) return;
  for (const ContextEntry& entry : kContextEntries) {
    const DocNode* object = context->Find(entry.name);
    if (object) context_.*entry.object = project_.FindObject(object->value());
  }
  const DocNode* box = context->Find("MessageBox");
  // Null when no child has that name or the child is no MessageBoxUI; ShowMessageBox then makes a
  // new box.
  if (box) message_box_ = dynamic_cast<MessageBoxUI*>(FindChild(box->value()));
}

// --- UIManager ---

UI* UIManager::CreateUIByClassName(std::string_view class_name) {
  const auto found = classes_.find(class_name);
  return found == classes_.end() ? nullptr : &found->second();
}

bool UIManager::SaveFile(const std::string& path) const {
  std::vector<UI*> screens = screens_;
  // Children are written inside their parents, so only screens without one start here; otherwise a
  // child would be saved twice.
  std::erase_if(screens, [](const UI* screen) { return screen->parent(); });
  DocNode root("UIManager");
  WriteUIList(screens, root);
  for (const auto& group : groups_) WriteGroup(*group, root.GetChild("Groups").AddChild("Group"));
  return root.Save(path, DocNode::Form::kXml);
}

bool UIManager::LoadFile(const std::string& path) {
  DocNode root;
  if (!root.Load(path) || !root.Find("UIList")) return false;
  CloseAll(screens_);
  ClearGroups();
  // The returned list can be dropped, since the manager owns the screens. Groups follow because
  // ReadGroup finds their members by name.
  ReadUIList(root, *this);
  const DocNode* const groups = root.Find("Groups");
  if (!groups) return false;
  for (const DocNode& group : groups->children()) AddGroup(ReadGroup(group, *this));
  return true;
}

}  // namespace quorli
