/*
 * Plays a film in a box with a picture, notices and a bar of controls. A timer runs Refresh, which
 * compares the pipeline's state with the clock and updates spinner, slider and time. Much of the
 * rest only leaves requests for it: wanted_position_ is a place to go to, and try_again_at_ the
 * time of the next attempt after a break. has_ended_ makes the next start a restart, and
 * last_played_ is the moment from which patience is counted.
 */
#include "platform/linux/media/video_player.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "kit/base/clock.h"
#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "platform/linux/desktop/gtk_look.h"

namespace quorli {
namespace {

constexpr guint kRefreshMilliseconds = 200;
// In milliseconds.
constexpr int64_t kRetryPause = 2'000;
constexpr int64_t kPatience = 30'000;  // with a live film that stands still
// With a film that doesn't begin: on the slowest lines on which one can be watched it takes less.
constexpr int64_t kPatienceAtStart = 60'000;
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

// Parts of a second are cut off: 65,000 gives 1:05, and 3,725,000 gives 1:02:05.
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
  if (!StartGStreamer()) return nullptr;
  std::unique_ptr<VideoPlayer> player(new VideoPlayer(source, live));
  return player->pipeline_ ? std::move(player) : nullptr;
}

VideoPlayer::VideoPlayer(const std::string& source, bool live)
    : is_live_(live),
      pipeline_(MediaPipeline::Create(source, {.video_sink = picture_.sink()})),
      box_(GTK_WIDGET(g_object_ref_sink(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0)))),
      last_played_(ClockMilliseconds()) {
  MakePicture();
  MakeBar();
  gtk_widget_show_all(box_);
  if (!pipeline_) return;

  pipeline_->on_end = [this] { OnEnd(); };
  pipeline_->on_failure = [this] {
    // Only a film that has never played, and whose line wasn't lost, counts as a failure for the
    // owner.
    if (has_played_ || pipeline_->HasLostLine()) return OnBrokenOff();
    // The copy keeps the function alive while it runs, even if it destroys this player.
    if (const auto callback = on_failure) callback();
  };
  const auto refresh = +[](gpointer self) -> gboolean {
    static_cast<VideoPlayer*>(self)->Refresh();
    return G_SOURCE_CONTINUE;
  };
  timer_ = g_timeout_add(kRefreshMilliseconds, refresh, this);
}

VideoPlayer::~VideoPlayer() {
  // The timer has a bare pointer to this, so it must stop before anything is taken apart.
  if (timer_) g_source_remove(timer_);
  pipeline_.reset();  // it draws into the widget
  gtk_widget_destroy(box_);
  g_object_unref(box_);
}

void VideoPlayer::MakePicture() {
  GtkWidget* const layers = gtk_overlay_new();
  gtk_container_add(GTK_CONTAINER(layers), picture_.widget());
  spinner_ = gtk_spinner_new();
  gtk_widget_set_size_request(spinner_, GtkLength(look::kHit), GtkLength(look::kHit));
  broken_off_ = gtk_label_new(GetText(Text::FilmBrokeOff).c_str());
  for (GtkWidget* const notice : {spinner_, broken_off_}) {
    gtk_widget_set_halign(notice, GTK_ALIGN_CENTER);
    gtk_widget_set_valign(notice, GTK_ALIGN_CENTER);
    // Otherwise gtk_widget_show_all in the constructor would show both notices at once.
    gtk_widget_set_no_show_all(notice, TRUE);
    gtk_style_context_add_class(gtk_widget_get_style_context(notice), "on_film");
    gtk_overlay_add_overlay(GTK_OVERLAY(layers), notice);
  }
  gtk_box_pack_start(GTK_BOX(box_), layers, TRUE, TRUE, 0);
}

void VideoPlayer::MakeBar() {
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
  // For live films slider_ and time_ stay null, and Refresh leaves out RefreshSlider.
  if (is_live_) return;

  slider_ = gtk_scale_new_with_range(GTK_ORIENTATION_HORIZONTAL, 0, 1, 1);
  gtk_scale_set_draw_value(GTK_SCALE(slider_), FALSE);
  gtk_range_set_increments(GTK_RANGE(slider_), kShortStep, kLongStep);
  const auto move = +[](GtkRange*, GtkScrollType, double value, gpointer self) -> gboolean {
    // Only noted here, for the next Refresh to seek. Returning FALSE lets GTK move the slider
    // itself.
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
  gtk_widget_hide(broken_off_);
  // After the end the pipeline has to be restarted, with patience counted from now. Otherwise it
  // just goes on or pauses.
  if (playing && std::exchange(has_ended_, false)) {
    last_played_ = ClockMilliseconds();
    pipeline_->Restart();
  } else {
    pipeline_->SetPlaying(playing);
    // Pausing calls off a waiting attempt. The pipeline is still broken then, so it is marked as
    // ended and the next start restarts it.
    if (!playing && std::exchange(try_again_at_, std::nullopt)) has_ended_ = true;
  }
  gtk_widget_set_visible(play_button_, !playing);
  gtk_widget_set_visible(pause_button_, playing);
}

// A live film has no end of its own, so this is taken as a break.
void VideoPlayer::OnEnd() { is_live_ ? TryAgainLater() : Stop(); }

// What breaks off leaves its last picture, as at the end, and goes on from there.
void VideoPlayer::OnBrokenOff() {
  // Restarting begins at the front, so the place is kept for RefreshSlider to return to. One that
  // the user has just chosen comes first.
  if (!wanted_position_) wanted_position_ = pipeline_->GetPosition();
  // A paused film doesn't start by itself, and a recorded one is tried again only after a lost
  // line, since other errors would come back.
  const bool goes_on = pipeline_->IsPlaying() && (is_live_ || pipeline_->HasLostLine());
  goes_on ? TryAgainLater() : Stop();
}

void VideoPlayer::TryAgainLater() {
  try_again_at_ = ClockMilliseconds() + kRetryPause;
  gtk_widget_show(broken_off_);
}

void VideoPlayer::Stop() {
  SetPlaying(false);
  has_ended_ = true;
}

void VideoPlayer::Refresh() {
  const int64_t now = ClockMilliseconds();
  // A break at 10,000 is tried again by the first Refresh from 12,000 on. The new attempt gets the
  // full patience.
  if (try_again_at_ && now >= *try_again_at_) {
    try_again_at_.reset();
    last_played_ = now;
    pipeline_->Restart();
  }
  // Waiting for an attempt counts as loading, so that the old position isn't mistaken for a film
  // that plays.
  const bool is_loading = !has_ended_ && (try_again_at_ || pipeline_->IsLoading());
  if (!is_loading && pipeline_->GetPosition() > 0) {
    has_played_ = true;
    last_played_ = now;
    gtk_widget_hide(broken_off_);
  }
  // Time spent paused doesn't use up patience.
  if (!pipeline_->IsPlaying()) last_played_ = now;
  // A stream may also stop growing without an end.
  const bool stands_still = is_live_ && is_loading && now - last_played_ >= kPatience;
  // Without the second condition each Refresh would put the attempt off by two more seconds, and
  // it would never come.
  if (stands_still && !try_again_at_) TryAgainLater();
  // GStreamer doesn't always tell: a playlist may name parts that aren't allowed, or never come.
  if (!has_played_ && is_loading && now - last_played_ >= kPatienceAtStart) {
    if (const auto callback = on_failure) callback();
    // The callback may have destroyed this player, so no member may be touched after it.
    return;
  }
  // Both notices are in the middle of the picture, so the spinner gives way to the text.
  const bool shows_spinner = is_loading && !gtk_widget_get_visible(broken_off_);
  gtk_widget_set_visible(spinner_, shows_spinner);
  if (shows_spinner) {
    gtk_spinner_start(GTK_SPINNER(spinner_));
  } else {
    gtk_spinner_stop(GTK_SPINNER(spinner_));
  }
  if (slider_) RefreshSlider(is_loading);
}

// Dragging the slider asks for more places than can be shown, so only the latest counts.
void VideoPlayer::RefreshSlider(bool is_loading) {
  if (wanted_position_) {
    const bool goes_there = pipeline_->Seek(*wanted_position_);
    // Choosing a place brings a film back from its end.
    if (goes_there) has_ended_ = false;
    // A film that has broken off goes there once it plays again.
    const bool plays = !has_ended_ && !is_loading && pipeline_->GetPosition() > 0;
    // Neither there nor playing: the wish is kept for the next Refresh. If the film plays but
    // refuses to seek, the wish is dropped, or the slider would stay stuck.
    if (!goes_there && !plays) return;
    wanted_position_.reset();
  }
  const int64_t position = pipeline_->GetPosition();
  // The duration may not be known yet or fall behind, and the position must fit in the range. The
  // lower bound of 1 below keeps the range from being empty when both are 0.
  const int64_t duration = std::max(pipeline_->GetDuration(), position);
  gtk_range_set_range(GTK_RANGE(slider_), 0, std::max<double>(duration, 1));
  // This doesn't emit "change-value", which is for the user's moves, so it causes no seeking.
  gtk_range_set_value(GTK_RANGE(slider_), position);
  gtk_label_set_text(GTK_LABEL(time_),
                     (FormatTime(position) + " / " + FormatTime(duration)).c_str());
}

}  // namespace quorli
