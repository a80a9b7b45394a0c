#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>
#include <type_traits>

#include "kit/base/geometry.h"

namespace quorli {

// Documents hold only text, so every number, flag, date and vector that is saved or received passes
// through these two families. The forms don't depend on the user's language: 0.5, 1e+06, 1 for yes.

// Appends the value; a blank separates it from what the text already holds.
std::string& AppendValue(std::string& text, int64_t value);
std::string& AppendValue(std::string& text, uint64_t value);
std::string& AppendValue(std::string& text, double value);
std::string& AppendValue(std::string& text, bool value);
std::string& AppendValue(std::string& text, const std::tm& value);
std::string& AppendValue(std::string& text, const Vector2<float>& value);
// A pointer, such as that of a text, would pass as a flag.
std::string& AppendValue(std::string& text, const void* value) = delete;
inline std::string& AppendValue(std::string& text, float value) {
  return AppendValue(text, static_cast<double>(value));
}
template <typename T>
  requires(std::is_integral_v<T> || std::is_enum_v<T>)
std::string& AppendValue(std::string& text, T value) {
  if constexpr (std::is_unsigned_v<T>) return AppendValue(text, static_cast<uint64_t>(value));
  return AppendValue(text, static_cast<int64_t>(value));
}

// Reads the next value and answers the rest of the text. An empty text leaves the target as it is;
// a text that begins with something else sets a number to 0 and a flag to no, and the rest is
// empty.
std::string_view ReadValue(std::string_view text, int32_t& value);
std::string_view ReadValue(std::string_view text, uint32_t& value);
std::string_view ReadValue(std::string_view text, int64_t& value);
std::string_view ReadValue(std::string_view text, float& value);
std::string_view ReadValue(std::string_view text, double& value);
std::string_view ReadValue(std::string_view text, bool& value);
std::string_view ReadValue(std::string_view text, std::tm& value);
std::string_view ReadValue(std::string_view text, Vector2<float>& value);
template <typename T>
  requires std::is_enum_v<T>
std::string_view ReadValue(std::string_view text, T& value) {
  int32_t number = static_cast<int32_t>(value);
  const std::string_view rest = ReadValue(text, number);
  value = static_cast<T>(number);
  return rest;
}

// A value's text on its own.
template <typename T>
std::string ValueText(const T& value) {
  std::string text;
  AppendValue(text, value);
  return text;
}

}  // namespace quorli
