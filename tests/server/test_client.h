#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "tests/server/server_process.h"

namespace httplib {
class Client;
}

namespace quorli {

using Fields = std::vector<std::pair<std::string, std::string>>;

// Calls the server as the program does, but says what it is told to.
class TestClient {
 public:
  explicit TestClient(const ServerProcess& server) : server_(server) {}

  // A new account with a session and a confirmed phone number.
  static TestClient Register(const ServerProcess& server, const std::string& mail);

  // With the session's parameters first, and the checksum behind the others.
  DocNode Call(const std::string& name, const Fields& fields = {}) const;
  // As it stands. An answer that isn't one is empty.
  DocNode Post(const std::string& name, const Fields& fields) const;
  // Takes the session over from the answer.
  DocNode SignIn(int type, const std::string& account, const std::string& token);
  // With the code that comes to it. Without that an account may do nothing.
  void ConfirmPhone() const;
  std::string phone() const { return "09" + uid.substr(uid.size() - 8); }

  std::string uid, token, key;
  // For the calls from now on.
  std::string call_key;
  int edition = 0;
  mutable bool is_repeated = false;  // the last call was answered before

 private:
  const ServerProcess& server_;
};

// Takes the latest code that the server has sent to the phone or address out of its outbox.
std::string TakeCode(const ServerProcess& server, const std::string& receiver);
// For requests of any kind to the port of the calls.
httplib::Client MakeHttpClient(const ServerProcess& server);
// What is at an address of this server; empty when there is nothing.
std::string Fetch(const ServerProcess& server, const std::string& address);
// Presses a button of the page. Returns the redirect target and the body.
std::string Press(const ServerProcess& server, const std::string& page, const std::string& button);

int StateOf(const DocNode& answer);
// The text at "chat_info/sender/name"; empty when it isn't there.
std::string TextAt(const DocNode& node, std::string_view path);
// That field of all children of the name.
std::vector<std::string> TextsOf(const DocNode& node, std::string_view name,
                                 std::string_view field);

// A connection to the chat server.
class ChatConnection {
 public:
  static constexpr int kPatience = 60'000;  // milliseconds

  explicit ChatConnection(const ServerProcess& server);
  ~ChatConnection();
  ChatConnection(const ChatConnection&) = delete;

  bool LogIn(const TestClient& client);
  bool Join(const std::string& room);
  void Say(const std::string& room, int type, const std::string& body);

  struct Message {
    int type = 0;
    std::string sender;
    std::string body;
    int viewers = 0;
  };
  // The next one, unless none comes within the time.
  std::optional<Message> Hear(int milliseconds = kPatience);
  // The next one of that type (RelayType). What comes before it is lost.
  std::optional<Message> HearOf(int type);

  void SendBytes(std::string_view bytes);
  // Returns whether the server has closed it.
  bool WaitForClose();
  int socket() const { return socket_; }

 private:
  std::optional<std::string> TakeFrame(int milliseconds = kPatience);
  void SendFrame(const std::string& payload);

  int socket_ = -1;
  int login_ = 0;
  std::string received_;
  std::string message_;
};

}  // namespace quorli
