/*
 * Times and draws a speech bubble with two countdowns, of which one runs at a time: first the
 * bubble's own, then the pause after it. Update has to be called steadily, as Draw only reads the
 * time left.
 */
#include "app/screens/fishing/pool_talk.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "kit/base/random.h"
#include "kit/base/string_list.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr float kFirstPauseSeconds = 2;
constexpr float kMessageSeconds = 5;
constexpr float kPauseSeconds = 5;

}  // namespace

void PoolTalk::Restart() {
  message_time_ = 0;
  message_pause_ = kFirstPauseSeconds;
}

void PoolTalk::Update(float step, const std::string& lines) {
  if (message_time_ > 0) {
    message_time_ -= step;
  } else if ((message_pause_ -= step) <= 0) {
    // Set before the message is chosen, so that a pool without lines is asked again in 5 seconds
    // and not on each frame.
    message_pause_ = kPauseSeconds;
    ShowNextMessage(lines);
  }
}

void PoolTalk::ShowNextMessage(const std::string& lines) {
  StringList messages;
  messages.SetText(lines, StringList::LineEnds::kDrop);
  if (messages.empty()) return;
  // Multiplying first keeps the integer division from yielding 0 each time. Four lines and a
  // number halfway up the range give index 2.
  ShowMessage(messages[messages.size() * RandomInt() / (kRandomMax + 1)], kMessageSeconds);
}

void PoolTalk::ShowMessage(const std::string& text, float seconds) {
  viewer_.SetText(text);
  message_time_ = seconds;
}

void PoolTalk::Draw(int highest, int head) {
  if (message_time_ <= 0 || viewer_.text().empty()) return;
  const int corner = CornerSize(kCardCorner);
  const int width = viewer_.content_width();
  const int height = viewer_.content_height();
  const int left = viewer_.left() + std::max(viewer_.width() - width, 0);
  // With a head at 300, a corner of 10 and a height of 80 the top is 210; if `highest` is 230, it
  // is 240 and the bubble covers the head.
  const int top = std::max(head - corner - height, highest + corner);
  const Rect bubble = Rect::At(left, top, width, height);
  FillBubble(bubble, 0, look::kWhite, kCardCorner, Side::kBottom,
             {bubble.right - corner, bubble.bottom});
  // With its own width, at which the text was wrapped.
  DrawIn(viewer_, Rect::At(left, top, viewer_.width(), height));
}

}  // namespace quorli
