#pragma once

#include <functional>
#include <optional>
#include <string>

#include "kit/base/geometry.h"
#include "platform/service.h"

namespace quorli {

// Plays films and live classes in a window over the main window. After every start and every end
// the screens hear of it.
class VideoPlayDialog : public Service<VideoPlayDialog> {
 public:
  enum class Kind { kRecorded, kLive };

  // The place that a screen keeps for a video. Without one the window covers the main window.
  struct Dock {
    Rect rect;
    // After SetDocked(false) the window has a back button, which calls this.
    std::function<void()> on_back;
  };

  // A web address, or a local file, in place of what plays now.
  void Play(std::string address, Kind kind = Kind::kRecorded,
            std::optional<Dock> dock = std::nullopt);
  // For what other people have sent: anything but a web address is refused, with a notice.
  void PlayMedia(std::string address);
  void Close();
  // Brings the window back, or to the front. Nothing happens before the first Play.
  void Show();

  bool IsOpen() const { return is_open_; }
  // The last address that was played, also after the end: whoever hears of the end compares it.
  const std::string& GetUrl() const { return url_; }

  // Some addresses are no film but a page that shows one. The function answers the page's address,
  // or an empty text for a film.
  using PageResolver = std::function<std::string(const std::string& address)>;
  void SetPageResolver(PageResolver resolver) { resolve_page_ = std::move(resolver); }

  // These last until the next Play. The rectangle is in pixels of the main window; an empty one is
  // all of it.
  virtual void SetRect(const Rect& rect) = 0;
  // A covered window is hidden, but plays on.
  virtual void SetCovered(bool covered) {}
  // A docked window has no bar of its own, and leaves the keyboard to the main window.
  virtual void SetDocked(bool docked) = 0;
  virtual void SetViewerCount(int count) = 0;
  // Pauses the film, or goes on with it. False when only its own window can do that.
  virtual bool TogglePlaying() { return false; }

 protected:
  // False when this system has no window for it.
  virtual bool OpenPlayer(const std::string& address, Kind kind) = 0;
  virtual bool OpenPage(const std::string& address) = 0;
  virtual void CloseWindow() = 0;
  virtual void RaiseWindow() = 0;

  // What was started turned out not to be playable.
  void OnFailure();
  // Empty unless the video was started in a dock.
  const std::function<void()>& on_back() const { return on_back_; }

 private:
  std::string url_;
  Kind kind_ = Kind::kRecorded;
  bool is_open_ = false;
  std::function<void()> on_back_;
  PageResolver resolve_page_;
};

}  // namespace quorli
