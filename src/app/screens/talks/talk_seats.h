#pragma once

#include <string>
#include <vector>

#include "app/backend/records/user.h"
#include "kit/base/geometry.h"
#include "platform/janus_rtc.h"

namespace quorli {

class CustomUI;
class KW_BitPanel;
class KW_Button;
class KW_Control;
class KW_Label;

struct TalkSeat {
  RefPtr<JanusRTC::Participant> person;
  RefPtr<UserDataLite> face;
};

// A line of a talk room's grid: a heading, or some seats of one kind.
struct SeatLine {
  bool is_for_listeners() const { return seats.front().person->is_listener; }
  size_t columns() const { return is_for_listeners() ? 4 : 3; }

  std::string heading;
  std::vector<TalkSeat> seats;
};

// Host, proxies, speakers, raised hands, the rest; each kind under its heading. Equals keep their
// order, so that nobody changes seats without a reason.
std::vector<SeatLine> ArrangeSeats(std::vector<TalkSeat> seats);

// Draws seats with the hidden controls of the layout.
class SeatPainter {
 public:
  explicit SeatPainter(CustomUI& screen);

  int GetHeight(const SeatLine& line) const;
  // `place` is the line's, in the window.
  void Draw(const SeatLine& line, const Rect& place) const;
  // Null beside all seats.
  const TalkSeat* FindSeat(const SeatLine& line, const Rect& place, int x) const;

 private:
  void DrawSeat(const TalkSeat& seat, const Rect& cell) const;
  // Where a control of the first speaker's seat stands in another cell.
  Rect Place(const KW_Control& control, const Rect& cell, float scale) const;

  KW_Control* line_;
  KW_Control* ring_;
  KW_BitPanel* photo_;
  KW_Button* microphone_;
  KW_Control* hand_;
  KW_Control* host_mark_;
  KW_Control* proxy_mark_;
  KW_Label* name_;
};

}  // namespace quorli
