#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/backend/game_center.h"
#include "kit/base/tasks/async_task.h"
#include "platform/linux/http/http_connection_imp.h"
#include "tests/server/server_process.h"
#include "tests/support/event_recorder.h"

namespace quorli {

// The program without its screens: a store that talks to a server. One at a time in a process.
class Client {
 public:
  explicit Client(const ServerProcess& server) : Client(server, server.call_port()) {}
  // Through something in between.
  Client(const ServerProcess& server, int call_port);
  ~Client();

  // A new member of the community, signed in.
  bool Register(const std::string& mail);
  // With the account that the server has ready.
  bool SignInAsReady();
  bool SignIn(const std::string& mail, const std::string& password);

  // Until the chat server has let the user in.
  bool WaitUntilInTouch(const std::string& room_id);

  // Runs frames until it is so. False when that takes far too long.
  bool WaitUntil(const std::function<bool()>& is_so);
  // Makes a call, and waits for its event.
  UIEvent Ask(UIEventId answer, const std::function<bool()>& call);
  // Whether there was such an event since the last call.
  bool HasHeard(UIEventId id) const;
  // The same as Ask for a call that has to succeed.
  bool Do(UIEventId answer, const std::function<bool()>& call) {
    return Ask(answer, call).value == 1;
  }

 private:
  struct Store : GameCenter {
    using GameCenter::GameCenter;
    using GameCenter::Relay;
  };

  void RunFrame();

  const ServerProcess& server_;
  EventRecorder recorder_;
  std::vector<UIEvent> events_;
  HTTPConnectionImp connection_;
  TaskScheduler workers_;

 public:
  Store store;
};

}  // namespace quorli
