/*
 * Replaces the platform's browser, video player and recorder with objects that just set fields, so
 * a sample can read what a screen asked for or prepare what it will find. InstallSample gives the
 * object to the service's own Install and returns a reference for that. Nothing is really shown,
 * played or recorded.
 */
#pragma once

#include <memory>
#include <string>

#include "platform/audio_recorder.h"
#include "platform/video_play_dialog.h"
#include "platform/web_view_dialog.h"

// Services of the platform for samples and tests. They remember what they were asked.

namespace quorli {

template <typename Sample>
Sample& InstallSample() {
  auto sample = std::make_unique<Sample>();
  // Taken before the move, which leaves the pointer null. The reference is good only while the
  // installed object lives.
  Sample& installed = *sample;
  Sample::Install(std::move(sample));
  return installed;
}

class SampleBrowser final : public WebViewDialog {
 public:
  void Close() override { page.clear(); }
  void SetTitle(const std::string&) override {}
  void SetInsets(const Rect&) override {}

  std::string page;     // in the window
  std::string outside;  // in the system's browser

 private:
  // Stores the address and reports success in one step: an empty address is kept but returns
  // false.
  bool ShowPage(const std::string& address) override { return !(page = address).empty(); }
  bool OpenBrowser(const std::string& address) override { return !(outside = address).empty(); }
};

class SamplePlayer final : public VideoPlayDialog {
 public:
  void SetRect(const Rect& new_rect) override { rect = new_rect; }
  void SetCovered(bool covered) override { is_covered = covered; }
  void SetDocked(bool docked) override { is_docked = docked; }
  void SetViewerCount(int) override {}
  using VideoPlayDialog::on_back;

  // Set by OpenPlayer and emptied by CloseWindow, so an empty text means that nothing plays.
  std::string film;  // that plays
  Rect rect;
  bool is_covered = false;
  bool is_docked = false;

 private:
  bool OpenPlayer(const std::string& address, Kind) override { return !(film = address).empty(); }
  // Refuses every page, so only addresses that go through OpenPlayer are remembered.
  bool OpenPage(const std::string&) override { return false; }
  void CloseWindow() override { film.clear(); }
  void RaiseWindow() override {}
};

class SampleRecorder final : public AudioRecorder {
 public:
  bool IsRecording() const override { return is_recording_; }
  const std::string& GetFilePath() const override { return file; }
  int64_t GetLength() const override { return length; }
  bool NeedsPermission() const override { return !is_allowed; }
  // An assignment, not a comparison: asking grants the permission at once. Set is_allowed to false
  // beforehand to see a screen that still has to ask.
  bool RequestPermission() override { return is_allowed = true; }

  // Recording changes neither the file nor the length, so a sample sets both itself.
  std::string file;
  int64_t length = 0;
  bool is_allowed = true;

 private:
  bool StartRecording() override { return is_recording_ = true; }
  // The assignment yields false and the negation makes it true, so stopping succeeds even when
  // nothing was being recorded.
  bool StopRecording() override { return !(is_recording_ = false); }

  bool is_recording_ = false;
};

}  // namespace quorli
