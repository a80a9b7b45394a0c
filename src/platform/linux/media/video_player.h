#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/linux/media/media_pipeline.h"
#include "platform/linux/media/video_picture.h"

namespace quorli {

// A film with a bar below it: to pause and go on, and for what isn't live, to go to another place.
// What breaks off, or can't be reached, goes on by itself.
class VideoPlayer {
 public:
  // Null when GStreamer can't show films, which is in the log.
  static std::unique_ptr<VideoPlayer> Create(const std::string& source, bool live);
  ~VideoPlayer();
  VideoPlayer(const VideoPlayer&) = delete;
  VideoPlayer& operator=(const VideoPlayer&) = delete;

  std::function<void()> on_failure;

  // To be put into a window before the film plays, or it opens one of its own.
  GtkWidget* widget() const { return box_; }
  // At its end, with the last picture.
  bool HasEnded() const { return has_ended_; }
  // Starts anew after the end, and goes on with what has broken off.
  void SetPlaying(bool playing);
  void TogglePlaying() { SetPlaying(gtk_widget_get_visible(play_button_)); }

 private:
  VideoPlayer(const std::string& source, bool live);
  void MakePicture();
  void MakeBar();
  void OnEnd();
  void OnBrokenOff();
  void TryAgainLater();
  void Stop();
  void Refresh();
  void RefreshSlider(bool is_loading);

  const bool is_live_;
  VideoPicture picture_;
  std::unique_ptr<MediaPipeline> pipeline_;
  GtkWidget* const box_;
  GtkWidget* spinner_ = nullptr;
  GtkWidget* broken_off_ = nullptr;  // says so, until it plays again
  GtkWidget* play_button_ = nullptr;
  GtkWidget* pause_button_ = nullptr;
  GtkWidget* slider_ = nullptr;  // none for live films
  GtkWidget* time_ = nullptr;
  guint timer_ = 0;
  std::optional<int64_t> wanted_position_;
  bool has_played_ = false;
  bool has_ended_ = false;
  // In ClockMilliseconds.
  int64_t last_played_;
  std::optional<int64_t> try_again_at_;
};

}  // namespace quorli
