/*
 * Serves the market in two ways. Reports are routes on the shared web server: a client trades the
 * app's secret for a token, then sends the token with each request. The quote feed has its own
 * socket and thread, where RunFeed accepts connections, pushes each new trade to them and lets
 * them read and write. The two sides share just the tokens, which don't change after construction,
 * so no lock is needed.
 */
#include "server/market/market_server.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <list>
#include <stdexcept>
#include <utility>
#include <vector>

#include "server/market/feed_connection.h"
#include "server/market/quotes.h"
#include "server/market/reports.h"

namespace quorli {
namespace {

constexpr char kJson[] = "application/json; charset=utf-8";
constexpr int kUnauthorized = 401, kNotFound = 404;
constexpr int kMaxRows = 999;
constexpr size_t kMaxForm = 4096;

// The reports about one listing. A "*" in the path stands for its code.
const struct {
  std::string path;
  // Plain function pointers, so the lambdas below can't capture anything. Reports without rows to
  // count ignore the last argument.
  std::string (*write)(const Listing& listing, MarketMoment now, int count);
} kReports[] = {
    {"reports/BU1-10001a/*",
     [](auto& listing, auto now, int count) {
       return WriteChartReport(listing, ReportPeriod::kDay, now.day, count);
     }},
    {"reports/weeks/*",
     [](auto& listing, auto now, int count) {
       return WriteChartReport(listing, ReportPeriod::kWeek, now.day, count);
     }},
    {"reports/months/*",
     [](auto& listing, auto now, int count) {
       return WriteChartReport(listing, ReportPeriod::kMonth, now.day, count);
     }},
    {"reports/BU1-10002a/*",
     [](auto& listing, auto now, int count) {
       return WriteInvestorReport(listing, now.day, count);
     }},
    {"reports/calendar/*",
     [](auto& listing, auto now, int) { return WriteCalendar(listing, now.day); }},
    {"realtime/*/matches",
     [](auto& listing, auto now, int) { return WriteTradeHistory(listing, now); }},
    {"realtime/*/totals",
     [](auto& listing, auto now, int) { return WriteTradeTotals(listing, now); }},
};

int GetMillisecondsToNextTrade() {
  constexpr int kInterval = 1000 * kSecondsBetweenTrades;
  constexpr int kSlack = 15;  // the clock of whole seconds is a coarser one
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  // Trades fall on even seconds, and the result is between 1 and 2000. At 1,990 ms into an
  // interval it is 2000 - 1975 = 25, so the thread wakes 15 ms after the trade. Without the slack
  // it could wake while time() still shows the old second, and the push would come a whole
  // interval late.
  return kInterval - static_cast<int>((now / std::chrono::milliseconds(1) - kSlack) % kInterval);
}

}  // namespace

MarketServer::MarketServer(httplib::Server& web, int feed_port, std::string secret)
    : secret_(std::move(secret)) {
  AddReports(web);
  Listen(feed_port);
  // Comes last, since the thread uses the socket that Listen opens.
  thread_ = std::thread(&MarketServer::RunFeed, this);
}

MarketServer::~MarketServer() {
  // Set before the shutdown, so that the woken thread sees it and leaves its loop.
  is_ending_ = true;
  shutdown(listener_, SHUT_RDWR);  // wakes the thread
  thread_.join();
  // Closed after the join, or the thread could still poll a number that the system has given to
  // another file.
  close(listener_);
}

void MarketServer::AddReports(httplib::Server& web) {
  const std::string root = kMarketPath;
  web.Post(root + "auth/token", [this](const httplib::Request& request, auto& response,
                                       const httplib::ContentReader& read) {
    std::string body;
    httplib::Params form;
    const auto append = [&](const char* data, size_t size) {
      // Returning false stops the reading. A body of more than 4096 bytes thus leaves the form
      // empty, and the answer is 401.
      return body.append(data, size).size() <= kMaxForm;
    };
    if (!request.is_multipart_form_data() && read(append))
      httplib::detail::parse_query_text(body, form);
    const auto id = form.find("appId"), secret = form.find("appSecret");
    const bool is_known = id != form.end() && id->second == kMarketAppId && secret != form.end() &&
                          IsSameSecret(secret->second, secret_);
    if (!is_known) response.status = kUnauthorized;
    // A token consists of digits, a dash and hex digits, so it needs no escaping in JSON.
    if (is_known) response.set_content(R"({"token":")" + tokens_.Issue() + "\"}", kJson);
  });

  // Sets the status itself when it refuses, so a handler just has to return.
  const auto admit = [this](const httplib::Request& request, httplib::Response& response) {
    constexpr std::string_view kBearer = "Bearer ";
    const std::string header = request.get_header_value("Authorization");
    if (header.starts_with(kBearer) && tokens_.IsValid(header.substr(kBearer.size()))) return true;
    response.status = kUnauthorized;
    return false;
  };
  web.Get(root + "reports/stocks", [=](const auto& request, auto& response) {
    if (admit(request, response)) response.set_content(WriteStockList(), kJson);
  });
  for (const auto& report : kReports) {
    std::string pattern = root + report.path;
    pattern.replace(pattern.find('*'), 1, R"((\w{1,10}))");
    // Copies the report and admit, since the handler outlives this method.
    web.Get(pattern, [=](const httplib::Request& request, httplib::Response& response) {
      if (!admit(request, response)) return;
      const Listing* const listing = FindListing(request.matches[1].str());
      // A missing count or one that isn't a number reads as 0 and gives one row; 5000 gives 999.
      const int count =
          std::clamp(std::atoi(request.get_param_value("count").c_str()), 1, kMaxRows);
      if (!listing) response.status = kNotFound;
      if (listing) response.set_content(report.write(*listing, MarketMoment::Now(), count), kJson);
    });
  }
}

void MarketServer::Listen(int port) {
  listener_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  const int on = 1;
  // Lets a restarted server have its old port again while connections of the last run are still
  // fading out in the system.
  setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  // Accepted sockets inherit this on Linux, so small frames leave without delay.
  setsockopt(listener_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
  auto* const name = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  const bool is_free = bind(listener_, name, size) == 0;
  // With port 0 the second bind takes any free port. If the first one succeeded, getsockname fills
  // in the real port again.
  address.sin_port = 0;
  if ((!is_free && bind(listener_, name, size) != 0) || listen(listener_, 128) != 0 ||
      getsockname(listener_, name, &size) != 0) {
    throw std::runtime_error("Can't listen for the quote feed");
  }
  feed_port_ = ntohs(address.sin_port);
}

void MarketServer::RunFeed() {
  // A list, because connections must keep their addresses while others come and go.
  std::list<FeedConnection> connections;
  MarketMoment pushed = MarketMoment::Now();
  while (!is_ending_) {
    std::vector<pollfd> waits{{listener_, POLLIN, 0}};
    for (const FeedConnection& connection : connections) {
      // Asking for POLLOUT with nothing to send would make poll return at once, over and over.
      const short events = connection.WantsToWrite() ? POLLIN | POLLOUT : POLLIN;
      waits.push_back({connection.socket(), events, 0});
    }
    // The results aren't looked at: no socket blocks, so each is simply tried. Without clients
    // there is nothing to push, and the thread sleeps until one connects or the server ends.
    poll(waits.data(), waits.size(), connections.empty() ? -1 : GetMillisecondsToNextTrade());

    for (int socket;
         (socket = accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;) {
      connections.emplace_back(socket, tokens_);
    }
    const MarketMoment now = MarketMoment::Now();
    // Other events wake the thread too, so it pushes just when the trade has changed. After a
    // delay of several trades, clients get the latest one alone.
    if (std::exchange(pushed, now) != now) {
      FeedConnection::Updates updates;
      for (FeedConnection& connection : connections) connection.Push(now, &updates);
    }
    // Follows the push, so that its messages leave in the same round. Removing a connection closes
    // its socket.
    connections.remove_if([=](FeedConnection& connection) { return !connection.Serve(now); });
  }
}

}  // namespace quorli
