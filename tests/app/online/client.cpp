/*
 * A client without a window that talks to a real server process, for tests that need several
 * users. Nothing arrives by itself: RunFrame updates the store and collects its events, and each
 * wait calls it in a loop. WaitForReply and WaitForEvent start a call and turn its outcome into
 * one event, which is empty if nothing came in time.
 */
#include "tests/app/online/client.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <thread>

#include "app/backend/calls/account_calls.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "tests/server/test_client.h"
#include "tests/support/paths.h"

namespace quorli {

Client::Client(const ServerProcess& server, int call_port, const std::string& chat_server,
               const std::string& ca_file)
    : server_(server),
      connection_(HTTPOptions()),
      store(GameCenter::Host{.connection = connection_,
                             .chat_server = chat_server,
                             .ca_file = ca_file,
                             .device_id = "device"}) {
  // The connection gets its scheduler and the address of the test server before the workers start.
  connection_.SetScheduler(workers_);
  connection_.SetRewrite(GetApiBaseUrl(),
                         "http://127.0.0.1:" + std::to_string(call_port) + "/QuorleApi2.0/");
  workers_.Start(5);
  const FileDirectoryScope texts(TextTableFile());  // some stand in what members write
  LoadStringPresets();
}

Client::~Client() {
  // Calls are cancelled before the workers stop. Work already queued for the main thread is
  // dropped last, when no worker can add more.
  connection_.CancelAll();
  workers_.Stop();
  DropMainThreadWork();
}

// Signing in can end either way, so the state is checked after the first wait. Success also means
// that the channels have arrived.
bool Client::SignIn(const std::string& mail, const std::string& password) {
  store.signIn(AuthType::kMember, mail, password);
  return WaitUntil([&] { return store.session_state() != SessionState::kSigningIn; }) &&
         store.IsSignedIn() && WaitUntil([&] { return !store.channels.IsPending(); });
}

bool Client::SignInAsReady() { return SignIn(server_.Get("account"), server_.Get("password")); }

bool Client::Register(const std::string& mail) {
  // The program's first call, by which it learns what the server can do.
  if (!Do(UIEventId::kAppBuildAnswered, [&] { return store.appBuild(); })) return false;
  const auto register_it = [&] {
    return store.newAccount(AuthType::kMember, mail, "secret12", "", /*test=*/false);
  };
  if (!Do(UIEventId::kNewAccountAnswered, register_it)) return false;
  // A second client confirms the phone for the new account before this one signs in.
  TestClient phone(server_);
  phone.SignIn(1, mail, "secret12");
  phone.ConfirmPhone();
  if (!SignIn(mail, "secret12")) return false;
  UserData profile = store.user;
  profile.name = mail.substr(0, mail.find('@'));
  return Do(UIEventId::kModifyUserDataAnswered,
            [&] { return modifyUserData(store, profile, /*picture_path=*/""); });
}

bool Client::WaitUntilInTouch(const std::string& room_id) {
  // An empty like, which nobody notices.
  return WaitUntil([&] { return store.Relay(room_id, RelayType::kLike, DocNode("like")); });
}

void Client::RunFrame() {
  store.Update(0.01f);
  for (UIEvent& event : recorder_.Take()) events_.push_back(std::move(event));
}

bool Client::WaitUntil(const std::function<bool()>& is_so) {
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!is_so()) {
    // The condition is tested before the time, so what is already so succeeds without a frame.
    if (std::chrono::steady_clock::now() > limit) return false;
    RunFrame();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return true;
}

// Knows only the events since the last WaitForReply or WaitForEvent, as both empty the list.
bool Client::HasHeard(UIEventId id) const {
  return std::ranges::find(events_, id, &UIEvent::id) != events_.end();
}

UIEvent Client::WaitForReply(UIEventId answer, const std::function<CallHandle()>& call) {
  // This frame takes in events of earlier calls, so that they are cleared and not mistaken for the
  // new answer.
  RunFrame();
  events_.clear();
  // The reply may come after the time is up and this function has returned; the shared pointer
  // keeps its place alive.
  const auto reply = std::make_shared<std::optional<Reply>>();
  call().Then([reply](const Reply& arrived) { *reply = arrived; });
  if (!WaitUntil([&] { return reply->has_value(); })) return {};
  // One more frame collects the events that came with the reply, for HasHeard.
  RunFrame();
  UIEvent event;
  event.id = answer;
  event.value = (*reply)->state;
  event.data = (*reply)->data;
  return event;
}

UIEvent Client::WaitForEvent(UIEventId answer, const std::function<bool()>& call) {
  RunFrame();
  events_.clear();
  if (!call()) return {};
  auto found = events_.end();
  WaitUntil([&] {
    // The search starts anew each time, because a frame adds to events_ and may make old iterators
    // invalid.
    found = std::ranges::find(events_, answer, &UIEvent::id);
    return found != events_.end();
  });
  return found == events_.end() ? UIEvent() : *found;
}

}  // namespace quorli
