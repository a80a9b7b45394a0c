#pragma once

#include <string>

#include "kit/base/geometry.h"
#include "platform/service.h"

namespace quorli {

// The window in which the user broadcasts a class. Account and password must not be logged.
class LiveStreamingDialog : public Service<LiveStreamingDialog> {
 public:
  virtual void SetPublishTarget(const std::string& address, const std::string& account,
                                const std::string& password) = 0;
  virtual void Start() = 0;
  virtual void Close() = 0;

  // Pixels of the main window.
  virtual void SetRect(const Rect& rect) = 0;
  virtual void SetDocked(bool docked) = 0;
  virtual void SetViewerCount(int count) = 0;

 protected:
  void NotifyStreaming(bool on) { PostServiceEvent(UIEventId::kBroadcastStateChanged, on); }
  void NotifyWindow(bool open) { PostServiceEvent(UIEventId::kPlayerWindowChanged, open); }
};

}  // namespace quorli
