/*
 * Keeps the latest quote and the day's trades of each stock from feed messages. ApplyQuote reads
 * the figures that both feeds share, and the derived classes add their own lists of trades. For
 * the quote feed, CorvaneStockTable::Dispatch sorts messages into live quotes, totals and pages of
 * history. A page is only stored there; LoadMatchHistory merges it later, and GetMatchRows puts
 * the rows in order when they are read.
 */
#include "app/stock/feed/stock_quote.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/stock/figures.h"
#include "kit/base/documents/json.h"
#include "platform/service.h"

namespace quorli {
namespace {

// The number of trades in a full page of history. A shorter page is the last one.
constexpr int kHistoryPage = 8000;

bool IsTrial(MarketTime time) {
  return time.hour() == 8 || (time.hour() == 13 && time.minute() >= 25 && time.minute() < 30);
}

bool ComesBefore(const MatchRow& a, const MatchRow& b) {
  // Numbered trades come first, in the order of their numbers, so sequences 0, 5 and 3 become 3, 5
  // and 0. Time decides only between trades of equal sequence that aren't numbered.
  if (a.sequence > 0 && b.sequence > 0) return a.sequence < b.sequence;
  return a.sequence != b.sequence ? a.sequence > b.sequence : a.time < b.time;
}

// A history is large, so its code is searched for without parsing it.
std::string_view FindSymbol(std::string_view body) {
  // Matches only this exact spelling, without a space after the colon. The result is a view into
  // the body and lives no longer than that.
  constexpr std::string_view kKey = "\"symbol\":\"";
  const size_t key = body.find(kKey);
  if (key == std::string_view::npos) return {};
  body.remove_prefix(key + kKey.size());
  return body.substr(0, body.find('"'));
}

// An empty text takes the figure back.
void ReadOptionalFigure(const DocNode* text, std::optional<float>* figure) {
  // A message without the field leaves the last figure in place.
  if (!text) return;
  figure->reset();
  if (!text->value().empty()) *figure = ReadFigure<float>(text->value());
}

}  // namespace

std::optional<MatchRow> MatchRow::Parse(std::string_view text) {
  const SeparatedFloatList pieces(text);
  // The sequence is an optional eighth piece; the first seven are required.
  if (pieces.size() < 7) return std::nullopt;
  const std::optional<MarketTime> time = MarketTime::Parse(pieces.GetPiece(4));
  if (!time || !ArePrices({pieces[0]})) return std::nullopt;
  return MatchRow{.time = *time,
                  .price = pieces[0],
                  .volume = pieces.GetInteger(1),
                  .total_volume = pieces.GetInteger(2),
                  .open = pieces[3],
                  .bid = pieces[5],
                  .ask = pieces[6],
                  .sequence = pieces.size() > 7 ? pieces.GetInteger(7) : 0};
}

int32_t MatchRow::GetVolumeAtAsk() const {
  // A trade at 52.3 between a bid of 52.2 and an ask of 52.3 counts here with its whole volume.
  // The strict comparison leaves a trade in the middle out of both sides.
  return std::abs(price - ask) < std::abs(price - bid) ? volume : 0;
}

int32_t MatchRow::GetVolumeAtBid() const {
  return std::abs(price - bid) < std::abs(price - ask) ? volume : 0;
}

// A message may carry only some of the fields, and those that are absent or too short keep their
// earlier values. The result speaks of this message alone, so callers don't add the previous trade
// again.
bool QuoteSubscription::ApplyQuote(const DocNode& content) {
  if (const DocNode* text = content.Find("bullBearRefPx")) {
    const SeparatedFloatList prices(text->value());
    if (prices.size() >= 3) limits_ = {prices[0], prices[1], prices[2]};
  }
  if (const DocNode* text = content.Find("dayHighLow")) {
    const SeparatedFloatList prices(text->value());
    if (prices.size() >= 2) day_span_ = {prices[0], prices[1]};
  }
  const DocNode* const text = content.Find("match");
  const std::optional<MatchRow> match = text ? MatchRow::Parse(text->value()) : std::nullopt;
  if (match) last_match_ = match;
  return match.has_value();
}

void SubscribedStock::ApplyContent(const DocNode& content) {
  const bool has_match = ApplyQuote(content);
  if (const DocNode* details = content.Find("details")) {
    // Details replace the whole list, and the message's own match is then not appended. Details
    // that can't be decoded leave the list empty.
    ticks_ = DecodeContent(details->value()).value_or(std::vector<std::string>());
  } else if (has_match) {
    AppendTick(content.Find("match")->value());
  }
  ReadOptionalFigure(content.Find("spread"), &spread_);
  ReadOptionalFigure(content.Find("spreadRatio"), &spread_ratio_);
}

void SubscribedStock::AppendTick(std::string_view match) {
  const SeparatedFloatList pieces(match);
  std::string& tick = ticks_.emplace_back();
  // Reorders the pieces to time, price, volume, bid, ask and total volume. The last field is the
  // tick's place in the list, counted from 1, and not the sequence in the match.
  for (const size_t piece : {4, 0, 1, 5, 6, 2}) tick.append(pieces.GetPiece(piece)) += ',';
  tick += std::to_string(ticks_.size());
}

void CorvaneStock::ApplyContent(const DocNode& content) {
  if (ApplyQuote(content)) AppendMatch(*GetLastMatch());
  content.ReadField("exchange", exchange_);
}

void CorvaneStock::AppendMatch(const MatchRow& match) {
  // Comes before the test for trials, so the first trial of a new day already clears the old day's
  // rows and totals. The history then has to be loaded again from its first page.
  if (!matches_.empty() && matches_.back().time.date != match.time.date) {
    matches_.clear();
    counts_ = {};
    trade_total_ = 0;
    RestartMatchHistory();
  }
  // Set for trials too, although these never become rows.
  is_trial_ = match.sequence >= 0 && IsTrial(match.time);
  const bool is_in_session = match.time.hour() >= kOpeningHour && match.time.hour() <= 13;
  // Each new subscription begins with the last trade once more.
  const bool is_known =
      match.sequence > 0 && !matches_.empty() && matches_.back().sequence == match.sequence;
  if (match.sequence >= 0 && is_in_session && !is_trial_ && !is_known) matches_.push_back(match);
}

const std::vector<MatchRow>& CorvaneStock::GetMatchRows() {
  // Pages of history are appended behind live trades, so the rows can be out of order. The check
  // spares the sort when nothing has changed, and the stable sort keeps equal trades in order of
  // arrival.
  if (!std::ranges::is_sorted(matches_, ComesBefore)) {
    std::ranges::stable_sort(matches_, ComesBefore);
  }
  return matches_;
}

void CorvaneStock::ApplyTradeTotals(std::string_view json) {
  DocNode totals;
  // Unreadable text leaves the earlier totals as they are.
  if (!ParseJson(json, &totals)) return;
  totals.ReadField("buy", counts_.buy);
  totals.ReadField("sell", counts_.sell);
  totals.ReadField("total", trade_total_);
}

CorvaneStock::SideAmounts CorvaneStock::GetBuySellAmounts() const {
  // Without a trade the price is 0, and so are both amounts. At 52.3, 200 lots come to 10,460,000.
  const MatchRow last = GetLastMatch().value_or(MatchRow());
  return {last.GetAmount(counts_.buy), last.GetAmount(counts_.sell)};
}

void CorvaneStock::LoadMatchHistory() {
  DocNode page;
  // Takes the page out of the member, so that it can't be added twice.
  if (!ParseJson(std::exchange(history_page_, {}), &page)) return;
  if (history_offset_ == 0) matches_.clear();
  int count = 0;
  for (const DocNode& text : page.children()) {
    // The elements of a bare array have no name.
    if (text.name() != "match" && !text.name().empty()) continue;
    // Counts trades that are skipped below as well, since the size of the page decides whether
    // another one follows.
    ++count;
    const std::optional<MatchRow> match = MatchRow::Parse(text.value());
    // The live trade supplies the date to compare with, so without one no row is taken. The test
    // also guards the access in the next line.
    if (!match || match->sequence < 0 || IsEmpty()) continue;
    if (match->time.date == GetLastMatch()->time.date) matches_.push_back(*match);
  }
  // After a full first page the offset is 8000, and a second page of 1200 trades ends the history
  // with -1. If the last trades fill a page exactly, an empty page has to follow to end it.
  history_offset_ = count < kHistoryPage ? -1 : history_offset_ + kHistoryPage;
}

void CorvaneStockTable::Dispatch(std::string_view subscription_id, std::string_view destination,
                                 std::string_view body) {
  if (destination == "/user/queue/matches") {
    // Neither the destination nor the id names the stock in these replies, so the code comes from
    // the body.
    const std::string code(FindSymbol(body));
    GetOrCreate(code).SetMatchHistory(std::string(body));
    PostServiceEvent(UIEventId::kMatchHistoryStored, 0, code);
  } else if (destination == "/user/queue/totals") {
    const std::string code(FindSymbol(body));
    GetOrCreate(code).ApplyTradeTotals(body);
    PostServiceEvent(UIEventId::kQuoteUpdated, 0, code);
  } else if (subscription_id.starts_with(kSubscriptionPrefix)) {
    const std::string code(subscription_id.substr(kSubscriptionPrefix.size()));
    GetOrCreate(code).OnMessage(body);
    // The 1 tells a live message from an update of the totals, which posts the same event with 0.
    PostServiceEvent(UIEventId::kQuoteUpdated, 1, code);
  }
}

}  // namespace quorli
