/*
 * Gives the screen tests a fixture with its own desktop, screen manager, temporary folder and log.
 * Open writes a layout, has the manager create a TestScreen and loads the layout into it; from
 * then on the screen's callbacks add lines such as "page shown" to the log. Controls get their
 * roles purely by name, so a layout decides whether a screen has a handle, a close button or
 * dialog buttons. Hooks on TestScreen let a test answer or act from within a callback.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "kit/ui/screen/message_box_ui.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/temporary_folder.h"

namespace quorli {

// The place is left, top, right and bottom in desktop pixels, not a width and height.
struct TestControl {
  const char* name;
  Rect place;
};

// Assigns the whole struct, so roles not named here go back to their defaults. The designators
// have to follow the order in which ContextObjects declares its fields.
inline void NameContextObjects(const KW_Project& project, ContextObjects& context) {
  context = {.focus = project.FindObject("Focus"),
             .anchor = project.FindObject("Anchor"),
             .drag_drop = project.FindObject("DragDrop"),
             .close = project.FindObject("Close"),
             .ok = project.FindObject("Ok"),
             .cancel = project.FindObject("Cancel"),
             .yes = project.FindObject("Yes"),
             .no = project.FindObject("No")};
}

class TestMessageBox : public MessageBoxUI {
 public:
  const char* GetClassName() const override { return "TestMessageBox"; }
  void BindControls(ContextObjects& context) override { NameContextObjects(project(), context); }
};

// A screen that writes down what it is told. The hooks let a test act in the middle of it.
class TestScreen : public UI {
 public:
  using UI::UI;

  const char* GetClassName() const override { return "TestScreen"; }
  void BindControls(ContextObjects& context) override { NameContextObjects(project(), context); }

  void OnClose() override { Log("closed"); }
  void Update(float seconds) override {
    if (on_update) on_update(seconds);
  }
  void OnActivate(bool active) override { Log(active ? "active" : "inactive"); }
  void OnVisibleChanged(bool visible) override { Log(visible ? "shown" : "hidden"); }
  void OnEnabledChanged(bool enabled) override { Log(enabled ? "enabled" : "disabled"); }
  void OnMoved(Point from, Point to) override { Log("moved"); }
  bool OnMessageBoxOpening(const MessageBoxRequest& request) override {
    // Without a hook questions are let through, so only a test that refuses some has to set one.
    return !on_question || on_question(request);
  }
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override {
    // The line is written before the hook runs, so whatever the hook causes comes later in the
    // log.
    Log(request.key + "=" + std::to_string(static_cast<int>(result)));
    if (on_answer) on_answer(request);
  }
  void OnChildHidden(UI& child, DialogResult result) override {
    // Logging comes first, so a test can open the next dialog from on_log before the base class
    // deals with the hidden one.
    Log(child.name() + " answers " + std::to_string(static_cast<int>(result)));
    UI::OnChildHidden(child, result);
  }
  bool OnEvent(const UIEvent& event) override { return on_event && on_event(event); }
  bool OnGroupReplace(UI& incoming) override { return !refuses_replacement; }
  MessageBoxUI* CreateMessageBox() override {
    return create_message_box ? create_message_box() : nullptr;
  }

  std::function<void(const std::string&)> on_log;
  std::function<void(float)> on_update;
  std::function<bool(const MessageBoxRequest&)> on_question;
  std::function<void(const MessageBoxRequest&)> on_answer;
  std::function<bool(const UIEvent&)> on_event;
  std::function<MessageBoxUI*()> create_message_box;
  bool refuses_replacement = false;

 private:
  // Lines are dropped while no on_log is set, which includes the time in which Open loads the
  // layout.
  void Log(const std::string& what) {
    if (on_log) on_log(name() + " " + what);
  }
};

class ScreenTest : public testing::Test {
 protected:
  static constexpr Size kDesktop{640, 960};

  ScreenTest() { manager_.Resize(kDesktop.width, kDesktop.height); }

  // Builds a project only to save it, then returns the path for LoadProject. A second layout of
  // the same name goes to the same path. A failed save is reported, but the test runs on.
  std::string WriteLayout(const std::string& name, const std::vector<TestControl>& controls) {
    KW_Project project(manager_.desktop());
    for (const TestControl& control : controls) {
      auto object = std::make_unique<KW_Object>(ControlType::kPanel, control.name);
      object->control().SetBounds(control.place);
      project.AddObject(std::move(object));
    }
    const std::string path = folder_ / name;
    EXPECT_TRUE(project.SaveXml(path));
    return path;
  }

  TestScreen& Open(const std::string& name,
                   const std::vector<TestControl>& controls = {{"Panel", {0, 0, 100, 100}}}) {
    TestScreen& screen = manager_.Create<TestScreen>(name);
    EXPECT_TRUE(screen.LoadProject(WriteLayout(name, controls)));
    screen.on_log = [this](const std::string& line) { log_.push_back(line); };
    return screen;
  }

  // The names give the buttons their meaning: a click on Ok hides the dialog with the result 1,
  // one on Close with 0.
  TestScreen& OpenDialog(const std::string& name, UI& parent) {
    TestScreen& dialog = Open(name, {{"Ok", {0, 0, 100, 100}}, {"Close", {0, 100, 100, 200}}});
    parent.AddChild(dialog);
    return dialog;
  }

  // The name must be in the layout, because the result of Find is used unchecked.
  static KW_Control& ControlOf(UI& screen, std::string_view name) {
    return *screen.project().Find(name);
  }
  // Calls the control's handler directly, without a pointer position, so screens lying in front
  // make no difference.
  static void Click(UI& screen, std::string_view name) { ControlOf(screen, name).OnClick(); }

  // Hands over the lines and leaves the log empty, so the next call returns only what came since.
  std::vector<std::string> TakeLog() { return std::exchange(log_, {}); }

  // The visible screens, the front-most first.
  std::vector<std::string> Stack() {
    std::vector<std::string> names;
    // Neighbouring controls of one screen are merged into one name. A screen whose controls were
    // separated by another would appear twice and fail the comparison.
    for (const KW_Control* control : manager_.desktop().controls()) {
      const std::string& name = manager_.FindUIByControl(control)->name();
      if (names.empty() || names.back() != name) names.push_back(name);
    }
    return names;
  }

  // The order matters: members are destroyed from the last to the first, so the manager goes while
  // the log and the folder still exist for its screens.
  TemporaryFolder folder_;
  std::vector<std::string> log_;
  UIManager manager_;
};

}  // namespace quorli
