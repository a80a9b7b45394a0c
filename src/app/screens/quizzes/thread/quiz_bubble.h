#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/quiz.h"
#include "app/core/list/item_info.h"
#include "kit/base/geometry.h"

namespace quorli {

class ItemPainter;
class KW_Control;

// The layout's hidden controls that bubbles are measured and drawn with.
struct BubbleControls {
  KW_HTMLViewer* text = nullptr;
  KW_Control* photo = nullptr;   // the bubble points to it
  KW_Control* option = nullptr;  // as wide as options are indented, as high as their marks
  KW_Control* play = nullptr;
};

// A row of the quiz thread: a text, and for a question its picture and its options. Points are
// relative to the bubble's top left corner.
class QuizBubble final : public ItemInfo {
 public:
  QuizBubble(const BubbleControls& controls, std::string markup);

  // Adds the picture and the options of a question.
  void SetQuestion(RefPtr<Quiz> question);
  const RefPtr<Quiz>& question() const { return question_; }
  // Marks the chosen option and the right one. No other can be chosen afterwards.
  void SetAnswer(int option) { answer_ = option; }
  std::optional<int> answer() const { return answer_; }

  // The `seq` of the option that a tap there chooses.
  std::optional<int> FindOption(Point point) const;
  bool IsOnVideo(Point point) const;
  // Empty when there is none.
  std::string FindLink(Point point);
  // The options that can still be chosen, the film and the links.
  std::vector<Rect> GetPlacesToPress();

  // An open question shows the option that is pressed.
  void Draw(const ItemPainter& painter, std::optional<Point> pressed);

  int Layout(KW_HTMLViewer& viewer) override;
  bool LoadPicture() override;

 private:
  struct OptionEntry {
    RefPtr<QuizOption> record;
    HTMLDocument document = {};
    Rect text = {};
    Rect picture = {};
  };

  int LayoutOption(OptionEntry& option, int top);
  Rect GetArea(const OptionEntry& option) const;
  void DrawText(HTMLDocument& text, const Rect& place) const;
  void DrawPicture(const Rect& place) const;
  void DrawMark(const OptionEntry& option, const Rect& place) const;

  const BubbleControls& controls_;
  RefPtr<Quiz> question_;
  std::deque<OptionEntry> options_;
  std::optional<int> answer_;
  Size size_;
  int text_height_ = 0;
  Rect picture_;
};

}  // namespace quorli
