#pragma once

#include <functional>
#include <span>
#include <string>

#include "app/screens/stock/chart/chart_panels.h"
#include "app/stock/live_quote.h"
#include "kit/graphics/color.h"

namespace quorli {

// The lines of figures above the charts, as markup. A row's figures have the colours of their
// lines.

// PriceColor in the darker shades that texts need.
Color GetPriceTextColor(float reference, float price);

// What the panel below the candles shows, in the order of its buttons.
enum class LowerPanel { kVolume, kKd, kMacd, kRsi, kMainForce, kForeign, kCredit, kSelf };
inline InvestorGroup GetInvestorGroup(LowerPanel panel) {
  return static_cast<InvestorGroup>(static_cast<int>(panel) -
                                    static_cast<int>(LowerPanel::kMainForce));
}

// Whether a markup fits into one line of the readout.
using FitsLine = std::function<bool(const std::string& markup)>;
// Lines are broken where the chart's highest price needs it, so that figures keep their places
// while the cross-hair moves.
std::string WritePriceReadout(const ChartRow& row, std::span<const Overlay> overlays, float highest,
                              const FitsLine& fits_line);
std::string WriteLowerReadout(const ChartRow& row, LowerPanel panel,
                              std::span<const Overlay> overlays);
// "bought 120 lots more than sold"; empty for 0.
std::string WriteNet(int32_t lots);

std::string WriteMinuteReadout(const ChartRow& row, float reference);
std::string WriteDayReadout(const LiveQuote& quote);
// Why a stock has no price now.
std::string ExplainMissingPrice(const std::string& code);

// For the pages of investors and margin: the reported averages, and the board.
std::string WriteAverages(const ChartRow& row);
std::string WriteBoard(const ChartRow& row);

}  // namespace quorli
