#pragma once

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "tests/private_home.h"
#include "tests/support/paths.h"
#include "tools/viewer/stage.h"

namespace quorli {

// The program's own assets. Declared before the stage, which reads them.
class Assets {
 public:
  Assets() {
    UsePrivateHome();
    EXPECT_TRUE(MountArchive(AssetArchiveFile(), "assets", ""));
    LoadStringPresets();
  }
  ~Assets() { ResetFileSystem(); }
};

// Real screens in a window of the usual size, used with pointer and keys.
class StageFixture : public testing::Test {
 protected:
  template <typename T, typename... Args>
  T& Open(Args&&... args) {
    T& screen = stage_.manager().Create<T>(std::forward<Args>(args)...);
    EXPECT_TRUE(screen.Open());
    stage_.Wait(0.1f);
    return screen;
  }

  void Do(const std::string& action) { EXPECT_TRUE(stage_.Do(action)) << action; }

  // What the message box asks, which is answered with OK or yes. Empty when there is none.
  std::string ReadMessage() {
    UI* box = nullptr;
    for (UI* screen : stage_.manager().screens()) {
      if (screen->name() == "MessageBox" && screen->IsVisible()) box = screen;
    }
    if (!box) return "";
    const std::string text = box->project().Find<KW_Label>("TextLabel")->caption();
    EXPECT_TRUE(stage_.Do("click=OkButton") || stage_.Do("click=YesButton"));
    stage_.Wait(0.1f);
    return text;
  }

  Assets assets_;
  Stage stage_{{640, 960}};
};

// A screen with any layout, that writes down the answers it gets.
class TestPage : public CustomUI {
 public:
  explicit TestPage(std::string layout = "gallery_list.xml", std::string name = "page")
      : layout_(std::move(layout)) {
    SetName(std::move(name));
  }

  const char* GetClassName() const override { return "TestPage"; }
  std::string GetLayoutFile() const override { return layout_; }
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override {
    answers.push_back(request.key + "=" + std::to_string(static_cast<int>(result)));
  }
  void OnChildHidden(UI& child, DialogResult result) override {
    CustomUI::OnChildHidden(child, result);
    if (child.name() != "MessageBox") {
      answers.push_back(child.name() + "=" + std::to_string(static_cast<int>(result)));
    }
  }

  std::vector<std::string> answers;

 private:
  const std::string layout_;
};

}  // namespace quorli
