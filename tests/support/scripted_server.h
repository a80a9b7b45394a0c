#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kit/base/http_request.h"

namespace quorli {

// Takes requests, and answers them when the test says so.
class ScriptedServer : public HTTPConnection {
 public:
  bool Submit(RefPtr<HTTPRequest> request) override;
  void Cancel(HTTPRequest& request) override;
  void CancelAll() override {}
  void SetRewrite(const std::string& from, const std::string& to) override;
  bool RewriteUrl(std::string* url) const override;

  // The calls that wait for an answer, in their order.
  std::vector<std::string> waiting() const;
  // The last request for that call; null when there was none.
  const HTTPRequest* Find(std::string_view call) const;
  // The one that the next Answer is for; null when none waits.
  const HTTPRequest* FindNext(std::string_view call) const;

  // Answers the oldest request for the call. The answer has "state" 1 and the request's signature
  // unless the members say otherwise; they are JSON without the outer braces.
  void Answer(std::string_view call, std::string_view members = "");
  // The same, but for the answer, which is sent as it stands.
  void AnswerExactly(std::string_view call, std::string reply);
  // More of the oldest request for the call has left.
  void TakePart(std::string_view call, int64_t bytes);
  void Fail(std::string_view call, int http_code = 0,
            HTTPRequest::Fault fault = HTTPRequest::Fault::kNone);

  bool refuses = false;
  bool is_reached = true;  // what fails otherwise, fails before it leaves
  // What answers say of the calls' names: "first", "repeated", or nothing, as a server that doesn't
  // know them.
  std::string idempotency;
  std::string date;  // the header "Date" of answers, unless it is empty

 private:
  RefPtr<HTTPRequest> Take(std::string_view call);
  void Finish(RefPtr<HTTPRequest> request, HTTPRequest::Status status, std::string reply);

  std::vector<RefPtr<HTTPRequest>> requests_;
  std::vector<RefPtr<HTTPRequest>> finished_;
  std::string rewrite_from_;
  std::string rewrite_to_;
};

}  // namespace quorli
