#pragma once

#include <any>
#include <cstdint>
#include <ctime>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/backend/api_request.h"
#include "app/backend/call_handle.h"
#include "app/backend/store.h"
#include "kit/base/http_request.h"
#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

enum class SessionState : int32_t {
  kSignedOut = 0,
  kSigningIn = 1,
  kSignedIn = 2,
  kRefused = 3,
  kFailed = 4,  // no valid answer
  kEnded = 5,   // by the server
  kDenied = 6,
  kRenew = 7,  // the account has to be renewed first
};

// A reminder of something that begins or ends soon.
struct Reminder {
  std::tm time{};
  std::string text;
};

// The store's connection to the server: calls go out in the user's name, and what comes back
// changes the store on the main thread. A call says what it sends, what the answer changes, and
// which event tells the screens:
//
//   CallHandle GameCenter::removeKeep(const std::string& keep_id) {
//     return Ask({"removeKeep", kMember | kBusy, kRemoveKeepAnswered}, {{"keep_sn", keep_id}},
//                [=, this](Answer&) { keeps.RemoveById(keep_id); });
//   }
class ApiClient : public Store {
 public:
  // What the store needs of the program around it.
  struct Host {
    HTTPConnection& connection;
    std::string chat_server = {};  // "host" or "host:port"
    std::string device_id = {};
    std::string device_model = {};
    std::string system_version = {};
    std::string stock_chart_url = {};  // base address of the price charts; ends in "/"
    // For secrets in the state document. What is protected begins with "gcm1:".
    std::function<std::string(std::string_view text)> protect = {};
    std::function<std::optional<std::string>(std::string_view text)> unprotect = {};
    // Takes the place of all reminders that were given before. May be empty.
    std::function<void(std::vector<Reminder> reminders)> remind = {};
  };

  SessionState session_state() const { return session_state_; }
  bool IsSignedIn() const { return session_state_ == SessionState::kSignedIn; }

 protected:
  explicit ApiClient(Host host);
  ~ApiClient() { *self_ = nullptr; }

  // Builds a call's request. It has the parameters in this order: who asks, the call's own,
  // and what they are signed with. Null when a file can't be read.
  RefPtr<HTTPRequest> MakeRequest(std::string_view call, CallTraits traits,
                                  const ApiParams& params = {}) const;

  // Returns whether the request was sent. With `busy` the user sees the spinner. The
  // handler is called once on the main thread, whatever comes back, unless the store is gone.
  virtual bool Send(RefPtr<HTTPRequest> request, bool busy = false, AnswerHandler handler = {});
  // The same, with a handle that is finished after the handler, with the answer's state and data.
  CallHandle Start(RefPtr<HTTPRequest> request, bool busy = false, AnswerHandler handler = {});
  // The same for a call that must not be made twice at a time: `pending` is set meanwhile.
  CallHandle SendOnce(bool& pending, RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler);
  // Checks the answer, and hands it over.
  void Deliver(const AnswerHandler& handler, Answer& answer);
  // Returns the traits of a call that guests may make as well.
  CallTraits SessionIfAny() const { return IsSignedIn() ? kSession : kPlain; }

  // Nearly every call is made by one of these. `apply`
  // changes the store by what a successful answer brings; the call's event follows in any case.
  CallHandle Ask(const ApiCall& call, const ApiParams& params = {}, AnswerHandler apply = {});
  // Not again while the last one is on its way: the same call shares that one's reply, another goes
  // to AskLater. What holds `pending` must live as long as `apply`.
  CallHandle AskOnce(bool& pending, const ApiCall& call, const ApiParams& params = {},
                     AnswerHandler apply = {});
  // For a list that goes out of date after so many seconds.
  template <class T>
  CallHandle AskAgain(GCArray<T>& list, float seconds, bool only_when_due, const ApiCall& call,
                      const ApiParams& params, AnswerHandler apply);
  // For what the user has written: event and reply carry the request. `pending`, if given, is set
  // meanwhile, so that its list isn't fetched; what holds it must live as long as `apply`.
  CallHandle Publish(const ApiCall& call, const ApiParams& params, AnswerHandler apply,
                     bool* pending = nullptr);
  // For a call that `pending` holds back: makes it when the other has been answered, but only if
  // somebody waits for its reply.
  CallHandle AskLater(bool& pending, std::function<CallHandle()> ask);

  static void PostEvent(UIEventId id, int64_t value = 0, std::any data = {});

  const Host host_;
  SessionState session_state_ = SessionState::kSignedOut;
  std::string otp_;  // the session's token
  std::string key_;  // for checksums; never sent

 private:
  void AddSessionParams(HTTPRequest& request) const;
  void AddChecksum(HTTPRequest& request) const;
  bool IsRefused(const ApiCall& call) const { return call.traits & kMembersOnly && !IsSignedIn(); }
  static AnswerHandler TellAnswer(const ApiCall& call, AnswerHandler apply);
  // Validates the answer, and signs out when the server has ended the session.
  void CheckAnswer(Answer& answer);
  bool IsForUser(Answer& answer);

  struct PendingCall {
    CallHandle handle;
    std::string_view name = {};
    ApiParams params = {};
  };
  std::map<const bool*, PendingCall> pending_calls_;  // by the flag that each has set

  // Empty once the store is gone, for answers that come later.
  const std::shared_ptr<ApiClient*> self_;
};

template <class T>
CallHandle ApiClient::AskAgain(GCArray<T>& list, float seconds, bool only_when_due,
                               const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  const bool is_fresh = only_when_due && !list.pending && list.countdown > 0;
  if (is_fresh || IsRefused(call)) return {};
  if (!list.pending) list.countdown = seconds;
  return AskOnce(list.pending, call, params, std::move(apply));
}

}  // namespace quorli
