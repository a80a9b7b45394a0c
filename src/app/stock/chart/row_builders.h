#pragma once

#include <span>
#include <vector>

#include "app/stock/chart/chart_row.h"
#include "app/stock/feed/stock_quote.h"
#include "app/stock/live_quote.h"

namespace quorli {

// Each builder returns rows oldest first, with their labels and without indicators.

// Days, weeks or months. The rows carry the report's own averages of 5, 20 and 60.
std::vector<ChartRow> BuildPeriodRows(std::span<const CandleChartData> candles, ChartPeriod period);
// Adds the quote's day, which reports don't have yet, to the last row or as a new one. A quote from
// before the opening, or that lacks a price, changes nothing.
void ApplyLiveQuote(const LiveQuote& quote, ChartPeriod period, std::vector<ChartRow>* rows);

std::vector<ChartRow> BuildMinuteRows(std::span<const KBarRow> bars, int minutes);

// The trading day in rows of one minute; a trade belongs to the next full minute.
std::vector<ChartRow> BuildRealTimeRows(std::span<const MatchRow> trades);
// The same for an index, or its bars of so many minutes when that isn't 0.
std::vector<ChartRow> BuildIndexRows(std::span<const IndexRow> samples, int minutes);

}  // namespace quorli
