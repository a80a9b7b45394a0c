#pragma once

#include <functional>
#include <string>

#include "kit/base/geometry.h"
#include "platform/service.h"

namespace quorli {

// Plays films and live classes in a window over the main window. After every start and every end
// the screens hear of it.
class VideoPlayDialog : public Service<VideoPlayDialog> {
 public:
  enum class Kind { kRecorded, kLive };

  // A web address, or a local file, in place of what plays now.
  void Play(std::string address, Kind kind);
  void PlayMedia(std::string address) { Play(std::move(address), Kind::kRecorded); }
  void Close();
  // Brings the window back, or to the front. Nothing happens before the first Play.
  void Show();

  // The last address that was played, also after the end: whoever hears of the end compares it.
  const std::string& GetUrl() const { return url_; }

  // Some addresses are no film but a page that shows one. The function answers the page's address,
  // or an empty text for a film.
  using PageResolver = std::function<std::string(const std::string& address)>;
  void SetPageResolver(PageResolver resolver) { resolve_page_ = std::move(resolver); }

  // Pixels of the main window; all of it at first.
  virtual void SetRect(const Rect& rect) = 0;
  virtual void SetDocked(bool docked) = 0;
  virtual void SetViewerCount(int count) = 0;

 protected:
  // False when this system has no window for it.
  virtual bool OpenPlayer(const std::string& address, Kind kind) = 0;
  virtual bool OpenPage(const std::string& address) = 0;
  virtual void CloseWindow() = 0;
  virtual void RaiseWindow() = 0;

  // What was started turned out not to be playable.
  void OnFailure();

 private:
  std::string url_;
  Kind kind_ = Kind::kRecorded;
  bool is_open_ = false;
  PageResolver resolve_page_;
};

}  // namespace quorli
