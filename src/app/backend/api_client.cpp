#include "app/backend/api_client.h"

#include <utility>

#include "app/backend/refusals.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "platform/service.h"

namespace quorli {
namespace {

constexpr UIEventId kNoEvent{};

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
  if (busy) PostServiceEvent(UIEventId::kBusyChanged, 1, request);
  return true;
}

CallHandle ApiClient::Ask(const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  if (IsRefused(call)) return {};
  const RefPtr<HTTPRequest> request = MakeRequest(call.name, call.traits, params);
  if (!request) return {};
  request->in_background = IsInBackground(call);
  const CallHandle handle = CallHandle::Begin();
  const auto finish = [call, handle, apply = std::move(apply)](Answer& answer) {
    answer.data = call.data;
    const bool changes = call.traits & kAnyState ? answer.is_valid : answer.Succeeded();
    if (apply && changes) apply(answer);
    if (call.event != kNoEvent) PostServiceEvent(call.event, answer.state, answer.data);
    handle.Finish({answer.state, std::move(answer.data)});
  };
  return Send(request, call.traits & kBusy, finish) ? handle : CallHandle();
}

CallHandle ApiClient::Fill(ListFilling& list, const ApiCall& call, const ApiParams& params,
                           AnswerHandler apply) {
  if (IsRefused(call)) return {};
  list.countdown = list.lifetime;
  const std::string question = Describe(call, params);
  const CallHandle running = list.call.Get();
  // Who waits isn't held up by what the program does by the way.
  const bool is_soon = !list.in_background || IsInBackground(call);
  if (running && is_soon) {
    return question == list.question ? running : FillLater(list, call, params, std::move(apply));
  }
  list.question = question;
  list.in_background = IsInBackground(call);
  list.is_outdated = false;
  list.newcomers.clear();
  const CallHandle handle = Ask(call, params, [=, this, &list, turn = ++list.turn](Answer& answer) {
    if (list.turn != turn) {
      answer.state = 0;  // the list is another's by now, or somebody has asked again meanwhile
      return;
    }
    list.call = {};  // so that `apply` can ask again
    apply(answer);
    if (list.TakeOutdated()) Fill(list, call, params, apply);
  });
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
}

void ApiClient::CheckAnswer(Answer& answer) {
  PostServiceEvent(UIEventId::kBusyChanged, 0, answer.request);
  answer.is_valid = answer.is_valid && IsForUser(answer);
  const auto too_large = static_cast<int>(UploadRefusal::kTooLarge);
  if (answer.request->http_code == too_large) answer.state = too_large;
  if (!answer.is_valid) answer.node.Clear();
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
