#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "kit/base/text_table.h"

namespace quorli {

// A parameter that takes a text for the user: a constant of the text table, or the text itself.
struct ScreenText {
  ScreenText() = default;
  ScreenText(std::string text) : text(std::move(text)) {}
  ScreenText(const char* text) : text(text) {}
  ScreenText(TextId<0> id) : text(GetText(id)) {}
  ScreenText(int32_t number) : text(GetText(number)) {}

  std::string text;
};

}  // namespace quorli
