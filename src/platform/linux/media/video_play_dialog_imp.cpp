/*
 * Shows a film in an overlay window, filled by either a VideoPlayer or a WebPage. OpenPlayer and
 * OpenPage both go through OpenWindow, which drops the former content and makes a window only if
 * there is none. The place and the docked state are kept here, so they can be set before a window
 * exists.
 */
#include "platform/linux/media/video_play_dialog_imp.h"

#include <utility>

#include "platform/linux/desktop/gtk_host.h"
#include "platform/web_address.h"

namespace quorli {

void VideoPlayDialogImp::SetRect(const Rect& rect) {
  rect_ = rect;
  if (window_) window_->SetRect(rect_);
}

void VideoPlayDialogImp::SetCovered(bool covered) {
  // Covered should mean hidden, so when the two values differ, the window is already as it should
  // be.
  if (!window_ || covered != window_->IsShown()) return;
  covered ? window_->Hide() : window_->Show();
}

void VideoPlayDialogImp::SetDocked(bool docked) {
  if (std::exchange(is_docked_, docked) == docked || !window_) return;
  window_->SetBare(docked);
  // The callback takes the bare look away again if the page has left the film's host.
  if (page_) page_->on_title_changed();
}

bool VideoPlayDialogImp::TogglePlaying() {
  if (player_) player_->TogglePlaying();
  return player_ != nullptr;
}

bool VideoPlayDialogImp::OpenWindow() {
  if (!GtkHost::Init()) return false;
  player_.reset();
  page_.reset();
  if (!window_) {
    window_ = std::make_unique<OverlayWindow>();
    window_->SetRect(rect_);
    window_->on_close_requested = [this] { Close(); };
  }
  window_->SetBare(is_docked_);
  window_->SetTitle("", "");
  window_->on_back_requested = window_->on_escape = on_back();
  window_->Show();
  return true;
}

bool VideoPlayDialogImp::OpenPlayer(const std::string& address, Kind kind) {
  if (!OpenWindow()) return false;
  player_ = VideoPlayer::Create(address, kind == Kind::kLive);
  if (!player_) return false;
  player_->on_failure = [this] { OnFailure(); };
  window_->SetContent(player_->widget());
  player_->SetPlaying(true);
  return true;
}

bool VideoPlayDialogImp::OpenPage(const std::string& address) {
  if (!CanShowPages() || !OpenWindow()) return false;
  page_ = std::make_unique<WebPage>();
  window_->SetContent(page_->widget());
  // A film's page has links, which may lead anywhere.
  page_->on_title_changed = [this, film = SplitWebAddress(address).host] {
    // The host of the first address is kept in the callback, and each new title compares the
    // page's present origin with it.
    window_->SetTitle(page_->origin(), page_->GetTitle());
    if (page_->origin() != film) window_->SetBare(false);
  };
  page_->Load(address);
  return true;
}

void VideoPlayDialogImp::CloseWindow() {
  player_.reset();
  page_.reset();
  window_.reset();
}

void VideoPlayDialogImp::RaiseWindow() {
  window_->Show();
  // A film at its end starts anew, while one that is paused stays so.
  if (player_ && player_->HasEnded()) player_->SetPlaying(true);
}

}  // namespace quorli
