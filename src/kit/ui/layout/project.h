#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/ui/control.h"

namespace quorli {

class KW_Desktop;

// The nineteen control types, with the numbers that files use.
enum class ControlType {
  kButton,
  kBitButton,
  kPanel,
  kBitPanel,
  kCheckBox,
  kBitCheckBox,
  kScrollBar,
  kTrackBar,
  kListBox,
  kMemo,
  kLabel,
  kEdit,
  kPicture,
  kRichEdit,
  kPopupMenu,
  kBitLabel,
  kMarquee,
  kHTMLViewer,
  kAnimation,
};
inline constexpr int kControlTypeCount = 19;

// Null for a number that is no type.
std::unique_ptr<KW_Control> CreateControl(ControlType type);
// "BitButton", and the class name that files keep with it, "KW_BitButton".
const char* ControlTypeName(ControlType type);
const char* ControlClassName(ControlType type);

// A control of a screen, with the name by which the screen finds it.
class KW_Object {
 public:
  KW_Object(ControlType type, std::string name);

  const std::string& name() const { return name_; }
  ControlType type() const { return type_; }
  KW_Control& control() const { return *control_; }

  // The control's settings as they are now, in their order.
  std::vector<KW_Property> GetProperties() const;
  // Sets those that the control has and ignores the rest.
  void ApplyProperties(const std::vector<KW_Property>& properties);
  // One of them as text; false when there is none of that name.
  bool SetProperty(std::string_view name, std::string_view text);

 private:
  friend class KW_Project;

  std::string name_;
  ControlType type_;
  std::unique_ptr<KW_Control> control_;  // none only while a file with an unknown type is read
  bool enabled_in_layout_ = true;
};

// The controls of one screen, in their stacking order, the last on top. Layout files hold projects
// in the XML or the binary form.
class KW_Project {
 public:
  explicit KW_Project(KW_Desktop& desktop);
  ~KW_Project();
  KW_Project(const KW_Project&) = delete;
  KW_Project& operator=(const KW_Project&) = delete;

  // Either form. Adds the file's controls, off the desktop. A damaged file is refused whole, with
  // the reason in the log.
  bool Load(const std::string& path);
  bool SaveXml(const std::string& path) const;
  bool SaveBinary(const std::string& path) const;
  void Clear();

  const std::vector<std::unique_ptr<KW_Object>>& objects() const { return objects_; }
  KW_Object& AddObject(std::unique_ptr<KW_Object> object);
  std::unique_ptr<KW_Object> RemoveObject(KW_Object& object);
  KW_Object* FindObject(std::string_view name) const;
  KW_Object* FindObjectByControl(const KW_Control* control) const;

  // The control of that name when it is of that type or derives from it; null otherwise.
  template <typename T = KW_Control>
  T* Find(std::string_view name) const {
    KW_Object* object = FindObject(name);
    return object ? dynamic_cast<T*>(&object->control()) : nullptr;
  }

  void AttachToDesktop();
  void DetachFromDesktop();
  // Enabling leaves those disabled that the layout disables.
  void SetEnabled(bool enabled);
  void SetOpacity(float opacity);
  void BringToFront();
  void SendToBack();

  // How far all controls have been moved together.
  Point position() const { return position_; }
  void SetPosition(int x, int y);
  void MoveBy(int dx, int dy) { SetPosition(position_.x + dx, position_.y + dy); }
  // Stays in its place while all others move: the dim background behind a dialog.
  void Pin(const KW_Control& control) { pinned_ = &control; }
  bool IsPinned(const KW_Control& control) const { return pinned_ == &control; }
  // From now on the present place counts as this position.
  void RebasePosition(int x, int y) { position_ = {x, y}; }

  KW_Desktop& desktop() const { return desktop_; }

 private:
  using Objects = std::vector<std::unique_ptr<KW_Object>>;

  bool LoadXml(const std::string& file_name);
  bool ReadBinary(std::string_view bytes);
  // On the desktop the user may have changed the order.
  std::vector<const KW_Object*> ObjectsFromBackToFront() const;

  KW_Desktop& desktop_;
  Objects objects_;
  Point position_;
  const KW_Control* pinned_ = nullptr;
};

}  // namespace quorli
