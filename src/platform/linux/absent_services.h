/*
 * Answers for phone services that a desktop lacks, so that callers need no special case: questions
 * about a camera or a permission get a no, the network counts as reachable, and live streaming
 * does nothing.
 */
#pragma once

#include "platform/camera_dialog.h"
#include "platform/internet_state.h"
#include "platform/live_streaming_dialog.h"
#include "platform/soft_keyboard.h"

namespace quorli {

// What phones have and this system does without. The screens ask all the same.

class InternetStateImp final : public InternetState {
 public:
  bool IsReachable() const override { return true; }
};

class SoftKeyboardImp final : public SoftKeyboard {
 public:
  // OnShown runs before the return, with 0, though no keyboard appears; the caller must expect it
  // during its own call. Hide reports in the same way.
  bool Show(const std::string& text, int caret, int input_type) override {
    OnShown(0);
    return false;
  }
  bool Hide() override {
    OnHidden();
    return false;
  }
};

class CameraDialogImp final : public CameraDialog {
 public:
  bool HasCamera() const override { return false; }
  bool NeedsPermission() const override { return false; }
  bool RequestPermission() override { return false; }
  void Open() override {}
};

class LiveStreamingDialogImp final : public LiveStreamingDialog {
 public:
  void SetPublishTarget(const std::string& address, const std::string& account,
                        const std::string& password) override {}
  void Start() override {}
  void Close() override {}
  void SetRect(const Rect& rect) override {}
  void SetDocked(bool docked) override {}
  void SetViewerCount(int count) override {}
};

}  // namespace quorli
