/*
 * Exercises the page that shows a channel, edits it, creates one and lets people join or leave. A
 * test sets up the fixture's channel and the user's role, shows the page, presses controls and
 * answers the requests that follow. Joining and saving an existing channel first fetch its current
 * record, and the further steps are chosen from that, so the answers have to be given in the same
 * order. Most refusals use a "state" answer, after which the page must still be usable.
 */
#include "app/screens/channels/page/channel_edit_ui.h"

#include <algorithm>

#include "app/backend/outbox.h"
#include "app/backend/records/schedule.h"
#include "app/core/screen/find_screen.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/screens/channels/channel_fixture.h"
#include "texts/account.h"
#include "texts/channels.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ChannelPageTest : public ChannelFixture {
 protected:
  // A null channel gives the empty form for a new one.
  void Show(const RefPtr<Channel>& channel, bool may_join = false) {
    page_.SetChannel(channel, may_join);
    SlideTo(page_);
  }
  void Edit() {
    BeOwner();
    Show(channel_);
    page_.SetEditMode(true);
    // Edit mode asks for join serials at once. Answering here leaves the list of waiting requests
    // to what the test itself causes.
    Answer("generateJoinSerials");
  }
  KW_EditBase& Field(const char* name) { return *page_.Require<KW_EditBase>(name); }
  // Wherever the page is scrolled to.
  void Press(const char* name) {
    // The handler below is called directly, not through a position on the screen, so visibility
    // has to be checked here. A failed ASSERT leaves this function only; the test goes on.
    ASSERT_TRUE(page_.Require(name)->visible()) << name;
    page_.Require(name)->OnClick();
    stage_.Wait(0.1f);
  }

  // found is the JSON of the channel as the server has it now. Left empty, the list is empty and
  // the page goes by the record it was given.
  void PressJoin(const std::string& found = "") {
    Press("JoinButton");
    Answer("searchChannels", R"("channel_list":[)" + found + "]");
    Answer("getExSubscriptionProducts");
  }

  ChannelEditUI& page_ = MakeChild<ChannelEditUI>(home_);
};

TEST_F(ChannelPageTest, KeysUnfoldALongIntroduction) {
  for (int i = 0; i < 100; ++i) channel_->text += "a\n";
  Show(channel_);
  // The limit of 20 tabs ends the search if the label can never be focused.
  for (int i = 0; i < 20 && !page_.Require("UnfoldLabel")->focused(); ++i) Do("key=tab");
  Do("key=enter");
  EXPECT_EQ(page_.Require<KW_Label>("TextLabel")->caption(), channel_->text);
}

TEST_F(ChannelPageTest, NoIntroductionPutsTheDoorsOutOfReach) {
  std::string lines;
  for (int i = 0; i < 2000; ++i) lines += "a\n";
  const auto get_doors_top = [&](const std::string& text) {
    channel_->text = text;
    Show(channel_);
    return page_.Require("FuncPanel")->top();
  };
  // The position below a one-word text is the measure for the long ones, which may push the doors
  // down by less than half a screen.
  const int usual = get_doors_top("tea");
  EXPECT_FALSE(page_.Require("UnfoldLabel")->height() > 0);
  // Many short lines, one unbroken run of 6000 characters, and fifteen lines, so that folding
  // can't depend on line breaks alone or on a great length.
  for (const std::string& text : {lines, std::string(6000, 'a'), lines.substr(0, 30)}) {
    EXPECT_LT(get_doors_top(text), usual + page_.manager().GetScreenSize().height / 2);
    EXPECT_GE(page_.Require("UnfoldLabel")->top(), page_.Require("TextLabel")->bottom());
    EXPECT_LE(page_.Require("UnfoldLabel")->bottom(), page_.Require("OwnerPanel")->top());
    Press("UnfoldLabel");
    EXPECT_EQ(page_.Require<KW_Label>("TextLabel")->caption(), text);
    // A height of 0 stands for a label that is gone, as there is nothing left to unfold.
    EXPECT_EQ(page_.Require("UnfoldLabel")->height(), 0);
  }
}

// A name of blanks counts as none. The four characters of 存股小島 are enough for a free channel but
// too short once MonthlyButton makes it a paid one.
TEST_F(ChannelPageTest, TellsWhatIsMissingBeforeAnythingIsSent) {
  const struct {
    const char* name;
    const char* text;
    std::vector<const char*> choices;
    int32_t complaint;
  } cases[] = {
      {"  ", "text", {}, Text::EnterChannelName},
      {"存股小島", "text", {"MonthlyButton"}, Text::PaidNameTooShort},
      {"存股小島", "", {}, Text::EnterChannelText},
      {"存股小島", "text", {"PrivateButton", "PasswordButton"}, Text::EnterPassword},
  };
  for (const auto& test : cases) {
    // Starts every case from an empty form, so choices from the case before don't carry over.
    Show(nullptr);
    Field("NameEdit").SetText(test.name);
    Field("TextEdit").SetText(test.text);
    for (const char* choice : test.choices) Press(choice);
    Press("SubmitButton");
    EXPECT_EQ(ReadMessage(), GetText(test.complaint));
  }
  EXPECT_THAT(server_.waiting(), IsEmpty());
}

TEST_F(ChannelPageTest, ARefusedEditLosesNothingAndChangesNothing) {
  channel_->is_hidden = true;
  channel_->price = 300;
  Edit();
  Field("NameEdit").SetText("存股小島二號");
  Press("FreeButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::PaidChannelStaysPaid));

  // Leaves for another screen and comes back, to show that the unsaved name survives the trip.
  Press("PayeeButton");
  Answer("getPayeeInfo");
  Settle();
  ASSERT_FALSE(page_.IsVisible());
  Do("key=escape");
  Settle();
  if (!page_.IsVisible()) Do("key=escape"), Settle();  // the first only leaves a field

  Press("SubmitButton");
  Answer("searchChannels", R"("channel_list":[{"id":"7"}])");
  EXPECT_EQ(Sent("submitChannel", "name"), "存股小島二號");
  // The refused change to free must not reach the request, so the old price is sent. The hidden
  // flag, which the test never touches on the form, has to be sent along too.
  EXPECT_EQ(Sent("submitChannel", "price"), "300");
  EXPECT_EQ(Sent("submitChannel", "is_hidden"), "1");
  Answer("submitChannel", R"("state":942)");
  EXPECT_EQ(ReadMessage(), GetText(Text::PayeeNeeded));
  EXPECT_EQ(Field("NameEdit").text(), "存股小島二號");
  // The edit lives in the form until the server accepts it, so the shared record still has its old
  // name.
  EXPECT_EQ(channel_->name, "存股小島");
}

TEST_F(ChannelPageTest, ANewChannelIsAsItWasFilledIn) {
  Show(nullptr);
  Field("NameEdit").SetText("存股小島二號");
  Field("TextEdit").SetText("一起讀財報");
  Press("PrivateButton");
  Press("UnlistedButton");
  Press("PasswordButton");
  Field("PasswordEdit").SetText("sesame");
  Press("OnceButton");
  Field("PriceEdit").SetText("300");
  Press("BypassPayButton");
  Press("SubmitButton");
  // For a paid channel the payee is looked up before anything is submitted. Without one the form
  // stops with a message, and pressing again repeats the lookup.
  Answer("getPayeeInfo");
  EXPECT_EQ(ReadMessage(), GetText(Text::PayeeNeeded));
  Press("SubmitButton");
  Answer("getPayeeInfo", R"("payee":{"recipient":"Kai"})");
  stage_.Wait(1);
  // Reading this message, which names the price, also accepts it, and submitChannel goes out after
  // that.
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("300"));
  const std::pair<const char*, const char*> wanted[] = {
      {"is_public", "0"},        {"is_searchable", "0"}, {"auth_type", "1"},
      {"join_passwd", "sesame"}, {"price", "300"},       {"pay_type", "2"},
      {"auth_bypass_pay", "1"}};
  for (const auto& [name, value] : wanted) EXPECT_EQ(Sent("submitChannel", name), value) << name;
  // The form counts as unsaved while the request is under way, until the answer has arrived.
  EXPECT_TRUE(FindUnsavedForm(stage_.manager()));
  Answer("submitChannel");
  EXPECT_FALSE(FindUnsavedForm(stage_.manager())) << "the window may be closed";
}

TEST_F(ChannelPageTest, RenewalsDontEndUnasked) {
  channel_->price = 300;
  Edit();
  Field("NameEdit").SetText("存股小島二號");
  Press("OnceButton");
  Press("SubmitButton");
  // The switch from renewals to a single payment is held back until the question has been
  // accepted, so not even the fetch before saving has been sent.
  EXPECT_THAT(server_.waiting(), IsEmpty());
  EXPECT_EQ(ReadMessage(), GetText(Text::AskEndRenewals));
  Answer("searchChannels", R"("channel_list":[{"id":"7"}])");
  EXPECT_EQ(Sent("submitChannel", "pay_type"), "2");
}

TEST_F(ChannelPageTest, WhatIsPaidAndByWhomIsTheOwnersBusiness) {
  channel_->price = 300;
  channel_->is_public = false;
  const auto is_shown = [&](const char* control) { return page_.Require(control)->visible(); };
  Edit();
  EXPECT_TRUE(is_shown("PriceEdit") && is_shown("BypassPayButton"));
  // Now somebody else created the channel and the user edits it as a proxy, so the controls for
  // price and payment have to disappear.
  channel_->creator = "2";
  channel_->is_proxy = true;
  Show(channel_);
  page_.SetEditMode(true);
  EXPECT_FALSE(is_shown("PriceEdit") || is_shown("BypassPayButton"));
}

TEST_F(ChannelPageTest, AnotherWayToJoinMovesThePageOnlyWhenItGetsShorter) {
  Edit();
  Press("PrivateButton");
  KW_Scrollbar& bar = *page_.Require<KW_Scrollbar>("ScrollBar");
  for (const char* rule : {"QuizButton", "PasswordButton", "SerialButton", "QuizButton"}) {
    // Starting at the very end is the hardest case, since a shorter page then has no room for the
    // old position.
    bar.SetValue(bar.max());
    const int before = bar.value();
    Press(rule);
    // If the page stood at 400 and its new maximum is 300, it moves to 300; with a maximum of 500
    // it stays at 400.
    EXPECT_EQ(bar.value(), std::min(before, bar.max())) << rule;
  }
}

TEST_F(ChannelPageTest, SectionsComeBackToTheirPlaces) {
  Edit();
  const auto measure = [&] {
    // Taken relative to the page, so that the page's own position on the screen doesn't count.
    return std::tuple(page_.Require("BgPanel")->height(),
                      page_.Require("SubmitButton")->top() - page_.GetPosition().y);
  };
  const auto before = measure();
  Press("PrivateButton");
  Field("QuizEdit").SetText("1\n2\n3\n4");
  Field("WelcomeEdit").SetText("1\n2\n3");
  // Tuples compare by their first element first, so a taller panel is enough to pass.
  EXPECT_GT(measure(), before);
  Press("SerialButton");
  Press("OnceButton");
  // Leaving edit mode and entering it again has to undo the growth as well as the choices, or the
  // sections would drift a little each time.
  page_.SetEditMode(false);
  page_.SetEditMode(true);
  EXPECT_EQ(measure(), before);
}

TEST_F(ChannelPageTest, JoinsInTheWayThatTheChannelAsksFor) {
  // A public channel is joined at once if free, while a paid one first looks for a subscription to
  // recover. A private channel opens the form, unless it has a price and payment alone admits.
  const struct {
    bool is_public;
    int32_t price;
    bool payment_admits;
    const char* call;  // none when the form opens
  } cases[] = {
      {true, 0, false, "joinChannel"},
      {true, 199, false, "recoverSubscription"},
      {false, 199, true, "recoverSubscription"},
      {false, 199, false, nullptr},
      {false, 0, true, nullptr},
  };
  for (const auto& test : cases) {
    channel_->is_public = test.is_public;
    channel_->price = test.price;
    channel_->auth_bypass_pay = test.payment_admits;
    Show(channel_, /*may_join=*/true);
    PressJoin();
    const UI* const form = page_.FindChild("JoinChannelUI");
    EXPECT_EQ(form && form->IsVisible(), !test.call);
    if (!test.call) continue;
    EXPECT_THAT(server_.waiting(), ElementsAre(test.call));
    page_.DropAnswers();
    // Ends the call, because the next case expects its own request to be the only one waiting.
    Answer(test.call, R"("state":9)");
  }
}

TEST_F(ChannelPageTest, JoinsInTheWayThatTheChannelAsksForNow) {
  Show(channel_, /*may_join=*/true);
  // The page was given a public channel, but the fetched record says private, and the fetched one
  // decides.
  PressJoin(R"({"id":"7","is_public":0,"name":"存股小島"})");
  Settle();
  const UI* const form = page_.FindChild("JoinChannelUI");
  EXPECT_TRUE(form && form->IsVisible());
}

// A pending applicant can't apply by question again, but a password, a serial or a channel turned
// public offers a way in that needs no waiting.
TEST_F(ChannelPageTest, ApplicantsMayTakeAWayInThatHasOpenedSince) {
  BeMember();
  channel_->grant_status = GrantStatus::kPending;
  const struct {
    bool is_public;
    JoinRule rule;
    bool may_join;
  } cases[] = {{false, JoinRule::kQuestion, false},
               {false, JoinRule::kPassword, true},
               {false, JoinRule::kSerial, true},
               {true, JoinRule::kQuestion, true}};
  for (const auto& test : cases) {
    channel_->is_public = test.is_public;
    channel_->auth_type = test.rule;
    Show(channel_);
    EXPECT_EQ(page_.Require("JoinPanel")->visible(), test.may_join);
  }
}

TEST_F(ChannelPageTest, WithoutAQuestionNewcomersIntroduceThemselves) {
  channel_->is_public = false;
  for (const auto& [question, request] :
       {std::pair("", "簡單介紹一下自己"), std::pair("種過什麼？", "回答問題")}) {
    // An empty question makes the form ask for a short introduction instead of an answer.
    channel_->join_quiz = question;
    Show(channel_, /*may_join=*/true);
    PressJoin();
    Settle();
    Do("see=" + std::string(request));
    Do("click=CancelButton");
    Settle();
  }
}

TEST_F(ChannelPageTest, WhoHasPaidIsAskedForNothingByAChannelThatHasClosedSince) {
  Show(channel_, /*may_join=*/true);
  // The record is private, asks for a password and has a price, yet is_unlock outweighs all three
  // and joinChannel is sent straight away.
  PressJoin(R"({"id":"7","is_public":0,"auth_type":1,"price":199,"is_unlock":1})");
  EXPECT_THAT(server_.waiting(), ElementsAre("joinChannel"));
}

TEST_F(ChannelPageTest, WhoMayApplyNeedNotPay) {
  channel_->is_public = false;
  channel_->price = 199;
  channel_->auth_bypass_pay = true;
  Show(channel_, /*may_join=*/true);
  PressJoin();
  // With no subscription to recover, the user can still choose to apply instead of paying.
  Answer("recoverSubscription", R"("state":9)");
  Settle();
  Do("click=AuthLabel");
  Settle();
  Do("type=Kai");
  Do("click=OKButton");
  EXPECT_EQ(Sent("joinChannel", "join_answer"), "Kai");
  Answer("joinChannel", R"("channel":{"id":"7","grant_status":0})");
  Settle();
  // The application is merely pending, but that is enough to close the purchase screen.
  EXPECT_FALSE(page_.FindChild("PurchaseUI")->IsVisible());
}

TEST_F(ChannelPageTest, WhoeverLeavesHearsWhichRenewalEnds) {
  BeMember();
  const auto held = MakeRef<Subscription>();
  held->channel_id = "7";
  held->status = SubscriptionStatus::kActive;
  // One day ahead, so the subscription is still running when the user leaves.
  held->end_time = AddSeconds(LocalTimeNow(), 86400);
  held->cost = 250;
  store_.subscriptions.Add(held);
  held->auto_renewal = true;
  Show(channel_);
  const auto leave = [&] {
    Press("MoreButton");
    Settle();
    Click(GetText(Text::LeaveChannel));
  };
  leave();
  Do("key=enter");
  EXPECT_FALSE(server_.Find("leaveChannel")) << "Enter keeps what one has";
  leave();
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("250"));
  EXPECT_EQ(Sent("leaveChannel", "channel_sn"), "7");
  // A refusal keeps the user in the channel, so leaving can be tried again with other terms.
  Answer("leaveChannel", R"("state":9)");
  ReadMessage();

  held->auto_renewal = false;
  leave();
  // Without renewal no further charge is due, so the message gives the date paid up to and leaves
  // out the cost of 250.
  EXPECT_THAT(ReadMessage(), testing::AllOf(testing::HasSubstr("已經付到"),
                                            testing::Not(testing::HasSubstr("250"))));
  Answer("leaveChannel", R"("state":9)");
  ReadMessage();
  held->type = SubscriptionType::kEndless;
  leave();
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("已經付清"));
}

TEST_F(ChannelPageTest, WhoeverLeavesHearsThatSomethingOfTheirsIsStillOnItsWay) {
  BeMember();
  const auto other = MakeRef<Channel>(*channel_);
  other->id = "8";
  store_.channels.Add(other);
  Show(channel_);
  // The other channel comes first and must cause no warning. In the opposite order the message
  // still waiting for this channel would bring the warning in both rounds.
  for (const auto& [to, is_told] : {std::pair(other, false), {channel_, true}}) {
    const OutboxAddress board = OutboxAddress::OfBoard(*to);
    store_.outbox().Send(board, {{.record = board.MakeRecord()}});
    Press("MoreButton");
    Settle();
    Click(GetText(Text::LeaveChannel));
    EXPECT_EQ(ReadMessage().ends_with("大家會收不到。"), is_told) << to->id;
    Answer("leaveChannel", R"("state":9)");
    ReadMessage();
  }
}

TEST_F(ChannelPageTest, AnOwnerReadsWhatKeepsThem) {
  BeOwner();
  Show(channel_);
  for (const auto& [state, reason] :
       {std::pair("5", Text::OwnerCannotLeave), {"6", Text::ClassesKeepOwner}}) {
    Press("MoreButton");
    Settle();
    // Scrolls the menu, which is longer for an owner, so that the entry for leaving can be
    // clicked.
    Do("hover=300,700");
    Do("wheel=-60");
    Settle();
    Click(GetText(Text::LeaveChannel));
    ReadMessage();
    // The server's state picks the reason: 5 for being the owner, 6 for classes that still need
    // one.
    Answer("leaveChannel", R"("state":)" + std::string(state));
    EXPECT_EQ(ReadMessage(), GetText(reason));
  }
}

TEST_F(ChannelPageTest, CatchesUpWithWhatHappenedBehindAChildScreen) {
  BeMember();
  Show(channel_);
  const auto visit_members = [&](const std::function<void()>& meanwhile) {
    Press("MoreButton");
    Settle();
    Click(GetText(Text::ShowMembers));
    Answer("searchUsers");
    // Runs while the list of members covers the page, so the page can notice the change only on
    // its return.
    meanwhile();
    page_.SendEvent(UIEventId::kBackRequested);
    Settle();
  };
  visit_members([] {});
  // Coming back fetches the channel even if nothing happened meanwhile, and the owner's name from
  // the answer has to appear.
  Answer("searchChannels", R"("channel_list":[{"id":"7","grant_status":1,"review_status":1,
      "creator":"9","owner":{"uid":"9","name":"Kai"}}])");
  Do("see=Kai");

  // The record is gone from the store on return. The first search finds nothing, a second one
  // brings the channel without a grant, and the page offers joining again.
  visit_members([&] { store_.channels.RemoveById("7"); });
  Answer("searchChannels");
  Answer("searchChannels", R"("channel_list":[{"id":"7","review_status":1,"subscribe_count":41}])");
  Do("see=41 位成員");
  EXPECT_TRUE(page_.Require("JoinButton")->visible());
}

TEST_F(ChannelPageTest, AWrongPasswordCanBeCorrected) {
  channel_->is_public = false;
  channel_->auth_type = JoinRule::kPassword;
  Show(channel_, /*may_join=*/true);
  PressJoin();
  Do("type=sesam");
  Do("key=enter");
  Answer("joinChannel", R"("state":4)");
  EXPECT_EQ(ReadMessage(), GetText(Text::WrongJoinAnswer));
  // The wrong answer stays in the field, so one more letter turns "sesam" into "sesame".
  Do("type=e");
  Do("key=enter");
  EXPECT_EQ(Sent("joinChannel", "join_answer"), "sesame");
  Answer("joinChannel", R"("channel":{"id":"7","grant_status":1})");
  EXPECT_FALSE(page_.FindChild("JoinChannelUI")->IsVisible());
}

}  // namespace
}  // namespace quorli
