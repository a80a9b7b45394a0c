/*
 * Exercises the classes used where a desktop lacks a soft keyboard, a camera and live streaming.
 * The keyboard calls return false but still send their events, while the camera and streaming
 * calls send none. A small subclass then drives the notifying methods inherited from the streaming
 * dialog. Each EventRecorder is created before the calls it is to hear.
 */
#include "platform/linux/absent_services.h"

#include <gmock/gmock.h>

#include "tests/support/event_recorder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(AbsentServicesTest, FieldsStayInViewWithoutAKeyboardOnTheScreen) {
  EventRecorder screens;
  SoftKeyboardImp keyboard;
  EXPECT_FALSE(keyboard.Show("你好", 3, 0));
  EXPECT_FALSE(keyboard.Hide());
  const std::vector<UIEvent> events = screens.Take();
  // ASSERT ends the test here on a wrong count, because the lines below index both events.
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0].id, UIEventId::kKeyboardShown);
  EXPECT_EQ(events[0].value, 0);
  EXPECT_EQ(events[1].id, UIEventId::kKeyboardHidden);
}

TEST(AbsentServicesTest, NothingIsFilmedAndNobodyWaitsForIt) {
  EventRecorder screens;
  CameraDialogImp camera;
  // A true result would end the || chain early, so a false whole means that all three calls were
  // made and each returned false.
  EXPECT_FALSE(camera.HasCamera() || camera.NeedsPermission() || camera.RequestPermission());
  camera.Open();
  LiveStreamingDialogImp broadcast;
  broadcast.SetPublishTarget("rtmp://127.0.0.1/live", "account", "password");
  broadcast.Start();
  broadcast.Close();
  EXPECT_THAT(screens.Take(), IsEmpty());
  // A request that fails is then blamed on the server.
  EXPECT_TRUE(InternetStateImp().IsReachable());
}

// As a system with a camera would have it.
class Broadcast final : public LiveStreamingDialog {
 public:
  void SetPublishTarget(const std::string&, const std::string&, const std::string&) override {}
  void Start() override { Tell(true); }
  void Close() override { Tell(false); }
  void SetRect(const Rect&) override {}
  void SetDocked(bool) override {}
  void SetViewerCount(int) override {}

 private:
  // Each call sends two events, the window first, so Start and Close together give the four that
  // the test expects in order.
  void Tell(bool on) {
    NotifyWindow(on);
    NotifyStreaming(on);
  }
};

TEST(AbsentServicesTest, ScreensHearOfABroadcast) {
  EventRecorder screens;
  Broadcast broadcast;
  std::vector<std::pair<UIEventId, int64_t>> heard;
  broadcast.Start();
  broadcast.Close();
  for (const UIEvent& event : screens.Take()) heard.emplace_back(event.id, event.value);
  using enum UIEventId;
  EXPECT_THAT(
      heard, ElementsAre(std::pair(kPlayerWindowChanged, 1), std::pair(kBroadcastStateChanged, 1),
                         std::pair(kPlayerWindowChanged, 0), std::pair(kBroadcastStateChanged, 0)));
}

}  // namespace
}  // namespace quorli
