/*
 * Builds the store that the tests of this folder work on, and takes it through a sign-in.
 * StartAgain replaces only the store: the server with its waiting requests, the recorded events
 * and the reminders stay as they are. SignIn plays both sides of the exchange, and TakeEvents then
 * empties the recorder, so a test begins with a signed-in store and no events.
 */
#include "tests/app/backend/store_fixture.h"

#include <utility>

#include "kit/base/digest.h"

namespace quorli {
StoreTest::StoreTest() { StartAgain(); }

void StoreTest::StartAgain() {
  // Without this line the new store would be built while the old one still lives, with both on the
  // same server.
  store_ = nullptr;
  store_ = std::make_unique<GameCenter>(GameCenter::Host{
      .connection = server_,
      .chat_server = chat_server_,
      .device_id = "device",
      .device_model = "PC",
      .system_version = "6.1",
      .protect = [](std::string_view text) { return "gcm1:" + Base64Encode(text); },
      .unprotect = [](std::string_view text) -> std::optional<std::string> {
        // Cuts off the five characters of "gcm1:" that protect puts in front, so the two have to
        // be changed together.
        return Base64Decode(text.substr(5));
      },
      .remind = [this](std::vector<Reminder> reminders) { reminders_ = std::move(reminders); }});
}

void StoreTest::SignIn(const std::string& uid) {
  store_->signIn(AuthType::kMember, "me@example.com", "secret1");
  // The store sends searchChannels after this answer, so the two can't be answered the other way
  // round. The uid goes into the JSON as it is, without escaping.
  server_.Answer("signIn", R"("uid":")" + uid + R"(","otp":"otp1","key":"key1")");
  server_.Answer("searchChannels");
  TakeEvents();
}

std::vector<UIEvent> StoreTest::TakeEvents() {
  std::vector<UIEvent> events = events_.Take();
  // Take has already emptied the recorder, so the busy events dropped here can't be had later.
  std::erase_if(events, [](const UIEvent& e) { return e.id == UIEventId::kBusyChanged; });
  return events;
}

std::vector<UIEventId> StoreTest::TakeEventIds() {
  std::vector<UIEventId> ids;
  for (const UIEvent& event : TakeEvents()) ids.push_back(event.id);
  return ids;
}

DocNode StoreTest::Xml(std::string_view text) {
  DocNode node;
  // ASSERT_TRUE can't be used in a function that returns a value, so after text that can't be read
  // the test goes on with whatever the node holds.
  EXPECT_TRUE(node.ReadXml(text));
  return node;
}

}  // namespace quorli
