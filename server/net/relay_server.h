#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <vector>

#include "server/areas/relays.h"
#include "server/database.h"

namespace quorli {

// The chat server: clients hold a connection to it, and learn at once what others do in their
// rooms. One thread serves all of them, with its own database connection.
class RelayServer {
 public:
  // Listens on that port of this machine, or on another one when it isn't free.
  RelayServer(const std::string& database_path, int port);
  ~RelayServer();

  int port() const { return port_; }

  // From any thread:
  // Sends to all connections of one user, except those of the session with that token.
  void SendToUser(const std::string& uid, RelayType type, const std::string& known_to);
  // Relays to the members of a room, as if the client of `uid` had sent it.
  void SendToRoom(const std::string& room, const std::string& uid, RelayType type,
                  const std::string& body);
  void SendToRoom(const std::string& room, const std::string& uid, RelayType type,
                  const RelayBody& body);
  // Ends the logins whose session is over.
  void CheckLogins();

 private:
  struct Connection;
  using Connections = std::unordered_map<int, std::unique_ptr<Connection>>;

  void Run();
  void Post(std::function<void()> work);
  void RunPosted();
  void Accept();
  void Serve(Connection& connection, uint32_t events);
  void ReadFrom(Connection& connection);
  void HandleMessages(Connection& connection);
  void Handle(Connection& connection, std::string_view message);
  void LogIn(Connection& connection, std::string_view message);
  void LogOut(Connection& connection);
  void Join(Connection& connection, std::string_view message);
  void RelayMessage(Connection& connection, std::string_view message);
  // Sends to the room's members except `from`, which is null for the server's own relays.
  void Deliver(const std::string& room, const std::string& uid, const Connection* from,
               RelayType type, const RelayBody& body, int viewers = 0);
  void CountViewer(Connection& viewer, const std::string& room, const std::string& schedule,
                   bool is_watching);
  void Watch(Connection& connection);
  void SendWaiting();
  void CloseDeadConnections();

  Database database_;
  int listener_ = -1;
  int port_ = 0;
  int poll_ = -1;
  int wake_ = -1;
  int last_login_ = 0;
  Connections connections_;
  std::unordered_map<std::string, std::set<Connection*>> logins_;  // by uid
  std::map<std::string, std::set<Connection*>> viewers_;           // by room

  std::mutex mutex_;
  std::vector<std::function<void()>> posted_;
  bool is_ending_ = false;

  std::thread thread_;
};

}  // namespace quorli
