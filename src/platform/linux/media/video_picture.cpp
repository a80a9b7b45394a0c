/*
 * Shows the pictures of a film in a GTK widget. TakePicture receives them on a GStreamer thread,
 * keeps the newest and asks the main thread for a redraw, in which Draw fits it into the widget.
 * The two share newest_ and is_drawn_, which mutex_ guards.
 */
#include "platform/linux/media/video_picture.h"

#include <gst/video/video.h>

#include <algorithm>
#include <utility>

#include "kit/base/tasks/main_thread.h"

namespace quorli {
namespace {

constexpr char kCairoPixels[] = "video/x-raw,format=BGRx,pixel-aspect-ratio=1/1";

GstElement* MakeSink() {
  GstElement* const sink = gst_element_factory_make("appsink", nullptr);
  gst_util_set_object_arg(G_OBJECT(sink), "caps", kCairoPixels);
  // New elements have a floating reference, which a pipeline would take over. Sinking it here
  // gives sink_ one of its own.
  return GST_ELEMENT(gst_object_ref_sink(sink));
}

}  // namespace

VideoPicture::VideoPicture()
    : sink_(MakeSink()), widget_(GTK_WIDGET(g_object_ref_sink(gtk_drawing_area_new()))) {
  GstAppSinkCallbacks callbacks{};
  callbacks.new_preroll = callbacks.new_sample = TakePicture;
  gst_app_sink_set_callbacks(GST_APP_SINK(sink_.get()), &callbacks, this, nullptr);
  const auto draw = +[](GtkWidget*, cairo_t* cairo, gpointer self) -> gboolean {
    static_cast<VideoPicture*>(self)->Draw(cairo);
    return TRUE;
  };
  g_signal_connect(widget_, "draw", G_CALLBACK(draw), this);
  gtk_widget_show(widget_);
}

VideoPicture::~VideoPicture() {
  // A container may keep the widget alive for longer, and its draw handler must not reach an
  // object that is gone.
  g_signal_handlers_disconnect_by_data(widget_, this);
  g_object_unref(widget_);
}

// Of those that come faster than they are drawn, only the newest is kept.
GstFlowReturn VideoPicture::TakePicture(GstAppSink* sink, gpointer self) {
  auto& picture = *static_cast<VideoPicture*>(self);
  // Serves both callbacks: a preroll is there after pausing or seeking, and other pictures wait in
  // the queue.
  GstSample* sample = gst_app_sink_try_pull_preroll(sink, 0);
  if (!sample) sample = gst_app_sink_try_pull_sample(sink, 0);
  if (!sample) return GST_FLOW_OK;
  const std::lock_guard lock(picture.mutex_);
  picture.newest_.reset(sample, gst_sample_unref);
  // Only the first picture since the last Draw asks for a redraw. If two more come before it, they
  // just replace newest_.
  if (std::exchange(picture.is_drawn_, false)) {
    RunOnMainThread([weak = picture.weak_self_] {
      if (weak) gtk_widget_queue_draw(weak->widget_);
    });
  }
  return GST_FLOW_OK;
}

void VideoPicture::Draw(cairo_t* cairo) {
  std::unique_lock lock(mutex_);
  // This reference keeps the picture alive if TakePicture replaces it, so the lock needn't be held
  // while drawing.
  const std::shared_ptr<GstSample> sample = newest_;
  is_drawn_ = true;
  lock.unlock();

  cairo_set_source_rgb(cairo, 0, 0, 0);
  cairo_paint(cairo);
  GstVideoInfo info;
  GstVideoFrame frame;
  if (!sample || !gst_video_info_from_caps(&info, gst_sample_get_caps(sample.get())) ||
      !gst_video_frame_map(&frame, &info, gst_sample_get_buffer(sample.get()), GST_MAP_READ)) {
    return;
  }
  const int width = gtk_widget_get_allocated_width(widget_);
  const int height = gtk_widget_get_allocated_height(widget_);
  // The smaller ratio makes all of it fit: 1920 by 1080 in a widget of 960 by 1080 gets 0.5, so it
  // is 960 by 540 with 270 of black above and below.
  const double scale = std::min(double(width) / info.width, double(height) / info.height);
  cairo_surface_t* const pixels = cairo_image_surface_create_for_data(
      static_cast<unsigned char*>(GST_VIDEO_FRAME_PLANE_DATA(&frame, 0)), CAIRO_FORMAT_RGB24,
      info.width, info.height, GST_VIDEO_FRAME_PLANE_STRIDE(&frame, 0));
  cairo_save(cairo);
  cairo_translate(cairo, (width - info.width * scale) / 2, (height - info.height * scale) / 2);
  cairo_scale(cairo, scale, scale);
  cairo_set_source_surface(cairo, pixels, 0, 0);
  cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_BILINEAR);
  cairo_paint(cairo);
  cairo_restore(cairo);
  // The surface only borrows the mapped memory, so cairo must be done with it before the frame is
  // unmapped.
  cairo_surface_destroy(pixels);
  gst_video_frame_unmap(&frame);
}

}  // namespace quorli
