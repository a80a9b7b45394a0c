/*
 * Picks colours by a price's direction, from a hex text, or from the text table, where the series'
 * colours must follow FirstSeriesColor in the order of ChartSeries.
 */
#include "app/stock/chart/chart_colors.h"

#include <charconv>

#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "texts/stock_data.h"

namespace quorli {

Color PriceColor(float reference, float price) {
  return price > reference ? look::kUp : price < reference ? look::kDown : look::kFlat;
}

Color HexColor(std::string_view text) {
  if (text.size() < 7 || text[0] != '#') return {};
  const auto channel = [&](size_t position) {
    uint8_t byte = 0;
    // A pair that isn't hex leaves the byte at 0: "#ff00zz" is plain red.
    std::from_chars(&text[position], &text[position] + 2, byte, 16);
    return static_cast<float>(byte) / 255;
  };
  return {channel(1), channel(3), channel(5), 1};
}

std::string GetSeriesColorText(ChartSeries series) {
  return GetText(Text::FirstSeriesColor + static_cast<int>(series));
}

}  // namespace quorli
