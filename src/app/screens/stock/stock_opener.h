#pragma once

#include <functional>
#include <string>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class AnalyseBigKUI;
class StockOptionListUI;
struct ChatMessageDraft;

// Leads a screen to the charts of a stock. Offer it only while HasStockService().
class StockOpener {
 public:
  explicit StockOpener(CustomUI& screen) : screen_(screen) {}

  // Takes a code, or "1" or "101" for an index, and tells the user when it is unknown.
  void Open(const std::string& code);
  // Opens a link like "#1001". Returns false for other links.
  bool OpenLink(const std::string& link);
  // Lets the user choose one first.
  void Pick();

  // When it is set, the charts can be shared; it gets the picture once the screen is back.
  std::function<void(const ChatMessageDraft& draft)> on_share;
  // Whether the screen could take a picture at the moment.
  std::function<bool()> may_share = [] { return true; };

 private:
  CustomUI& screen_;
  LazyScreen<AnalyseBigKUI> chart_{screen_};
  LazyScreen<StockOptionListUI> picker_{screen_};
};

}  // namespace quorli
