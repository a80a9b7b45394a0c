/*
 * Formats the numbers shown with a chart. The texts for a change all rest on GetPercentChange,
 * which takes a reference of 0 or less as none and so never divides by it.
 */
#include "app/stock/chart/number_formats.h"

#include <cmath>

#include "kit/base/text_table.h"
#include "texts/stock_data.h"

namespace quorli {

std::string FormatThousands(int64_t value) {
  std::string text = std::to_string(value);
  const size_t first_digit = value < 0 ? 1 : 0;
  // Works from the back, so that a new comma doesn't move the places still to come: -1234567
  // becomes -1234,567, then -1,234,567. The sign isn't counted, so -123 gets no comma.
  for (size_t end = text.size(); end > first_digit + 3; end -= 3) text.insert(end - 3, ",");
  return text;
}

std::string FormatBigNumber(double value, int decimals, bool with_sign) {
  const auto print = [=](double number, int places) {
    return with_sign ? Printf("%+.*f", places, number) : Printf("%.*f", places, number);
  };
  const double size = std::abs(value);
  // Drops the fraction instead of rounding.
  if (size < 1e4) return print(static_cast<int>(value), 0);
  if (size < 1e6) return print(value / 1e4, decimals) + GetText(Text::TenThousands);
  // From a million on, decimals are cut off: 1,239,999 shows 123 units.
  if (size < 1e8) return print(std::trunc(value / 1e4), 0) + GetText(Text::TenThousands);
  return print(value / 1e8, decimals) + GetText(Text::HundredMillions);
}

float GetPercentChange(float reference, float price) {
  return reference > 0 ? (price - reference) * 100 / reference : 0;
}

std::string FormatPercentChange(float reference, float price) {
  const float percent = GetPercentChange(reference, price);
  return Printf(percent > 0 ? "+%.2f%%" : "%.2f%%", percent);
}

std::string FormatChange(float reference, float price) {
  const float change = reference > 0 ? price - reference : 0;
  const std::string text = (change > 0 ? "+" : "") + FormatPrice(change) + "(" +
                           FormatPercentChange(reference, price) + ")";
  // An unchanged price, or one without a reference, gets no mark.
  return change == 0 ? text : text + GetText(change > 0 ? Text::PriceUpMark : Text::PriceDownMark);
}

}  // namespace quorli
