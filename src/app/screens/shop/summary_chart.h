#pragma once

#include <array>
#include <ctime>
#include <string>
#include <vector>

#include "app/backend/records/schedule.h"

namespace quorli {

// The numbers of a channel's chart, without a screen.
struct SummaryChart {
  static constexpr int kSeries = 4;  // joined, left, subscribed, ended

  struct Column {
    std::string period;
    std::tm start{};
    std::array<int32_t, kSeries> values{};
  };

  // Lines that fit no column or series are dropped.
  SummaryChart(const SubscribeSummaryReport& report, const std::tm& now);

  std::vector<int> series;  // those that were asked for
  std::vector<Column> columns;
  int32_t maximum = 5;  // the top of the chart
  int32_t step = 1;     // between the lines of the value axis
};

// The days that the server is asked for.
struct SummaryRange {
  std::tm start;
  std::tm end;
};
SummaryRange GetSummaryRange(SummaryGroup group, const std::tm& now);

}  // namespace quorli
