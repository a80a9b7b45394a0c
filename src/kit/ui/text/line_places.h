#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/text_direction.h"
#include "kit/ui/text/text_editor.h"

namespace quorli {

// Where the characters of a line stand, in pixels from its left end. In Hebrew and Arabic the first
// one stands at the right.
class LinePlaces {
 public:
  using MeasureText = std::function<int(std::string_view text)>;

  LinePlaces(std::string_view line, const LineContext& context, MeasureText measure);

  // Of a caret there: beside the character before it.
  int GetX(size_t position) const;

  // What a point means: the place between two characters that is nearest, and the character that it
  // lies on.
  struct Hit {
    size_t nearest = 0;
    size_t character = 0;
  };
  Hit HitTest(int x) const;

  struct Stretch {
    int left = 0;
    int right = 0;
  };
  // What a selection covers. It may be torn apart.
  std::vector<Stretch> GetStretches(TextRange range) const;

 private:
  struct Part : DirectedText, Stretch {
    Part(const DirectedText& text, const Stretch& place) : DirectedText(text), Stretch(place) {}
  };

  int MeasureTo(const Part& part, size_t position) const;
  int GetX(const Part& part, size_t position) const;

  const std::string line_;
  const bool is_right_to_left_;
  const MeasureText measure_;
  std::vector<Part> parts_;  // from the left to the right
};

}  // namespace quorli
