/*
 * Runs HTTPConnectionImp against real servers on this computer: an httplib server shared by the
 * fixture, RawServer for answers written byte by byte, and a few special ones. Requests are
 * submitted to a connection, carried out on other threads and reported through a callback, which
 * Send turns into a future and Fetch waits for. What a callback or handler has written may be read
 * once that future is ready. The tests cover complete and broken answers, limits, cancelling,
 * queues, rewriting, files, certificates and what requests from others may reach.
 */
#include "platform/linux/http/http_connection_imp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <httplib.h>

#include <filesystem>
#include <future>
#include <set>
#include <thread>

#include "kit/base/debug_log.h"
#include "platform/linux/http/private_network.h"
#include "tests/platform/linux/raw_server.h"
#include "tests/platform/linux/test_certificate.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/chat_server.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using Status = HTTPRequest::Status;

RefPtr<HTTPRequest> Get(const std::string& url) {
  return MakeRef<HTTPRequest>(url, HTTPRequest::Method::kGet);
}

class HTTPConnectionTest : public testing::Test {
 protected:
  HTTPConnectionTest() {
    server_.Get("/hello", [](const httplib::Request&, httplib::Response& response) {
      response.set_content("hello", "text/plain");
    });
    // Holds its request open until the destructor sets release_, so a client sees a server that
    // has accepted but never answers.
    server_.Get("/silent", [this](const httplib::Request&, httplib::Response&) {
      ++silent_requests_;
      released_.wait();
    });
    // The system picks a free port, which is known before the server listens, so no fixed port can
    // be taken already.
    port_ = server_.bind_to_any_port("127.0.0.1");
    server_thread_ = std::thread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();  // it can't be stopped before
    scheduler_.Start(5);
  }

  // The order matters. The scheduler stops first so that no request is carried out any more, and
  // the silent handlers are released before the join, because the server's thread can't end while
  // they wait.
  ~HTTPConnectionTest() override {
    scheduler_.Stop();
    connections_.clear();  // the server would wait for its open connections
    release_.set_value();
    server_.stop();
    server_thread_.join();
  }

  std::string Address(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
  }

  HTTPConnectionImp& Connect(HTTPOptions options = {}) {
    // Held by pointer, so that references given out earlier, connection_ among them, stay valid
    // when the vector grows.
    connections_.push_back(std::make_unique<HTTPConnectionImp>(std::move(options)));
    connections_.back()->SetScheduler(scheduler_);
    return *connections_.back();
  }

  // The status that the callback saw.
  static std::future<Status> Send(HTTPConnection& connection, const RefPtr<HTTPRequest>& request) {
    auto status = std::make_shared<std::promise<Status>>();  // throws when it is set twice
    // The callback shares the promise, because it may run after Send has returned.
    request->SetCallback([status](HTTPRequest& r) { status->set_value(r.status()); });
    EXPECT_TRUE(connection.Submit(request));
    return status->get_future();
  }
  // Blocks until the callback has run, so by then the request has its final status, code and
  // reply.
  Status Fetch(const RefPtr<HTTPRequest>& request) { return Send(connection_, request).get(); }

  // Has no time limit: if too few requests arrive, the test hangs here.
  void WaitForSilentRequests(int count) {
    while (silent_requests_ < count) std::this_thread::yield();
  }

  httplib::Server server_;
  int port_ = 0;
  std::thread server_thread_;
  std::atomic<int> silent_requests_ = 0;
  std::promise<void> release_;
  // Shared, since many handlers wait for the one promise. It is made from release_ and must be
  // declared after it.
  std::shared_future<void> released_ = release_.get_future().share();

  TaskScheduler scheduler_;
  TemporaryFolder folder_;
  std::vector<std::unique_ptr<HTTPConnectionImp>> connections_;
  // Calls Connect while the members are being built, so scheduler_ and connections_ must be
  // declared above it. It is also why the scheduler is set before the constructor's body starts
  // it.
  HTTPConnectionImp& connection_ = Connect();
};

TEST_F(HTTPConnectionTest, PostsAFormWithItsHeaders) {
  httplib::Request seen;
  server_.Post("/form",
               [&](const httplib::Request& request, httplib::Response&) { seen = request; });
  const auto request = MakeRef<HTTPRequest>(Address("/form"));
  request->SetParam("b", "1+1 = 2");
  request->SetParam("a", "中文");
  // One line ends in CR LF and the other in LF alone; both must arrive as headers of their own.
  request->header_text = "X-One: 1\r\nX-Two: 2\n";
  EXPECT_EQ(Fetch(request), Status::kDone);
  EXPECT_EQ(seen.body, "b=1%2B1%20%3D%202&a=%E4%B8%AD%E6%96%87");
  EXPECT_EQ(seen.get_header_value("Content-Type"), "application/x-www-form-urlencoded");
  EXPECT_EQ(seen.get_header_value("X-One") + seen.get_header_value("X-Two"), "12");
  // This header would ask the server to agree before the body is sent, which costs a wait when the
  // server doesn't reply to it.
  EXPECT_FALSE(seen.has_header("Expect"));
  EXPECT_THAT(seen.get_header_value("User-Agent"), testing::StartsWith("Quorli/"));
}

TEST_F(HTTPConnectionTest, UploadsAFileAndReportsProgress) {
  std::string content(3 << 20, '\0');
  // Varied bytes with many zeros among them: 0 up to i = 11, then 1 from i = 12, as 144 >> 7 is 1.
  for (size_t i = 0; i < content.size(); ++i) content[i] = i * i >> 7;
  httplib::Request seen;
  server_.Post("/upload",
               [&](const httplib::Request& request, httplib::Response&) { seen = request; });

  const auto request = MakeRef<HTTPRequest>(Address("/upload"));
  request->SetParam("uid", "42");
  request->AddFile("image", folder_.Write("a.png", content));
  std::vector<int64_t> reports;
  int64_t total = 0;
  request->SetUploadProgressCallback([&](HTTPRequest&, int64_t sent, int64_t all) {
    reports.push_back(sent);
    total = all;
  });
  EXPECT_EQ(Fetch(request), Status::kDone);
  EXPECT_EQ(seen.get_file_value("uid").content, "42");
  EXPECT_EQ(seen.get_file_value("image").filename, "file.png");
  EXPECT_TRUE(seen.get_file_value("image").content == content);
  // Progress may repeat a number but never goes back, and the last report equals the total.
  EXPECT_TRUE(std::ranges::is_sorted(reports));
  ASSERT_FALSE(reports.empty());
  EXPECT_EQ(reports.back(), total);
  // The total counts the whole body with its boundaries, headers and the uid, so it is more than
  // the 3 MiB of the file.
  EXPECT_GT(total, 3 << 20);
}

TEST_F(HTTPConnectionTest, BodyFollowsARedirect) {
  server_.Post("/old", [](const httplib::Request&, httplib::Response& response) {
    // 307 keeps the method and the body, so the client has to send the body a second time from its
    // start.
    response.set_redirect("/new", 307);
  });
  server_.Post("/new", [](const httplib::Request& request, httplib::Response& response) {
    response.set_content(request.body, "text/plain");
  });
  const auto request = MakeRef<HTTPRequest>(Address("/old"));
  request->SetParam("text", "moved");
  EXPECT_EQ(Fetch(request), Status::kDone);
  EXPECT_EQ(request->reply, "text=moved");
}

// A status of 200 isn't enough: the answer must also be complete. Fewer bytes than announced, or
// chunks without the closing one, fail but leave what came in the reply. Without a length the end
// of the connection ends the answer. Replies above the limit of 1000 bytes leave nothing, whether
// the 2000 were announced or not. The redirect to "/" gets the same redirect again and again until
// the client gives up, and one to a file address isn't followed.
TEST_F(HTTPConnectionTest, OnlyAWholeAnswerWith200IsDone) {
  const std::string ok = "HTTP/1.1 200 OK\r\n";
  struct {
    std::string answer;
    Status status;
    int code;
    std::string reply;
  } const cases[] = {
      {ok + "Content-Length: 4\r\n\r\nfour", Status::kDone, 200, "four"},
      {ok + "Content-Length: 4\r\n\r\nfour and more", Status::kDone, 200, "four"},
      {ok + "Content-Length: 40\r\n\r\nfour", Status::kFailed, 200, "four"},
      {ok + "Transfer-Encoding: chunked\r\n\r\n4\r\nfour\r\n", Status::kFailed, 200, "four"},
      {ok + "\r\nuntil the end", Status::kDone, 200, "until the end"},
      {ok + "Content-Length: 2000\r\n\r\nfour", Status::kFailed, 200, ""},
      {ok + "\r\n" + std::string(2000, 'x'), Status::kFailed, 200, ""},
      {"HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nnone", Status::kFailed, 404, "none"},
      {"HTTP/1.1 500 Oh\r\nContent-Length: 2\r\n\r\noh", Status::kFailed, 500, "oh"},
      {"HTTP/1.1 302 Found\r\nLocation: /\r\n\r\n", Status::kFailed, 302, ""},
      {"HTTP/1.1 302 Found\r\nLocation: file:///etc/hostname\r\n\r\n", Status::kFailed, 302, ""},
      {"nonsense\r\n\r\n", Status::kFailed, 0, ""},
      {"", Status::kFailed, 0, ""},
  };
  for (const auto& c : cases) {
    const RawServer server(c.answer);
    const auto request = Get(server.address());
    request->max_reply_size = 1000;
    EXPECT_EQ(Fetch(request), c.status) << c.answer;
    EXPECT_EQ(request->http_code, c.code) << c.answer;
    EXPECT_EQ(request->reply, c.reply) << c.answer;
  }
}

// The limit itself is still allowed: 2000 bytes pass with 2000 and fail with 1999, leaving no
// file. The server announces no length, so the size shows only while the bytes arrive.
TEST_F(HTTPConnectionTest, AFileHasAnEnd) {
  const TemporaryFolder folder;
  const RawServer server("HTTP/1.1 200 OK\r\n\r\n" + std::string(2000, 'x'));
  for (const int most : {1999, 2000}) {
    const auto request = Get(server.address());
    request->output_path = folder / "file";
    request->max_file_size = most;
    EXPECT_EQ(Fetch(request) == Status::kDone, most == 2000);
    EXPECT_EQ(std::filesystem::exists(request->output_path), most == 2000);
  }
}

TEST_F(HTTPConnectionTest, FailsWithoutAServer) {
  for (const char* url :
       {"http://127.0.0.1:1/", "", "no address", "file:///etc/hostname", "http://host.invalid/"}) {
    const auto request = Get(url);
    EXPECT_EQ(Fetch(request), Status::kFailed) << url;
    // The code stays 0 when no server has answered, which sets these failures apart from a bad
    // status.
    EXPECT_EQ(request->http_code, 0);
  }
}

TEST_F(HTTPConnectionTest, GivesUpASilentServer) {
  const auto request = Get(Address("/silent"));
  request->patience = std::chrono::seconds(1);
  EXPECT_EQ(Fetch(request), Status::kFailed);
}

// Patience is for silence, not for the whole transfer. At 25 milliseconds for each piece, one
// second is over after 40 pieces, yet the upload may go on as long as bytes move.
TEST_F(HTTPConnectionTest, ASlowLineIsNoDeadOne) {
  server_.Post("/upload",
               [](const httplib::Request&, httplib::Response&, const httplib::ContentReader& read) {
                 const auto take_slowly = [](const char*, size_t) {
                   std::this_thread::sleep_for(std::chrono::milliseconds(25));
                   return true;
                 };
                 read([](const httplib::MultipartFormData&) { return true; }, take_slowly);
               });
  const auto request = MakeRef<HTTPRequest>(Address("/upload"));
  request->patience = std::chrono::seconds(1);
  request->AddFileContent("photo", "photo.jpg", std::string(1'500'000, 'x'));
  EXPECT_EQ(Fetch(request), Status::kDone);
}

// What is fetched by the way waits for its like, and nobody else does.
TEST_F(HTTPConnectionTest, SilentRequestsHoldUpOnlyTheirLike) {
  std::vector<RefPtr<HTTPRequest>> requests;
  std::vector<std::future<Status>> ends;
  for (int i = 0; i < 8; ++i) {
    requests.push_back(Get(Address("/silent")));
    requests.back()->in_background = true;
    ends.push_back(Send(connection_, requests.back()));
  }
  // Six of the eight background requests reach the server at once and two wait in line. A request
  // that isn't in the background gets through all the same.
  WaitForSilentRequests(6);
  EXPECT_EQ(Fetch(Get(Address("/hello"))), Status::kDone);

  // The first is under way, so its end is awaited through the future. The last is still in line
  // and has its status as soon as Cancel returns.
  connection_.Cancel(*requests[0]);
  connection_.Cancel(*requests[7]);
  EXPECT_EQ(requests[7]->status(), Status::kCancelled);
  EXPECT_EQ(ends[0].get(), Status::kCancelled);
  // The place of the first goes to the seventh, requests[6]. The eighth never reaches the server,
  // so the count stays at 7 to the end.
  WaitForSilentRequests(7);
  connection_.CancelAll();
  for (int i = 1; i < 8; ++i) EXPECT_EQ(ends[i].get(), Status::kCancelled);
  EXPECT_EQ(silent_requests_, 7);
}

TEST_F(HTTPConnectionTest, ASilentServerHoldsUpNoOther) {
  const ChatServer silent;  // accepts nobody
  std::vector<std::future<Status>> ends;
  // All 40 go to the same host, and the request to the other server must not wait behind them.
  for (int i = 0; i < 40; ++i) ends.push_back(Send(connection_, Get("http://" + silent.host())));
  EXPECT_EQ(Fetch(Get(Address("/hello"))), Status::kDone);
  connection_.CancelAll();
  for (auto& end : ends) EXPECT_EQ(end.get(), Status::kCancelled);
}

// Anybody can send pictures that lie there.
TEST_F(HTTPConnectionTest, TheWebHoldsUpNothingOfTheServices) {
  const ChatServer silent;
  // The proxy leads all the pictures to the silent server without looking up their names. The
  // names differ, so a limit for each host alone would not hold them back.
  setenv("http_proxy", silent.host().c_str(), 1);
  std::vector<std::future<Status>> ends;
  for (int i = 0; i < 30; ++i) {
    const auto picture = Get("http://" + std::to_string(i) + ".example.org/picture");
    picture->in_background = picture->is_from_others = true;
    ends.push_back(Send(connection_, picture));
  }
  const auto news = Get(Address("/hello"));
  // In the background like the pictures, but not from others, so it must not queue up behind them.
  news->in_background = true;
  EXPECT_EQ(Fetch(news), Status::kDone);
  connection_.CancelAll();
  for (auto& end : ends) EXPECT_EQ(end.get(), Status::kCancelled);
  // The environment belongs to the whole process, and later tests would use the proxy too.
  unsetenv("http_proxy");
}

TEST_F(HTTPConnectionTest, CancelAfterTheEndChangesNothing) {
  const auto request = Get(Address("/hello"));
  std::promise<Status> status;
  request->SetCallback([&](HTTPRequest& r) {
    // Cancels from within the callback, when the request is already done: neither its status nor
    // its reply may change, and the call must not block.
    connection_.Cancel(r);
    status.set_value(r.status());
  });
  connection_.Submit(request);
  EXPECT_EQ(status.get_future().get(), Status::kDone);
  EXPECT_EQ(request->reply, "hello");
}

TEST_F(HTTPConnectionTest, LogKeepsSecrets) {
  std::string log;
  SetDebugLogSink([&](std::string_view line) { log += line; });
  const std::string host = "127.0.0.1:" + std::to_string(port_);
  // Puts the secret into each place that could reach the log: user part, query, fragment,
  // parameter and header. Only scheme, host, port and path may be written. No handler serves that
  // path, hence the 404.
  const auto request = Get("http://user:secret@" + host + "/a path?key=secret#secret");
  request->SetParam("otp", "secret");
  request->header_text = "Authorization: secret";
  EXPECT_EQ(Fetch(request), Status::kFailed);
  // The sink refers to the local string, so it has to go before the test ends.
  SetDebugLogSink(nullptr);
  EXPECT_THAT(log, testing::HasSubstr("http://" + host + "/a path: HTTP 404"));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("secret")));
}

TEST_F(HTTPConnectionTest, EachOfManyRequestsIsCalledBackOnce) {
  std::vector<std::future<Status>> ends;
  for (int i = 0; i < 40; ++i) ends.push_back(Send(connection_, Get(Address("/hello"))));
  for (auto& end : ends) EXPECT_EQ(end.get(), Status::kDone);
}

TEST_F(HTTPConnectionTest, RefusesWhatItCantSend) {
  const auto pending = Get(Address("/silent"));
  auto end = Send(connection_, pending);
  // A request that is pending can't be submitted again. It keeps its one callback, which the
  // cancel below still brings.
  EXPECT_FALSE(connection_.Submit(pending));
  connection_.CancelAll();
  end.get();

  // Once the scheduler has stopped, Submit refuses and must not call back, or the caller would
  // hear of the failure twice. The destructor stops the scheduler once more, so a second Stop has
  // to be harmless.
  scheduler_.Stop();
  const auto late = Get(Address("/hello"));
  late->SetCallback([](HTTPRequest&) { ADD_FAILURE(); });
  EXPECT_FALSE(connection_.Submit(late));
  EXPECT_FALSE(late->IsPending());
}

TEST_F(HTTPConnectionTest, KeepsConnectionsOpen) {
  std::set<int> ports;
  server_.Get("/port", [&](const httplib::Request& request, httplib::Response&) {
    // The client's port stays the same only while the same connection is used, so one port for
    // four requests means one connection.
    ports.insert(request.remote_port);
  });
  for (int i = 0; i < 4; ++i) EXPECT_EQ(Fetch(Get(Address("/port"))), Status::kDone);
  EXPECT_EQ(ports.size(), 1u);
}

TEST_F(HTTPConnectionTest, RewritesAddresses) {
  connection_.SetRewrite("http://api.invalid/", "http://wrong.invalid/");
  connection_.SetRewrite("http://api.invalid/", Address("/"));
  EXPECT_EQ(Fetch(Get("http://api.invalid/hello")), Status::kDone);

  std::string url = "http://other.invalid/";
  // Without a match it returns false and leaves the address untouched.
  EXPECT_FALSE(connection_.RewriteUrl(&url));
  EXPECT_EQ(url, "http://other.invalid/");
}

TEST_F(HTTPConnectionTest, OthersReachOnlyOpenServicesOfThisComputer) {
  WebSite closed;
  const std::string picture = closed.Add("/picture", "secret");
  // An open server that leads on to the closed one, so the check has to hold for each redirect and
  // not just for the first address.
  server_.Get("/away", [&](const httplib::Request&, httplib::Response& response) {
    response.set_redirect(picture);
  });
  const auto fetch = [this](const std::string& address) {
    const auto request = Get(address);
    request->is_from_others = true;
    return Fetch(request);
  };
  // Opens the server as a whole: "/hello" is reached although the path given here is another.
  LetOthersUse(Address("/upload/"));
  EXPECT_EQ(fetch(Address("/hello")), Status::kDone);
  // Everything from the port on, such as ":45123/picture", to be put behind other spellings of
  // this computer.
  const std::string end = picture.substr(picture.rfind(':'));
  // The spellings are a name, a short number, a hexadecimal one and an IPv4 address inside IPv6.
  // The last starts with the open server's address and has a backslash and an at sign after it, so
  // that two parsers could disagree about the host.
  for (const std::string& address :
       {picture, Address("/away"), "http://localhost" + end, "http://0" + end, "0x7f.1" + end,
        "http://[::ffff:127.0.0.1]" + end, Address("\\@127.0.0.1" + end)}) {
    EXPECT_EQ(fetch(address), Status::kFailed) << address;
  }
  // A failed status alone could come after the visit. No visit may have happened at all.
  EXPECT_EQ(closed.CountVisits("/picture"), 0);
}

TEST_F(HTTPConnectionTest, OutputFileArrivesWholeOrNotAtAll) {
  const std::string ok = "HTTP/1.1 200 OK\r\n";
  struct {
    std::string answer;
    std::string file;
    std::string reply;
  } const cases[] = {
      {ok + "Content-Length: 40\r\n\r\nnew", "old", ""},
      {"HTTP/1.1 500 Oh\r\nContent-Length: 2\r\n\r\noh", "old", "oh"},
      {"", "old", ""},
      {ok + "Content-Length: 3\r\n\r\nnew", "new", ""},
      {ok + "Content-Length: 0\r\n\r\n", "", ""},
  };
  folder_.Write("picture", "old");
  for (const auto& c : cases) {
    const RawServer server(c.answer);
    const auto request = Get(server.address());
    request->output_path = folder_ / "picture";
    Fetch(request);
    EXPECT_EQ(folder_.Read("picture"), c.file) << c.answer;
    EXPECT_EQ(request->reply, c.reply) << c.answer;
  }
  const std::filesystem::directory_iterator files(folder_.path());
  // Nothing but the picture may remain, so a partly written file must not be left beside it.
  EXPECT_EQ(std::distance(begin(files), end(files)), 1);
}

TEST_F(HTTPConnectionTest, TrustsOnlyKnownCertificates) {
  const TestCertificate certificate;
  httplib::SSLServer server(certificate.certificate(), certificate.key());
  // Closes each connection after one request. Otherwise the trusting connection, which lives until
  // the fixture ends, could keep the server's thread busy at the join below.
  server.set_keep_alive_max_count(1);
  server.Get("/hello", [](const httplib::Request&, httplib::Response& response) {
    response.set_content("secret", "text/plain");
  });
  server.Get("/down", [&](const httplib::Request&, httplib::Response& response) {
    response.set_redirect(Address("/hello"));
  });
  const std::string address =
      "https://127.0.0.1:" + std::to_string(server.bind_to_any_port("127.0.0.1"));
  std::thread thread([&] { server.listen_after_bind(); });

  const auto distrusted = Get(address + "/hello");
  EXPECT_EQ(Fetch(distrusted), Status::kFailed);
  EXPECT_EQ(distrusted->fault, HTTPRequest::Fault::kCertificate);
  // The port speaks plain HTTP, so the handshake fails.
  EXPECT_EQ(Fetch(Get("https://127.0.0.1:" + std::to_string(port_) + "/hello")), Status::kFailed);

  HTTPOptions options;
  options.ca_file = folder_ / "ca.pem";
  // The server's own certificate serves as the list of known ones. The options go to the
  // constructor, so this takes a second connection.
  certificate.Save(options.ca_file);
  HTTPConnectionImp& trusting = Connect(options);
  const auto request = Get(address + "/hello");
  EXPECT_EQ(Send(trusting, request).get(), Status::kDone);
  EXPECT_EQ(request->reply, "secret");
  // What is posted doesn't survive the usual redirect into one.
  server_.Post("/hello", [&](const httplib::Request&, httplib::Response& response) {
    response.set_redirect(address + "/hello", 301);
  });
  const auto post = MakeRef<HTTPRequest>(Address("/hello"));
  Send(trusting, post).get();
  // A 301 usually turns a POST into a GET and drops its body. The fault tells the caller that the
  // address itself has to begin with https.
  EXPECT_EQ(post->fault, HTTPRequest::Fault::kNeedsHttps);
  // A redirect must not lead out of the secure connection.
  EXPECT_EQ(Send(trusting, Get(address + "/down")).get(), Status::kFailed);

  server.stop();
  thread.join();
}

}  // namespace
}  // namespace quorli
