#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/backend/api_request.h"
#include "app/backend/store.h"
#include "kit/base/http_request.h"
#include "kit/base/tasks/call_handle.h"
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

// A reminder of a class that begins or ends soon.
struct Reminder {
  static constexpr int kMaxCount = 20;  // the next ones

  std::tm time{};
  std::string text;
  std::string schedule_id;
};

// The store's connection to the server: calls go out in the user's name, and what comes back
// changes the store on the main thread. A call says what it sends, what the answer changes, and
// which event tells the screens:
//
//   CallHandle removeKeep(GameCenter& store, const std::string& keep_id) {
//     return store.Ask({"removeKeep", kMember | kBusy, kRemoveKeepAnswered}, {{"keep_sn",
//     keep_id}},
//                      [=, &store](Answer&) { store.keeps.RemoveById(keep_id); });
//   }
//
// One that fills a list says which, and whose records it asks for. Asking for another's empties the
// list, and an answer that comes for the former one changes nothing:
//
//   CallHandle getStudyCardList(GameCenter& store, const std::string& channel_id) {
//     return store.FillFor(store.study_cards, channel_id,
//                          {"getStudyCardList", kMember, kStudyCardListAnswered},
//                          {{"channel_id", channel_id}}, [&store](Answer& answer) { ... });
//   }
class ApiClient : public Store {
 public:
  // What the store needs of the program around it.
  struct Host {
    HTTPConnection& connection;
    std::string chat_server = {};  // as CBuddyChatCommunicator::Connect takes it
    std::string ca_file = {};      // the certificates by which it is trusted, or the system's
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
  // Whether the server remembers what it has answered to a change.
  bool knows_names() const { return knows_names_; }

  const Host& host() const { return host_; }
  // When the last answer came, by ClockSeconds.
  double heard_at() const { return heard_at_; }
  // Since when answers have come, or uploads have got on, without a failure or a long silence, by
  // the same clock.
  double line_since() const { return line_since_; }
  // Call it every frame while these two have to be true, with what is being uploaded. It asks
  // something short when the server has been silent for some seconds.
  void CheckLine(const UploadState& upload);
  // The present time as the server's clock has it, since this computer's may be hours off. It is
  // this computer's as long as no answer has told.
  std::tm GetServerNow() const;
  // By the same clock, the time up to which the server's news have come: now, unless the line is
  // cut.
  std::tm GetLastContact() const { return has_line_ ? GetServerNow() : server_time_; }

  // Sends a call to the server. `apply` changes the store by what a successful answer brings; the
  // call's event follows in any case, and then the handle ends with the event's state and data.
  //
  // A change (kOnce) that may have arrived is sent again, under the same name, until an answer
  // comes, and the handle ends only then. When the user waits for it and that takes long, they are
  // told so, and can do something else. Only a step (CallHandle::MakeStep) ends without an answer
  // then. Asking for the same before the answer is there is the same call, and only the newer
  // handle ends then.
  CallHandle Ask(const ApiCall& call, const ApiParams& params = {}, AnswerHandler apply = {});
  // The same for a call that fills a list, which must live as long as `apply`. While one is on its
  // way, the same call shares its reply, and another waits for its end; it is then made if somebody
  // is still waiting for it. When the list has changed meanwhile, the call is made once more.
  CallHandle Fill(ListFilling& list, const ApiCall& call, const ApiParams& params,
                  AnswerHandler apply);
  // The same for a list that holds the records of one subject at a time.
  template <class T>
  CallHandle FillFor(GCArray<T>& list, const std::string& subject, const ApiCall& call,
                     const ApiParams& params, AnswerHandler apply);

  // Makes a call that saves what the last answer has brought, with the user's changes. The server
  // refuses it when others have saved the same record since, but not the last try. The form is the
  // call's subject.
  CallHandle SaveFetched(const std::string& form, bool is_last_try,
                         const std::function<CallHandle()>& save);
  // Makes a call that makes or buys one thing, however often it is made with this key, which is
  // empty at first. With other parameters it changes that thing. With an empty key it is held back
  // while another call of the same name is in doubt.
  CallHandle AskOnce(std::string& key, const std::function<CallHandle()>& ask);

  // The user has cancelled the change with that key, so it isn't sent again. If it turns out to be
  // done, `undo` gets the reply that its call would have had.
  void StopChange(const std::string& key, std::function<void(const Reply&)> undo);

  // Builds a call's request. It has the parameters in this order: who asks, the call's own,
  // and what they are signed with. Null when a file can't be read.
  RefPtr<HTTPRequest> MakeRequest(std::string_view call, CallTraits traits,
                                  const ApiParams& params = {}) const;
  // Whether the user has done something of which nobody knows yet what has become of it.
  bool IsAnswerAwaited() const;
  // For requests that are no calls, too. Returns whether the request was sent. With `busy` the user
  // sees the spinner. The handler is called once on the main thread, whatever comes back, unless
  // the store is gone.
  virtual bool Send(RefPtr<HTTPRequest> request, bool busy = false, AnswerHandler handler = {});
  // The same for one that the server takes only once, like a change: until an answer comes, it is
  // sent again. One with a large file ends when it has failed for long. The key is for StopChange.
  bool SendOnce(const RefPtr<HTTPRequest>& request, const std::string& key, AnswerHandler handler);
  // Returns the traits of a call that guests may make as well.
  CallTraits SessionIfAny() const { return IsSignedIn() ? kSession : kPlain; }

 protected:
  explicit ApiClient(Host host);
  ~ApiClient();

  // Call it once a frame: it sends the changes again that have got no answer.
  void SendChangesAgain();
  void DropChanges();
  // Forgets changes in doubt from before anybody was signed in, such as another new account. They
  // are no business of whoever signs in.
  void DropGuestChanges();

  // Checks the answer, and hands it over.
  void Deliver(const AnswerHandler& handler, Answer& answer);

  const Host host_;
  SessionState session_state_ = SessionState::kSignedOut;
  std::string otp_;                // the session's token
  std::string key_;                // for checksums; never sent
  bool is_in_background_ = false;  // while the program asks for something by itself
  int standing_changes_ = 0;       // how often the user's standing in any channel has changed
  bool are_screens_due_ = false;   // to ask again for the lists that only they ask for

 private:
  void AddSessionParams(HTTPRequest& request) const;
  void AddChecksum(HTTPRequest& request) const;
  bool IsRefused(const ApiCall& call) const { return call.traits & kMembersOnly && !IsSignedIn(); }
  bool IsInBackground(const ApiCall& call) const {
    return is_in_background_ || call.traits & kInBackground;
  }
  struct Change;
  bool IsOfThisSession(const Change& change) const;
  void EndOlder(const std::string& subject, const CallHandle& newer);
  std::shared_ptr<Change> TakeDoubtful(const std::string& key, const std::string& question);
  void TakeOut(const std::shared_ptr<Change>& change);
  bool HurryDoubtful(std::string_view call);
  bool StartChange(const std::shared_ptr<Change>& change, bool busy);
  bool SendChange(const std::shared_ptr<Change>& change, bool busy);
  void OnChangeAnswered(const std::shared_ptr<Change>& change, Answer& answer);
  bool WaitForAnswer(const std::shared_ptr<Change>& change);
  void LetUserGo(Change& change);
  void FollowLine(const HTTPRequest& request);
  void TakeSign(double time);
  void MakeAllDue();

  CallHandle FillLater(ListFilling& list, const ApiCall& call, const ApiParams& params,
                       AnswerHandler apply);
  // Validates the answer, and signs out when the server has ended the session.
  void CheckAnswer(Answer& answer);
  bool IsForUser(Answer& answer);

  std::vector<std::shared_ptr<Change>> changes_;  // that have got no answer yet
  bool knows_names_ = false;
  bool has_line_ = true;  // unless the last request has got no answer
  double heard_at_ = 0;
  double line_since_ = 0;
  double sign_at_ = 0;  // of the line: the last answer, or progress
  double checked_at_ = 0;
  RunningCall line_check_;
  std::string saves_;                        // how often records had been saved at the last answer
  std::tm server_time_{};                    // of the last answer
  double server_time_heard_ = 0;             // when that came, by ClockSeconds
  const std::string* saved_form_ = nullptr;  // while SaveFetched makes its call
  bool is_last_try_ = false;                 // of that
  std::string* form_key_ = nullptr;          // while AskOnce makes its call
  int64_t edition_ = 0;                      // tells the server a form's change from a repetition
  // Empty once the store is gone, for answers that come later.
  const std::shared_ptr<ApiClient*> self_;
};

template <class T>
CallHandle ApiClient::FillFor(GCArray<T>& list, const std::string& subject, const ApiCall& call,
                              const ApiParams& params, AnswerHandler apply) {
  if (IsRefused(call)) return {};
  if (list.subject != subject) {
    list.Clear();
    list.subject = subject;
    list.call = {};
  }
  return Fill(list, call, params, std::move(apply));
}

}  // namespace quorli
