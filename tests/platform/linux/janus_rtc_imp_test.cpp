/*
 * Takes a JanusRTCImp through creating, entering, changing, leaving and destroying rooms, and
 * compares the notices it sends with the rooms and participants it then holds. The recorder
 * gathers the events and the tests take them in batches, so an expected list covers just what came
 * since the last take. Results are checked right after each call without waiting, so the answers
 * have to be there when the call returns.
 */
#include "platform/linux/janus_rtc_imp.h"

#include <gmock/gmock.h>

#include "tests/support/event_recorder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using Notice = AudioRoomNotice;

class JanusRTCTest : public testing::Test {
 protected:
  // The events stay in events_ because a notice is only a number. What an event carries can be
  // read from there until the next call replaces them.
  std::vector<Notice> TakeNotices() {
    events_ = recorder_.Take();
    std::vector<Notice> notices;
    for (const UIEvent& event : events_) {
      EXPECT_EQ(event.id, UIEventId::kAudioRoomNotified);
      notices.push_back(static_cast<Notice>(event.value));
    }
    return notices;
  }

  EventRecorder recorder_;
  std::vector<UIEvent> events_;
  JanusRTCImp rtc_;
};

TEST_F(JanusRTCTest, AVisitorEntersAnUnknownRoomWithoutCreatingIt) {
  rtc_.Connect();
  EXPECT_TRUE(rtc_.IsConnected());
  rtc_.JoinRoom("7", "class", R"({"name":"小明","handsup":"1"})", /*muted=*/false);
  EXPECT_THAT(TakeNotices(),
              ElementsAre(Notice::kConnected, Notice::kRoomEntered, Notice::kParticipantJoined));
  EXPECT_EQ(rtc_.room_id(), "class");
  EXPECT_TRUE(rtc_.rooms().FindById("class"));
  const auto participant = rtc_.participants().FindById("7");
  ASSERT_TRUE(participant);
  EXPECT_EQ(participant->name, "小明");
  // The JSON gives the raised hand as the string "1", not as a number or a boolean, while the
  // muted flag comes from the argument.
  EXPECT_TRUE(participant->has_hand_up && participant->is_listener && !participant->is_muted);

  rtc_.RequestParticipants(rtc_.room_id());
  rtc_.LeaveRoom();
  // Leaving lowers the count to 0 but keeps the room in the list.
  EXPECT_EQ(rtc_.rooms().At(0)->count, 0);
  EXPECT_THAT(TakeNotices(), ElementsAre(Notice::kParticipantJoined, Notice::kRoomLeft));
  EXPECT_EQ(rtc_.room_id(), "");
  EXPECT_TRUE(rtc_.participants().empty());
}

TEST_F(JanusRTCTest, ARoomStaysTheSameObjectWhateverIsReadIntoIt) {
  rtc_.CreateRoom("1", R"({"name":"old","host":{"uid":"7"},"proxy_ids":"3,,2"})");
  EXPECT_THAT(TakeNotices(), ElementsAre(Notice::kRoomCreated));
  // Holding the room itself lets the later checks see whether changes reach this object or a new
  // one.
  const auto room = *events_[0].Data<RefPtr<JanusRTC::AudioRoom>>();
  // "3,,2" becomes "2" and "3": the empty part between the commas is dropped and the order is
  // sorted.
  EXPECT_THAT(room->proxy_ids, ElementsAre("2", "3"));

  rtc_.CreateRoom("1", R"({"name":"new"})");
  EXPECT_EQ(room->name, "new");
  // The second JSON names no host, so the one read earlier stays.
  EXPECT_EQ(room->host.uid, "7");
  // The last proxy goes, and the others hear of it.
  JanusRTC::AudioRoom changed = *room;
  changed.proxy_ids.clear();
  rtc_.UpdateRoom("1", changed.ToJson());
  EXPECT_TRUE(room->proxy_ids.empty());
  rtc_.RequestRoomList();
  EXPECT_EQ(rtc_.rooms().size(), 1u);
  EXPECT_EQ(rtc_.rooms().At(0), room);
  EXPECT_THAT(TakeNotices(),
              ElementsAre(Notice::kRoomCreated, Notice::kRoomUpdated, Notice::kRoomListReplaced));
}

TEST_F(JanusRTCTest, NewRoomsGetIdsOfTheirOwnAndTheCurrentOneEndsForAll) {
  rtc_.CreateRoom("", R"({"name":"a"})");
  rtc_.CreateRoom("", R"({"name":"b"})");
  ASSERT_EQ(rtc_.rooms().size(), 2u);
  EXPECT_EQ(rtc_.rooms().At(1)->name, "b");

  EXPECT_EQ(rtc_.rooms().At(0)->count, 0);
  rtc_.JoinRoom("7", rtc_.rooms().At(0)->id, "{}", true);
  EXPECT_EQ(rtc_.rooms().At(0)->name, "a");
  EXPECT_EQ(rtc_.rooms().At(0)->count, 1);
  // Unlike leaving, this takes the room off the list: of two rooms one remains.
  rtc_.DestroyRoom(rtc_.room_id());
  EXPECT_EQ(rtc_.room_id(), "");
  EXPECT_TRUE(rtc_.participants().empty());
  EXPECT_EQ(rtc_.rooms().size(), 1u);
}

}  // namespace
}  // namespace quorli
