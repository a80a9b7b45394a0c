#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/game_center.h"
#include "kit/base/async_task.h"
#include "kit/base/main_thread.h"
#include "kit/ui/ui_event.h"
#include "tests/support/event_recorder.h"

namespace quorli {

// Takes requests, and answers them when the test says so.
class ScriptedServer : public HTTPConnection {
 public:
  bool Submit(RefPtr<HTTPRequest> request) override;
  void Cancel(HTTPRequest&) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string& from, const std::string& to) override;
  bool RewriteUrl(std::string* url) const override;

  // The calls that wait for an answer, in their order.
  std::vector<std::string> waiting() const;
  // The last request for that call; null when there was none.
  const HTTPRequest* Find(std::string_view call) const;

  // Answers the oldest request for the call. The answer has "state" 1 and the request's signature
  // unless the members say otherwise; they are JSON without the outer braces.
  void Answer(std::string_view call, std::string_view members = "");
  // The same, but for the answer, which is sent as it stands.
  void AnswerExactly(std::string_view call, std::string reply);
  void Fail(std::string_view call);

  bool refuses = false;

 private:
  RefPtr<HTTPRequest> Take(std::string_view call);
  void Finish(RefPtr<HTTPRequest> request, HTTPRequest::Status status, std::string reply);

  std::vector<RefPtr<HTTPRequest>> requests_;
  std::vector<RefPtr<HTTPRequest>> finished_;
  std::string rewrite_from_;
  std::string rewrite_to_;
};

// A store, and everything that it says to the screens.
class StoreTest : public testing::Test {
 protected:
  StoreTest();

  // As if the program had ended and begun anew.
  void StartAgain();

  // Signs in, and answers what follows with nothing.
  void SignIn(const std::string& uid = "1000000001");

  // What was posted since the last call, but for whether the program is busy.
  std::vector<UIEvent> TakeEvents();
  std::vector<UIEventId> TakeEventIds();

  static DocNode Xml(std::string_view text);

  ScriptedServer server_;
  TaskScheduler workers_;
  std::string chat_server_ = "127.0.0.1:1";
  EventRecorder events_;
  std::vector<Reminder> reminders_;
  std::unique_ptr<GameCenter> store_;
};

}  // namespace quorli
