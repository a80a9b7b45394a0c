/*
 * Writes values as text and reads them back, with std::to_chars and std::from_chars, which ignore
 * the locale. Values stand in a row with blanks between them: each AppendValue adds to the same
 * string, and each ReadValue takes one value from the front and answers what follows, so that
 * calls can be chained. A read that fails answers an empty rest, and an empty text changes
 * nothing, so the targets after a failure keep what they held.
 */
#include "kit/base/value_text.h"

#include <charconv>
#include <iterator>
#include <limits>

#include "kit/base/date_time.h"

namespace quorli {
namespace {

// Significant digits, not decimals: 1234567.0 is written as 1.23457e+06. A float widened to double
// stays short this way, as 0.1f gives 0.1.
constexpr int kFloatDigits = 6;

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string_view SkipBlanks(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return text;
}

// Whether a number starts here. The words that from_chars takes for infinity and the like don't
// count, since nothing in the program is ready for such values.
template <typename T>
bool StartsWithNumber(std::string_view text) {
  // Takes off one sign only, so "+-5" is no number. ".5" is one for floating types but not for
  // integers.
  if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
  if (std::is_floating_point_v<T> && text.starts_with('.')) text.remove_prefix(1);
  return !text.empty() && IsDigit(text.front());
}

// Integers stop at their limits: 3000000000 read as int32_t gives 2147483647. Floating types get
// 0, as the error doesn't tell too large from too small.
template <typename T>
T NearestInRange(bool negative) {
  if constexpr (std::is_floating_point_v<T>) return 0;
  return negative ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
}

template <typename T>
std::string_view ReadNumber(std::string_view text, T& value) {
  text = SkipBlanks(text);
  // Leaves the value alone, so a caller can set a default before reading.
  if (text.empty()) return {};
  if (!StartsWithNumber<T>(text)) {
    value = 0;
    return {};
  }
  const char* const end = text.data() + text.size();
  // from_chars takes a minus but no plus, so a plus is stepped over.
  const auto [rest, error] = std::from_chars(text.data() + text.starts_with('+'), end, value);
  // from_chars leaves the value unchanged here, but its pointer is past the digits, so reading can
  // go on after the number.
  if (error == std::errc::result_out_of_range) {
    value = NearestInRange<T>(text.front() == '-');
  } else if (error != std::errc()) {
    // Reached by a negative number for an unsigned type: "-5" passes StartsWithNumber, but
    // from_chars refuses the minus.
    value = 0;
    return {};
  }
  return {rest, end};
}

template <typename T, typename... Format>
void AppendNumber(std::string& text, T number, Format... format) {
  // Enough for the 20 characters of the longest 64-bit integer, and for a double with
  // kFloatDigits.
  char buffer[32];
  text.append(buffer, std::to_chars(buffer, std::end(buffer), number, format...).ptr);
}

void SeparateValue(std::string& text) {
  if (!text.empty()) text += ' ';
}

}  // namespace

std::string& AppendValue(std::string& text, int64_t value) {
  SeparateValue(text);
  AppendNumber(text, value);
  return text;
}

std::string& AppendValue(std::string& text, uint64_t value) {
  SeparateValue(text);
  AppendNumber(text, value);
  return text;
}

std::string& AppendValue(std::string& text, double value) {
  SeparateValue(text);
  AppendNumber(text, value, std::chars_format::general, kFloatDigits);
  return text;
}

std::string& AppendValue(std::string& text, bool value) {
  SeparateValue(text);
  return text += value ? '1' : '0';
}

std::string& AppendValue(std::string& text, const std::tm& value) {
  SeparateValue(text);
  // std::tm counts years from 1900 and months from 0, so tm_year 100 is written as 2000 and tm_mon
  // 0 as 1. Nothing is padded: five past nine is 9:5:0.
  AppendNumber(text, value.tm_year + int64_t{1900});
  AppendNumber(text += '/', value.tm_mon + int64_t{1});
  AppendNumber(text += '/', value.tm_mday);
  AppendNumber(text += ' ', value.tm_hour);
  AppendNumber(text += ':', value.tm_min);
  AppendNumber(text += ':', value.tm_sec);
  return text;
}

std::string& AppendValue(std::string& text, const Vector2<float>& value) {
  return AppendValue(AppendValue(text, value.x), value.y);
}

std::string_view ReadValue(std::string_view text, int32_t& value) {
  return ReadNumber(text, value);
}
std::string_view ReadValue(std::string_view text, uint32_t& value) {
  return ReadNumber(text, value);
}
std::string_view ReadValue(std::string_view text, int64_t& value) {
  return ReadNumber(text, value);
}
std::string_view ReadValue(std::string_view text, float& value) { return ReadNumber(text, value); }
std::string_view ReadValue(std::string_view text, double& value) { return ReadNumber(text, value); }

std::string_view ReadValue(std::string_view text, bool& value) {
  // Starts from the old flag, so that an empty text keeps it.
  int64_t number = value;
  const std::string_view rest = ReadNumber(text, number);
  value = number != 0;
  // Any number but 0 sets the flag, yet only 0 and 1 let reading go on: "7 5" gives true and an
  // empty rest.
  return number == 0 || number == 1 ? rest : std::string_view();
}

std::string_view ReadValue(std::string_view text, std::tm& value) {
  text = SkipBlanks(text);
  return text.empty() ? text : ReadDateTime(text, &value);
}

std::string_view ReadValue(std::string_view text, Vector2<float>& value) {
  // If x can't be read, the rest is empty and y keeps its old value. "3" alone likewise sets just
  // x.
  return ReadValue(ReadValue(text, value.x), value.y);
}

}  // namespace quorli
