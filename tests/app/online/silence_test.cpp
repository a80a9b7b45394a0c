// Servers that accept and say nothing: only what needs them waits.

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/records/chat.h"
#include "app/backend/tenor_gif_center.h"
#include "app/stock/stock_center.h"
#include "kit/graphics/remote_image.h"
#include "platform/linux/http/private_network.h"
#include "tests/app/online/client.h"
#include "tests/app/stock/stock_texts.h"
#include "tests/support/chat_server.h"

namespace quorli {
namespace {

using enum UIEventId;

// Members are built in the order they are declared, so silent_ has to stand above silent_address_,
// which is made from its host.
class SilenceTest : public WithStockTexts {
 protected:
  const ServerProcess server_;
  const ChatServer silent_;  // the system accepts for it
  const std::string silent_address_ = "http://" + silent_.host();
};

TEST_F(SilenceTest, AChatWaitsForNothingElse) {
  // Calls go to the real server and just the chat connection meets silence, so sending a chat must
  // work without the chat server.
  Client client(server_, server_.call_port(), /*chat_server=*/silent_.host());
  PLIX_Center stocks({.connection = client.connection(),
                      .server = silent_address_,
                      .feed = "ws://" + silent_.host(),
                      .app_id = "id",
                      .app_secret = "secret"});
  stocks.Login();
  stocks.FindStock("1001");
  TenorGIF_Center gifs(client.connection(), silent_address_, "key");
  gifs.RequestCategories();
  gifs.Search("tea", 10);
  const TemporaryFolder folder;
  InitImageDownloader(
      {.connection = &client.connection(), .folder = folder.path(), .on_downloaded = [] {}});
  LetOthersUse(silent_address_);
  // Forty pictures are asked of the silent server at once, each under its own address, so that no
  // two requests can share a download or a cached file.
  for (int i = 0; i < 40; ++i) {
    const std::string picture = silent_address_ + "/" + std::to_string(i);
    RefPtr<HTTPRequest> request;
    Bitmap* bitmap = nullptr;
    GetRemoteImage(picture, RemoteImageCachePath(picture), &bitmap, &request);
  }

  ASSERT_TRUE(client.SignInAsReady());
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(client.store, nullptr); });
  const RefPtr<ChatSession> room = client.store.chat_sessions.At(0);
  ASSERT_TRUE(room);
  Chat draft;
  draft.text = "Is anybody there?";
  EXPECT_TRUE(client.Do(kSendChatAnswered,
                        [&] { return bool(sendChat(client.store, nullptr, room.get(), draft)); }));
  // The downloader was given a pointer to the client's connection and the path of the temporary
  // folder, so it is shut down while both still exist.
  ShutdownImageDownloader();
}

TEST_F(SilenceTest, StocksDontWaitForTheCommunity) {
  Client client(server_, server_.call_port());
  // These forty calls are submitted before the stock requests on the same connection, so the
  // stocks have to get past a queue that gets no answers.
  for (int i = 0; i < 40; ++i)
    client.connection().Submit(MakeRef<HTTPRequest>(silent_address_ + "/QuorleApi2.0/call.do"));
  PLIX_Center stocks({.connection = client.connection(),
                      .server = server_.Get("stock_server"),
                      .feed = server_.Get("quote_feed"),
                      .app_id = server_.Get("stock_app_id"),
                      .app_secret = server_.Get("stock_app_secret")});
  stocks.Login();
  // Each check ticks the stocks and asks for the chart again. It passes once both have come: at
  // least one chart row and a quote for 1001.
  EXPECT_TRUE(client.WaitUntil([&] {
    stocks.Tick(0.01f);
    stocks.RequestChart(ChartPeriod::kWeek, "1001", 60, /*use_max_age=*/true);
    return !stocks.GetChart(ChartPeriod::kWeek, "1001").rows.empty() &&
           stocks.FindStock("1001").quote;
  }));
}

}  // namespace
}  // namespace quorli
