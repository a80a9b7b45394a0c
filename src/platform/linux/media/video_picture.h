#pragma once

#include <gst/app/gstappsink.h>
#include <gtk/gtk.h>

#include <memory>
#include <mutex>

#include "kit/base/weak_ref.h"
#include "platform/linux/media/media_pipeline.h"

namespace quorli {

// The picture of a film as a widget: as large as it fits, on black. A stream may change its size at
// any time.
class VideoPicture {
 public:
  // After StartGStreamer.
  VideoPicture();
  ~VideoPicture();
  VideoPicture(const VideoPicture&) = delete;
  VideoPicture& operator=(const VideoPicture&) = delete;

  // For the pipeline, which must end before this.
  GstElement* sink() const { return sink_.get(); }
  // For the container that shows it.
  GtkWidget* widget() const { return widget_; }

 private:
  friend class WeakRef<VideoPicture>;

  // On a thread of GStreamer.
  static GstFlowReturn TakePicture(GstAppSink* sink, gpointer self);
  void Draw(cairo_t* cairo);

  const GstPtr<GstElement> sink_;
  GtkWidget* const widget_;
  std::mutex mutex_;
  std::shared_ptr<GstSample> newest_;
  bool is_drawn_ = true;
  const WeakRefSource<VideoPicture> self_{this};
  const WeakRef<VideoPicture> weak_self_{this};
};

}  // namespace quorli
