/*
 * Runs the UI without the program and keeps the events that reach its one screen. A test causes
 * something, then calls Take, which runs a frame and hands over the events gathered so far,
 * leaving none behind.
 */
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "kit/base/tasks/main_thread.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/temporary_folder.h"

namespace quorli {

// The program's screens, among them one that writes down every event.
class EventRecorder {
 public:
  EventRecorder() {
    // The screen gets its layout from a file, so an empty project is saved first. The folder must
    // last until it is loaded.
    const TemporaryFolder folder;
    const std::string layout = folder / "layout.xml";
    EXPECT_TRUE(KW_Project(manager_.desktop()).SaveXml(layout));
    EXPECT_TRUE(manager_.Create<Screen>(events_).LoadProject(layout));
  }

  UIManager& manager() { return manager_; }

  // What has come since the last call.
  std::vector<UIEvent> Take() {
    // The frame comes first, so that events from work still queued for the main thread are
    // included.
    RunFrame();
    return std::exchange(events_, {});
  }
  std::vector<UIEventId> TakeIds() {
    std::vector<UIEventId> ids;
    for (const UIEvent& event : Take()) ids.push_back(event.id);
    return ids;
  }

  // Runs frames until it is so. False when that takes far too long.
  static bool WaitUntil(const std::function<bool()>& is_so) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!is_so()) {
      if (std::chrono::steady_clock::now() > limit) return false;
      // Only does the queued work; the manager isn't updated here.
      DrainMainThreadWork();
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
  }

 private:
  class Screen : public UI {
   public:
    explicit Screen(std::vector<UIEvent>& events) : events_(events) {}
    const char* GetClassName() const override { return "EventRecorder"; }
    bool OnEvent(const UIEvent& event) override {
      events_.push_back(event);
      return false;
    }

   private:
    std::vector<UIEvent>& events_;
  };

  void RunFrame() {
    DrainMainThreadWork();
    manager_.Update(0);
  }

  // Declared before the manager, and so destroyed after it, because the screen holds a reference
  // to it.
  std::vector<UIEvent> events_;
  UIManager manager_;
};

}  // namespace quorli
