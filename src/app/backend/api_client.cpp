#include "app/backend/api_client.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "app/backend/records/server_time.h"
#include "app/backend/refusals.h"
#include "kit/base/clock.h"
#include "kit/base/date_time.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "platform/service.h"

namespace quorli {
namespace {

constexpr UIEventId kNoEvent{};
// Seconds until a change is sent again: while somebody may be waiting for it, and later.
constexpr double kPause = 0.5;
constexpr double kLongPause = 5;

std::string Describe(const ApiCall& call, const ApiParams& params) {
  std::string text = std::string(call.name) + '\n';
  for (const ApiParam& param : params) text += param.ToText();
  return text;
}

}  // namespace

ApiClient::ApiClient(Host host)
    : host_(std::move(host)), self_(std::make_shared<ApiClient*>(this)) {}

ApiClient::~ApiClient() { *self_ = nullptr; }

RefPtr<HTTPRequest> ApiClient::MakeRequest(std::string_view call, CallTraits traits,
                                           const ApiParams& params) const {
  auto request = MakeRef<HTTPRequest>(
      BuildApiUrl(call), HTTPRequest::Method::kPost,
      traits & kMultipart ? HTTPRequest::Body::kMultipart : HTTPRequest::Body::kAutomatic);
  const auto sign = [&](int parts) {
    if (parts & kSession) AddSessionParams(*request);
    if (parts & kChecksum) AddChecksum(*request);
    if (parts & kSignature) AddSignature(*request);
  };
  sign(traits & kSession);
  for (const ApiParam& param : params) {
    sign(param.part());
    if (!param.AddTo(*request)) return nullptr;
  }
  sign(traits & ~kSession);
  return request;
}

void ApiClient::AddSessionParams(HTTPRequest& request) const {
  request.SetParam("uid", GetUid());
  request.SetParam("otp", otp_);
}

void ApiClient::AddChecksum(HTTPRequest& request) const {
  std::string text;
  for (const HTTPRequest::Param& param : request.params()) text += param.value;
  std::string digest = Md5Hex(text + key_);
  for (char& c : digest) c = c >= 'a' ? static_cast<char>(c + 'A' - 'a') : c;
  request.SetParam("chsm", digest);
}

bool ApiClient::Send(RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler) {
  if (!request) return false;
  // This runs on a worker, which only reads the answer. The request lets go of the handler, whose
  // reply may come to hold the request.
  request->SetCallback([self = self_, handler = std::move(handler)](HTTPRequest& done) mutable {
    const auto answer = std::make_shared<Answer>();
    answer->request = RefPtr(&done);
    answer->is_valid =
        done.status() == HTTPRequest::Status::kDone && ParseJson(done.reply, &answer->node);
    RunOnMainThread([self, handler = std::exchange(handler, nullptr), answer] {
      if (*self) (*self)->Deliver(handler, *answer);
    });
  });
  if (!host_.connection.Submit(request)) return false;
  if (busy) PostServiceEvent(UIEventId::kBusyChanged, 1, request);
  return true;
}

struct ApiClient::Change {
  void EndWithoutAnswer(int64_t state) const {
    Answer answer;
    answer.request = request;
    answer.state = static_cast<int>(state);
    finish(answer);
  }
  // Whether the server can be asked what has become of it, without sending a file for that.
  bool CanBeAskedAbout() const { return request->GetParam("chsm") || request->files().empty(); }
  bool IsInDoubt() const { return is_late || is_given_up; }
  bool IsAwaited() const { return is_for_user && !IsInDoubt(); }
  bool IsLarge() const {
    return std::ranges::any_of(request->files(), [](const auto& f) { return f.size > kLargeFile; });
  }

  std::string call;
  std::string key;
  std::string question;
  std::string subject;
  std::string session;       // the token of the one that it was asked in, if any
  bool is_for_user = false;  // who waits for it, and is told when that takes long
  RefPtr<HTTPRequest> request;
  AnswerHandler finish;
  CallHandle handle = {};
  bool is_under_way = false;
  bool may_have_arrived = false;
  bool is_late = false;      // the user has been told so
  bool is_given_up = false;  // the server is only asked what has become of it
  double asked_at = ClockSeconds();
  double first_failure = 0;  // by the same clock, like the next
  double next_try = 0;
};

bool ApiClient::IsOfThisSession(const Change& change) const {
  return change.session.empty() || change.session == otp_;
}

CallHandle ApiClient::Ask(const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  if (IsRefused(call)) return {};
  const RefPtr<HTTPRequest> request = MakeRequest(call.name, call.traits, params);
  if (!request) return {};
  // A silent connection is given up for another one. Not with files: their last part may be under
  // way for long after it was handed over.
  if (request->files().empty()) request->patience = std::chrono::seconds(20);
  request->in_background = IsInBackground(call);
  request->SetUploadProgressCallback(call.on_progress);
  const CallHandle handle = CallHandle::Begin();
  const ListFilling asked = call.list ? *call.list : ListFilling();
  const auto finish = [=, this, standing_changes = standing_changes_,
                       apply = std::move(apply)](Answer& answer) {
    const bool is_wanted = call.list && call.list->turn == asked.turn;
    const bool is_overtaken =
        is_wanted && (call.list->changes != asked.changes || standing_changes_ != standing_changes);
    if (is_overtaken && answer.is_valid) {
      call.list->countdown = call.list->lifetime;
      ApiCall again = call;
      again.tries = call.tries > 1 ? call.tries - 1 : ApiCall().tries;
      const CallHandle next = Ask(again, params, apply);
      if (call.tries > 1) return next.Then([=](const Reply& reply) { handle.Finish(reply); });
    }
    answer.data = call.data;
    const bool is_denied = answer.state == static_cast<int>(CommonRefusal::kNotAllowed);
    // Drop what the user may no longer see. Lists with a lifetime are of all channels, and stay.
    if (is_wanted && is_denied && call.list->lifetime == 0) call.list->Clear();
    const bool is_taken = call.traits & kAnyState ? answer.is_valid : answer.Succeeded();
    if (apply && is_taken) apply(answer);
    if (call.event != kNoEvent) PostServiceEvent(call.event, answer.state, answer.data);
    handle.Finish({answer.state, answer.data});
  };
  const bool is_busy = call.traits & kBusy;
  if (!(call.traits & kOnce)) return Send(request, is_busy, finish) ? handle : CallHandle();

  const std::string question = Describe(call, params);
  std::string key = form_key_ ? *form_key_ : call.key;
  const std::string& subject = saved_form_ ? *saved_form_ : call.subject;
  EndOlder(subject, handle);
  const std::shared_ptr<Change> doubtful = TakeDoubtful(key, question);
  // A form that was left may have been saved after all. That is settled before another is made.
  if (form_key_ && key.empty() && !doubtful && HurryDoubtful(call.name)) {
    return CallHandle::Done(Reply::kHeldBack);
  }
  if (key.empty()) key = doubtful ? doubtful->key : MakeCallKey();
  request->header_text = "Idempotency-Key: " + key;
  if (form_key_) {
    *form_key_ = key;
    request->header_text += "\nEdition: " + std::to_string(++edition_);
  }
  if (saved_form_ && !is_last_try_ && !saves_.empty())
    request->header_text += "\nBased-On: " + saves_;
  // Asking twice costs nothing then.
  if (knows_names_ && request->files().empty()) request->patience = std::chrono::seconds(5);
  const bool is_for_user = call.traits & kAwaited || (is_busy && call.key.empty());
  const auto change = std::make_shared<Change>(
      Change{std::string(call.name), key, question, subject,
             call.traits & kSession ? otp_ : std::string(), is_for_user, request, finish, handle});
  change->may_have_arrived = doubtful && doubtful->may_have_arrived;
  changes_.push_back(change);
  return StartChange(change, is_busy) ? handle : CallHandle();
}

bool ApiClient::SendOnce(const RefPtr<HTTPRequest>& request, const std::string& key,
                         AnswerHandler handler) {
  const auto change = std::make_shared<Change>();
  change->key = key;
  change->request = request;
  change->finish = std::move(handler);
  changes_.push_back(change);
  return StartChange(change, /*busy=*/false);
}

// Takes out the change in doubt that a new call repeats, and whose key it keeps: from now on only
// the new one is answered. Null when there is none.
std::shared_ptr<ApiClient::Change> ApiClient::TakeDoubtful(const std::string& key,
                                                           const std::string& question) {
  const auto same = std::ranges::find_if(changes_, [&](const auto& c) {
    return c->IsInDoubt() && (key.empty() ? c->question == question : c->key == key);
  });
  if (same == changes_.end()) return nullptr;
  const std::shared_ptr<Change> found = *same;
  TakeOut(found);
  return found;
}

// It isn't sent any more, so nobody waits for it either.
void ApiClient::TakeOut(const std::shared_ptr<Change>& change) {
  std::erase(changes_, change);
  PostServiceEvent(UIEventId::kBusyChanged, 0, change->request);
  if (change->is_late) PostServiceEvent(UIEventId::kAnswerIsLate, 0);
}

// Sends a call of that name again at once that is in doubt. False when there is none.
bool ApiClient::HurryDoubtful(std::string_view call) {
  const auto found = std::ranges::find_if(
      changes_, [&](const auto& c) { return c->IsInDoubt() && c->call == call; });
  if (found == changes_.end()) return false;
  (*found)->next_try = 0;
  return true;
}

// Older changes with that subject aren't sent any more, since they would undo the newer one. They
// end with its reply; those whose user was told that they take longer don't end at all.
void ApiClient::EndOlder(const std::string& subject, const CallHandle& newer) {
  if (subject.empty() || !knows_names_) return;
  for (const std::shared_ptr<Change>& older : std::vector(changes_)) {
    if (older->subject != subject) continue;
    TakeOut(older);
    // Whoever was told that it takes longer has asked anew, and hears of that.
    if (older->is_late) continue;
    newer.Then([older](const Reply& reply) { older->EndWithoutAnswer(reply.state); });
  }
}

bool ApiClient::StartChange(const std::shared_ptr<Change>& change, bool busy) {
  if (!SendChange(change, busy)) std::erase(changes_, change);
  return change->is_under_way;
}

bool ApiClient::SendChange(const std::shared_ptr<Change>& change, bool busy) {
  // The change holds the request, which must not hold the change in turn.
  const auto on_end = [this, sent = std::weak_ptr(change)](Answer& answer) {
    const std::shared_ptr<Change> change = sent.lock();
    if (!change) return;
    change->is_under_way = false;
    change->may_have_arrived |= answer.request->may_have_arrived;
    const bool is_wanted = std::ranges::find(changes_, change) != changes_.end();
    if (is_wanted) OnChangeAnswered(change, answer);
  };
  change->is_under_way = Send(change->request, busy, on_end);
  return change->is_under_way;
}

void ApiClient::OnChangeAnswered(const std::shared_ptr<Change>& change, Answer& answer) {
  const bool is_refused = answer.request->http_code / 100 == 4;
  const bool is_answered = answer.is_valid || answer.state != 0 || is_refused;
  if (!is_answered && knows_names_ && change->may_have_arrived) {
    answer.is_awaited = WaitForAnswer(change);
    return;
  }
  std::erase(changes_, change);
  // The lists may still show what is gone.
  const bool is_gone =
      change->is_for_user && answer.state == static_cast<int>(CommonRefusal::kGone);
  if (answer.is_repeated || is_gone) MakeAllDue();
  // A server that is only asked, and remembers nothing, has refused the question.
  const bool is_undone = change->is_given_up && !answer.Succeeded();
  is_undone ? change->EndWithoutAnswer(0) : change->finish(answer);
  if (change->is_late) PostServiceEvent(UIEventId::kAnswerIsLate, 0, answer.Succeeded());
}

// It is sent again until there is an answer. Returns whether the user goes on waiting for it.
bool ApiClient::WaitForAnswer(const std::shared_ptr<Change>& change) {
  constexpr double kSecondsToTry = 10;
  const double now = ClockSeconds();
  if (change->first_failure == 0) change->first_failure = now;
  const bool takes_long = now - change->first_failure >= kSecondsToTry;
  change->next_try = now + (takes_long ? kLongPause : kPause);
  if (takes_long && change->IsLarge() && !change->is_late) {
    std::erase(changes_, change);
    change->EndWithoutAnswer(0);
    return false;
  }
  if (takes_long && change->IsAwaited()) LetUserGo(*change);
  return change->IsAwaited();
}

// The user waits no longer. A step has failed then, and isn't done any more: what was to follow it
// may be gone when the answer comes.
void ApiClient::LetUserGo(Change& change) {
  PostServiceEvent(UIEventId::kBusyChanged, 0, change.request);
  if (change.handle.IsStep()) {
    change.is_given_up = true;
    return change.EndWithoutAnswer(0);
  }
  change.is_late = true;
  change.handle.LetGo();
  PostServiceEvent(UIEventId::kAnswerIsLate, 1);
}

void ApiClient::SendChangesAgain() {
  constexpr double kSecondsToWait = 15;
  for (const std::shared_ptr<Change>& change : std::vector(changes_)) {
    // A silent line says nothing for long.
    const bool takes_long = ClockSeconds() - change->asked_at >= kSecondsToWait;
    if (takes_long && change->IsAwaited() && knows_names_) LetUserGo(*change);
    if (change->is_under_way || ClockSeconds() < change->next_try) continue;
    // Nothing more is done in the name of whoever has signed out.
    change->is_given_up |= !IsOfThisSession(*change);
    if (change->is_given_up && !change->CanBeAskedAbout()) {
      TakeOut(change);
      change->EndWithoutAnswer(0);
      continue;
    }
    // With an empty checksum the server only tells what it remembers, and does nothing.
    if (change->is_given_up) change->request->SetParam("chsm", "");
    SendChange(change, /*busy=*/false);
  }
}

bool ApiClient::IsAnswerAwaited() const {
  return std::ranges::any_of(changes_,
                             [](const auto& c) { return c->is_for_user && !c->is_given_up; });
}

std::tm ApiClient::GetServerNow() const {
  if (!IsTimeSet(server_time_)) return LocalTimeNow();
  return AddSeconds(server_time_, static_cast<int64_t>(ClockSeconds() - server_time_heard_));
}

CallHandle ApiClient::SaveFetched(const std::string& form, bool is_last_try,
                                  const std::function<CallHandle()>& save) {
  saved_form_ = &form;
  is_last_try_ = is_last_try;
  const CallHandle call = save();
  saved_form_ = nullptr;
  return call;
}

CallHandle ApiClient::AskOnce(std::string& key, const std::function<CallHandle()>& ask) {
  form_key_ = &key;
  const CallHandle call = ask();
  form_key_ = nullptr;
  return call;
}

void ApiClient::StopChange(const std::string& key, std::function<void(const Reply&)> undo) {
  for (const std::shared_ptr<Change>& change : std::vector(changes_)) {
    if (change->key != key) continue;
    change->finish = [finish = std::move(change->finish), undo = std::move(undo)](Answer& answer) {
      finish(answer);
      if (answer.Succeeded()) undo({answer.state, answer.data});
    };
    change->is_given_up = true;
    if (!change->CanBeAskedAbout()) host_.connection.Cancel(*change->request);
  }
}

void ApiClient::DropChanges() {
  for (const std::shared_ptr<Change>& change : std::exchange(changes_, {})) {
    PostServiceEvent(UIEventId::kBusyChanged, 0, change->request);
  }
}

void ApiClient::DropGuestChanges() {
  std::erase_if(changes_, [](const auto& c) { return c->IsInDoubt() && c->session.empty(); });
}

CallHandle ApiClient::Fill(ListFilling& list, const ApiCall& call, const ApiParams& params,
                           AnswerHandler apply) {
  if (IsRefused(call)) return {};
  list.countdown = list.lifetime;
  const std::string question = Describe(call, params);
  const CallHandle running = list.call.Get();
  // A call that somebody waits for isn't held up by one in the background.
  const bool is_soon = !list.in_background || IsInBackground(call);
  if (running && is_soon) {
    return question == list.question ? running : FillLater(list, call, params, std::move(apply));
  }
  list.question = question;
  list.in_background = IsInBackground(call);
  const auto take = [=, &list, turn = ++list.turn](Answer& answer) {
    if (list.turn != turn) {
      answer.state = 0;  // the list is another's by now, or somebody has asked again meanwhile
      return;
    }
    list.call = {};  // so that `apply` can ask again
    list.answer_time = LocalTimeNow();
    apply(answer);
  };
  ApiCall filling = call;
  if (!(call.traits & kOnce)) filling.list = &list;
  const CallHandle handle = Ask(filling, params, take);
  list.call = handle;
  return handle;
}

CallHandle ApiClient::FillLater(ListFilling& list, const ApiCall& call, const ApiParams& params,
                                AnswerHandler apply) {
  const CallHandle later = CallHandle::Begin();
  list.call.Get().Then([=, this, self = self_, &list, subject = list.subject](const Reply&) {
    const bool is_wanted = *self && later.HasHandlers() && list.subject == subject;
    if (!is_wanted) return later.Finish({});
    Fill(list, call, params, apply).Then([later](const Reply& reply) { later.Finish(reply); });
  });
  return later;
}

void ApiClient::Deliver(const AnswerHandler& handler, Answer& answer) {
  CheckAnswer(answer);
  if (handler) handler(answer);
  if (!answer.is_awaited) PostServiceEvent(UIEventId::kBusyChanged, 0, answer.request);
}

void ApiClient::CheckAnswer(Answer& answer) {
  const std::map<std::string, std::string>& headers = answer.request->reply_headers;
  const auto name = headers.find("idempotency"), saves = headers.find("saves"),
             date = headers.find("date");
  FollowLine(*answer.request);
  if (date != headers.end()) {
    server_time_ = ReadHttpDate(date->second);
    server_time_heard_ = ClockSeconds();
  }
  if (name != headers.end()) {
    knows_names_ = true;
    answer.is_repeated = name->second == "repeated";
  }
  if (saves != headers.end() && !answer.is_repeated) saves_ = saves->second;
  answer.is_valid = answer.is_valid && IsForUser(answer);
  const auto too_large = static_cast<int>(UploadRefusal::kTooLarge);
  if (answer.request->http_code == too_large) answer.state = too_large;
  if (!answer.is_valid) answer.node.Clear();
}

// The first answer after a failure shows that the line is back. What has waited for it goes out,
// and after a longer gap all that is shown may be out of date.
void ApiClient::FollowLine(const HTTPRequest& request) {
  constexpr double kLongGap = 5;
  const double now = ClockSeconds();
  if (request.status() == HTTPRequest::Status::kCancelled) return;
  if (request.status() == HTTPRequest::Status::kFailed && request.http_code == 0) {
    has_line_ = false;
    return;
  }
  const double gap = now - std::exchange(heard_at_, now);
  if (!has_line_) line_since_ = now;
  TakeSign(now);
  if (std::exchange(has_line_, true)) return;
  for (const std::shared_ptr<Change>& change : changes_) change->next_try = 0;
  chat_sessions.MakeDue();  // unsent messages follow it
  if (gap >= kLongGap) MakeAllDue();
}

// On a slow line that an upload fills, answers are late, but the upload gets on.
void ApiClient::TakeSign(double time) {
  constexpr double kLongestOnSlowLine = 8;
  if (time - sign_at_ >= kLongestOnSlowLine) line_since_ = time;
  sign_at_ = std::max(sign_at_, time);
}

void ApiClient::CheckLine(const UploadState& upload) {
  constexpr double kSilence = 2;
  TakeSign(upload.moved_at);
  const double now = ClockSeconds();
  if (line_check_ || now - std::max(heard_at_, checked_at_) < kSilence) return;
  checked_at_ = now;
  line_check_ = Ask({"appBuild", kInBackground});
}

void ApiClient::MakeAllDue() {
  ForEachList([](auto& list) { list.MakeDue(); });
  are_screens_due_ = true;
}

bool ApiClient::IsForUser(Answer& answer) {
  // What a former user has asked for is no business of the one who is here now.
  const std::string& asker = answer.Sent("uid");
  if (!asker.empty() && asker != GetUid()) return false;

  answer.node.ReadField("state", answer.state);
  if (answer.state == Answer::kSessionOver && IsSignedIn() && answer.Sent("otp") == otp_) {
    session_state_ = SessionState::kEnded;
    PostServiceEvent(UIEventId::kSessionEnded);
    return false;
  }
  // A request without a signature may be answered with one.
  const DocNode* signature = answer.node.Find("sig");
  const std::string& sent = answer.Sent("sig");
  if (sent.empty() || (signature && signature->value() == sent)) return true;
  DebugLog("%s was answered for another call", answer.request->url.c_str());
  answer.state = 0;
  return false;
}

}  // namespace quorli
