/*
 * Shows the live price of one security above a page with the chosen kind of chart. SetStock hands
 * the security to watch_ and to the pages, then turns to the intraday page; quote events bring the
 * header up to date through UpdateQuoteHeader. A picture to share goes through several steps: the
 * edit button asks for a snapshot, an event brings its file, EditSnapshot opens the editor on it,
 * and MakeSharedDraft takes the result.
 */
#include "app/screens/stock/analyse_big_k_ui.h"

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/snapshot.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "app/screens/stock/analyse_calendar_ui.h"
#include "app/screens/stock/candle_chart_ui.h"
#include "app/screens/stock/intraday_ui.h"
#include "app/screens/stock/report_chart_ui.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/stock_center.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

// The names count from 1 and the types from 0: kIntraday has "PageButton1", kCalendar
// "PageButton8".
std::string GetButtonName(int type) { return "PageButton" + std::to_string(type + 1); }

// An index has no change to tell while the first orders are being collected.
bool IsJustBeforeOpening() {
  // True from minute 25 of the hour before kOpeningHour until that hour begins, by the market's
  // clock and not the user's.
  const std::tm now = ZoneTimeNow(kMarketZone);
  return now.tm_hour == kOpeningHour - 1 && now.tm_min >= 25;
}

}  // namespace

void AnalyseBigKUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  candles_ = &MakeChild<CandleChartUI>(*this);
  // One entry for each Type, in the order of the enum, because SelectPage uses the type as an
  // index. The four candle types share one screen, and its period tells them apart.
  pages_ = {&MakeChild<IntradayUI>(*this),
            candles_,
            candles_,
            candles_,
            candles_,
            &MakeChild<AnalyseLegalUI>(*this),
            &MakeChild<AnalyseMarginUI>(*this),
            &MakeChild<AnalyseCalendarUI>(*this)};
  for (StockPageUI* page : pages_) AddPage(*page);
  KW_Control* const state = Require("CurrStatePanel");
  state->on_after_draw = [=, this] {
    FillRoundRect(state->bounds(), 0, state_color_, kSmallCorner);
  };

  using enum UIEventId;
  EachFrame([this](float seconds) {
    watch_.Update(seconds);
    const bool has_lost_quotes = HasLostQuotes(watch_.security());
    Require<KW_Label>("NoQuotesLabel")
        ->SetCaption(has_lost_quotes ? GetText(Text::NoLiveQuotes) : "");
  });
  WhenShown([this] { UpdateQuoteHeader(); });
  Listen({kQuoteUpdated, kIndexUpdated}, [this] { UpdateQuoteHeader(); });
  Listen(kMatchHistoryStored,
         [this](const UIEvent& event) { watch_.OnMatchHistoryStored(*event.Data<std::string>()); });
  Listen(kSnapshotWritten, [this](const UIEvent& event) {
    // The flag lets only a snapshot that this screen asked for open the editor. The exchange
    // clears it even when the event's value is zero, so a failed snapshot isn't waited for any
    // longer.
    if (std::exchange(awaits_snapshot_, false) && event.value)
      EditSnapshot(*event.Data<std::string>());
  });
}

std::optional<PageBars> AnalyseBigKUI::GetBars() {
  PageBars bars{watch_.security().title};
  const auto take_snapshot = [this] {
    // Set before the request, so that it is up whenever the event arrives.
    awaits_snapshot_ = true;
    AppRequestSnapshot(MainFrameUI::GetPageRect());
  };
  if (is_sharable_) bars.buttons.push_back({OptionButton::kEdit, take_snapshot});
  return bars;
}

// An unknown code, or a missing stock service, leaves the screen as it was.
bool AnalyseBigKUI::SetStock(const std::string& code) {
  const std::optional<Security> security = FindSecurity(code);
  if (!security || !HasStockService()) return false;
  GetStockCenter()->ClearReports(security->code);
  watch_.SetSecurity(*security);
  for (StockPageUI* page : pages_) page->SetStock(*security);
  for (int type = kInvestors; type < kTypeCount; ++type)
    Require(GetButtonName(type))->SetVisible(ShowsAllTypes());
  // The type shown before may just have lost its button, while the intraday one is there for any
  // security.
  SelectPage(kIntraday);
  return true;
}

bool AnalyseBigKUI::ShowsAllTypes() const {
  return !watch_.security().is_index() && !GetGameCenter()->hosted;
}

void AnalyseBigKUI::SelectPage(int type) {
  if (pages_[type] == candles_) {
    // Minutes have no ChartPeriod and pass nullopt. The others are counted from kDays, so kDays
    // gives 0, kWeeks 1 and kMonths 2, and ChartPeriod has to keep that order.
    candles_->SetPeriod(
        type == kMinutes ? std::nullopt : std::optional(static_cast<ChartPeriod>(type - kDays)),
        ShowsAllTypes());
  }
  // The text colours are set after this call, so that they are the ones that last.
  ChildFrameUI::SelectPage(type);
  // This strip is a light one.
  for (int i = 0; i < kTypeCount; ++i)
    Require<KW_Button>(GetButtonName(i))->SetTextColor(look::kMuted);
}

// At a limit the change stands on that limit's colour.
void AnalyseBigKUI::UpdateQuoteHeader() {
  const std::optional<LiveQuote> found = FindLiveQuote(watch_.security());
  const LiveQuote quote = found.value_or(LiveQuote());
  const bool has_change =
      quote.reference > 0 && !(watch_.security().is_index() && IsJustBeforeOpening());
  // Without a change to tell, the price is compared with itself, so that the colour and the
  // caption come out as unchanged.
  const float reference = has_change ? quote.reference : quote.price;
  const Color color = GetPriceTextColor(reference, quote.price);
  const bool is_at_limit =
      quote.HasLimits() && (quote.price >= quote.limit_up || quote.price <= quote.limit_down);
  // Kept for the state panel, which reads it when it draws. On a limit's colour the change is
  // written in white to stay readable.
  state_color_ = is_at_limit ? color : look::kSunk;

  KW_Label& price = *Require<KW_Label>("CurrPriceLabel");
  price.SetCaption(found ? FormatPrice(quote.price) : "--.--");
  price.SetTextColor(color);
  KW_Label& change = *Require<KW_Label>("ChangeLabel");
  change.SetCaption(found ? FormatChange(reference, quote.price) : "");
  change.SetTextColor(is_at_limit ? look::kWhite : color);
  Require("TestLabel")->SetVisible(quote.is_trial);
}

void AnalyseBigKUI::EditSnapshot(const std::string& file) {
  editor_->SetMaxImageSize(client_size().height);
  editor_->SetImage(file, watch_.security().title);
  editor_->SetTool(PhotoTool::kPen);
  editor_->SetSubmitCaption(Text::Send);
  editor_->SetForceSave(true);
  ShowDialog(*editor_, [this] { SlideBack(DialogResult::kOk); });
}

// Meant for when the screen has ended with kOk: the picture's path comes from the editor, which
// exists by then. The text is the name, a space and the code after a "#"; without a known name
// only the latter part remains.
ChatMessageDraft AnalyseBigKUI::MakeSharedDraft() const {
  const std::string& code = watch_.security().code;
  ChatMessageDraft draft(ContentType::kPicture);
  draft.text = MarkupLinks(GetStockName(code).value_or("") + " #" + code);
  draft.content = editor_.IfMade()->result_path();
  return draft;
}

}  // namespace quorli
