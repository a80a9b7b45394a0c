#pragma once

#include <string>

#include "server/market/prices.h"

namespace quorli {

// The market's reports as JSON. Those of days, weeks and months end with the day before `today`.

enum class ReportPeriod { kDay, kWeek, kMonth };

std::string WriteStockList();
std::string WriteChartReport(const Listing& listing, ReportPeriod period, int today, int count);
std::string WriteInvestorReport(const Listing& listing, int today, int count);
std::string WriteCalendar(const Listing& listing, int today);

}  // namespace quorli
