#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/linux/media/media_pipeline.h"

namespace quorli {

// A film with a bar below it: to pause and go on, and for what isn't live, to go to another place.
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
  // Starts anew after the end.
  void SetPlaying(bool playing);

 private:
  VideoPlayer(std::unique_ptr<MediaPipeline> pipeline, GtkWidget* picture, bool live);
  void MakeBar(bool live);
  void Refresh();

  std::unique_ptr<MediaPipeline> pipeline_;
  GtkWidget* const box_;
  GtkWidget* play_button_ = nullptr;
  GtkWidget* pause_button_ = nullptr;
  GtkWidget* slider_ = nullptr;  // none for live films
  GtkWidget* time_ = nullptr;
  guint timer_ = 0;
  std::optional<int64_t> wanted_position_;
  bool has_ended_ = false;
};

}  // namespace quorli
