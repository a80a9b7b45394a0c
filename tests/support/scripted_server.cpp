/*
 * Plays the server in memory. Submitted requests wait in requests_ until the test answers, fails
 * or cancels them; Finish then files them in finished_, fills in the reply and runs the callback.
 * Nothing is locked, so the test and the program have to use it from one thread.
 */
#include "tests/support/scripted_server.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "kit/base/tasks/main_thread.h"

namespace quorli {
namespace {

// "a/b/login.do?x=1" gives "login": the name starts at 4 and ".do" is at 9. No slash may follow
// the name.
std::string CallOf(const HTTPRequest& request) {
  const size_t start = request.url.rfind('/') + 1;
  return request.url.substr(start, request.url.rfind(".do") - start);
}

}  // namespace

bool ScriptedServer::Submit(RefPtr<HTTPRequest> request) {
  if (refuses) return false;
  SetStatus(*request, HTTPRequest::Status::kPending);
  requests_.push_back(std::move(request));
  return true;
}

void ScriptedServer::Cancel(HTTPRequest& request) {
  const auto found = std::ranges::find(requests_, &request, &RefPtr<HTTPRequest>::get);
  if (found == requests_.end()) return;
  // Keeps the request alive once the list has dropped it.
  const RefPtr<HTTPRequest> cancelled = *found;
  requests_.erase(found);
  Finish(cancelled, HTTPRequest::Status::kCancelled, "");
}

void ScriptedServer::SetRewrite(const std::string& from, const std::string& to) {
  rewrite_from_ = from;
  rewrite_to_ = to;
}

bool ScriptedServer::RewriteUrl(std::string* url) const {
  // An empty pattern would be found at 0 in any URL, so it has to mean that nothing is rewritten.
  // Otherwise the first occurrence alone is replaced.
  const size_t place = rewrite_from_.empty() ? std::string::npos : url->find(rewrite_from_);
  if (place != std::string::npos) url->replace(place, rewrite_from_.size(), rewrite_to_);
  return place != std::string::npos;
}

std::vector<std::string> ScriptedServer::waiting() const {
  std::vector<std::string> calls;
  for (const auto& request : requests_) calls.push_back(CallOf(*request));
  return calls;
}

const HTTPRequest* ScriptedServer::Find(std::string_view call) const {
  const auto is_it = [&](const auto& request) { return CallOf(*request) == call; };
  // Requests that still wait come before finished ones, and within each list the newest is found
  // first.
  for (const auto* list : {&requests_, &finished_}) {
    const auto found = std::find_if(list->rbegin(), list->rend(), is_it);
    if (found != list->rend()) return found->get();
  }
  return nullptr;
}

const HTTPRequest* ScriptedServer::FindNext(std::string_view call) const {
  const auto found = std::ranges::find(requests_, call, [](const auto& r) { return CallOf(*r); });
  return found == requests_.end() ? nullptr : found->get();
}

void ScriptedServer::TakePart(std::string_view call, int64_t bytes) {
  // A request for the call must be waiting.
  auto& request = const_cast<HTTPRequest&>(*FindNext(call));
  ProgressOf(request)(request, bytes, 1'000'000);
}

RefPtr<HTTPRequest> ScriptedServer::Take(std::string_view call) {
  const RefPtr<HTTPRequest> request(const_cast<HTTPRequest*>(FindNext(call)));
  // The test fails but runs on, so callers have to cope with null.
  if (!request) ADD_FAILURE() << "Nobody has asked for " << call;
  std::erase(requests_, request);
  return request;
}

void ScriptedServer::Finish(RefPtr<HTTPRequest> request, HTTPRequest::Status status,
                            std::string reply) {
  if (!request) return;
  // Filed before the callback runs, so Find already sees it from there.
  finished_.push_back(request);
  request->may_have_arrived = is_reached;
  if (status == HTTPRequest::Status::kDone && !idempotency.empty()) {
    request->reply_headers["idempotency"] = idempotency;
  }
  if (!date.empty()) request->reply_headers["date"] = date;
  request->reply = std::move(reply);
  // Reply and headers are complete before the status changes, as the callback may read them all.
  SetStatus(*request, status);
  if (CallbackOf(*request)) CallbackOf (*request)(*request);
  // Runs what the callback has queued for the main thread, so the test sees the effects as soon as
  // Answer returns.
  DrainMainThreadWork();
}

void ScriptedServer::Answer(std::string_view call, std::string_view members) {
  const RefPtr<HTTPRequest> request = Take(call);
  if (!request) return;
  std::string reply = "{";
  // With the signature "ab", the members "n":5 give {"state":1,"sig":"ab","end":0,"n":5}. The
  // search is textual, so a nested "state" suppresses the default too.
  if (members.find("\"state\"") == std::string_view::npos) reply += "\"state\":1,";
  if (const std::string* sig = request->GetParam("sig")) reply += "\"sig\":\"" + *sig + "\",";
  reply += "\"end\":0";
  if (!members.empty()) reply.append(",").append(members);
  Finish(request, HTTPRequest::Status::kDone, reply + "}");
}

void ScriptedServer::AnswerExactly(std::string_view call, std::string reply) {
  Finish(Take(call), HTTPRequest::Status::kDone, std::move(reply));
}

void ScriptedServer::Fail(std::string_view call, int http_code, HTTPRequest::Fault fault) {
  const RefPtr<HTTPRequest> request = Take(call);
  if (!request) return;
  // Set before Finish, whose callback may look at them.
  request->http_code = http_code;
  request->fault = fault;
  Finish(request, HTTPRequest::Status::kFailed, "");
}

}  // namespace quorli
