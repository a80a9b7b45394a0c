#pragma once

#include <optional>
#include <vector>

#include "app/backend/records/schedule.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/chat/session/class_chat.h"
#include "app/screens/talks/talk_controls.h"
#include "app/screens/talks/talk_room_edit_ui.h"
#include "app/screens/talks/talk_seats.h"

namespace quorli {

class KeepListUI;

// The first line has no seats, and the room's name as its text.
struct TalkLine : ItemInfo, SeatLine {
  explicit TalkLine(SeatLine line = {}) : SeatLine(std::move(line)) {}
  bool LoadPicture() override;
};

// One talk room: who speaks and who listens. Host and proxies give the roles and close the room.
// Who is present is known to JanusRTC alone; this screen reads its lists on every notice.
class TalkRoomUI final : public CustomListUI<TalkLine> {
 public:
  const char* GetClassName() const override { return "TalkRoomUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;

  // The room that the user has entered. That of a class leads to the class's chat and materials.
  void SetRoom(RefPtr<JanusRTC::AudioRoom> room, RefPtr<Schedule> schedule = nullptr);

 private:
  void FillItems() override;
  int MeasureItem(ListItem& item) override;
  void DrawItem(TalkLine& line, const ItemPainter& painter) override;
  void OnItemClick(TalkLine& line, int part) override;

  TalkRoles GetOwnRoles() const;
  void FitAboveControls();
  void OnNotice(const UIEvent& event);
  void LeaveScreen();
  void LeaveIfClassIsOver();
  bool IsMember() const;
  void RebuildRows();
  void CheckOwnRoles(JanusRTC::Participant& user, const TalkRoles& roles, bool was_seated);
  void ShowParticipantMenu(const JanusRTC::Participant& person);
  void ShowRoomMenu();

  RefPtr<JanusRTC::AudioRoom> room_;
  RefPtr<Schedule> schedule_;
  bool was_member_ = false;  // of the class's channel, when the user came
  std::vector<TalkSeat> seats_;
  std::optional<SeatPainter> seat_painter_;
  std::optional<TalkControls> controls_;
  KW_HTMLViewer* title_ = nullptr;
  KW_Label* heading_ = nullptr;
  LazyScreen<TalkRoomEditUI> editor_{*this};
  LazyScreen<KeepListUI> materials_{*this};
  ClassChat class_chat_{*this};
};

}  // namespace quorli
