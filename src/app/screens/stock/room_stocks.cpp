/*
 * Connects a chat room to the stock charts by adding three entries to the input's menu, and lets
 * charts be shared as drafts through the screen. Without a composer or a stock service, charts_
 * gets no callbacks.
 */
#include "app/screens/stock/room_stocks.h"

#include "app/screens/chat/compose/chat_input_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/stock/stock_center.h"
#include "texts/stocks.h"

namespace quorli {

RoomStocks::RoomStocks(ChatSessionUI& screen) : SessionPart(screen), charts_(screen) {
  Composer* const composer = screen.FindPart<Composer>();
  if (!composer || !HasStockService()) return;
  charts_.on_share = [this](const ChatMessageDraft& draft) { screen_.ShareDraft(draft); };
  // Asked through the composer each time, since the right to write may change while the room is
  // open.
  charts_.may_share = [composer] { return composer->MayWrite(); };
  ChatInputUI& input = composer->input();
  input.AddFeature(ChatFeature::kStock, {Text::StockCharts, [this] { charts_.Pick(); }});
  input.AddFeature(ChatFeature::kMarketIndex,
                   {Text::MainIndexChart, [this] { charts_.Open("1"); }});
  input.AddFeature(ChatFeature::kCounterIndex,
                   {Text::SecondIndexChart, [this] { charts_.Open("101"); }});
}

}  // namespace quorli
