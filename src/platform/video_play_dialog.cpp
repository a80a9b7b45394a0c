/*
 * Starts a video through the hooks of the system's window, and keeps its address and kind so that
 * Show can start it anew after Close. Play posts 1 before it opens anything, and Close posts 0, so
 * the screens hear both when a start fails.
 */
#include "platform/video_play_dialog.h"

#include "kit/base/text_table.h"
#include "platform/web_address.h"

namespace quorli {

void VideoPlayDialog::Play(std::string address, Kind kind, std::optional<Dock> dock) {
  on_back_ = dock ? dock->on_back : nullptr;
  SetRect(dock ? dock->rect : Rect());
  SetDocked(dock.has_value());
  url_ = std::move(address);
  kind_ = kind;
  is_open_ = true;
  PostServiceEvent(UIEventId::kPlayerWindowChanged, 1);
  const std::string page = resolve_page_ ? resolve_page_(url_) : "";
  if (page.empty() ? OpenPlayer(url_, kind) : OpenPage(page)) return;
  Close();
  PostNotice(Text::NotAvailable);
}

void VideoPlayDialog::PlayMedia(std::string address) {
  IsWebAddress(address) ? Play(std::move(address)) : PostNotice(Text::CannotPlay);
}

// A second call ends here, so each end is posted once.
void VideoPlayDialog::Close() {
  if (!is_open_) return;
  is_open_ = false;
  CloseWindow();
  PostServiceEvent(UIEventId::kPlayerWindowChanged, 0);
}

void VideoPlayDialog::Show() {
  if (is_open_) {
    RaiseWindow();
  } else if (!url_.empty()) {
    Play(url_, kind_);
  }
}

void VideoPlayDialog::OnFailure() {
  Close();
  PostNotice(Text::CannotPlay);
}

}  // namespace quorli
