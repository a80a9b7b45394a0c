/*
 * The film dialog for Linux, which holds one window with a player or a page in it. Without a
 * window, its settings are only remembered.
 */
#pragma once

#include <memory>

#include "platform/linux/media/video_player.h"
#include "platform/linux/web/web_page.h"
#include "platform/linux/window/overlay_window.h"
#include "platform/video_play_dialog.h"

namespace quorli {

class VideoPlayDialogImp final : public VideoPlayDialog {
 public:
  void SetRect(const Rect& rect) override;
  void SetCovered(bool covered) override;
  void SetDocked(bool docked) override;
  bool TogglePlaying() override;
  void SetViewerCount(int count) override {}

 private:
  bool OpenPlayer(const std::string& address, Kind kind) override;
  bool OpenPage(const std::string& address) override;
  void CloseWindow() override;
  void RaiseWindow() override;

  // Empty, and shown.
  bool OpenWindow();

  Rect rect_;
  bool is_docked_ = false;
  // Declared before its content, so that it is destroyed after it. Null while nothing is open.
  std::unique_ptr<OverlayWindow> window_;
  // What fills it.
  std::unique_ptr<VideoPlayer> player_;
  std::unique_ptr<WebPage> page_;
};

}  // namespace quorli
