#pragma once

#include <gst/gst.h>

#include <functional>
#include <memory>
#include <string>

#include "kit/base/weak_ref.h"

namespace quorli {

struct GstUnref {
  void operator()(gpointer object) const { gst_object_unref(object); }
};
template <typename T>
using GstPtr = std::unique_ptr<T, GstUnref>;

// Any thread, any number of times. The first start after an installation takes seconds, since
// GStreamer then looks at all its plug-ins. False when it can't work, which is in the log.
bool StartGStreamer();

// One sound or film, from its beginning until the pipeline is deleted. Main thread, as are the
// callbacks, which may delete it.
class MediaPipeline {
 public:
  struct Options {
    GstElement* video_sink = nullptr;  // without one, only the sound plays
    double speed = 1.0;                // the voices keep their pitch
  };
  // Null when there is no GStreamer to play it.
  static std::unique_ptr<MediaPipeline> Create(const std::string& source, Options options);
  ~MediaPipeline();
  MediaPipeline(const MediaPipeline&) = delete;
  MediaPipeline& operator=(const MediaPipeline&) = delete;

  std::function<void()> on_end;
  std::function<void()> on_failure;  // the reason is in the log

  void SetPlaying(bool playing);
  // Plays from the beginning; what failed or is live, by asking for it again.
  void Restart();
  bool IsPlaying() const { return playing_; }
  // It failed since nothing came from the web, and not by what came.
  bool HasLostLine() const { return has_lost_line_; }
  // It has to wait for its data before it can play on.
  bool IsLoading() const;
  // From 0, silence, to 1.
  void SetVolume(double volume);

  // Milliseconds. The duration is 0 while it is unknown, and for live streams.
  int64_t GetPosition() const;
  int64_t GetDuration() const;
  bool Seek(int64_t position);  // fails until it is ready to play

 private:
  friend class WeakRef<MediaPipeline>;

  MediaPipeline(const std::string& source, GstElement* playbin, Options options);
  static GstBusSyncReply OnBusMessage(GstBus* bus, GstMessage* message, gpointer self);
  void HandleMessage(GstMessage& message);
  void HandleError(GstMessage& message);
  void HandleReady();
  void Fail();
  void ApplySpeed();
  void ApplyState();

  const std::string name_;  // for the log
  std::string address_;
  const bool has_video_;
  const GstPtr<GstElement> playbin_;
  GstPtr<GstElement> volume_;
  double speed_;
  bool playing_ = false;
  bool is_ready_ = false;  // to play
  bool buffering_ = false;
  bool has_failed_ = false;
  bool has_lost_line_ = false;
  mutable int64_t position_ = 0;  // the last that was known
  const WeakRefSource<MediaPipeline> self_{this};
};

}  // namespace quorli
