#pragma once

#include <httplib.h>

#include <string>
#include <thread>

#include "server/backend.h"

namespace quorli {

// The web side of the server: calls, files, and a few pages.
class HttpServer {
 public:
  // Takes that port of this machine, or another one when it isn't free.
  explicit HttpServer(int port);
  ~HttpServer();

  int port() const { return port_; }
  // All addresses begin with it. Without a name they lead to this machine.
  std::string address() const;
  static std::string MakeAddress(int port);

  // For the routes of other services, before Start.
  httplib::Server& routes() { return server_; }
  // "examples" is the folder of the example community, with the pages in it.
  void Start(Backend& backend, const std::string& examples);
  void Stop();

 private:
  void AnswerCall(const httplib::Request& request, httplib::Response& response,
                  const httplib::ContentReader& read);
  void ReceiveLargeFile(const httplib::Request& request, httplib::Response& response,
                        const httplib::ContentReader& read);
  void SendFile(const std::string& token, httplib::Response& response);
  void SendPage(const httplib::Request& request, const std::string& form,
                httplib::Response& response);
  // A picture of the example community. The route has checked that the name is a plain word.
  void SendPicture(const std::string& folder, const std::string& name, const std::string& type,
                   httplib::Response& response);
  void SendExample(const std::string& path, const std::string& type, httplib::Response& response);
  // The playlist, a segment or the recording of a class.
  void SendStream(const httplib::Request& request, httplib::Response& response);

  httplib::Server server_;
  int port_ = 0;
  Backend* backend_ = nullptr;
  std::string examples_;
  std::thread thread_;
};

}  // namespace quorli
