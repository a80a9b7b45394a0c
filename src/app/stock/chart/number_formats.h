#pragma once

#include <cstdint>
#include <string>

#include "kit/base/printf.h"

namespace quorli {

// "230.50"
inline std::string FormatPrice(float price) { return Printf("%.2f", price); }
// The same, or "-" while the price is 0, which stands for none.
inline std::string FormatKnownPrice(float price) { return price > 0 ? FormatPrice(price) : "-"; }
// "1,234,567"
std::string FormatThousands(int64_t value);
// From 10,000 on, in units of ten thousand or a hundred million.
std::string FormatBigNumber(double value, int decimals = 2, bool with_sign = false);

// Returns 0 without a reference.
float GetPercentChange(float reference, float price);
// "+3.50%", "0.00%", "-1.20%"
std::string FormatPercentChange(float reference, float price);
// "+1.00(+0.44%)▲"; no change without a reference.
std::string FormatChange(float reference, float price);

}  // namespace quorli
