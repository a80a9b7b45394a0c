/*
 * Shows short notices from a page and checks how long they stay, how the strip fits its words and
 * that it doesn't catch the pointer. The helper sends the text through the page, then waits a
 * little before the strip is measured.
 */
#include "app/core/overlays/notice_ui.h"

#include "kit/ui/controls/label.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

class NoticeUITest : public StageFixture {
 protected:
  NoticeUITest() { notice_.Open(/*activate=*/false); }

  void Tell(const std::string& text) {
    page_.ShowNotice(text);
    // These 0.3 seconds count towards the notice's time.
    stage_.Wait(0.3f);
  }
  const Rect& strip() { return notice_.project().Find("BgPanel")->bounds(); }

  NoticeUI& notice_ = stage_.manager().Create<NoticeUI>();
  TestPage& page_ = Open<TestPage>("gallery_form.xml");
};

TEST_F(NoticeUITest, GoesAwayByItself) {
  Tell("一");
  stage_.Wait(2);
  Tell("二");
  EXPECT_EQ(notice_.project().Find<KW_Label>("TextLabel")->caption(), "二");
  // 2.3 seconds after the second notice it still stands, at 3.3 it is gone. The first one's time
  // no longer counts.
  stage_.Wait(2);
  EXPECT_TRUE(notice_.IsVisible());
  stage_.Wait(1);
  EXPECT_FALSE(notice_.IsVisible());
  EXPECT_TRUE(page_.IsActive());
}

TEST_F(NoticeUITest, IsAsLargeAsItsWordsAndInNobodysWay) {
  Tell("已經複製連結");
  const Rect small = strip();
  EXPECT_LT(small.width(), 320);
  EXPECT_NEAR(small.left + small.right, 640, 1);
  const Point middle{320, (small.top + small.bottom) / 2};
  EXPECT_FALSE(notice_.ContainsControl(stage_.manager().desktop().ControlAt(middle.x, middle.y)));

  Tell("許庭瑜邀請你加入「新手投資互助會」，到聊天室看看大家在聊什麼。");
  EXPECT_GT(strip().width(), 560);
  EXPECT_GT(strip().height(), small.height());
  // The bottom edge stays where it was, so a longer text grows upwards.
  EXPECT_EQ(strip().bottom, small.bottom);
}

TEST_F(NoticeUITest, StaysWholeWhileTheWindowShrinks) {
  Tell("許庭瑜邀請你加入「新手投資互助會」，到聊天室看看大家在聊什麼。");
  stage_.manager().Resize(400, 960);
  EXPECT_GE(strip().left, 0);
  EXPECT_LE(strip().right, 400);
  auto& text = *notice_.project().Find<KW_Label>("TextLabel");
  EXPECT_LE(text.GetTextHeight(), text.height());
}

}  // namespace
}  // namespace quorli
