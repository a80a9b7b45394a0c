/*
 * Follows a paid class from its planning through payment and live stream to the recording, with a
 * teacher and a buyer in separate processes. A plain client first prepares the channel under the
 * teacher's account. The two then hand over through "planned", "paid" and "watching", so their
 * order has to stay matched on both sides. Sample services take the addresses that would open a
 * browser or a player, and the test fetches these itself.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "app/backend/calls/channel_calls.h"
#include "app/core/links.h"
#include "kit/base/date_time.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/app/journey/journey_fixture.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

// A new class begins at the next full hour, and takes nobody in after that.
void WaitIfTheHourIsNearlyOver() {
  while (LocalTimeNow().tm_min >= 57) std::this_thread::sleep_for(std::chrono::seconds(1));
}

void OpenCalendar(Visitor& user) {
  ClickTile(user, "陽台菜園");
  user.Click("行程");
}

// There is no display for the payment page and the film, so the test stands in for their windows.
TEST_F(JourneyTest, APaidClassFromItsPlanToItsRecording) {
  // Started at 10:58, this sleeps until 11:00, and the class then begins at 12:00. At 10:56 it
  // goes straight on, with at least three minutes left for planning and paying.
  WaitIfTheHourIsNearlyOver();
  TestClient owner(server_);
  owner.SignIn(1, server_.Get("account"), server_.Get("password"));
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "小雪"}});
  const std::string channel =
      TextAt(owner.Call("submitChannel", {{"name", "陽台菜園"}, {"is_public", "1"}}), "channel/id");

  Companion kai = StartAsNewcomer("kai@example.com", [&](Visitor& kai) {
    SampleBrowser* browser = nullptr;
    SamplePlayer* player = nullptr;
    kai.RunBetweenFrames([&] {
      // Installed before a page or film is opened, so that their addresses land in these two
      // objects.
      browser = &InstallSample<SampleBrowser>();
      player = &InstallSample<SamplePlayer>();
      GetUIManager()->PostEvent(UIEventId::kDeepLinkOpened, 0, "join/" + channel);
    });
    kai.See("JoinButton");
    kai.Do("wait=1");
    kai.Click("JoinButton");
    WaitUntilMemberOf(kai, "陽台菜園");
    WaitFor(kai, "planned");
    OpenCalendar(kai);
    kai.Click("第一次種小番茄");
    kai.See("300 元");
    kai.Click("SignupButton");
    kai.Click("BuyButton");
    kai.WaitUntil([&] { return !browser->page.empty(); });
    kai.RunBetweenFrames([&] {
      const std::string result = Press(server_, browser->page, "pay=1");
      // Keeps the address up to one character after "status=", which is seven long:
      // "x?status=1&id=7" becomes "x?status=1".
      AppFilterWebNavigation(result.substr(0, result.find("status=") + 8));
    });
    kai.See("付款完成，門票已經放進「我的」。");
    kai.Click("好");
    kai.See("CountdownLabel");
    Announce("paid");

    kai.See("開始上課了");
    kai.Click("好");
    kai.See("1 人在看");
    kai.RunBetweenFrames(
        [&] { EXPECT_THAT(Fetch(server_, player->film), testing::StartsWith("#EXTM3U")); });
    // Announced after the playlist was fetched, because the teacher ends the stream on this
    // signal.
    Announce("watching");

    kai.See("錄影已經可以看");
    kai.Click("好");
    kai.Click("OptionButton13");
    kai.WaitUntil([&] { return player->film.ends_with(".mp4"); });

    // What was paid for stays, also after leaving the channel.
    kai.RunBetweenFrames([&] {
      // The old address ends in .mp4 too, and would satisfy the last wait before the film is
      // opened again.
      player->film.clear();
      leaveChannel(*GetGameCenter(), *GetGameCenter()->channels.FindById(channel));
    });
    // Waits for the screen beneath before the next escape. The JoinButton also shows that leaving
    // has gone through.
    for (const char* passed : {"CalNextPanel", "JoinButton"}) {
      kai.Press("escape");
      kai.See(passed);
    }
    kai.Press("escape");
    kai.Click("TabButton5");
    kai.Click("我的課程票");
    kai.Click("第一次種小番茄");
    kai.Click("看錄影");
    kai.WaitUntil([&] { return player->film.ends_with(".mp4"); });
  });

  Companion teacher = StartAsReady([&](Visitor& teacher) {
    OpenCalendar(teacher);
    teacher.Click("OptionButton10");
    teacher.WriteInto("NameEdit", "第一次種小番茄");
    teacher.WriteInto("SpeakerEdit", "小雪");
    teacher.WriteInto("ThemeEdit", "盆栽");
    teacher.WriteInto("DescEdit", "從一個花盆開始。");
    teacher.Click("NoDeadlineButton");
    teacher.Do("wheel=-20");
    teacher.Do("wait=0.5");
    teacher.Click("PriceEdit");
    teacher.Press("home");
    // Typed in front of the 0 that the field holds, which makes the 300 that kai sees.
    teacher.Type("30");
    teacher.Click("儲存");
    teacher.Click("好");
    Announce("planned");

    WaitFor(teacher, "paid");
    teacher.Click("第一次種小番茄");
    teacher.See("1 人");
    teacher.Click("開始上課");
    teacher.Click("VideoButton");
    teacher.See("127.0.0.1/live");
    teacher.Click("EncoderButton");
    teacher.Click("開始直播");
    teacher.Click("好");
    // Ending the stream earlier could take it away before kai has opened it.
    WaitFor(teacher, "watching");
    teacher.Click("PageButton16");
    teacher.Click("是");
    teacher.See("錄影已經可以看");
  });
  EXPECT_TRUE(teacher.EndsWell());
  EXPECT_TRUE(kai.EndsWell());
}

}  // namespace
}  // namespace quorli
