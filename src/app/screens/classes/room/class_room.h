#pragma once

#include <vector>

#include "app/backend/records/schedule.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class DockPlayerUI;
class LiveSelectUI;
class ScheduleListUI;
class ScheduleTicketListUI;

// The videos of classes in a chat: the docked player, the buttons that start it, and what a
// manager does in the room of a class.
class ClassRoom final : public SessionPart {
 public:
  explicit ClassRoom(ChatSessionUI& screen);

  void OnOpened() override;
  void Reset() override;
  void AddButtons(std::vector<BarButton>& buttons) override;
  void PlaceBar(Rect& area) override;

 private:
  void AddFunctions();
  void OfferMenu();
  bool IsDocked() const;
  bool HasVideo() const;
  void Watch(const RefPtr<Schedule>& schedule);
  void ChooseVideo();
  void SetUpStream();
  void StopStream();
  void Start();
  void OnClassChanged(const UIEvent& event);
  void TellOfEnd(ScreenText news);
  void FollowDock();

  bool is_dock_placed_ = false;
  bool are_bars_stale_ = false;
  bool opens_menu_ = false;    // on the next frame
  bool offers_draft_ = false;  // likewise
  LazyScreen<ScheduleListUI> calendar_{screen_};
  LazyScreen<DockPlayerUI> dock_{screen_};
  LazyScreen<LiveSelectUI> broadcast_choice_{screen_};
  LazyScreen<ScheduleTicketListUI> videos_{screen_};
};

}  // namespace quorli
