/*
 * Drives the list of a channel's members against a played server: how it fetches by page and by
 * filter, and what may be done with a member or with somebody who asks to join. The fixture makes
 * the user the owner and slides to the list, which then asks for its first page; a test has to
 * answer that searchUsers before it can click on a name. An action sends its own request, and
 * after a change to a member the list fetches its rows again. Tests about managers change the
 * shared channel_ instead of building another list.
 */
#include "app/screens/channels/members/member_list_ui.h"

#include "app/core/overlays/notice_ui.h"
#include "kit/ui/html/html_viewer.h"
#include "platform/service.h"
#include "tests/app/screens/channels/channel_fixture.h"
#include "tests/support/sight.h"
#include "texts/channels.h"
#include "texts/chat.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class MemberListTest : public ChannelFixture {
 protected:
  // The user is made owner and the channel is stored before the list gets it, so the first page
  // already belongs to an owner's view.
  MemberListTest() {
    BeOwner();
    list_.SetChannel(channel_);
    SlideTo(list_);
  }
  // Gives the fields of an answer with members numbered from first: Members(5, 1) holds uid "u5"
  // with the name "n5". The count must be at least 1, because the last character, a comma, is
  // replaced by the closing bracket.
  static std::string Members(int first, int count) {
    std::string json = R"("user_list":[)";
    for (int i = first; i < first + count; ++i) {
      json += R"({"grant_status":1,"uid":"u)" + std::to_string(i) + R"(","name":"n)" +
              std::to_string(i) + "\"},";
    }
    json.back() = ']';
    return json;
  }

  MemberListUI& list_ = MakeChild<MemberListUI>(home_);
};

TEST_F(MemberListTest, FastTypingEndsWithASearchForTheWholeText) {
  Answer("searchUsers", Members(0, 2));
  Click("SearchEdit");
  // Three keys leave a single request waiting. Its answer releases one for "abc", the text as it
  // stands by then, and what stood in the field between is not asked for.
  for (const char* key : {"a", "b", "c"}) Do(std::string("type=") + key);
  EXPECT_THAT(server_.waiting(), ElementsAre("searchUsers"));
  Answer("searchUsers", Members(0, 1));
  EXPECT_EQ(Sent("searchUsers", "filter"), "abc");
  Answer("searchUsers", Members(5, 1));
  Do("see=n5");
  EXPECT_TRUE(server_.waiting().empty());
}

TEST_F(MemberListTest, FetchesPagesUntilOneIsShort) {
  // Fifty rows are a full page, so the end of the list asks for more from index 50. The three that
  // follow are a short page, after which nothing is requested.
  Answer("searchUsers", Members(0, 50));
  const auto scroll_to_end = [&] {
    Do("hover=300,500");
    for (int i = 0; i < 3; ++i) Do("wheel=-60"), Settle();
  };
  scroll_to_end();
  EXPECT_EQ(Sent("searchUsers", "start_index"), "50");
  Answer("searchUsers", Members(50, 3));
  scroll_to_end();
  Do("see=n52");
  EXPECT_TRUE(server_.waiting().empty());

  // An action down there doesn't lead back to the first page.
  Click("n52");
  Click("禁止發言");
  Answer("handleChannelMember");
  EXPECT_EQ(Sent("searchUsers", "start_index"), "0");
  // One request covers the rows loaded so far, 50 + 3 = 53. With a first page of 50 alone, n52
  // would vanish from under the user.
  EXPECT_EQ(Sent("searchUsers", "max_users"), "53");
  Answer("searchUsers", Members(0, 53));
  Do("see=n52");

  // Nor does news of what the user may see.
  PostServiceEvent(UIEventId::kRefreshRequested);
  Settle();
  EXPECT_EQ(Sent("searchUsers", "max_users"), "53");
}

TEST_F(MemberListTest, AQuestionNamesTheMemberAsTheyAreWritten) {
  channel_->price = 300;
  Answer("searchUsers",
         R"("user_list":[{"uid":"5","name":"Tom & Co","grant_status":1,"is_unlock":1}])");
  // Each action is tried twice: Enter declines the first question, then ReadMessage returns the
  // text of the second and also agrees to it, which lets the request go out.
  for (const int32_t action : {Text::RemoveMember, Text::MakeOwner, Text::MakeManager}) {
    Click("Tom & Co");
    Click(GetText(action));
    Do("key=enter");
    EXPECT_TRUE(server_.waiting().empty()) << "Enter says no, since it can't be taken back";
    Click("Tom & Co");
    Click(GetText(action));
    EXPECT_TRUE(server_.waiting().empty()) << "nobody has agreed yet";
    EXPECT_THAT(ReadMessage(), testing::HasSubstr("Tom & Co"));
    Answer("handleChannelMember", R"("state":10)");
  }
}

TEST_F(MemberListTest, WhoeverHasLeftMeanwhileLeavesTheList) {
  // The notice about the member who left needs this screen to appear on, and the fixture doesn't
  // open it.
  Open<NoticeUI>();
  Answer("searchUsers", Members(0, 2));
  Click("n1");
  Click(GetText(Text::MakeManager));
  Answer("handleChannelMember", R"("state":11)");
  Do("see=" + GetText(Text::NoLongerMember));
  Answer("searchUsers", Members(0, 1));
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), "n1", Wish::kSee));
}

TEST_F(MemberListTest, APrivateChatIsWithWhoWasChosen) {
  Answer("searchUsers", Members(0, 2));
  Click("n1");
  Click(GetText(Text::PrivateChat));
  EXPECT_EQ(Sent("joinChat", "peer_uid"), "u1");
}

TEST_F(MemberListTest, ManagersHaveNoChoiceForEachOther) {
  // Takes back the ownership that the fixture gave: with another creator and is_proxy set, the
  // user is a manager.
  channel_->creator = "2";
  channel_->is_proxy = true;
  Answer("searchUsers", R"("user_list":[{"uid":"5","name":"Mei","grant_status":1,"is_proxy":1},)"
                        R"({"uid":"6","name":"Kai","grant_status":1}])");
  Click("Mei");
  Click("Kai");  // no empty menu is in the way
  Do("see=禁止發言");
}

TEST_F(MemberListTest, OnlyTheOwnerPutsOutWhoHasPaid) {
  // Looks for an entry that both menus have before it looks for the removal, so a menu that isn't
  // open yet can't pass for one without that entry. Escape then clears the way for the next name.
  const auto may_remove = [&](const char* name) {
    Click(name);
    Do("see=禁止發言");
    const bool may =
        FindInSight(stage_.manager().desktop(), GetText(Text::RemoveMember), Wish::kSee)
            .has_value();
    Do("key=escape");
    Settle();
    return may;
  };
  channel_->creator = "2";
  channel_->is_proxy = true;
  const std::string members =
      R"("user_list":[{"uid":"5","name":"Mei","grant_status":1,"is_unlock":1},)"
      R"({"uid":"6","name":"Kai","grant_status":1}])";
  Answer("searchUsers", members);
  EXPECT_FALSE(may_remove("Mei"));
  EXPECT_TRUE(may_remove("Kai"));

  // The list isn't fetched again here; the menu goes by who owns the channel when it is opened.
  channel_->creator = store_.GetUid();
  Click("Mei");
  Click(GetText(Text::RemoveMember));
  ReadMessage();
  Answer("handleChannelMember");
  Answer("searchUsers", members);
  stage_.Wait(2);
  // A second question follows the removal, about blocking, and agreeing to it sends a request of
  // its own.
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("封鎖期間都不能用")) << "whatever was paid";
  Answer("channelBlockUser");
}

TEST_F(MemberListTest, ARequestStaysOpenWhileItsMakerMayNotComeIn) {
  // Without a grant_status Mei is somebody who asks to join, so a click opens the card with the
  // two buttons instead of a member's menu.
  Answer("searchUsers", R"("user_list":[{"uid":"5","name":"Mei"}])");
  Click("Mei");
  Click("YesButton");
  Answer("handleJoinRequest", R"("state":3)");
  EXPECT_EQ(ReadMessage(), GetText(Text::ApplicantMayNotEnter));
  Click("Mei");
  Click("YesButton");
  EXPECT_EQ(Sent("handleJoinRequest", "is_accept"), "1");
}

TEST_F(MemberListTest, RejectingTakesASecondPressAndSendsTheReason) {
  Answer("searchUsers", R"("user_list":[{"uid":"5","name":"Mei","join_answer":"<b>hi</b>"}])");
  Click("Mei");
  Do("see=<b>hi</b>");
  Do("key=escape");
  Settle();
  EXPECT_FALSE(server_.Find("handleJoinRequest")) << "it may wait";
  Click("Mei");
  Click("NoButton");
  EXPECT_FALSE(server_.Find("handleJoinRequest"));
  // The first press on NoButton only asked for a reason, and this text goes there. The second
  // press sends both.
  Do("type=full");
  Click("NoButton");
  EXPECT_EQ(Sent("handleJoinRequest", "is_accept"), "0");
  EXPECT_EQ(Sent("handleJoinRequest", "response"), "full");
}

TEST_F(MemberListTest, OnlyWhoHasNotPaidIsLetInForNothing) {
  channel_->price = 199;
  channel_->auth_bypass_pay = true;
  Answer("searchUsers",
         R"("user_list":[{"uid":"5","name":"Mei"},{"uid":"6","name":"Kai","is_unlock":1}])");
  Click("Mei");
  Do("see=不用付 199 元");
  Do("key=escape");
  Settle();
  // Kai has paid, so the card must not promise a free entry. Its usual text is awaited first, to
  // be sure that the card is open.
  Click("Kai");
  Do("see=同意加入");
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), "不用付 199 元", Wish::kSee));
}

TEST_F(MemberListTest, ALongAnswerLeavesTitleAndButtonsInTheWindow) {
  std::string answer;
  // Adds a backslash and an "n", which JSON reads as a line break; a bare line break isn't allowed
  // within its strings.
  for (int i = 0; i < 300; ++i) answer += "\\n";
  Answer("searchUsers",
         R"("user_list":[{"uid":"5","name":"Mei","join_answer":"a)" + answer + "\"}]");
  Click("Mei");
  const UI& card = *stage_.manager().FindUI("ReviewJoinerUI");
  const auto is_in_window = [&] {
    return card.project().Find("NameLabel")->top() > 0 &&
           card.project().Find("NoButton")->bottom() < stage_.manager().GetScreenSize().height;
  };
  EXPECT_TRUE(is_in_window());
  auto& text = *card.project().Find<KW_HTMLViewer>("AnswerHTML");
  // The answer is cut to the room there is, so it must scroll for its end to be reached.
  Do("key=end");
  EXPECT_GT(text.scrollbar().value(), 0);
  Click("NoButton");
  EXPECT_TRUE(is_in_window()) << "while a reason is asked for";
}

}  // namespace
}  // namespace quorli
