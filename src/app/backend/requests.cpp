// How calls are sent, and how their answers come back.

#include <utility>

#include "app/backend/game_center.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/json.h"
#include "kit/base/main_thread.h"

namespace quorli {

// The order matters: the checksum covers the session's values and the given parameters, but
// neither itself nor the signature, which are added later.
RefPtr<HTTPRequest> GameCenter::MakeRequest(std::string_view call, Signing signing,
                                            std::initializer_list<ApiParam> params) const {
  auto request = MakeRef<HTTPRequest>(BuildApiUrl(call));
  if (signing & kSession) AddSessionParams(*request);
  for (const ApiParam& param : params) request->SetParam(param.name, param.value);
  if (signing & kChecksum) AddChecksum(*request);
  if (signing & kSignature) AddSignature(*request);
  return request;
}

void GameCenter::AddSessionParams(HTTPRequest& request) const {
  request.SetParam("uid", GetUid());
  request.SetParam("otp", otp_);
}

// Joins the bare values in the order they were set, without names or separators, and ends with the
// key. Values u1 and 99 with key K give the MD5 of "u199K", in upper case. Reordering parameters
// changes the result.
void GameCenter::AddChecksum(HTTPRequest& request) const {
  std::string text;
  for (const HTTPRequest::Param& param : request.params()) text += param.value;
  std::string digest = Md5Hex(text + key_);
  for (char& c : digest) c = c >= 'a' ? static_cast<char>(c + 'A' - 'a') : c;
  request.SetParam("chsm", digest);
}

// False means that nothing was submitted and the handler will never run.
bool GameCenter::Send(RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler) {
  // On a worker: the answer is only read there.
  request->SetCallback([self = self_, handler = std::move(handler)](HTTPRequest& done) {
    const auto answer = std::make_shared<Answer>();
    answer->request = RefPtr(&done);
    answer->is_valid =
        done.status() == HTTPRequest::Status::kDone && ParseJson(done.reply, &answer->node);
    RunOnMainThread([self, handler, answer] {
      // The GameCenter may be gone by the time the answer arrives. The shared self outlives it,
      // and the pointer inside is tested on the main thread, where it is also used.
      if (*self) (*self)->Deliver(handler, *answer);
    });
  });
  if (!host_.connection.Submit(request)) return false;
  if (busy) PostEvent(UIEventId::kBusyChanged, 1, request);
  return true;
}

// Keeps a reference to pending, which therefore has to outlive the request. It doesn't test the
// flag; callers such as getNotificationList do that first.
bool GameCenter::SendOnce(bool& pending, RefPtr<HTTPRequest> request, bool busy,
                          AnswerHandler handler) {
  pending = true;
  const bool is_sent =
      Send(std::move(request), busy, [&pending, handler = std::move(handler)](Answer& answer) {
        // Cleared before the handler runs, so that the handler can send the same call again.
        pending = false;
        handler(answer);
      });
  if (!is_sent) pending = false;
  return is_sent;
}

void GameCenter::Deliver(const AnswerHandler& handler, Answer& answer) {
  CheckAnswer(answer);
  // Runs for invalid answers as well; otherwise SendOnce would leave its list pending for good.
  if (handler) handler(answer);
}

void GameCenter::CheckAnswer(Answer& answer) {
  PostEvent(UIEventId::kBusyChanged, 0, answer.request);
  // What a former user has asked for is no business of the one who is here now.
  const std::string& asker = answer.Sent("uid");
  if (!asker.empty() && asker != GetUid()) answer.is_valid = false;
  if (!answer.is_valid) {
    answer.node.Clear();
    return;
  }
  answer.node.ReadField("state", answer.state);
  // A late answer to an earlier otp says nothing about the present session, so it must not end it.
  if (answer.state == Answer::kSessionOver && IsSignedIn() && answer.Sent("otp") == otp_) {
    session_state_ = SessionState::kEnded;
    PostEvent(UIEventId::kSessionEnded);
    answer.is_valid = false;
    return;
  }
  const DocNode* signature = answer.node.Find("sig");
  // The answer has to repeat the signature that was sent. If A was sent and B or nothing comes
  // back, it is invalid.
  if ((signature ? signature->value() : "") != answer.Sent("sig")) {
    // A request without a signature may be answered with one.
    answer.is_valid = answer.Sent("sig").empty();
  }
  if (!answer.is_valid) DebugLog("%s was answered for another call", answer.request->url.c_str());
}

}  // namespace quorli
