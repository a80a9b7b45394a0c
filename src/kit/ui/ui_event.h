#pragma once

#include <any>
#include <cstdint>
#include <memory>
#include <utility>

#include "kit/ui/ui_event_id.h"

namespace quorli {

class UI;

// Refers to a screen without keeping it: empty once the screen is deleted.
class UIRef {
 public:
  UIRef() = default;
  UIRef(UI* screen);
  UI* get() const { return screen_.lock() ? *screen_.lock() : nullptr; }

 private:
  std::weak_ptr<UI*> screen_;
};

// Everything that screens tell each other and hear from the rest of the program. The event owns
// what it carries: texts by value, records by RefPtr.
struct UIEvent {
  UIEventId id{};
  int64_t value = 0;
  std::any data;
  UIRef target;
  bool has_target = false;

  // What the event carries when it is of that type, else null.
  template <typename T>
  const T* Data() const {
    return std::any_cast<T>(&data);
  }
};

}  // namespace quorli
