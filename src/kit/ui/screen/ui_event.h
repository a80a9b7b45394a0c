#pragma once

#include <any>
#include <cstdint>

#include "kit/base/weak_ref.h"
#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

class UI;

// Refers to a screen without keeping it: empty once the screen is closed.
using UIRef = WeakRef<UI>;

// Everything that screens tell each other and hear from the rest of the program. The event owns
// what it carries: texts by value, records by RefPtr.
struct UIEvent {
  UIEventId id{};
  int64_t value = 0;
  std::any data = {};
  UIRef target = {};

  // What the event carries when it is of that type, else null.
  template <typename T>
  const T* Data() const {
    return std::any_cast<T>(&data);
  }
};

}  // namespace quorli
