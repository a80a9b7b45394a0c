#include "app/stock/feed/subscription.h"

#include <algorithm>

#include "app/stock/figures.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/gzip.h"

namespace quorli {
namespace {

constexpr size_t kIndexPieces = 6;

template <typename T>
void ReadMember(const DocNode& object, std::string_view name, T* figure) {
  if (const DocNode* member = object.Find(name)) *figure = ReadFigure<T>(member->value());
}

// Live rows and those of the history have the same four figures, and their time in another place.
std::optional<IndexRow> ReadIndexRow(const SeparatedFloatList& pieces, size_t time,
                                     size_t figures) {
  if (pieces.size() < kIndexPieces) return std::nullopt;
  const std::optional<MarketTime> stamp = MarketTime::Parse(pieces.GetPiece(time));
  if (!stamp || !ArePrices({pieces[figures]})) return std::nullopt;
  return IndexRow{.time = *stamp,
                  .value = pieces[figures],
                  .total_volume = pieces.GetInteger(figures + 1),
                  .trade_value = ReadFigure<double>(pieces.GetPiece(figures + 3))};
}

void ReadDepth(const DocNode* text, std::vector<BookRow>* rows) {
  if (!text) return;
  const SeparatedFloatList numbers(text->value());
  rows->clear();
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) rows->push_back({numbers[i], numbers[i + 1]});
}

// Returns where a row of that time is or belongs, in rows that are sorted by time.
template <typename Row>
auto FindByTime(std::vector<Row>& rows, MarketTime time) {
  return std::ranges::lower_bound(rows, time, {}, &Row::time);
}

}  // namespace

void FeedSubscription::OnMessage(std::string_view body) {
  DocNode message, content;
  const DocNode* const text = ParseJson(body, &message) ? message.Find("content") : nullptr;
  if (text && ParseJson(text->value(), &content)) ApplyContent(content);
}

std::optional<std::vector<std::string>> FeedSubscription::DecodeContent(std::string_view details) {
  constexpr std::string_view kBetweenRows = "],[";
  const std::string inflated = GzipDecompress(Base64Decode(details));
  if (inflated.empty()) return std::nullopt;
  std::vector<std::string> rows;
  if (inflated.size() <= 4) return rows;
  std::string_view rest = std::string_view(inflated).substr(2, inflated.size() - 4);
  while (!rest.empty()) {
    const std::string_view row = rest.substr(0, rest.find(kBetweenRows));
    if (!row.empty()) std::erase(rows.emplace_back(row), '"');
    rest.remove_prefix(std::min(row.size() + kBetweenRows.size(), rest.size()));
  }
  return rows;
}

void SubscribedExponent::ApplyContent(const DocNode& content) {
  const DocNode* const details = content.Find("details");
  if (details) ApplyDetails(details->value());
  if (const DocNode* data = content.Find("data")) {
    const SeparatedFloatList pieces(data->value());
    const std::optional<IndexRow> row = ReadIndexRow(pieces, 4, 0);
    if (row) latest_ = IndexQuote{*row, pieces[5]};
    if (row && !details) AppendRow(*row);
  }
  ReadMember(content, "open", &day_.open);
  ReadMember(content, "high", &day_.high);
  ReadMember(content, "low", &day_.low);
  ReadMember(content, "previousClose", &day_.previous_close);
}

void SubscribedExponent::ApplyDetails(std::string_view details) {
  latest_.reset();
  rows_.clear();
  for (const std::string& text : DecodeContent(details).value_or(std::vector<std::string>())) {
    if (const auto row = ReadIndexRow(SeparatedFloatList(text), 0, 1)) AppendRow(*row);
  }
}

void SubscribedExponent::AppendRow(const IndexRow& row) {
  if (!rows_.empty() && rows_.back().time.date < row.time.date) rows_.clear();
  const auto place = FindByTime(rows_, row.time);
  if (place == rows_.end() || place->time != row.time) rows_.insert(place, row);
}

void SubscribedFivePrice::ApplyContent(const DocNode& content) {
  ReadDepth(content.Find("depthBuy"), &buy_);
  ReadDepth(content.Find("depthSell"), &sell_);
}

void CorvaneKBars::ApplyContent(const DocNode& content) {
  for (const DocNode& bar : content.children()) {
    // The elements of a bare array have no name.
    if (bar.name() != "kbars" && !bar.name().empty()) continue;
    std::string date, time;
    bar.ReadField("date", date);
    bar.ReadField("hhmm", time);
    const std::optional<MarketTime> stamp = MarketTime::Parse(date + time);
    if (!stamp) continue;
    KBarRow row{.time = *stamp};
    ReadMember(bar, "open", &row.open);
    ReadMember(bar, "high", &row.high);
    ReadMember(bar, "low", &row.low);
    ReadMember(bar, "close", &row.close);
    ReadMember(bar, "volume", &row.volume);
    if (!ArePrices({row.open, row.high, row.low, row.close})) continue;
    const auto place = FindByTime(rows_, *stamp);
    if (place == rows_.end() || place->time != *stamp) {
      rows_.insert(place, row);
    } else {
      *place = row;
    }
  }
}

}  // namespace quorli
