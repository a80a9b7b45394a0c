#include "platform/linux/media/video_player.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/ui/look.h"
#include "platform/linux/desktop/gtk_look.h"

namespace quorli {
namespace {

constexpr guint kRefreshMilliseconds = 200;
// How far the arrow and page keys go, in milliseconds.
constexpr double kShortStep = 5'000;
constexpr double kLongStep = 30'000;

void TracePlay(cairo_t* cairo) {
  cairo_move_to(cairo, 7.5, 5);
  cairo_line_to(cairo, 18.5, 12);
  cairo_line_to(cairo, 7.5, 19);
  cairo_close_path(cairo);
}

void TracePause(cairo_t* cairo) {
  for (const double x : {8.5, 15.5}) {
    cairo_move_to(cairo, x, 5.5);
    cairo_line_to(cairo, x, 18.5);
  }
}

std::string FormatTime(int64_t milliseconds) {
  const int seconds = static_cast<int>(milliseconds / 1000);
  char text[32];
  if (seconds < 3600) {
    snprintf(text, sizeof(text), "%d:%02d", seconds / 60, seconds % 60);
  } else {
    snprintf(text, sizeof(text), "%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
  }
  return text;
}

}  // namespace

std::unique_ptr<VideoPlayer> VideoPlayer::Create(const std::string& source, bool live) {
  GstElement* sink = StartGStreamer() ? gst_element_factory_make("gtksink", nullptr) : nullptr;
  if (!sink) {
    DebugLog("No films: GStreamer has no gtksink");
    return nullptr;
  }
  GtkWidget* picture = nullptr;
  g_object_get(sink, "widget", &picture, nullptr);
  std::unique_ptr<MediaPipeline> pipeline = MediaPipeline::Create(source, {.video_sink = sink});
  if (!pipeline) return nullptr;
  return std::unique_ptr<VideoPlayer>(new VideoPlayer(std::move(pipeline), picture, live));
}

VideoPlayer::VideoPlayer(std::unique_ptr<MediaPipeline> pipeline, GtkWidget* picture, bool live)
    : pipeline_(std::move(pipeline)), box_(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0)) {
  gtk_box_pack_start(GTK_BOX(box_), picture, TRUE, TRUE, 0);
  g_object_unref(picture);
  MakeBar(live);
  gtk_widget_show_all(box_);

  pipeline_->on_end = [this] {
    SetPlaying(false);
    has_ended_ = true;
  };
  pipeline_->on_failure = [this] {
    // A stream that breaks off leaves its last picture, as at the end.
    if (pipeline_->GetPosition() > 0) return pipeline_->on_end();
    if (const auto callback = on_failure) callback();
  };
  const auto refresh = +[](gpointer self) -> gboolean {
    static_cast<VideoPlayer*>(self)->Refresh();
    return G_SOURCE_CONTINUE;
  };
  timer_ = g_timeout_add(kRefreshMilliseconds, refresh, this);
}

VideoPlayer::~VideoPlayer() {
  g_source_remove(timer_);
  pipeline_.reset();  // it draws into the widget
  gtk_widget_destroy(box_);
}

void VideoPlayer::MakeBar(bool live) {
  GtkWidget* bar = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, GtkLength(look::kGap));
  play_button_ = MakeIconButton(TracePlay);
  pause_button_ = MakeIconButton(TracePause);
  const auto play =
      +[](GtkWidget*, gpointer self) { static_cast<VideoPlayer*>(self)->SetPlaying(true); };
  const auto pause =
      +[](GtkWidget*, gpointer self) { static_cast<VideoPlayer*>(self)->SetPlaying(false); };
  g_signal_connect(play_button_, "clicked", G_CALLBACK(play), this);
  g_signal_connect(pause_button_, "clicked", G_CALLBACK(pause), this);
  gtk_box_pack_start(GTK_BOX(bar), play_button_, FALSE, FALSE, 0);
  gtk_box_pack_start(GTK_BOX(bar), pause_button_, FALSE, FALSE, 0);
  gtk_box_pack_end(GTK_BOX(box_), bar, FALSE, FALSE, 0);
  if (live) return;

  slider_ = gtk_scale_new_with_range(GTK_ORIENTATION_HORIZONTAL, 0, 1, 1);
  gtk_scale_set_draw_value(GTK_SCALE(slider_), FALSE);
  gtk_range_set_increments(GTK_RANGE(slider_), kShortStep, kLongStep);
  const auto move = +[](GtkRange*, GtkScrollType, double value, gpointer self) -> gboolean {
    static_cast<VideoPlayer*>(self)->wanted_position_ = static_cast<int64_t>(value);
    return FALSE;
  };
  g_signal_connect(slider_, "change-value", G_CALLBACK(move), this);
  gtk_box_pack_start(GTK_BOX(bar), slider_, TRUE, TRUE, 0);
  time_ = gtk_label_new(nullptr);
  gtk_widget_set_margin_end(time_, GtkLength(look::kMargin));
  gtk_box_pack_end(GTK_BOX(bar), time_, FALSE, FALSE, 0);
}

void VideoPlayer::SetPlaying(bool playing) {
  if (playing && std::exchange(has_ended_, false)) {
    pipeline_->Restart();
  } else {
    pipeline_->SetPlaying(playing);
  }
  gtk_widget_set_visible(play_button_, !playing);
  gtk_widget_set_visible(pause_button_, playing);
}

// Dragging the slider asks for more places than can be shown, so only the latest counts.
void VideoPlayer::Refresh() {
  if (!slider_) return;
  if (wanted_position_) {
    if (pipeline_->Seek(*wanted_position_)) has_ended_ = false;
    wanted_position_.reset();
  }
  const int64_t position = pipeline_->GetPosition();
  const int64_t duration = std::max(pipeline_->GetDuration(), position);
  gtk_range_set_range(GTK_RANGE(slider_), 0, std::max<double>(duration, 1));
  gtk_range_set_value(GTK_RANGE(slider_), position);
  gtk_label_set_text(GTK_LABEL(time_),
                     (FormatTime(position) + " / " + FormatTime(duration)).c_str());
}

}  // namespace quorli
