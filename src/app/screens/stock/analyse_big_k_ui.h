#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/core/screen/child_frame_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/stock/quote_watch.h"

namespace quorli {

class CandleChartUI;
class EditPhotoUI;
class StockPageUI;

// The charts of one stock or index: its price, a strip of chart types, and the page of the chosen
// type. Other screens open it through a StockOpener.
class AnalyseBigKUI final : public ChildFrameUI {
 public:
  enum Type {
    kIntraday,
    kMinutes,
    kDays,
    kWeeks,
    kMonths,
    kInvestors,
    kMargin,
    kCalendar,
    kTypeCount
  };

  const char* GetClassName() const override { return "AnalyseBigKUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  int GetPageCount() const override { return kTypeCount; }
  void SelectPage(int type) override;

  // Takes a code in any case, or "1" or "101" for an index. Returns false for an unknown one.
  bool SetStock(const std::string& code);
  // The screen then ends with kOk when the user has made a picture of it to send.
  void SetSharable(bool sharable) { is_sharable_ = sharable; }
  ChatMessageDraft MakeSharedDraft() const;

 private:
  bool ShowsAllTypes() const;
  void UpdateQuoteHeader();
  void EditSnapshot(const std::string& file);

  QuoteWatch watch_;
  std::vector<StockPageUI*> pages_;
  CandleChartUI* candles_ = nullptr;
  LazyScreen<EditPhotoUI> editor_{*this};
  Color state_color_;
  bool is_sharable_ = false;
  bool awaits_snapshot_ = false;
};

}  // namespace quorli
