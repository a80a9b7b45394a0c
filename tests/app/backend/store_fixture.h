#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/game_center.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/ui/screen/ui_event.h"
#include "tests/support/event_recorder.h"
#include "tests/support/scripted_server.h"

namespace quorli {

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
  std::string chat_server_;
  EventRecorder events_;
  std::vector<Reminder> reminders_;
  std::unique_ptr<GameCenter> store_;
};

}  // namespace quorli
