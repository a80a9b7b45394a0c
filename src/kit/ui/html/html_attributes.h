#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "kit/graphics/color.h"

namespace quorli {

// What stands between the angle brackets of a tag: its name in small letters, and the value of an
// attribute, empty when there is none.
std::string GetTagName(std::string_view tag);
std::string_view GetTagAttribute(std::string_view tag, std::string_view name);

// The value of a property in a "style" attribute.
std::string_view GetStyleValue(std::string_view style, std::string_view name);

// "#rrggbb", or one of eleven names.
std::optional<Color> ParseHTMLColor(std::string_view text);

// Points, pixels, or one of six steps.
int ParseFontSize(std::string_view text);

// 0 when there is none. Nothing in a document needs larger numbers than these.
constexpr int kMaxHTMLNumber = 10000;
int ParseIntValue(std::string_view text);

}  // namespace quorli
