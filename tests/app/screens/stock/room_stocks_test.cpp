/*
 * Checks that a chart opened from a stock link in a room has its buttons for sharing only while
 * the user isn't muted.
 */
#include "app/screens/stock/room_stocks.h"

#include "app/screens/stock/analyse_big_k_ui.h"
#include "tests/app/screens/chat/session/session_fixture.h"
#include "tools/viewer/sample_market.h"

namespace quorli {
namespace {

// A second screen for the room, because a screen looks for the market when it is made.
class RoomWithStocks : public ChatSessionTest {
 protected:
  RoomWithStocks() {
    room_screen_.SetChannel(channel_);
    room_screen_.SetChatSession(room_);
    chat_.SlideOutTo(room_screen_);
    stage_.Wait(1);
  }

  // Declared before the screen, so that the market is there when the screen is made.
  SampleMarket market_;
  ChatSessionUI& room_screen_ = MakeChild<ChatSessionUI>(chat_, SessionType::kChannelRoom);
};

TEST_F(RoomWithStocks, AChartCanBeSharedOnlyWhileTheUserMayWrite) {
  for (const bool is_muted : {false, true}) {
    room_->is_muted = is_muted;
    room_screen_.FindPart<RoomStocks>()->OnLink(*room_screen_.list().Find(GetId(40)), "#1001");
    stage_.Wait(1);
    auto& chart = *static_cast<AnalyseBigKUI*>(stage_.manager().FindUI("AnalyseBigKUI"));
    EXPECT_EQ(chart.GetBars()->buttons.empty(), is_muted);
    // The chart is left each time, so that the second round looks at one opened while the user is
    // muted.
    chart.SlideBack();
    stage_.Wait(1);
  }
}

}  // namespace
}  // namespace quorli
