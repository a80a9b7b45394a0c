#pragma once

#include "app/screens/chat/session/session_part.h"
#include "app/screens/stock/stock_opener.h"

namespace quorli {

// Stocks in a room: links like "#1001", the entries of the plus menu, and charts that are shared.
class RoomStocks final : public SessionPart {
 public:
  explicit RoomStocks(ChatSessionUI& screen);
  bool OnLink(MessageItem& item, const std::string& link) override {
    return charts_.OpenLink(link);
  }

 private:
  StockOpener charts_;
};

}  // namespace quorli
