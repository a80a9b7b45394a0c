/*
 * Turns the people of a talk room into lines of seats, then measures, paints and hit-tests such
 * lines. ArrangeSeats fixes the order and starts the headings; SeatPainter works on one line at a
 * time and takes the number of cells from SeatLine::columns(). The layout holds a single speaker's
 * seat, whose controls are painted again for each person, moved and scaled by Place.
 */
#include "app/screens/talks/talk_seats.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "texts/talks.h"

namespace quorli {
namespace {

constexpr float kListenerScale = 0.75f;

// Rounds to the nearest pixel instead of cutting: 10 at 0.75 gives 8, not 7.
int Scaled(int length, float scale) {
  return static_cast<int>(std::lround(static_cast<float>(length) * scale));
}

template <typename T = KW_Control>
T* TakeTemplate(CustomUI& screen, std::string_view name) {
  T* const control = screen.Require<T>(name);
  control->Hide();
  return control;
}

}  // namespace

std::vector<SeatLine> ArrangeSeats(std::vector<TalkSeat> seats) {
  std::ranges::stable_sort(seats, {}, [](const TalkSeat& seat) {
    const JanusRTC::Participant& person = *seat.person;
    // False sorts before true, so flags that should lead are negated. A listener with a raised
    // hand gives (true, true, true, false) and comes before one without. The split below needs the
    // listeners at the end, so host and proxies must not be listeners.
    return std::tuple(!person.is_host, !person.is_proxy, person.is_listener, !person.has_hand_up);
  });
  const auto listeners = static_cast<int>(
      std::ranges::count_if(seats, [](const TalkSeat& seat) { return seat.person->is_listener; }));
  const int speakers = static_cast<int>(seats.size()) - listeners;

  // The speakers' heading exists even without speakers; that of the listeners comes only with the
  // first of them. Four speakers and five listeners give a heading, 3, 1, a heading, 4 and 1
  // seats.
  std::vector<SeatLine> lines(1);
  lines.back().heading = GetText(Text::TalkSpeakers, speakers);
  for (int i = 0; TalkSeat & seat : seats) {
    if (i++ == speakers) lines.emplace_back().heading = GetText(Text::TalkListeners, listeners);
    const SeatLine& last = lines.back();
    // The check for no seats must come first, because columns() reads the front seat. `last` may
    // dangle after emplace_back, so the next line asks for back() again.
    if (last.seats.empty() || last.seats.size() == last.columns()) lines.emplace_back();
    lines.back().seats.push_back(std::move(seat));
  }
  return lines;
}

SeatPainter::SeatPainter(CustomUI& screen)
    : line_(screen.Require("ItemPanel")),
      ring_(TakeTemplate(screen, "FramePanel")),
      photo_(TakeTemplate<KW_BitPanel>(screen, "PhotoPanel")),
      microphone_(TakeTemplate<KW_Button>(screen, "MuteIcon")),
      hand_(TakeTemplate(screen, "HandUpIcon")),
      host_mark_(TakeTemplate(screen, "HostIcon")),
      proxy_mark_(TakeTemplate(screen, "ProxyIcon")),
      name_(TakeTemplate<KW_Label>(screen, "NameLabel")) {}

// Names keep their size, or they couldn't be read.
int SeatPainter::GetHeight(const SeatLine& line) const {
  // Needs a line with seats, not a heading. With a panel of 100 and a name of 20, a listeners'
  // line is 60 + 20 = 80 high.
  if (!line.is_for_listeners()) return line_->height();
  return Scaled(line_->height() - name_->height(), kListenerScale) + name_->height();
}

void SeatPainter::Draw(const SeatLine& line, const Rect& place) const {
  const int width = place.width() / static_cast<int>(line.columns());
  for (int left = place.left; const TalkSeat& seat : line.seats) {
    DrawSeat(seat, Rect::At(left, place.top, width, place.height()));
    left += width;
  }
}

const TalkSeat* SeatPainter::FindSeat(const SeatLine& line, const Rect& place, int x) const {
  if (line.seats.empty() || x < place.left) return nullptr;
  const size_t column = static_cast<size_t>(x - place.left) * line.columns() / place.width();
  return column < line.seats.size() ? &line.seats[column] : nullptr;
}

void SeatPainter::DrawSeat(const TalkSeat& seat, const Rect& cell) const {
  const JanusRTC::Participant& person = *seat.person;
  const float scale = person.is_listener ? kListenerScale : 1;
  const auto draw = [&](KW_Control* control) { DrawIn(*control, Place(*control, cell, scale)); };

  if (person.is_talking && !person.is_muted) draw(ring_);
  if (!DrawBitmapInRect(Place(*photo_, cell, scale), seat.face->avatar, photo_->glyph().bitmap,
                        photo_->opacity(), Fit::kFill)) {
    draw(photo_);
  }
  // The name spans the cell less the layout's inset on both sides, so only its top comes from
  // Place.
  const int inset = name_->left() - line_->left();
  name_->SetCaption(person.name);
  DrawIn(*name_, Rect::At(cell.left + inset, Place(*name_, cell, scale).top,
                          cell.width() - 2 * inset, name_->height()));
  // One button serves all seats, so its state is set anew before each drawing.
  microphone_->SetDown(person.is_muted);
  if (!person.is_listener) draw(microphone_);
  if (person.is_listener && person.has_hand_up) draw(hand_);
  if (person.is_host || person.is_proxy) draw(person.is_host ? host_mark_ : proxy_mark_);
}

// The photo stands in the middle of the cell, however wide the window is.
Rect SeatPainter::Place(const KW_Control& control, const Rect& cell, float scale) const {
  // Distances count from the photo's middle. A control 20 to the right of it lands, for a
  // listener's cell at 200 that is 100 wide, at 200 + 50 + 15 = 265.
  const int from_middle = control.left() - (photo_->left() + photo_->width() / 2);
  return Rect::At(cell.left + cell.width() / 2 + Scaled(from_middle, scale),
                  cell.top + Scaled(control.top() - line_->top(), scale),
                  Scaled(control.width(), scale), Scaled(control.height(), scale));
}

}  // namespace quorli
