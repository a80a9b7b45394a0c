/*
 * Plays through founding, joining and leaving a channel with real program processes against a test
 * server. In the first test two accounts run side by side and take turns through Announce and
 * WaitFor, in the order founded, applied, accepted, promoted, removed. A step that is announced
 * too early or not at all breaks the other side's script. The second test needs one visitor, as a
 * plain client founds the channel beforehand.
 */
#include "tests/app/journey/journey_fixture.h"

namespace quorli {
namespace {

TEST_F(JourneyTest, AChannelIsFoundedAndAMemberComesAndGoes) {
  Companion owner = StartAsReady([&](Visitor& mei) {
    mei.Click("EntryButton2");
    mei.WriteInto("NameEdit", "陽台菜園");
    mei.WriteInto("TextEdit", "一起在陽台種菜");
    mei.Click("PrivateButton");
    mei.WriteInto("QuizEdit", "你種過什麼？");
    // Scrolls down to the submit button, and gives the page time to come to rest before the click.
    mei.Do("wheel=-20");
    mei.Do("wait=1");
    mei.Click("SubmitButton");
    mei.Click("YesButton");
    mei.Click("OkButton");
    mei.See("用手機掃一下");
    mei.Press("escape");
    Announce("founded");

    WaitFor(mei, "applied");
    ClickTile(mei, "陽台菜園");
    mei.Click("MoreButton");
    mei.Click("成員名單");
    mei.Click("等待審核");
    mei.See("九層塔");
    mei.Click("同意加入");

    WaitFor(mei, "accepted");
    mei.Click("kai");
    mei.Click("設為管理員");
    WaitFor(mei, "promoted");
    mei.See("管理員");
    mei.Click("kai");
    mei.Click("移出社群");
    mei.Click("YesButton");
    // Removing a member raises two questions; the second is declined.
    mei.Click("NoButton");
    WaitFor(mei, "removed");
  });

  Companion member = StartAsNewcomer("kai@example.com", [&](Visitor& kai) {
    WaitFor(kai, "founded");
    kai.Click("EntryButton1");
    kai.WriteInto("TextEdit", "菜園");
    kai.Press("enter");
    kai.Click("陽台菜園");
    kai.Click("JoinButton");
    kai.See("你種過什麼？");
    kai.WriteInto("RichEdit", "九層塔");
    kai.Click("OKButton");
    kai.See("首頁");
    // The owner may accept as soon as "applied" is out, and news sent before the chat connection
    // stands would be lost.
    WaitForChatServer(kai);
    Announce("applied");

    ClickTile(kai, "陽台菜園");
    // From here on kai clicks nothing. The buttons have to change by themselves as the owner
    // accepts, promotes and removes him.
    kai.See("MoreButton");
    Announce("accepted");
    kai.See("OptionButton4");
    Announce("promoted");
    kai.See("JoinButton");
    Announce("removed");
  });
  EXPECT_TRUE(owner.EndsWell());
  EXPECT_TRUE(member.EndsWell());
}

TEST_F(JourneyTest, AJoinLinkOpensItsChannelFromAnywhere) {
  TestClient mei = TestClient::Register(server_, "mei@example.com");
  const std::string id = TextAt(
      mei.Call("submitChannel", {{"channel_sn", ""}, {"name", "陽台菜園"}, {"is_public", "1"}}),
      "channel/id");
  Companion visitor = StartAsReady([&](Visitor& user) {
    user.Click("我的");
    user.Click("個人資料");
    user.See("OptionButton4");
    const auto open = [&] {
      user.RunBetweenFrames(
          [&] { GetUIManager()->PostEvent(UIEventId::kDeepLinkOpened, 0, "quorle://join/" + id); });
      user.See("JoinButton");
      user.Do("wait=1");
    };
    // Opened twice: escape must lead back to the profile, and the same link must work again after
    // that.
    open();
    user.Do("key=escape");
    user.See("OptionButton4");  // the profile again
    open();
    user.Click("JoinButton");
    WaitUntilMemberOf(user, "陽台菜園");
    user.See("個人資料");
  });
  EXPECT_TRUE(visitor.EndsWell());
}

}  // namespace
}  // namespace quorli
