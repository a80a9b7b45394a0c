#pragma once

#include <string>

#include "app/backend/records/schedule.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

// The video of a class above a chat. The picture is a window of the system (VideoPlayDialog), which
// this screen keeps over its "ViewPanel". It tells the class's room who is watching.
class DockPlayerUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "DockPlayerUI"; }

  // The class's recording or stream, which a teacher may check before the class begins.
  static std::string GetAddress(const Schedule& schedule);

  // Plays that, and shows the screen.
  void Play(const RefPtr<Schedule>& schedule);
  // Ends the video and hides the screen.
  void Stop();
  // Null while nothing plays. The video goes on while the screen is hidden.
  const RefPtr<Schedule>& schedule() const { return schedule_; }
  void SetFullView(bool is_full);

  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnClose() override { Stop(); }
  void Update(float seconds) override;
  Point GetDefaultPosition() const override { return GetPosition(); }

 private:
  bool IsPlayingCurrent() const;
  bool IsCovered() const;
  // Of the main window.
  Rect GetVideoPart() const;
  void PlaceWindow();
  void RefreshTitle();
  void OnWindowChanged(int64_t change);

  RefPtr<Schedule> schedule_;
  std::string address_;
  std::string room_id_;  // of the class; may be empty
  bool is_full_ = false;
};

}  // namespace quorli
