/*
 * Shows one trading day of a stock or an index: a price chart, a volume chart, and either an order
 * book or a list of minutes. Rebuild turns the feeds into quote_ and rows_, then RefreshReadouts
 * clears both pictures and rewrites the two texts. The chart callbacks from BindControls paint
 * from that state, so a change of data, cross-hair or check box has to pass through
 * RefreshReadouts. The order book is different: it reads its feed while it draws. Rows are kept
 * only when a live quote was found, and code that handles a row relies on that.
 */
#include "app/screens/stock/intraday_ui.h"

#include <algorithm>
#include <cmath>

#include "app/core/drawing.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/figures.h"
#include "app/stock/quote_watch.h"
#include "app/stock/stock_center.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/list_box.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

constexpr size_t kBookLevels = 5;
constexpr char kNothing[] = "- -";

// The span points into `levels`, which must outlive it. Three levels give three entries, ten give
// five.
std::span<const BookRow> GetBest(const std::vector<BookRow>& levels) {
  return std::span(levels).first(std::min(levels.size(), kBookLevels));
}

}  // namespace

void IntradayUI::BindControls(ContextObjects& context) {
  StockPageUI::BindControls(context);
  chart_ = Require("RealTimePanel");
  DrawWithLabels(*chart_, [this] { DrawRealTimePanel(); });
  KW_Control* const volumes = Require("RealTimeVolumePanel");
  DrawWithLabels(*volumes, [=, this] {
    if (rows_.empty()) return;
    DrawPanel(volumes_picture_, volumes->bounds(), PaintIntradayVolumes);
  });
  Require("FivePricePanel")->on_after_draw = [this] { DrawFivePricePanel(); };
  shows_limits_ = Require<KW_CheckBox>("ModeButton");
  // The texts don't depend on the box, but the price picture does, and RefreshReadouts is what
  // clears it.
  shows_limits_->on_click = [this] { RefreshReadouts(); };
  trades_ = Require<KW_Listbox>("MatchListBox");
  trades_->on_draw_item = [this](int item, const Rect& cell) { DrawMatchCell(item, cell); };
  ScrollWith(*trades_, trades_->scrollbar());

  // No viewport is passed, because the day always fills the whole width, as GetCrossRow assumes.
  gestures_.emplace(*this, *chart_, nullptr);
  gestures_->AddPanel(*volumes);
  gestures_->on_cross_changed = [this](std::optional<float> x) {
    cross_x_ = x;
    RefreshReadouts();
  };
  Follow({UIEventId::kQuoteUpdated, UIEventId::kMatchHistoryStored, UIEventId::kIndexUpdated});
}

void IntradayUI::SetStock(const Security& security) {
  StockPageUI::SetStock(security);
  // Rows and quote are dropped together. A refresh before the next Rebuild would otherwise
  // describe the former stock, or look up a reference price in a missing quote.
  rows_.clear();
  quote_.reset();
  gestures_->HideCross();
  shows_limits_->SetChecked(true);
  shows_limits_->SetVisible(!security.is_index());
  Require("FivePricePanel")->SetVisible(!security.is_index());
  trades_->SetVisible(security.is_index());
  trades_->scrollbar().SetValue(0);
}

// An index with a quote takes its rows from the index feed, and a stock with a quote takes them
// from its matches. A stock without a quote gets at most its limits and no rows. is_waiting_ tells
// data that is still to come from a day without trades.
void IntradayUI::Rebuild() {
  StockFeeds& feeds = GetStockCenter()->feeds();
  quote_ = FindLiveQuote(security());
  rows_.clear();
  is_waiting_ = !quote_;
  if (quote_ && security().is_index()) {
    rows_ = BuildIndexRows(feeds.FindIndex(security().index_key)->rows(), 0);
  } else if (quote_) {
    CorvaneStock& stock = feeds.GetQuote(security().code);
    rows_ = BuildRealTimeRows(stock.GetMatchRows());
    // Without the history, the first live trade would carry the whole day's volume.
    is_waiting_ = !stock.HasWholeHistory() && rows_.size() < 3;
    // One or two rows without the history are dropped and the chart goes on waiting. From three
    // rows on they are shown, even if the history is still incomplete.
    if (is_waiting_) rows_.clear();
  } else if (!security().is_index()) {
    // Limits alone are enough for DrawRealTimePanel to paint the price panel, with the placeholder
    // over it.
    quote_ = ReadLimits(feeds.GetQuote(security().code));
    is_waiting_ = !quote_;
  }
  if (security().is_index()) FillTradeList();
  RefreshReadouts();
}

// Each row adds four cells to one flat list, newest row first, so rows without volume have to be
// skipped as a whole. A trade value of 250,000,000 is shown as 2.50.
void IntradayUI::FillTradeList() {
  std::vector<std::string> cells;
  for (auto row = rows_.rbegin(); row != rows_.rend(); ++row) {
    if (row->volume < 1) continue;
    cells.insert(cells.end(), {row->date, FormatPrice(row->close), FormatThousands(row->volume),
                               Printf("%.2f", row->trade_value / 1e8)});
  }
  trades_->SetItems(std::move(cells));
  trades_->SetColumnWidths(std::vector(4, (trades_->width() - trades_->scrollbar().width()) / 4));
}

// Turns the cross-hair's pixel into a share of the chart's width: x = 150 on a chart 600 wide
// looks up the row at 0.25 of the day. Null without a cross-hair or without rows.
const ChartRow* IntradayUI::GetCrossRow() const {
  if (!cross_x_ || rows_.empty()) return nullptr;
  return &FindIntradayRow(rows_, *cross_x_ / static_cast<float>(chart_->width()));
}

void IntradayUI::RefreshReadouts() {
  prices_picture_.Clear();
  volumes_picture_.Clear();
  // Without a cross-hair the latest row is described. An empty list also goes through GetCrossRow,
  // which returns null for it, so back() is never called on no rows.
  const ChartRow* const row = cross_x_ || rows_.empty() ? GetCrossRow() : &rows_.back();
  Require<KW_HTMLViewer>("Description0")
      ->SetText(row ? WriteMinuteReadout(*row, quote_->reference) : "");
  Require<KW_HTMLViewer>("Description1")->SetText(quote_ ? WriteDayReadout(*quote_) : "");
}

void IntradayUI::DrawPanel(PanelPicture& picture, const Rect& area,
                           const std::function<void(const IntradayPanel&)>& paint) {
  picture.Draw(area, {}, GetAxisFont(),
               [&] { paint({rows_, GetCrossRow(), area, GetAxisFont(), picture}); });
}

void IntradayUI::DrawRealTimePanel() {
  if (quote_) {
    DrawPanel(prices_picture_, chart_->bounds(), [this](const IntradayPanel& panel) {
      PaintIntradayPrices(
          panel, *quote_,
          shows_limits_->checked() ? IntradayZoom::kLimits : IntradayZoom::kAroundOpen);
    });
  }
  if (!rows_.empty()) return;
  Rect place = chart_->bounds();
  // A panel 400 high loses 40 at the bottom, which moves the middle up by 20.
  place.bottom -= place.height() / 10;  // its middle lies between two lines of the grid
  DrawPlaceholder(place, is_waiting_ && !HasLostQuotes(security()),
                  is_waiting_ ? Text::NoStockData : Text::NotTradedToday);
}

// `item` counts cells, not rows: with four columns, cell 5 is the second row's price, as 5 % 4 is
// 1. The price is read back from the cell's text to choose its colour.
void IntradayUI::DrawMatchCell(int item, const Rect&) {
  const std::string& text = trades_->items()[item];
  const bool is_price = quote_ && item % trades_->column_count() == 1;
  trades_->canvas().font.color =
      is_price ? GetPriceTextColor(quote_->reference, ReadFigure<float>(text)) : look::kInk;
  trades_->canvas().TextOut(text);
}

void IntradayUI::DrawFivePricePanel() {
  StockFeeds& feeds = GetStockCenter()->feeds();
  const SubscribedFivePrice* const book = feeds.FindFivePrice(security().code);
  if (!book || book->IsEmpty()) {
    // A missing book counts as on its way unless the quote has no price yet or quotes are lost. A
    // book that exists but is empty never does.
    const bool is_traded = !quote_ || quote_->price > 0;
    return DrawPlaceholder(Require("FivePricePanel")->bounds(),
                           !book && is_traded && !HasLostQuotes(security()));
  }

  const auto [bought, sold] = feeds.GetQuote(security().code).GetBuySellCounts();
  const auto buy = static_cast<float>(bought), sell = static_cast<float>(sold);
  // 300 bought and 100 sold give a sell share of 0.25. Without any counts the bar is split in the
  // middle, which also avoids dividing by zero.
  DrawShares(buy + sell > 0 ? std::clamp(sell / (buy + sell), 0.0f, 1.0f) : 0.5f);
  const auto bids = GetBest(book->GetBuyDepth()), offers = GetBest(book->GetSellDepth());
  // Both sides share this scale, so their bars can be compared. Starting at 1 keeps DrawBookSide
  // from dividing by zero.
  float largest = 1;
  for (const auto side : {bids, offers}) {
    for (const BookRow& level : side) largest = std::max(largest, level.volume);
  }
  DrawBookSide("Buy", bids, largest);
  DrawBookSide("Sell", offers, largest);
  Require("TotalLine")->Draw();
}

void IntradayUI::DrawShares(float sell_share) {
  Rect bar = Require("SharePanel")->bounds();
  // The whole bar is filled first and the sell part painted over its left end: a share of 0.25
  // covers 50 of 200 pixels.
  FillRoundRect(bar, 0, look::kUp, kSmallCorner);
  bar.right = bar.left + static_cast<int>(sell_share * static_cast<float>(bar.width()));
  if (!bar.IsEmpty()) FillRoundRect(bar, 0, look::kDown, kSmallCorner);
  Stamp(*Require<KW_Label>("SellRateLabel"), 0, GetText(Text::SellShare, 100 * sell_share),
        look::kDownText);
  Stamp(*Require<KW_Label>("BuyRateLabel"), 0, GetText(Text::BuyShare, 100 - 100 * sell_share),
        look::kUpText);
}

// The bars grow from the middle outwards.
void IntradayUI::DrawBookSide(const std::string& side, std::span<const BookRow> levels,
                              float largest) {
  const bool is_buy = side == "Buy";
  KW_Label& price = *Require<KW_Label>(side + "Label");
  KW_Label& volume = *Require<KW_Label>(side + "VLabel");
  const Rect full_bar = Require(side + "Panel")->bounds();
  for (const char* title : {"TitleLabel", "VTitleLabel"}) Require(side + title)->Draw();
  int64_t total = 0;
  int dy = 0;
  for (const BookRow& level : levels) {
    const int64_t lots = std::llround(std::max(level.volume, 0.0f));
    // A level of 50 lots beside a largest of 200 fills 30 of 120 pixels. Buy bars end at the
    // panel's right edge, sell bars start at the left.
    const int width = static_cast<int>(static_cast<float>(lots * full_bar.width()) / largest);
    const Rect bar = Rect::At(is_buy ? full_bar.right - width : full_bar.left, full_bar.top + dy,
                              width, full_bar.height());
    if (!bar.IsEmpty())
      FillRoundRect(bar, 0, (is_buy ? look::kUp : look::kDown).WithAlpha(0.18f), kSmallCorner / 2);
    Stamp(volume, dy, lots > 0 ? FormatThousands(lots) : kNothing, look::kInk);
    const bool has_color = quote_ && level.price > 0;
    Stamp(price, dy, level.price > 0 ? FormatPrice(level.price) : kNothing,
          has_color ? GetPriceTextColor(quote_->reference, level.price) : look::kFlat);
    total += lots;
    dy += price.height();
  }
  // The same label is used once more for the sum, moved so that its top meets the bottom of the
  // line.
  Stamp(volume, Require("TotalLine")->bottom() - volume.top(), FormatThousands(total),
        look::kMuted);
}

}  // namespace quorli
