/*
 * Writes the figures that belong to a chart row or a live quote as markup. The sign of a change or
 * the comparison with a reference selects the text template, and the number formats supply the
 * figures. The price readout writes each overlay twice, once with the highest price to find the
 * line breaks and once with the row's own values. The readout of the lower panel depends on which
 * panel is shown.
 */
#include "app/screens/stock/chart/readouts.h"

#include "app/stock/chart/number_formats.h"
#include "app/stock/stock_center.h"
#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

constexpr char kGap[] = "&nbsp;&nbsp; ";

std::string WritePrice(float reference, float price) {
  if (price == reference) return GetText(Text::PriceUnchanged, price);
  return GetText(price > reference ? Text::PriceAbove : Text::PriceBelow, price);
}

// The colour follows the change and not the text, so that several figures can share the colour of
// one change.
std::string WriteInColorOf(float change, const std::string& text) {
  if (change == 0) return GetText(Text::ChangeNone, text);
  return GetText(change > 0 ? Text::ChangeUp : Text::ChangeDown, text);
}

std::string WriteAverage(ChartSeries average, const std::string& value) {
  return GetText(Text::AverageReadout, GetSeriesColorText(average), kAverageWindows[average],
                 value) +
         kGap;
}

// Tries the kinds in turn: Bollinger bands, then averages, and whatever is left must be an overlay
// of costs.
std::string WriteOverlay(const ChartRow& row, Overlay overlay) {
  if (overlay == Overlay::kBollinger) {
    return GetText(Text::BollingerReadout, FormatKnownPrice(row.boll_upper),
                   FormatKnownPrice(row.boll_lower)) +
           kGap;
  }
  std::string text;
  for (const ChartSeries average : GetAverages({{overlay}}))
    text += WriteAverage(average, FormatKnownPrice(row.close_ma[average]));
  // GetAverages returns nothing for an overlay of costs, so an empty text means that it is one.
  if (!text.empty()) return text;

  // Must keep the order of the overlays from kMainForce on: kForeign is one further and so takes
  // the second text.
  constexpr TextId<4> kCosts[] = {Text::MainForceCosts, Text::ForeignCosts, Text::CreditCosts,
                                  Text::FinancingCosts};
  const std::vector<PriceLine> lines = GetPriceLines({{overlay}});
  return GetText(kCosts[static_cast<int>(overlay) - static_cast<int>(Overlay::kMainForce)],
                 GetSeriesColorText(lines[0].series), FormatKnownPrice(lines[0].value(row)),
                 GetSeriesColorText(lines[1].series), FormatKnownPrice(lines[1].value(row))) +
         kGap;
}

// A row whose lines all stand at that price.
ChartRow MakeFlatRow(float price) {
  ChartRow row;
  // Sets the fields that WriteOverlay reads. An overlay that reads another field needs it filled
  // here too, or its width is measured with the wrong figures.
  row.close_ma.fill(price);
  for (auto* costs :
       {&row.main_force_avg, &row.foreign_cost, &row.credit_cost, &row.financing_cost})
    costs->fill(price);
  row.boll_upper = row.boll_lower = price;
  return row;
}

}  // namespace

Color GetPriceTextColor(float reference, float price) {
  return price > reference ? look::kUpText : price < reference ? look::kDownText : look::kFlat;
}

std::string WritePriceReadout(const ChartRow& row, std::span<const Overlay> overlays, float highest,
                              const FitsLine& fits_line) {
  const auto write = [&](float price) {
    // All four prices take the colour of the candle, from its open to its close.
    return WriteInColorOf(row.close - row.open, FormatPrice(price));
  };
  std::string text = GetText(Text::CandleReadout, row.date, write(row.open), write(row.high),
                             write(row.low), write(row.close));
  const ChartRow widest = MakeFlatRow(highest);
  std::string line;
  for (const Overlay overlay : overlays) {
    const std::string figures = WriteOverlay(widest, overlay);
    // `line` holds the widest figures of the current line and is used only for measuring, while
    // the row's own figures go into `text`. The first overlay always starts a line below the
    // candle's prices. If the first two fit together and the third does not, the breaks come
    // before the first and the third. An overlay that is too wide by itself still gets a line.
    if (line.empty() || !fits_line(line + figures)) {
      text += "<br>";
      line.clear();
    }
    line += figures;
    text += WriteOverlay(row, overlay);
  }
  return text;
}

std::string WriteLowerReadout(const ChartRow& row, LowerPanel panel,
                              std::span<const Overlay> overlays) {
  if (panel == LowerPanel::kKd) return GetText(Text::KdReadout, row.k, row.d);
  if (panel == LowerPanel::kMacd)
    return GetText(Text::MacdReadout, row.dif(), row.macd, row.macd_osc);
  if (panel == LowerPanel::kRsi) return GetText(Text::RsiReadout, row.rsi5, row.rsi10);
  if (panel == LowerPanel::kVolume) {
    std::string text = GetText(Text::VolumeReadout, FormatBigNumber(row.volume)) + kGap;
    const std::vector<ChartSeries> averages = GetAverages(overlays);
    for (size_t i = 0; i < averages.size(); ++i) {
      // Reached only when both sets of averages are shown; one set alone has the indexes 0 to 2
      // and stays on one line.
      if (i == 3) text += "<br>";  // the long averages
      const float volume = row.volume_ma[averages[i]];
      text += WriteAverage(averages[i], volume > 0 ? FormatBigNumber(volume) : "-");
    }
    return text;
  }
  // Only the panels of investor groups get this far. GetInvestorGroup counts from kMainForce, so
  // the panels before it must have returned already.
  const std::string net = WriteNet(GetNet(row, GetInvestorGroup(panel)));
  // Without a net figure the holding is left out too, and the readout stays empty.
  if (panel != LowerPanel::kSelf || net.empty()) return net;
  return net + kGap + GetText(Text::SharesOfDealers, FormatThousands(row.investors.self_holding));
}

std::string WriteNet(int32_t lots) {
  if (lots == 0) return "";
  // Widened before taking the absolute value, because that of the lowest 32-bit number does not
  // fit into 32 bits.
  return GetText(lots > 0 ? Text::NetBought : Text::NetSold) + " " +
         WriteInColorOf(static_cast<float>(lots), FormatThousands(std::abs(int64_t{lots}))) + " " +
         GetText(Text::Lots);
}

std::string WriteMinuteReadout(const ChartRow& row, float reference) {
  // Without a reference the change counts as none. The price and the volume both take its colour,
  // while the average price is compared with the reference by itself.
  const float change = reference > 0 ? row.close - reference : 0;
  return GetText(
      Text::MinuteReadout, row.date.substr(0, 5),
      WriteInColorOf(change, FormatPrice(row.close) + " " + FormatChange(reference, row.close)),
      WritePrice(reference, row.avg_price), WriteInColorOf(change, FormatThousands(row.volume)));
}

std::string WriteDayReadout(const LiveQuote& quote) {
  const auto write = [&](float price) {
    // A price of 0 is not compared with the reference, or it would be shown as a fall.
    return price > 0 ? WritePrice(quote.reference, price) : FormatKnownPrice(price);
  };
  return GetText(Text::DayReadout, write(quote.open), write(quote.high), write(quote.low),
                 FormatThousands(quote.volume));
}

std::string ExplainMissingPrice(const std::string& code) {
  StockFeeds& feeds = GetStockCenter()->feeds();
  // A failing feed is reported first, whatever the quote holds. After that, limits that can be
  // read mean that the quote has arrived and only a trade is lacking.
  if (feeds.IsQuoteFailing(code)) return GetText(Text::NoLiveQuotes);
  return GetText(ReadLimits(feeds.GetQuote(code)) ? Text::NotTradedToday : Text::StockDataComing);
}

std::string WriteAverages(const ChartRow& row) {
  std::string text;
  // These averages are a fixed set and do not depend on the chosen overlays.
  for (const ChartSeries average : kReportedAverages)
    text += WriteAverage(average, FormatKnownPrice(row.close_ma[average]));
  return text;
}

std::string WriteBoard(const ChartRow& row) {
  // The numbers go to the texts as they are, without colours or the number formats used above.
  return GetText(Text::BoardOpen, row.open) + "<br>" + GetText(Text::BoardHigh, row.high) + "<br>" +
         GetText(Text::BoardLow, row.low) + "<br>" + GetText(Text::BoardClose, row.close) + "<br>" +
         GetText(Text::BoardVolume, row.volume);
}

}  // namespace quorli
