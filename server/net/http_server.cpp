/*
 * Listens on this machine only and turns HTTP requests into calls of the backend. The constructor
 * binds the port, Start adds the routes and the thread that accepts connections, and Stop ends
 * that thread. Requests run on a pool of threads, and RefuseBadRequests sees them before their
 * routes do. Calls and uploads read the body piece by piece, so that files go straight to the
 * disk, where they vanish with their IncomingFile unless they have been moved.
 */
#include "server/net/http_server.h"

#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <stdexcept>

#include "kit/base/digest.h"
#include "kit/base/value_text.h"
#include "platform/web_address.h"
#include "server/files.h"
#include "server/net/gifs.h"
#include "server/net/live_stream.h"
#include "server/net/pages.h"

namespace quorli {
namespace {

constexpr char kRoot[] = "/QuorleApi2.0/";
constexpr char kHost[] = "127.0.0.1";
constexpr size_t kMaxForm = 2 << 20;
constexpr char kJson[] = "application/json; charset=utf-8";

std::atomic<bool> g_is_ending = false;

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using FilePointer = std::unique_ptr<std::FILE, CloseFile>;

std::string HttpDate(std::time_t moment) {
  std::tm time{};
  gmtime_r(&moment, &time);
  char text[40];
  std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S GMT", &time);
  return text;
}

// A web site whose name suddenly leads to this machine could use a visitor's browser to act here.
// The browser still says that name.
bool IsMeant(std::string host) {
  // Cuts off the port: "localhost:8080" becomes "localhost". In "[::1]" the last colon has a
  // bracket behind it and so belongs to the address, while "[::1]:8080" loses its last five
  // characters.
  const size_t colon = host.rfind(':');
  if (colon != host.npos && host.find(']', colon) == host.npos) host.resize(colon);
  const char* const name = std::getenv("QUORLI_SERVER_NAME");
  // An empty name passes. That lets in clients other than browsers, which send no Origin with a
  // POST.
  return host.empty() || host == kHost || host == "localhost" || host == "[::1]" ||
         (name && host == name);
}

httplib::Server::HandlerResponse RefuseBadRequests(const httplib::Request& request,
                                                   httplib::Response& response) {
  // The site whose form was sent: "https://name".
  const std::string origin = request.get_header_value("Origin");
  // Without "//" find returns npos, and npos + 2 wraps round to 1. So an absent Origin stays empty
  // and passes, while "null", which browsers send for a hidden origin, becomes "ull" and is
  // refused for a POST.
  const std::string sender = origin.substr(std::min(origin.find("//") + 2, origin.size()));
  if (!IsMeant(request.get_header_value("Host"))) {
    response.status = 421;
  } else if (request.method == "POST" && !IsMeant(sender)) {
    response.status = 403;
  } else if (request.method != "GET" && request.method != "HEAD" && request.method != "POST") {
    response.status = 405;
  } else if (request.has_header("Content-Encoding")) {
    // The library would inflate the body into memory before it looks for a route.
    response.status = 415;
  } else {
    return httplib::Server::HandlerResponse::Unhandled;
  }
  return httplib::Server::HandlerResponse::Handled;
}

// Uploads leave a rest of the disk for what people say and buy.
bool HasRoom(const std::string& path) {
  std::error_code failure;
  const std::filesystem::space_info disk = std::filesystem::space(path, failure);
  // The rest is a twentieth of the disk, but at most 100 MiB, which is reached at 2000 MiB: a disk
  // of 1000 MiB keeps 50. If the disk can't be asked, it counts as full.
  return !failure && disk.available > std::min<uintmax_t>(disk.capacity / 20, 100 << 20);
}

// A temporary file that receives an upload, unless the server ends meanwhile. It is deleted unless
// it has been moved.
class IncomingFile {
 public:
  // The random name and the "x", which fails if the file exists, keep two uploads from writing to
  // one file. path_ must be declared before file_, since members are initialized in that order. A
  // file that couldn't be opened shows at the first Append.
  explicit IncomingFile(const std::string& folder)
      : path_(folder + "/incoming/" + Base64UrlEncode(RandomBytes(12))),
        file_(std::fopen(path_.c_str(), "wbx")) {}
  ~IncomingFile() {
    std::error_code missing;
    std::filesystem::remove(path_, missing);
  }

  bool Append(std::string_view data) {
    // Counted even if the piece is refused, so that size() tells afterwards that a file was too
    // large.
    size_ += static_cast<int64_t>(data.size());
    return file_ && !g_is_ending && size_ <= kMaxFileSize && HasRoom(path_) &&
           std::fwrite(data.data(), 1, data.size(), file_.get()) == data.size();
  }
  // Closes the file and cuts `surplus` bytes off its end.
  bool Finish(int64_t surplus = 0) {
    // Writes out what is still buffered, so that the file has its full length before it is cut.
    file_.reset();
    size_ -= surplus;
    std::error_code failure;
    if (size_ < 0) return false;
    if (surplus > 0) std::filesystem::resize_file(path_, size_, failure);
    return !failure;
  }
  // Clients send a file again by themselves when the line was silent halfway. On a full disk that
  // would go on for ever.
  bool MayComeAgain() const { return HasRoom(path_); }

  const std::string& path() const { return path_; }
  int64_t size() const { return size_; }

 private:
  const std::string path_;
  FilePointer file_;
  int64_t size_ = 0;
};

// In the order in which they came: the checksum depends on it.
Parameters ParseForm(std::string text) {
  // Before decoding, so that a plus sign sent as "%2B" survives.
  std::ranges::replace(text, '+', ' ');
  Parameters parameters;
  std::string_view form = text;
  while (!form.empty()) {
    const std::string_view field = form.substr(0, form.find('&'));
    form.remove_prefix(std::min(field.size() + 1, form.size()));
    // A field without "=" gets an empty value: "a=1&b" gives a with 1 and b with nothing. The
    // minimums keep npos and the last field from reaching beyond the text.
    const size_t equals = std::min(field.find('='), field.size());
    parameters.emplace_back(UrlDecode(field.substr(0, equals)),
                            UrlDecode(field.substr(std::min(equals + 1, field.size()))));
  }
  return parameters;
}

bool IsCallKey(std::string_view text) {
  return text.size() == 32 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

// A form with files, which go to the disk as they come.
struct Form {
  Parameters parameters;
  // An index means the same file here and in uploaded. This list owns the temporary files, so the
  // form has to live until the backend has taken what it keeps.
  std::vector<std::unique_ptr<IncomingFile>> files;
  std::vector<UploadedFile> uploaded;
};

// Clients send the session before the files, and only members' files are kept.
bool ReadMultipart(const httplib::ContentReader& read, Backend& backend, Form* form) {
  constexpr int kMaxParts = 100;
  int parts = 0;
  bool is_file = false, is_kept = false;
  size_t text_size = 0;
  int64_t file_size = 0;
  const bool is_read = read(
      [&](const httplib::MultipartFormData& part) {
        is_file = !part.filename.empty();
        if (!is_file) {
          form->parameters.emplace_back(part.name, "");
        } else if (is_kept = backend.MaySendFiles(form->parameters); is_kept) {
          form->files.push_back(std::make_unique<IncomingFile>(backend.services().folder));
          form->uploaded.push_back({part.name, part.filename, form->files.back()->path()});
        }
        return ++parts <= kMaxParts;
      },
      [&](const char* data, size_t size) {
        if (is_file) {
          // Files of strangers are read and dropped, but they count as well. The limit holds for
          // all files of a form together.
          file_size += static_cast<int64_t>(size);
          return file_size <= kMaxFileSize &&
                 (!is_kept || form->files.back()->Append({data, size}));
        }
        text_size += size;
        form->parameters.back().second.append(data, size);
        return text_size <= kMaxForm;
      });
  if (!is_read) return false;
  for (size_t i = 0; i < form->files.size(); ++i) {
    if (!form->files[i]->Finish()) return false;
    form->uploaded[i].size = form->files[i]->size();
  }
  return true;
}

}  // namespace

HttpServer::HttpServer(int port) {
  constexpr size_t kThreads = 64;   // the library's own 8 are held up by slow films
  constexpr int kMostSilence = 20;  // seconds
  server_.new_task_queue = [] { return new httplib::ThreadPool(kThreads); };
  server_.set_keep_alive_max_count(1);  // another request might never come, and keeps a thread
  server_.set_read_timeout(kMostSilence);
  server_.set_write_timeout(kMostSilence);
  server_.set_pre_routing_handler(RefuseBadRequests);
  int listener = -1;
  // Called while binding, so the reference to the local variable holds. If the wanted port is
  // taken, the second attempt brings another socket, and the last one counts.
  server_.set_socket_options([&](socket_t socket) {
    // Not what the library does by itself: that would let two servers share a port.
    const int on = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    listener = socket;
  });
  server_.set_tcp_nodelay(true);
  const bool is_free = port > 0 && server_.bind_to_port(kHost, port);
  // Without a wanted port, or if it is taken, the system chooses one. port_ holds the real one,
  // from which address() is made.
  port_ = is_free ? port : server_.bind_to_any_port(kHost);
  if (port_ <= 0) throw std::runtime_error("Can't listen for calls");
  // The library's backlog is 5, and a client beyond it only retries after a second.
  listen(listener, 512);
}

HttpServer::~HttpServer() { Stop(); }

// The flag comes first: uploads under way give up at their next piece, so the join doesn't have to
// wait for their end. A second call finds no thread to join, which is why the destructor may
// follow an earlier Stop.
void HttpServer::Stop() {
  g_is_ending = true;
  server_.stop();
  if (thread_.joinable()) thread_.join();
}

// With a public name the address is https without a port, so something in front has to pass
// requests on to port_. Both forms end with kRoot, and Start relies on it.
std::string HttpServer::address() const {
  const char* const name = std::getenv("QUORLI_SERVER_NAME");
  return name ? "https://" + std::string(name) + kRoot : MakeAddress(port_);
}

std::string HttpServer::MakeAddress(int port) {
  return "http://" + std::string(kHost) + ":" + std::to_string(port) + kRoot;
}

// May be called only once, since assigning to a running thread ends the program. The backend must
// outlive the server, whose handlers use it through a pointer. The library tries routes in the
// order of their registration, and all have to be there before the thread starts. The names they
// capture contain no slash, so none leads out of its folder.
void HttpServer::Start(Backend& backend, const std::string& examples) {
  backend_ = &backend;
  examples_ = examples;
  const std::string root = kRoot;
  server_.Post(root + R"(api/(\w{1,40})\.do)",
               [this](const auto& request, auto& response, const auto& read) {
                 AnswerCall(request, response, read);
               });
  server_.Post(root + "storage/upload",
               [this](const auto& request, auto& response, const auto& read) {
                 ReceiveLargeFile(request, response, read);
               });
  server_.Get(
      root + R"(files/([\w-]{1,40})(?:/.{0,400})?)",
      [this](const auto& request, auto& response) { SendFile(request.matches[1], response); });
  server_.Get(root + R"(live/(\w{1,40})(?:\.(m3u8|mp4)|/(\d{1,12})\.ts))",
              [this](const auto& request, auto& response) { SendStream(request, response); });

  const std::string pages = root + R"((?:resources|api)/(\w{1,40}\.\w{1,4}))";
  server_.Get(pages,
              [this](const auto& request, auto& response) { SendPage(request, "", response); });
  server_.Post(root + R"(resources/(\w{1,40}\.html))",
               [this](const auto& request, auto& response, const auto& read) {
                 std::string form;
                 const bool is_read = read([&](const char* data, size_t size) {
                   form.append(data, size);
                   return form.size() <= kMaxForm;
                 });
                 // The added field keeps the form from being empty even if nothing was filled in.
                 // By that SendPage tells a form that was sent from a page that was merely opened.
                 if (is_read) SendPage(request, form + "&sent=1", response);
               });

  std::string animations = address();
  animations.replace(animations.size() - root.size(), root.size(), "/v1/animations/");
  server_.Get("/v1/categories", [=, this](const auto&, auto& response) {
    response.set_content(ListGifCategories(examples_, animations), kJson);
  });
  server_.Get("/v1/search", [=, this](const auto& request, auto& response) {
    const int limit = std::atoi(request.get_param_value("limit").c_str());
    response.set_content(
        SearchGifs(examples_, animations, request.get_param_value("tag"), limit > 0 ? limit : 50),
        kJson);
  });
  server_.Get(R"(/v1/animations/(\w{1,40})\.gif)", [this](const auto& request, auto& response) {
    SendPicture("animations", request.matches[1], "gif", response);
  });
  // Stickers that a client doesn't have among its assets.
  server_.Get(root + R"(upload/img/stickers/(\w{1,40})\.png)",
              [this](const auto& request, auto& response) {
                SendPicture("stickers", request.matches[1], "png", response);
              });
  // Must stay the last POST route. Taking a reader leaves the body unread.
  server_.Post(".*", [](const auto&, auto& response, const auto&) { response.status = 404; });
  thread_ = std::thread([this] { server_.listen_after_bind(); });
  // It can't be stopped before.
  while (!server_.is_running()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void HttpServer::SendPage(const httplib::Request& request, const std::string& form,
                          httplib::Response& response) {
  // Stays at 500 unless MakePage has returned.
  ServedPage page{.status = 500};
  backend_->RunTransaction([&](Call& call) {
    for (const auto& [name, value] : request.params) call.SetField(name, value);
    for (const auto& [name, value] : ParseForm(form)) call.SetField(name, value);
    page = MakePage(call, examples_ + "/pages/", request.matches[1].str(), !form.empty(),
                    request.get_header_value("Authorization"));
  });
  response.status = page.status;
  if (!page.next.empty()) response.set_header("Location", page.next);
  // Another page could put its own words over these buttons.
  response.set_header("Content-Security-Policy", "frame-ancestors 'none'");
  response.set_content(page.content, page.type);
}

void HttpServer::SendPicture(const std::string& folder, const std::string& name,
                             const std::string& type, httplib::Response& response) {
  SendExample(folder + "/" + name + "." + type, "image/" + type, response);
}

void HttpServer::SendExample(const std::string& path, const std::string& type,
                             httplib::Response& response) {
  std::ifstream file(examples_ + "/" + path, std::ios::binary);
  if (file) {
    response.set_content(std::string(std::istreambuf_iterator<char>(file), {}), type);
  } else {
    response.status = 404;
  }
}

void HttpServer::SendStream(const httplib::Request& request, httplib::Response& response) {
  // For "live/abc/17.ts" the groups are abc, nothing and 17, and for "live/abc.mp4" they are abc,
  // mp4 and nothing.
  const std::string key = request.matches[1];
  bool is_known = false;
  backend_->RunTransaction([&](Call& call) {
    call.Set("_key", key);
    is_known = call.Has("SELECT 1 FROM stream WHERE play_key = :_key");
  });
  if (!is_known) {
    response.status = 404;
  } else if (request.matches[2] == "m3u8") {
    response.set_content(MakeLivePlaylist(key, std::time(nullptr)),
                         "application/vnd.apple.mpegurl");
  } else if (request.matches[2] == "mp4") {
    response.set_header("Accept-Ranges", "bytes");
    SendExample(kRecordingFile, "video/mp4", response);
  } else {
    // The route allows at most 12 digits, which fit into a long long. The segment depends on the
    // number alone, not on the key.
    SendExample(GetSegmentFile(std::stoll(request.matches[3])), "video/mp2t", response);
  }
}

void HttpServer::AnswerCall(const httplib::Request& request, httplib::Response& response,
                            const httplib::ContentReader& read) {
  Form form;
  if (request.is_multipart_form_data()) {
    if (!ReadMultipart(read, *backend_, &form)) {
      // kLater is for a form that failed after a file had begun, while the disk has room.
      // Otherwise the answer is final.
      const bool may_come_again = !form.files.empty() && form.files.back()->MayComeAgain();
      response.status = may_come_again ? kLater : 400;
      return;
    }
  } else {
    std::string body;
    const bool is_read = read([&](const char* data, size_t size) {
      body.append(data, size);
      return body.size() <= kMaxForm;
    });
    if (!is_read) {
      response.status = 400;
      return;
    }
    form.parameters = ParseForm(body);
  }
  CallKey key{.name = request.get_header_value("Idempotency-Key")};
  if (!key.name.empty() && !IsCallKey(key.name)) {
    response.status = 400;
    return;
  }
  ReadValue(request.get_header_value("Edition"), key.edition);
  // Stays empty without the header, so that Answer can tell "none" from 0.
  std::optional<int64_t> based_on;
  if (request.has_header("Based-On"))
    ReadValue(request.get_header_value("Based-On"), based_on.emplace());
  // Only the descriptions of the files move. form.files keeps the temporary files until this
  // method returns.
  const Backend::Reply reply = backend_->Answer(request.matches[1].str(), form.parameters,
                                                std::move(form.uploaded), key, based_on);
  if (reply.text.empty()) {
    response.status = 404;
    return;
  }
  // It also tells the client that this server knows such keys.
  response.set_header("Idempotency", reply.is_repeated ? "repeated" : "first");
  response.set_header("Saves", std::to_string(reply.saves));
  response.set_header("Date", HttpDate(std::time(nullptr)));
  if (reply.state == kLater) response.status = kLater;
  response.set_content(reply.text, kJson);
}

// The body has two parts: metadata and the file.
void HttpServer::ReceiveLargeFile(const httplib::Request& request, httplib::Response& response,
                                  const httplib::ContentReader& read) {
  constexpr std::string_view kGap = "\r\n\r\n", kBearer = "Bearer ";
  constexpr size_t kMaxHead = 20'000;
  const std::string type = request.get_header_value("Content-Type");
  const size_t equals = type.find("boundary=");
  const std::string authorization = request.get_header_value("Authorization");
  const std::string ticket = authorization.substr(std::min(kBearer.size(), authorization.size()));
  // Asked before the body is read, so that nothing reaches the disk without an expected ticket.
  const bool is_expected =
      backend_->RunTransaction([&](Call& call) { Call::Require(IsUploadExpected(call, ticket)); });
  if (!is_expected || equals == std::string::npos) {
    response.status = 403;
    return;
  }
  int64_t announced = 0;
  ReadValue(request.get_header_value("Content-Length"), announced);
  // Refuses before reading. The announced length includes the metadata and the headers of both
  // parts, for which kMaxHead is added. Append checks the file itself.
  if (announced > kMaxFileSize + int64_t{kMaxHead}) {
    response.status = kTooLarge;
    return;
  }
  IncomingFile file(backend_->services().folder);
  // With "boundary=abc" this is a line break and "--abc--", 9 bytes. The tail keeps two more, for
  // a line break that may follow. If it does, all 11 are surplus. If not, the end is found at 2,
  // and 11 - 2 = 9 are cut off.
  const std::string end = "\r\n--" + type.substr(equals + 9) + "--";
  std::string head;
  std::string tail;  // the last bytes, where the body's end is
  bool is_in_file = false;
  const bool is_read = read([&](const char* data, size_t size) {
    // Pieces may split the end anywhere, so the last bytes are carried over from one to the next.
    // The end is written to the file too, until Finish cuts it off.
    tail.append(data, size);
    tail.erase(0, tail.size() - std::min(tail.size(), end.size() + 2));
    if (is_in_file) return file.Append({data, size});
    head.append(data, size);
    // The first gap ends the headers of the metadata, the second one those of the file.
    const size_t words = head.find(kGap);
    // Searched from the beginning with each piece, since a gap may be split between two.
    const size_t start = words == std::string::npos ? words : head.find(kGap, words + kGap.size());
    if (start == std::string::npos) return head.size() <= kMaxHead;
    is_in_file = true;
    return file.Append(std::string_view(head).substr(start + kGap.size()));
  });
  const size_t end_position = tail.find(end);
  bool is_kept = false;
  bool fits = file.size() <= kMaxFileSize;
  if (is_read && is_in_file && end_position != std::string::npos &&
      file.Finish(static_cast<int64_t>(tail.size() - end_position))) {
    fits = backend_->RunTransaction([&](Call& call) {
      is_kept = StoreTicketUpload(call, ticket, {"", "", file.path(), file.size()});
    });
  }
  if (is_kept) {
    response.set_content(R"({"id":"1"})", "application/json");
  } else if (!fits) {
    response.status = kTooLarge;
  } else {
    // If reading broke off within the file, the client may try again, unless the disk is full. A
    // body that was read to its end but not kept is refused for good.
    response.status = !is_read && is_in_file && file.MayComeAgain() ? kLater : 403;
  }
}

void HttpServer::SendFile(const std::string& token, httplib::Response& response) {
  std::optional<StoredFile> found;
  backend_->RunTransaction(
      [&](Call& call) { found = FindFile(call.database, call.services.folder, token); });
  // The library copies the provider and calls it after this method has returned, so the file is
  // shared instead of held by a FilePointer. A shared_ptr calls its deleter for null as well,
  // hence the test.
  const std::shared_ptr<std::FILE> file(found ? std::fopen(found->path.c_str(), "rb") : nullptr,
                                        [](std::FILE* open) {
                                          if (open) std::fclose(open);
                                        });
  if (!file) {
    response.status = 404;
    return;
  }
  // Below this host, a member's picture could pass for one of its pages. A PDF can't, since
  // browsers show it in a viewer of their own.
  response.set_header("Content-Disposition",
                      found->type == "application/pdf" ? "inline" : "attachment");
  response.set_header("X-Content-Type-Options", "nosniff");
  // Browsers may keep it for 365 days without asking again, so a token must not come to stand for
  // another content.
  response.set_header("Cache-Control", "max-age=31536000, immutable");
  response.set_content_provider(
      found->size, found->type, [file](size_t offset, size_t length, httplib::DataSink& sink) {
        char buffer[65536];
        // The library asks again until all is sent: 200000 bytes take three full buffers and one
        // of 3392. The offset also serves requests for a part. If the file is shorter than
        // found->size, nothing is read, and false ends the transfer.
        std::fseek(file.get(), static_cast<long>(offset), SEEK_SET);
        const size_t size = std::fread(buffer, 1, std::min(length, sizeof buffer), file.get());
        return size > 0 && sink.write(buffer, size);
      });
}

}  // namespace quorli
