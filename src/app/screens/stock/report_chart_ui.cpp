/*
 * Draws a chart page from a Report, a description of panels and columns that the two subclasses
 * pass to the constructor. Rebuild fetches the rows, and Refresh clears the pictures whenever rows
 * or cross-hair change. Candles are drawn in a fixed panel; volumes, the report's panels and the
 * table share a second one, shifted by the scrollbar's value. Both read the same view_, which
 * keeps their columns and cross-hair aligned. Update derives the scroll range from the same
 * heights that the drawing adds up, so the two have to change together.
 */
#include "app/screens/stock/report_chart_ui.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/screens/stock/chart/panel_painter.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/stock_center.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

auto NetOf(InvestorGroup group) {
  return [=](const ChartRow& row) { return GetNet(row, group); };
}

// Adds in 64 bits, so that no partial sum overflows; the result still has to fit into 32. Foreign
// 500, credit -200 and self 50 give 350.
int32_t GetInstitutionsNet(const ChartRow& row) {
  return static_cast<int32_t>(int64_t{row.investors.foreign} + row.investors.credit +
                              row.investors.self);
}

// Makes a getter from a pointer to a member, so that a report can name a field of the margin
// figures as data.
auto MarginOf(int32_t MarginFigures::* figure) {
  return [=](const ChartRow& row) { return row.margin.*figure; };
}

}  // namespace

// The main force has a panel but no column; the fourth column holds the sum of the other three
// groups instead.
AnalyseLegalUI::AnalyseLegalUI()
    : ReportChartUI({.panels = {{Text::MainForce, NetOf(InvestorGroup::kMainForce)},
                                {Text::ForeignInvestors, NetOf(InvestorGroup::kForeign)},
                                {Text::InvestmentTrusts, NetOf(InvestorGroup::kCredit)},
                                {Text::Dealers, NetOf(InvestorGroup::kSelf)}},
                     .columns = {{{Text::ForeignInvestors, NetOf(InvestorGroup::kForeign)},
                                  {Text::InvestmentTrusts, NetOf(InvestorGroup::kCredit)},
                                  {Text::Dealers, NetOf(InvestorGroup::kSelf)},
                                  {Text::AllInstitutions, GetInstitutionsNet}}},
                     .has_periods = true}) {}

// Its one panel has the change as bars and the balance as the line over them. has_periods stays
// false, which hides the period buttons and leaves out the live day.
AnalyseMarginUI::AnalyseMarginUI()
    : ReportChartUI(
          {.panels = {{Text::MarginAndBalance, MarginOf(&MarginFigures::margin_change),
                       MarginOf(&MarginFigures::margin_balance)}},
           .columns = {{{Text::MarginChange, MarginOf(&MarginFigures::margin_change)},
                        {Text::ShortChange, MarginOf(&MarginFigures::short_change)},
                        {Text::OffsetVolume, MarginOf(&MarginFigures::offset_volume)},
                        {Text::LendingChange, MarginOf(&MarginFigures::lending_change)}}}}) {}

void ReportChartUI::BindControls(ContextObjects& context) {
  StockPageUI::BindControls(context);
  chart_ = Require("ChartPanel");
  DrawWithLabels(*chart_, [this] { DrawChart(); });
  scrolled_ = Require("ScrollPanel");
  scrolled_->on_after_draw = [this] { DrawScrolledPart(); };
  section_ = Require("SectionPanel");
  date_cell_ = Require<KW_Label>("DateCell");
  bar_ = Require<KW_Scrollbar>("ScrollBar");
  ScrollWith(*scrolled_, *bar_);
  gestures_.emplace(*this, *chart_, &view_.viewport);
  gestures_->AddPanel(*scrolled_, ChartGestures::Panel::kScrolling);
  gestures_->on_cross_changed = [this](std::optional<float> x) {
    view_.cross_x = x;
    Refresh();
  };
  const auto select_period = [this](int index) {
    // The button's index becomes the enum value, so the buttons have to stand in the order of
    // ChartPeriod.
    period_ = static_cast<ChartPeriod>(index);
    view_.Reset();
    gestures_->HideCross();
    Reload();
  };
  // The buttons are bound even when hidden, because SetStock clicks the first one in either case.
  for (KW_Control* button : BindChoice(*this, "DateButton", 3, select_period))
    button->SetVisible(report_.has_periods);
  Follow({UIEventId::kChartAnswered, UIEventId::kQuoteUpdated});
}

void ReportChartUI::SetStock(const Security& security) {
  StockPageUI::SetStock(security);
  // Runs select_period, which goes back to the first period, resets the view, hides the cross-hair
  // and reloads.
  Require("DateButton0")->on_click();
  bar_->SetValue(0);
}

void ReportChartUI::Update(float seconds) {
  view_.viewport.SetWidth(chart_->width());
  StockPageUI::Update(seconds);
  // The added line is the table's head. Five sections of 100 and 60 rows of 20 make 500 + 61 * 20
  // = 1720; in a panel 700 high that leaves a range of 1020.
  const int height = GetSectionsHeight() + (reported_rows_ + 1) * date_cell_->height();
  const int range = std::max(height - scrolled_->height(), 0);
  // Runs on every update, so the scrollbar is set up again only when the range has changed.
  if (range == bar_->max()) return;
  bar_->SetRange(0, range);
  bar_->SetPageSize(scrolled_->height());
  GetScrollCtrl().Attach(bar_);
}

void ReportChartUI::Rebuild() {
  view_.SetRows(GetChartRows(period_, /*with_live_day=*/report_.has_periods));
  const size_t reported = GetStockCenter()->GetChart(period_, security().code).rows.size();
  // The live day comes after the reported rows, so this count leaves it out of the table. The
  // minimum keeps DrawTable's index within the view's rows.
  reported_rows_ = static_cast<int>(std::min(reported, view_.rows().size()));
  Refresh();
}

void ReportChartUI::Refresh() {
  chart_picture_.Clear();
  // Picture 0 belongs to the volumes and picture i + 1 to panel i. Rebuild gets here before
  // anything is drawn from new rows, so DrawScrolledPart finds them all.
  section_pictures_.resize(1 + report_.panels.size());
  for (PanelPicture& picture : section_pictures_) picture.Clear();
  Require<KW_HTMLViewer>("AveragesHTML")
      ->SetText(view_.rows().empty() ? "" : WriteAverages(view_.GetReadoutRow()));
}

int ReportChartUI::GetSectionsHeight() const {
  return section_->height() * static_cast<int>(1 + report_.panels.size());
}

void ReportChartUI::DrawChart() {
  if (view_.rows().empty()) return DrawPlaceholder(chart_->bounds(), !HasChart(period_));
  const ChartPanel panel{view_, chart_->bounds(), GetAxisFont(), chart_picture_};
  panel.Draw([&] {
    std::vector<PriceLine> lines;
    for (const ChartSeries average : kReportedAverages) lines.push_back(GetAverageLine(average));
    PaintCandlePanel(panel,
                     {.grid_steps = 4, .lines = lines, .marked_averages = kReportedAverages});
  });
  if (!view_.cross_x) return;

  // The board keeps away from the cross-hair.
  KW_HTMLViewer& board = *Require<KW_HTMLViewer>("BoardPanel");
  board.SetText(WriteBoard(view_.GetReadoutRow()));
  // With the cross-hair in the left half, the board moves to its mirror image: on a chart from 0
  // to 400, a board from 10 to 110 moves by 280, to 290 up to 390.
  const bool is_mirrored = 2 * *view_.cross_x <= static_cast<float>(chart_->width());
  DrawMovedBy(board,
              is_mirrored ? chart_->left() + chart_->right() - board.left() - board.right() : 0, 0);
}

void ReportChartUI::DrawScrolledPart() {
  if (view_.rows().empty()) return;
  if (!HasInvestors(period_)) return DrawPlaceholder(scrolled_->bounds(), /*is_waiting=*/true);
  // Sections that are partly scrolled out would otherwise be painted over the candles.
  const ClipScope clip(scrolled_->bounds());
  int dy = -bar_->value();
  const auto draw_section = [&](int32_t title, PanelPicture& picture, const auto& paint) {
    Stamp(*Require<KW_Label>("SectionLabel"), dy, GetText(title), look::kInk);
    const Rect area = Require("BarsPanel")->bounds().MovedBy(0, dy);
    const ChartPanel panel{view_, area, GetAxisFont(), picture};
    panel.Draw([&] { paint(panel); });
  };
  draw_section(Text::TradedVolume, section_pictures_[0], [this](const ChartPanel& panel) {
    PaintVolumePanel(panel, GetRoundVolumeTop(view_.GetRowsInView()), 2);
  });
  for (size_t i = 0; i < report_.panels.size(); ++i) {
    const Figure& figure = report_.panels[i];
    // Moves on before the test for visibility, so that a skipped section still takes up its height
    // and the table starts in the right place.
    dy += section_->height();
    if (section_->bounds().MovedBy(0, dy).Intersect(scrolled_->bounds()).IsEmpty()) continue;
    draw_section(figure.title, section_pictures_[i + 1], [&](const ChartPanel& panel) {
      PaintNetPanel(panel, figure.value, figure.holding);
    });
    if (!view_.cross_x) continue;
    KW_HTMLViewer& net = *Require<KW_HTMLViewer>("NetHTML");
    net.SetText(WriteNet(figure.value(view_.GetReadoutRow())));
    DrawMovedBy(net, 0, dy);
  }
  DrawTable(dy + section_->height());
}

// Newest first, below a head that stays in view.
void ReportChartUI::DrawTable(int dy) {
  const auto get_cell = [this](size_t column) -> KW_Label& {
    return *Require<KW_Label>("Cell" + std::to_string(column));
  };
  const int height = date_cell_->height();
  for (int line = std::max(-dy / height, 1); line <= reported_rows_; ++line) {
    const int y = dy + line * height;
    if (y >= scrolled_->height()) break;
    const ChartRow& row = view_.rows()[reported_rows_ - line];
    Stamp(*date_cell_, y, row.date, look::kInk);
    for (size_t i = 0; i < report_.columns.size(); ++i) {
      const int32_t lots = report_.columns[i].value(row);
      Stamp(get_cell(i), y, FormatThousands(lots), GetPriceTextColor(0, static_cast<float>(lots)));
    }
    DrawMovedBy(*Require("LinePanel"), 0, y);
  }
  // Drawn after the rows, so that it covers those that scroll beneath it. It moves with the table
  // until it reaches the top and stays at 0 from there.
  const int head = std::max(dy, 0);
  DrawMovedBy(*Require("HeadPanel"), 0, head);
  Stamp(*date_cell_, head, GetText(Text::TradingDate), look::kMuted);
  for (size_t i = 0; i < report_.columns.size(); ++i)
    Stamp(get_cell(i), head, GetText(report_.columns[i].title), look::kMuted);
}

}  // namespace quorli
