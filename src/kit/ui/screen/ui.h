#pragma once

#include <any>
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/screen/ui_event.h"

namespace quorli {

class DocNode;
class MessageBoxUI;
class UIManager;

enum class DialogResult { kClose, kOk, kCancel, kYes, kNo };

enum class MessageButtons { kOk, kOkCancel, kYesNo, kYesNoCancel };

// A question that a screen asks with a message box. The answer goes to `on_result`, and with the
// key and the data to OnMessageBoxResult.
struct MessageBoxRequest {
  std::string text = {};
  std::string key = {};
  MessageButtons buttons = MessageButtons::kOk;
  // Enter says no, since yes would lose something.
  bool defaults_to_no = false;
  RefPtr<RefCountable> data = nullptr;
  std::function<void(DialogResult)> on_result = {};

  friend bool operator==(const MessageBoxRequest& a, const MessageBoxRequest& b) {
    return a.text == b.text && a.key == b.key && a.buttons == b.buttons && a.data == b.data;
  }
};

// The controls of a layout that mean something to every screen. BindControls names them.
struct ContextObjects {
  // Gets the focus when the screen is activated. No button that sends, buys or agrees: whoever has
  // pressed Enter to get here may press it again.
  KW_Object* focus = nullptr;
  KW_Object* anchor = nullptr;     // spans the screen's client area
  KW_Object* drag_drop = nullptr;  // moves the screen when it is dragged
  KW_Object* close = nullptr;      // these five hide the screen with their result
  KW_Object* ok = nullptr;
  KW_Object* cancel = nullptr;
  KW_Object* yes = nullptr;
  KW_Object* no = nullptr;
};

// Base of every screen: a control project on the manager's desktop, child screens, and message
// boxes.
//
// The manager owns every screen from UIManager::Create on. A screen opens when its layout is
// loaded, is shown and hidden any number of times, and ends with Close; the manager deletes it
// after the frame, so whoever is in the middle of a call is safe. To remember a screen across
// frames, use UIRef.
class UI {
 public:
  explicit UI(std::string name = "");
  virtual ~UI();
  UI(const UI&) = delete;
  UI& operator=(const UI&) = delete;

  virtual const char* GetClassName() const = 0;

  // --- Life ---
  // Loads the layout and enters the manager's list, hidden; once. False, changing nothing, when it
  // can't.
  bool LoadProject(const std::string& path);
  // As XML. False once the screen is closing.
  bool SaveProject(const std::string& path) const { return !closing_ && project_.SaveXml(path); }
  virtual void Close();
  bool IsOpen() const { return open_; }
  bool IsClosing() const { return closing_; }
  // Writes the screen with its children as a node, or opens a new screen as such a node says. It
  // counts as visible if the node says so, but is drawn only after SetVisible.
  virtual bool Serialize(DocNode& node, bool save);

  // --- Showing ---
  // These change nothing while the screen isn't open.
  void SetVisible(bool visible);
  bool IsVisible() const { return visible_; }
  void SetActive(bool active);
  bool IsActive() const;
  // Whether the screen is on its way out, and another comes next.
  virtual bool IsLeaving() const { return false; }
  // Shown as a dialog, in front of all others: it has all input until it hides, and the parent
  // hears the result then.
  void ShowModal();
  bool IsModal() const { return modal_; }
  void SetEnabled(bool enabled);
  // Whether input may reach the screen: it isn't disabled, and no dialog is in front of it.
  bool IsEnabled() const;
  DialogResult result() const { return result_; }

  // An overlay takes input in front of dialogs too.
  enum Flag : int { kFocusable = 1, kTopMost = 2, kBottomMost = 4, kOverlay = 8 };
  void SetFlag(int flags, bool on);
  bool TestFlag(Flag flag) const { return flags_ & flag; }
  // In front of or behind another screen, or of all. The children stay in front of this one.
  void BringToFront(UI* other = nullptr);
  void SendToBack(UI* other = nullptr);

  // --- Place ---
  enum class Align { kNone, kNear, kFar, kCenter };
  // The top left corner of the client area.
  Point GetPosition() const { return project_.position(); }
  void SetPosition(int x, int y);
  // From now on the client area starts here. Nothing moves.
  void SetAnchorPoint(int x, int y) { project_.RebasePosition(x, y); }
  Size client_size() const { return client_size_; }
  void SetClientSize(int width, int height) { client_size_ = {width, height}; }
  void SetAlign(Align horizontal, Align vertical);
  Align horizontal_align() const { return horizontal_align_; }
  Align vertical_align() const { return vertical_align_; }
  // Where the alignment puts the screen; on an axis without one, where it is.
  Point GetAlignedPosition() const;

  // --- Family ---
  UI* parent() const { return parent_; }
  const std::vector<UI*>& children() const { return children_; }
  // It leaves its old parent, and is closed with this screen.
  void AddChild(UI& child);
  // It stays open, without a parent. False when it is no child of this screen.
  bool RemoveChild(UI& child);
  UI* FindChild(std::string_view name) const;
  // The children first, then the descendants of each.
  UI* FindChildDeep(std::string_view name) const;
  // False when there is no child of that name.
  bool ShowChildModal(std::string_view name);
  UI& GetRootScreen();
  // Whether a dialog lets input through to this screen: to itself and its descendants.
  virtual bool BelongsTo(const UI& dialog) const;
  const std::string& name() const { return name_; }
  void SetName(std::string name) { name_ = std::move(name); }

  // --- Talking ---
  // Asks with the message box; several questions wait for each other. False for one that is already
  // asked.
  bool ShowMessageBox(MessageBoxRequest request);
  // Closes it again, or never opens it.
  void WithdrawMessageBox(const MessageBoxRequest& request);
  // Delivered at once; this screen is asked first. Whether a screen handled it.
  bool SendEvent(UIEventId id, int64_t value = 0, std::any data = {});

  // Offers the event to this screen alone.
  virtual bool DispatchEvent(const UIEvent& event) { return OnEvent(event); }

  KW_Project& project() { return project_; }
  const KW_Project& project() const { return project_; }
  UIManager& manager() const { return manager_; }
  bool ContainsControl(const KW_Control* control) const;
  virtual bool HasDialogButtons() const;

  // --- What screens override ---
  // The layout is loaded: find the controls, set their callbacks, name the context objects.
  virtual void BindControls(ContextObjects& context) {}
  virtual void OnClose() {}
  // Every frame while visible; 0 seconds on the first after a change of visibility.
  virtual void Update(float seconds) {}
  virtual void OnActivate(bool active) {}
  virtual void OnVisibleChanged(bool visible) {}
  virtual void OnEnabledChanged(bool enabled) {}
  // The user has dragged the screen.
  virtual void OnMoved(Point from, Point to) {}
  // False drops the question unseen.
  virtual bool OnMessageBoxOpening(const MessageBoxRequest& request) { return true; }
  virtual void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {}
  // A child that was shown as a dialog has been hidden.
  virtual void OnChildHidden(UI& child, DialogResult result) {}
  // True keeps the event from all other screens.
  virtual bool OnEvent(const UIEvent& event) { return false; }
  // The desktop has this size now. The base keeps the alignment, and some of the screen in reach.
  virtual void OnResize(int width, int height);
  // An exclusive group wants to show another screen in this one's place. False refuses.
  virtual bool OnGroupReplace(UI& incoming) { return true; }
  // Makes the message box when the first question is asked.
  virtual MessageBoxUI* CreateMessageBox() { return nullptr; }

 protected:
  const ContextObjects& context() const { return context_; }

  DialogResult result_ = DialogResult::kClose;
  // The parent hears the result when the screen hides.
  bool modal_ = false;

 private:
  friend class UIManager;
  friend class WeakRef<UI>;

  // For a framework of screens, which can't rely on overrides to call their base.
  virtual void BeforeVisibleChange(bool visible) {}
  virtual void AfterVisibleChange(bool visible) {}
  // Every screen sees every event, before any can keep it from the others.
  virtual void ObserveEvent(const UIEvent& event) {}

  bool LoadLayout(const std::string& path);
  bool OpenLayout();
  void MeasureProject();
  void Describe(DocNode& node) const;
  void ReadDescription(const DocNode& node);
  void HookContextObjects();
  void HookDialogButton(KW_Object* object, DialogResult result);
  void CloseChildren();

  void FinishHiding();
  void RaiseChildren(const UI* except);

  void DragBy(KW_Control& control, int dx, int dy);
  void AskNextQuestion();
  void AnswerQuestion(DialogResult result);

  UIManager& manager_;
  KW_Project project_;
  std::string layout_file_;
  std::string name_;
  UI* parent_ = nullptr;
  std::vector<UI*> children_;
  ContextObjects context_;
  KW_Control* returned_focus_ = nullptr;  // of a dialog that comes back, until it is active
  MessageBoxUI* message_box_ = nullptr;
  std::deque<MessageBoxRequest> questions_;
  Size client_size_;
  Align horizontal_align_ = Align::kNone;
  Align vertical_align_ = Align::kNone;
  int flags_ = 0;
  bool visible_ = false;
  bool on_desktop_ = false;  // differs from visible_ only after a description was read
  bool enabled_ = true;
  bool raised_as_dialog_ = false;
  bool open_ = false;
  bool closing_ = false;
  bool just_shown_ = false;
  const WeakRefSource<UI> self_{this};
};

}  // namespace quorli
