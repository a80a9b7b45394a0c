#pragma once

#include <httplib.h>

#include <algorithm>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace quorli {

// Pages on this computer, and a list of those that were asked for.
class WebSite {
 public:
  WebSite() {
    server_.set_keep_alive_max_count(1);  // it would wait for open connections at its end
    server_.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response&) {
      const std::lock_guard lock(mutex_);
      visits_.push_back(request.path);
      return httplib::Server::HandlerResponse::Unhandled;
    });
    port_ = server_.bind_to_any_port("127.0.0.1");
    thread_ = std::thread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();
  }
  ~WebSite() {
    server_.stop();
    thread_.join();
  }

  // The address of a new page.
  std::string Add(const std::string& path, const std::string& content,
                  const std::string& type = "text/html; charset=utf-8") {
    server_.Get(path, [=](const httplib::Request&, httplib::Response& response) {
      response.set_content(content, type);
    });
    return Address(path);
  }
  std::string Address(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
  }
  // The same computer under another name.
  std::string AddressElsewhere(const std::string& path) const {
    std::string address = Address(path);
    return address.replace(address.find("127.0.0.1"), 9, "localhost");
  }

  int CountVisits(const std::string& path) {
    const std::lock_guard lock(mutex_);
    return static_cast<int>(std::count(visits_.begin(), visits_.end(), path));
  }
  httplib::Server& server() { return server_; }

 private:
  httplib::Server server_;
  int port_ = 0;
  std::thread thread_;
  std::mutex mutex_;
  std::vector<std::string> visits_;
};

}  // namespace quorli
