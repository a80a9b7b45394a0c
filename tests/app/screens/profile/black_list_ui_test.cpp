/*
 * Checks the list of blocked people, both the user's own and that of a channel. The fixture signs
 * in and slides the list in, which makes it ask the server for its people. The tests answer that
 * request, press rows by their position on the screen and look at which user id the next request
 * names. A row goes away when the server has confirmed, not when it is pressed.
 */
#include "app/screens/profile/black_list_ui.h"

#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

constexpr char kTwoPeople[] =
    R"("list":[{"target_uid":"2","uid":"2","name":"Ming"},{"target_uid":"3","uid":"3","name":"小魚"}])";

class BlackListTest : public ScreenTest {
 protected:
  // The members below are initialized before this body runs, so both screens exist here.
  BlackListTest() {
    SignIn();
    page_.SlideOutTo(list_);
    stage_.Wait(1);
  }

  // A press on the button of a row; the first is 0.
  void Unblock(int row) {
    // The button found is the one in the first row, and lower rows are reached by adding row
    // heights. With rows 100 high, row 1 is pressed 100 below row 0.
    const KW_Control& button = *list_.project().Find("UnblockButton");
    const int y = button.top() + row * list_.project().Find("ItemPanel")->height();
    Do("click=" + std::to_string(button.left() + 20) + "," + std::to_string(y + 20));
  }
  bool SaysItIsEmpty() const {
    // The sign may not exist at all, which counts as not being shown.
    const UI* const sign = list_.FindChild("NoDataUI");
    return sign && sign->IsVisible();
  }

  TestPage& page_ = Open<TestPage>();
  BlackListUI& list_ = MakeChild<BlackListUI>(page_);
};

TEST_F(BlackListTest, LetsPeopleInAgain) {
  Answer("getBlockedUserList", kTwoPeople);
  Unblock(1);
  ASSERT_TRUE(server_.Find("unblockUser"));
  EXPECT_EQ(*server_.Find("unblockUser")->GetParam("target_uid"), "3");
  // State 0 is a refusal, so both people stay and the same row can be pressed again.
  Answer("unblockUser", R"("state":0)");
  EXPECT_EQ(store_.blocked_users.size(), 2u);

  Unblock(1);
  Answer("unblockUser");
  Unblock(1);  // there is no second row any more
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("unblockUser")));
  EXPECT_FALSE(SaysItIsEmpty());
  Unblock(0);
  EXPECT_EQ(*server_.Find("unblockUser")->GetParam("target_uid"), "2");
  Answer("unblockUser");
  EXPECT_TRUE(SaysItIsEmpty());
}

// Nobody else is let in when the row above goes while the hand is on its way.
TEST_F(BlackListTest, LetsInWhomThePressWasAimedAt) {
  Answer("getBlockedUserList", R"("list":[{"uid":"2"},{"uid":"3"},{"uid":"4"}])");
  Unblock(0);
  stage_.Wait(1);
  Answer("unblockUser");
  // Before the answer this row belonged to "3", and in the shortened list the same place belongs
  // to "4". The test puts no wait in between, so the press must still count for "3".
  Unblock(1);
  ASSERT_TRUE(server_.Find("unblockUser"));
  EXPECT_EQ(*server_.Find("unblockUser")->GetParam("target_uid"), "3");
}

TEST_F(BlackListTest, SearchesByName) {
  Answer("getBlockedUserList", kTwoPeople);
  Do("click=SearchEdit");
  Do("type=nobody");
  Unblock(0);
  // A search without a match leaves no row to press, and the empty sign appears although people
  // are still blocked.
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());
  EXPECT_TRUE(SaysItIsEmpty());
  Do("click=ClearButton");
  EXPECT_FALSE(SaysItIsEmpty());
  // There is no new click on the field, so clearing it must leave the focus there. The match moves
  // up to row 0.
  Do("type=魚");
  Unblock(0);
  EXPECT_EQ(*server_.Find("unblockUser")->GetParam("target_uid"), "3");
}

TEST_F(BlackListTest, ShowsTheListOfAChannel) {
  const auto channel = MakeRef<Channel>();
  channel->id = "c1";
  store_.channels.Add(channel);
  // The list was already opened for the user's own people. It is closed, given the channel and
  // opened again, so that it asks for the channel's list.
  list_.SlideBack();
  stage_.Wait(1);
  list_.SetChannel(channel);
  page_.SlideOutTo(list_);
  stage_.Wait(1);
  Answer("getChannelBlockedUserList", kTwoPeople);
  Unblock(0);
  const HTTPRequest* const request = server_.Find("channelUnblockUser");
  ASSERT_TRUE(request);
  EXPECT_EQ(*request->GetParam("channel_id"), "c1");
  EXPECT_EQ(*request->GetParam("target_uid"), "2");
}

}  // namespace
}  // namespace quorli
