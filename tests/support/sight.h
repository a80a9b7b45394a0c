#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kit/base/geometry.h"

namespace quorli {

class KW_Desktop;

// Where something is that a person would find in the window: a control by its name, or a text by
// what it says, or by a part of that. Of several the front-most. What another screen covers isn't
// found, and to be touched the screen must also take the pointer, as one that is leaving doesn't.
enum class Wish { kSee, kTouch };
std::optional<Point> FindInSight(const KW_Desktop& desktop, const std::string& what, Wish wish);

// All that invites a press: texts, buttons and fields, as FindInSight would be asked for them.
struct Target {
  std::string name;
  Point middle;
};
std::vector<Target> ListTargets(const KW_Desktop& desktop);

}  // namespace quorli
