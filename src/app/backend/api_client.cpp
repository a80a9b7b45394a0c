#include "app/backend/api_client.h"

#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "platform/service.h"

namespace quorli {

ApiClient::ApiClient(Host host)
    : host_(std::move(host)), self_(std::make_shared<ApiClient*>(this)) {}

void ApiClient::PostEvent(UIEventId id, int64_t value, std::any data) {
  PostServiceEvent(id, value, std::move(data));
}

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
  // On a worker: the answer is only read there. The request lets go of the handler, whose reply may
  // come to hold the request.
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
  if (busy) PostEvent(UIEventId::kBusyChanged, 1, request);
  return true;
}

CallHandle ApiClient::Start(RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler) {
  const CallHandle call = CallHandle::Begin();
  const auto finish = [call, handler = std::move(handler)](Answer& answer) {
    if (handler) handler(answer);
    call.Finish({answer.state, std::move(answer.data)});
  };
  return Send(std::move(request), busy, finish) ? call : CallHandle();
}

CallHandle ApiClient::SendOnce(bool& pending, RefPtr<HTTPRequest> request, bool busy,
                               AnswerHandler handler) {
  pending = true;
  const CallHandle call = Start(std::move(request), busy,
                                [this, &pending, handler = std::move(handler)](Answer& answer) {
                                  pending = false;
                                  pending_calls_.erase(&pending);
                                  handler(answer);
                                });
  if (!call) pending = false;
  if (pending) pending_calls_[&pending] = {call};
  return call;
}

CallHandle ApiClient::AskLater(bool& pending, std::function<CallHandle()> ask) {
  const CallHandle later = CallHandle::Begin();
  const auto found = pending_calls_.find(&pending);
  const CallHandle running = found == pending_calls_.end() ? CallHandle() : found->second.handle;
  running.Then([self = self_, later, has_run = bool(running), ask = std::move(ask)](const Reply&) {
    if (!*self || !has_run || !later.HasHandlers()) return later.Finish({});
    ask().Then([later](const Reply& reply) { later.Finish(reply); });
  });
  return later;
}

AnswerHandler ApiClient::TellAnswer(const ApiCall& call, AnswerHandler apply) {
  return [call, apply = std::move(apply)](Answer& answer) {
    answer.data = call.data;
    const bool changes = call.traits & kAnyState ? answer.is_valid : answer.Succeeded();
    if (apply && changes) apply(answer);
    PostEvent(call.event, answer.state, answer.data);
  };
}

CallHandle ApiClient::Ask(const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  if (IsRefused(call)) return {};
  return Start(MakeRequest(call.name, call.traits, params), call.traits & kBusy,
               TellAnswer(call, std::move(apply)));
}

CallHandle ApiClient::AskOnce(bool& pending, const ApiCall& call, const ApiParams& params,
                              AnswerHandler apply) {
  if (IsRefused(call)) return {};
  if (pending) {
    const auto running = pending_calls_.find(&pending);
    const bool is_same = running != pending_calls_.end() && running->second.name == call.name &&
                         running->second.params == params;
    if (is_same) return running->second.handle;
    return AskLater(pending, [=, this, &pending] { return AskOnce(pending, call, params, apply); });
  }
  const CallHandle handle = SendOnce(pending, MakeRequest(call.name, call.traits, params),
                                     call.traits & kBusy, TellAnswer(call, std::move(apply)));
  if (pending) pending_calls_[&pending] = {handle, call.name, params};
  return handle;
}

CallHandle ApiClient::Publish(const ApiCall& call, const ApiParams& params, AnswerHandler apply,
                              bool* pending) {
  if (IsRefused(call)) return {};
  const RefPtr<HTTPRequest> request = MakeRequest(call.name, call.traits, params);
  const bool busy = call.traits & kBusy;
  const auto handler = [event = call.event, apply = std::move(apply)](Answer& answer) {
    if (answer.Succeeded()) apply(answer);
    answer.data = answer.request;
    PostEvent(event, answer.state, answer.data);
  };
  return pending ? SendOnce(*pending, request, busy, handler) : Start(request, busy, handler);
}

void ApiClient::Deliver(const AnswerHandler& handler, Answer& answer) {
  CheckAnswer(answer);
  if (handler) handler(answer);
}

void ApiClient::CheckAnswer(Answer& answer) {
  PostEvent(UIEventId::kBusyChanged, 0, answer.request);
  answer.is_valid = answer.is_valid && IsForUser(answer);
  if (!answer.is_valid) answer.node.Clear();
}

bool ApiClient::IsForUser(Answer& answer) {
  // What a former user has asked for is no business of the one who is here now.
  const std::string& asker = answer.Sent("uid");
  if (!asker.empty() && asker != GetUid()) return false;

  answer.node.ReadField("state", answer.state);
  if (answer.state == Answer::kSessionOver && IsSignedIn() && answer.Sent("otp") == otp_) {
    session_state_ = SessionState::kEnded;
    PostEvent(UIEventId::kSessionEnded);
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
