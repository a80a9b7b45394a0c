#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <type_traits>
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
  Client(const ServerProcess& server, int call_port)
      : Client(server, call_port, server.Get("chat_server")) {}
  Client(const ServerProcess& server, int call_port, const std::string& chat_server,
         const std::string& ca_file = "");
  ~Client();

  // A new member of the community, signed in.
  bool Register(const std::string& mail);
  // With the account that the server has ready.
  bool SignInAsReady();
  bool SignIn(const std::string& mail, const std::string& password);

  HTTPConnection& connection() { return connection_; }

  // Until the chat server has let the user in.
  bool WaitUntilInTouch(const std::string& room_id);

  // Runs frames until it is so. False when that takes far too long.
  bool WaitUntil(const std::function<bool()>& is_so);
  // Makes a call, and waits for its event: for that of its own answer when it returns a handle, or
  // else for the next one, since lists are also fetched by the way.
  template <class Call>
  UIEvent Ask(UIEventId answer, const Call& call) {
    if constexpr (std::same_as<std::invoke_result_t<Call>, CallHandle>) {
      return WaitForReply(answer, call);
    } else {
      return WaitForEvent(answer, [&] { return bool(call()); });
    }
  }
  // Whether there was such an event since the last call.
  bool HasHeard(UIEventId id) const;
  // The same as Ask for a call that has to succeed.
  template <class Call>
  bool Do(UIEventId answer, const Call& call) {
    return Ask(answer, call).value == 1;
  }

 private:
  void RunFrame();
  UIEvent WaitForReply(UIEventId answer, const std::function<CallHandle()>& call);
  UIEvent WaitForEvent(UIEventId answer, const std::function<bool()>& call);

  const ServerProcess& server_;
  EventRecorder recorder_;
  std::vector<UIEvent> events_;
  HTTPConnectionImp connection_;
  TaskScheduler workers_;

 public:
  GameCenter store;
};

}  // namespace quorli
