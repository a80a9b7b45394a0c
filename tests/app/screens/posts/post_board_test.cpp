/*
 * Plays a user and a server around an open post board: posts arrive as JSON, clicks and keys act
 * on the cards, and the requests that result are inspected and answered. The tests cover how posts
 * become cards, reading marks and the pinned post, menus and forwarding, paid content, and keeping
 * up with changes by others. Answers have to be given in the order in which the board asks, since
 * a step often sends its request only after the previous answer. Waits and store updates let the
 * timed fetches fall due.
 */
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/records/schedule.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/message_menu.h"
#include "app/screens/posts/editor/post_publishing.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/scrollbar.h"
#include "messenger/buddy_chat.h"
#include "tests/app/screens/posts/board_fixture.h"
#include "tools/viewer/sample_market.h"

namespace quorli {
namespace {

using testing::ElementsAre;

TEST_F(BoardTest, PutsPartsOnTheirCardInTheirOrder) {
  OpenBoard(Json(100, R"("text":"photos","tag_id":"t2")") + "," +
            Json(101, R"("root_id":"100","type":5,"seq":2,"text":"b&amp;c.pdf")") + "," +
            Json(102, R"("root_id":"100","type":5,"seq":1,"text":"a.pdf")") + "," +
            Json(103, R"("root_id":"099","type":5,"text":"orphan.pdf")"));
  // Three records name post 100 as their root or are it, so they make one card. The root "099"
  // isn't here, so its file gets no card of its own.
  ASSERT_EQ(std::ranges::distance(cards().items()), 1);
  std::vector<std::string> files;
  for (const MessageItem* file : static_cast<PostItem&>(cards().items().front()).GetFiles()) {
    files.push_back(file->record->id);
  }
  // The order follows seq, not the ids: 102 has 1 and 101 has 2.
  EXPECT_THAT(files, ElementsAre("102", "101"));
  EXPECT_TRUE(Sees("b&c.pdf"));
  EXPECT_THAT(cards().items().front().GetMarkup(), testing::HasSubstr("#notes"));
}

TEST_F(BoardTest, StocksOfTheTextAndOfAttachedChartsGetBoxesThatOpenThem) {
  // The answers hold only the numbers 1001 and 1002. The names looked for below come from this
  // market, so it has to exist before the board opens.
  SampleMarket market;
  OpenBoard(
      Json(100, R"("text":"<a href=\"#1001\">#1001</a>")") + "," +
      Json(101, R"("root_id":"100","type":2,"image":"a","text":"<a href=\"#1002\">chart</a>")"));
  EXPECT_TRUE(Sees("禾曜電子"));
  Click("青嶼航運");
  EXPECT_TRUE(Sees("行事曆"));
}

TEST_F(BoardTest, OpensAtTheFirstUnreadPostAndMovesTheMark) {
  channel_->last_read_post = "110";
  OpenBoard(Texts(100, 130));
  EXPECT_TRUE(Sees(GetText(Text::NewPostsBelow)));
  EXPECT_TRUE(Sees("post 111"));
  // The ids are compared as text, which works because they have the same number of digits. The
  // mark may go as far as what is in view, but not to the end.
  EXPECT_GT(channel_->last_read_post, "110");
  EXPECT_LT(channel_->last_read_post, "130");
  Click("DownPanel");
  EXPECT_EQ(channel_->last_read_post, "130");
}

TEST_F(BoardTest, ATagFiltersAndThePinnedPostIsFoundBehindIt) {
  channel_->pinned_post_id = "050";
  OpenBoard(Texts(100, 102));
  AnswerPosts("");  // it isn't told for the bar
  Click("#notes");
  EXPECT_EQ(Sent("getPostList", "with_tag_sn"), "t2");
  AnswerPosts(Json(101, R"("text":"a note","tag_id":"t2")"));
  EXPECT_FALSE(Sees("post 100"));

  Click("PinChatPanel");
  // A click on the bar drops the tag and loads the board anew. Post 050 is older than that answer,
  // so a second request reaches back to it before the board can scroll there.
  EXPECT_EQ(Sent("getPostList", "with_tag_sn"), "(not sent)");
  AnswerPosts(Texts(100, 120));
  EXPECT_EQ(Sent("getPostList", "first_post_sn"), "050");
  Answer("getPostList", R"("post_list":[{"id":"050","channel_id":"7","text":"rules"}])");
  EXPECT_EQ(cards().GetPlace(*cards().Find("050")).top, board_.Require("ItemPanel")->top());
}

TEST_F(BoardTest, ThePinnedPostHasItsWordsHoweverManyCameLater) {
  channel_->pinned_post_id = "050";
  OpenBoard(Texts(100, 149));
  EXPECT_EQ(Sent("getPostList", "first_post_sn"), "050");
  Answer("getPostList", R"("post_list":[{"id":"050","text":"rules","poster":{"uid":"2"}}])");
  EXPECT_EQ(board_.Require<KW_Label>("PinChatLabel")->caption(), "rules");
  // The bar gets its words from a separate request. Adding the post to the cards would hide the
  // gap between 050 and 100.
  EXPECT_EQ(cards().Find("050"), nullptr) << "those between are still to be fetched";
}

TEST_F(BoardTest, ThePinnedPostHasItsWordsOnceTheyArePaidFor) {
  channel_->pinned_post_id = "050";
  channel_->price = 90;
  OpenBoard(Texts(100, 149));
  const auto answer = [this](bool is_cut) {
    EXPECT_EQ(Sent("getPostList", "first_post_sn"), "050");
    Answer("getPostList",
           R"("post_list":[{"id":"050","channel_id":"7","text":"rules","poster":{"uid":"2"},)" +
               std::string(is_cut ? R"("locked":1,"is_cut":1}])" : R"("locked":1,"is_cut":0}])"));
    return board_.Require<KW_Label>("PinChatLabel")->caption();
  };
  // A beginning that was cut off isn't shown in the bar, which keeps its general caption instead.
  EXPECT_EQ(answer(/*is_cut=*/true), GetText(Text::PinnedPost));

  // After paying, the posts are fetched again and then the pinned one. It is still marked as
  // locked, but now it comes whole, so its words may be shown.
  channel_->is_unlock = true;
  PostServiceEvent(UIEventId::kRefreshRequested);
  stage_.Wait(0.1f);
  AnswerPosts(Texts(100, 149));
  EXPECT_EQ(answer(/*is_cut=*/false), "rules");
}

TEST_F(BoardTest, ThePinnedPostKeepsItsTextWhenATagHidesIt) {
  channel_->pinned_post_id = "100";
  OpenBoard(Texts(100, 102));
  // The label is read anew at each call, to compare it before and after the filter.
  const auto get_text = [&] { return board_.Require<KW_Label>("PinChatLabel")->caption(); };
  EXPECT_EQ(get_text(), "post 100");
  Click("#notes");
  AnswerPosts(Json(101, R"("text":"a note","tag_id":"t2")"));
  EXPECT_EQ(cards().Find("100"), nullptr);
  EXPECT_EQ(get_text(), "post 100");
}

TEST_F(BoardTest, OpensAtThePostThatWasAskedForWhileItWasHidden) {
  // The wish comes before the board is entered or has any posts, so it has to be kept until they
  // arrive.
  board_.ShowChat("105", /*jump=*/true);
  OpenBoard(Texts(100, 130));
  EXPECT_TRUE(Sees("post 105"));
}

TEST_F(BoardTest, LikesWithAnEmojiShowsWhoDidAndTakesItBack) {
  OpenBoard(Texts(100, 100));
  ClickOnCard("LikeButton", /*in_footer=*/true);
  const Rect picker = board_.Require("LikeListPanel")->bounds();
  // One and a half heights from the left is the middle of the second emoji, if each is as wide as
  // it is high. With a height of 40 that is 60 pixels in.
  Click(std::to_string(picker.left + picker.height() * 3 / 2) + "," +
        std::to_string(picker.top + 20));
  EXPECT_EQ(Sent("likePost", "like_type"), "2");
  Answer("likePost", R"("like_count":1,"like_types":"2 1")");

  ClickOnCard("LikeCountLabel", /*in_footer=*/true);
  Answer("getPostLikerList", R"("liker_list":[{"uid":"5","name":"Kai","like_type":2}])");
  EXPECT_TRUE(Sees("Kai"));
  Click("BackButton");
  ClickOnCard("LikeButton", /*in_footer=*/true);
  // A second click on the like button doesn't open the picker but takes the like back, which is
  // sent as -1.
  EXPECT_EQ(Sent("likePost", "like_type"), "-1");
}

TEST_F(BoardTest, TheKeysReachTheButtonsOfAPost) {
  OpenBoard(Texts(100, 101));
  const auto press = [this](std::initializer_list<const char*> keys) {
    for (const char* key : keys) EXPECT_TRUE(stage_.Do(std::string("key=") + key)) << key;
  };
  // Up chooses the newest post, and right with enter opens the emojis from its like button.
  // Another right moves from the first to the second, which is sent as 2.
  press({"up", "right", "enter", "right", "enter"});
  EXPECT_EQ(Sent("likePost", "like_type"), "2");
  Answer("likePost", R"("like_count":1,"like_types":"2 1")");
  press({"right", "enter"});
  stage_.Wait(1);
  EXPECT_EQ(Sent("joinChat", "channel_sn"), "7");
  EXPECT_TRUE(Sees("post 101")) << "the newest is the first to be chosen";
}

TEST_F(BoardTest, TheMenuOffersWhatTheUserMayDo) {
  OpenBoard(Texts(100, 100));
  for (const bool is_owner : {false, true}) {
    if (is_owner) BeOwner();
    ClickOnCard("MorePanel");
    EXPECT_TRUE(Sees(GetText(Text::KeepPost)));
    for (const int32_t text : std::initializer_list<int32_t>{Text::EditPost, Text::DeletePost,
                                                             Text::PinPost, Text::BookmarkPost}) {
      EXPECT_EQ(Sees(GetText(text)), is_owner) << text;
    }
    // The owner's menu stays open after the last round, because the deletion below is chosen from
    // it.
    if (!is_owner) Click("BackButton");
  }
  Click(GetText(Text::DeletePost));
  Click("YesButton");
  Answer("removePost");
  EXPECT_TRUE(cards().IsEmpty());
}

TEST_F(BoardTest, AMenuDoesWhatItSaysWhateverOthersDo) {
  BeOwner();
  OpenBoard(Texts(100, 100));
  for (const bool is_bookmarked : {false, true}) {
    channel_->post_list.At(0)->bookmarked = is_bookmarked;
    ClickOnCard("MorePanel");
    // The post changes between opening the menu and clicking. What is sent has to follow the words
    // the user read: "bookmark" sends 1 even if somebody else has just done it.
    channel_->post_list.At(0)->bookmarked = !is_bookmarked;
    Click(GetText(is_bookmarked ? Text::RemoveBookmark : Text::BookmarkPost));
    EXPECT_EQ(Sent("bookmarkPost", "is_on"), is_bookmarked ? "0" : "1");
    Answer("bookmarkPost");
  }
}

TEST_F(BoardTest, AnOpenMenuKeepsItsBarsWhateverOthersDo) {
  GiveMainFramePages();
  MainFrameUI::Enter();
  OpenBoard(Texts(100, 100));
  Press(OptionButton::kChatMenu);
  const std::vector<OptionButton> buttons = MainFrameUI::GetOptionButtons();
  // News about the channels makes screens refresh, which must not replace the bars of the menu
  // while it is open.
  stage_.manager().PostEvent(UIEventId::kChannelListChanged);
  stage_.Wait(0.1f);
  EXPECT_EQ(MainFrameUI::GetOptionButtons(), buttons);
  Press(OptionButton::kCloseChatMenu);
  EXPECT_NE(MainFrameUI::GetOptionButtons(), buttons);
}

TEST_F(BoardTest, ANewVoteIsPublishedAsAPost) {
  BeOwner();
  OpenBoard(Texts(100, 100));
  board_.SendEvent(UIEventId::kNewVoteRequested);
  stage_.Wait(1);
  for (const char* action : {"type=lunch", "key=enter", "type=rice", "key=enter", "type=noodles",
                             "click=SubmitButton"}) {
    Do(action);
  }
  // The vote is created first, because the post refers to it by the id that this answer brings.
  Answer("submitVoteEvent", R"("event":{"id":"9","channel_id":"7","name":"lunch"})");
  stage_.Wait(1);
  EXPECT_THAT(Sent("sendPost", "text"), testing::HasSubstr("vote:9"));
}

TEST_F(BoardTest, APostForPayingMembersIsForwardedAsOne) {
  BeOwner();
  OpenBoard(Json(100, R"("text":"for members","locked":1)"));
  ClickOnCard("MorePanel");
  for (const std::string& choice : {GetText(Text::ForwardPost), channel_->name,
                                    std::string("ConfirmButton"), GetText(Text::ForwardAsPost)}) {
    Click(choice);
  }
  EXPECT_EQ(Sent("sendPost", "text"), "for members");
  // The mark for paying members has to travel with the text, or the copy would be open to
  // everybody.
  EXPECT_EQ(Sent("sendPost", "locked"), "1");
}

TEST_F(BoardTest, OnlyWhatACardShowsIsForwarded) {
  OpenBoard(Json(100, R"("text":"at seven")") + "," +
            Json(101, R"("root_id":"100","text":"I quit")") + "," +
            Json(102, R"("root_id":"100","type":8,"text":"first preview","content":"b")") + "," +
            Json(103, R"("root_id":"100","type":8,"text":"second preview","content":"c")") + "," +
            Json(104, R"("root_id":"100","type":2,"image":"d","text":"I quit")") + "," +
            Json(105, R"("root_id":"100","type":5,"content":"e","text":"a.pdf")"));
  std::vector<std::string> texts;
  const OutboxAddress room{OutboxAddress::Kind::kRoom, "7", "70"};
  for (const OutboxEntry& entry : MessageMenu::MakeCopier(cards().items().front())(room)) {
    texts.push_back(entry.record->text);
  }
  EXPECT_THAT(texts, ElementsAre("at seven", "", "a.pdf"));
}

TEST_F(BoardTest, AReplyQuotesThePostInThePrivateRoom) {
  stage_.manager().Create<LoadingUI>().Open(/*activate=*/false);
  OpenBoard(Texts(100, 100));
  ClickOnCard("ReplyButton", /*in_footer=*/true);
  EXPECT_EQ(Sent("joinChat", "channel_sn"), "7");
  // The room is still being asked for at this point, so what is typed has to be carried over into
  // the edit that the answer brings.
  Do("type=hello");
  stage_.Wait(1);
  Answer("joinChat", R"("session":{"id":"71","channel_id":"7","type":1,"creator":"1000000001"})");
  // The cast gives null if the focus isn't on an edit, and the assertion then stops the test
  // before the text is read.
  const auto* const draft = dynamic_cast<KW_EditBase*>(stage_.manager().desktop().focus());
  ASSERT_TRUE(draft);
  EXPECT_EQ(draft->text(), "hello") << "it was typed before there was a room";
  EXPECT_TRUE(Sees("QuoteCloseButton"));
  EXPECT_TRUE(Sees("post 100"));
}

TEST_F(BoardTest, ALockedPostShowsNeitherItsTextNorItsFiles) {
  channel_->price = 99;
  OpenBoard(Json(100, R"("text":"secret","locked":1)") + "," +
            Json(101, R"("root_id":"100","type":5,"text":"secret.pdf","locked":1)") + "," +
            Json(102, R"("text":"for all")"));
  EXPECT_FALSE(Sees("secret"));
  EXPECT_TRUE(Sees("for all"));
  Click(GetText(Text::LockedMessage));
  EXPECT_FALSE(board_.IsVisible() && board_.IsEnabled()) << "it leads to paying";
}

// Until the whole post is here, nobody can take its beginning for all of it.
TEST_F(BoardTest, WhoeverBecomesAManagerReadsAndChangesWholePosts) {
  channel_->price = 99;
  store_.Update(0);
  OpenBoard(Json(100, R"("text":"規則……","locked":1,"is_cut":1)"));
  // The first round makes the user a manager and the second takes it away again. The role comes
  // with a search for channels, and both times the board has to fetch the post again, starting
  // from its id.
  for (const bool is_manager : {true, false}) {
    searchChannels(store_, "", /*is_serial=*/false, /*has_joined=*/true);
    Answer("searchChannels",
           R"("channel_list":[{"id":"7","is_proxy":)" + std::to_string(is_manager) + "}]");
    store_.Update(1);
    stage_.Wait(0.1f);
    EXPECT_EQ(Sent("getPostList", "first_post_sn"), "100");
    // As a manager he still sees the locked message, since only the beginning is here. Afterwards
    // it is back at once, although the whole text had been loaded.
    EXPECT_TRUE(Sees(GetText(Text::LockedMessage)));
    if (!is_manager) break;
    Click(GetText(Text::LockedMessage));
    EXPECT_TRUE(board_.IsEnabled()) << "there is nothing to pay";
    AnswerPosts(Json(100, R"("text":"規則：七點開始","locked":1,"is_cut":0)"));
    ClickOnCard("MorePanel");
    Click(GetText(Text::EditPost));
    EXPECT_TRUE(Sees("規則：七點開始"));
    Do("key=escape");
    stage_.Wait(1);
    // Coming back from the editor makes the board ask once more, and this request has to be
    // answered before the next round looks at a new one.
    AnswerPosts(Json(100, R"("text":"規則：七點開始","locked":1,"is_cut":0)"));
  }
}

TEST_F(BoardTest, APostThatSomebodyHasDeletedGoesWhenALikeIsRefused) {
  OpenBoard(Texts(100, 102));
  likePost(store_, "100", 1);
  Answer("likePost", R"("state":10)");
  EXPECT_EQ(Sent("getPostList", "first_post_sn"), "100");
  // The answer counts for everything from post 100 on, so what it doesn't mention is gone. That
  // takes away 102 as well and leaves one card.
  AnswerPosts(Texts(101, 101));
  ASSERT_EQ(std::ranges::distance(cards().items()), 1);
  EXPECT_EQ(cards().items().front().record->id, "101");
}

TEST_F(BoardTest, APostWhoseRemovalGotNoAnswerIsLookedForUntilTheLineIsBack) {
  OpenBoard(Texts(100, 101));
  removePost(store_, "100");
  // Without an answer nobody knows whether the post was removed. The board looks for it, tries
  // again after that fails too, and drops the card once a list comes without it.
  server_.Fail("removePost");
  stage_.Wait(0.1f);
  server_.Fail("getPostList");
  stage_.Wait(10);
  AnswerPosts(Texts(101, 101));
  EXPECT_EQ(std::ranges::distance(cards().items()), 1);
}

TEST_F(BoardTest, ANewPostAppearsWhileTheBoardIsOpen) {
  OpenBoard(Texts(100, 100));
  const auto notify = [&](const std::string& id, const std::string& members) {
    getNotificationList(store_, 50, nullptr);
    Answer("getNotificationList", R"("list":[{"id":")" + id + "\"," + members + "}]");
    stage_.Wait(0.1f);
  };
  // The first notice is about channel 8 and the second has another type, so neither may cause a
  // request. Only the third fits in both.
  notify("1", R"("type":1,"channel_id":"8","content_id":"101")");
  notify("2", R"("type":9,"channel_id":"7")");
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getPostList")))
      << "it is about something else";
  notify("3", R"("type":1,"channel_id":"7","content_id":"101")");
  AnswerPosts(Texts(100, 101));
  EXPECT_NE(cards().Find("101"), nullptr);
  // The same id again is no news, so the post isn't fetched a second time.
  notify("3", R"("type":1,"channel_id":"7","content_id":"101")");
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getPostList"))) << "it is known";
}

TEST_F(BoardTest, ANotificationIsReadOnceTheWordsOfItsPostWereInView) {
  channel_->price = 99;
  OpenBoard(Texts(100, 110));
  auto& bar = *board_.project().Find<KW_Scrollbar>("ScrollBar");
  bar.SetValue(0);
  const KW_Control& dot = *board_.Require("DownDotPanel");
  stage_.Wait(0.1f);
  EXPECT_FALSE(dot.visible());
  // These notices are about posts that the board doesn't have yet, so the event makes it fetch
  // them.
  for (const char* id : {"111", "112", "113"}) {
    const auto notice = MakeRef<Notification>();
    notice->id = notice->content_id = id;
    notice->type = NotificationType::kContent;
    notice->channel_id = channel_->id;
    store_.notifications.Add(notice);
  }
  PostServiceEvent(UIEventId::kNotificationListAnswered, 1);
  stage_.Wait(0.1f);
  AnswerPosts(Texts(100, 111) + "," + Json(112, R"("type":2,"image":"a")") + "," +
              Json(113, R"("text":"for members","locked":1)") + "," + Texts(114, 120));
  EXPECT_TRUE(dot.visible());

  const auto is_unread_at = [&](const std::string& id, int place) {
    // Scrolls so that the view begins `place` below the card's top, then looks whether the notice
    // is still unread.
    bar.SetValue(cards().Find(id)->y + place);
    stage_.Wait(0.1f);
    return store_.notifications.FindById(id)->status == NotificationStatus::kUnread;
  };
  // Beginning at the lower end of the text leaves the words themselves above the view. This has to
  // be checked first, because a notice that was read would stay so.
  EXPECT_TRUE(is_unread_at("111", cards().Find("111")->shape.text.bottom)) << "only its lower edge";
  for (const char* id : {"111", "112", "113"}) EXPECT_FALSE(is_unread_at(id, 0)) << id;
}

TEST_F(BoardTest, NewPostsCarryNobodyAwayFromTheOneTheyRead) {
  channel_->last_read_post = "130";
  OpenBoard(Texts(100, 130));
  int last = 130;
  for (const bool scrolls : {false, true}) {
    if (scrolls) Click("DownPanel");
    const std::string read = std::to_string(last);
    const int top = cards().GetPlace(*cards().Find(read)).top;
    // After a minute the board asks again by itself, which is the request answered next.
    stage_.Wait(61);
    AnswerPosts(Texts(100, last += 20));
    stage_.Wait(1);
    // In the first round 130 is read and 131 to 150 arrive. In the second the user goes down to
    // 150 and 151 to 170 arrive. Both times the card stays where it was and the mark stays behind
    // the newest post.
    EXPECT_EQ(cards().GetPlace(*cards().Find(read)).top, top);
    EXPECT_LT(channel_->last_read_post, std::to_string(last));
  }
}

TEST_F(BoardTest, WhatOthersChangeAppearsWhileTheBoardIsOpen) {
  const std::string photo = R"("type":2,"image":"a","root_id":)";
  OpenBoard(Texts(100, 100) + "," + Json(101, photo + R"("100")"));
  stage_.Wait(61);
  EXPECT_EQ(Sent("getPostList", "first_post_sn"), "100");
  // The photo 101 is missing from this answer and 102 has come, so the card has to swap its part
  // rather than gather both.
  AnswerPosts(Texts(100, 100) + "," + Json(102, photo + R"("100")"));
  ASSERT_EQ(cards().items().front().parts.size(), 1);
  EXPECT_EQ(cards().items().front().parts[0]->record->id, "102");

  // Several changes are fetched at once, and again when another is told meanwhile.
  BuddyChatMessage told;
  told.type = RelayType::kPosts;
  told.body = "<posts><channel_sn>7</channel_sn></posts>";
  // The message alone sends nothing yet. The request goes out with the store's update a second
  // later, so that several messages share one.
  store_.ApplyMessage(told);
  stage_.Wait(0.1f);
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getPostList")));
  for (const char* text : {"news", "later news"}) {
    store_.Update(1);
    stage_.Wait(0.1f);
    // The second message comes while the first request is under way, whose answer may be too old
    // to include the change. It therefore causes one more request, and after that there is
    // silence.
    if (text == std::string("news")) store_.ApplyMessage(told);
    AnswerPosts(Json(100, R"("text":")" + std::string(text) + "\""));
    EXPECT_TRUE(Sees(text));
  }
  store_.Update(1);
  stage_.Wait(0.1f);
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getPostList")));
}

TEST_F(BoardTest, WithoutTheNewestPostItGoesOnToOlderOnes) {
  OpenBoard(Json(101, R"("type":2,"image":"a","root_id":"100")") + "," + Texts(102, 102));
  removePost(store_, "102");
  Answer("removePost");
  stage_.Wait(0.1f);
  EXPECT_FALSE(Sees(GetText(Text::NoPosts)));
  // What is left is a photo whose post isn't loaded, so there is no card to show. The board asks
  // for what came before 101 instead of claiming that there are no posts.
  EXPECT_EQ(Sent("getPostList", "last_post_sn"), "101");
  AnswerPosts(Texts(100, 100));
  EXPECT_TRUE(Sees("post 100"));
}

TEST_F(BoardTest, ANewPostOutlastsAnOlderListThatArrivesAfterIt) {
  BeOwner();
  PublishPost(*channel_, {"hello"});
  board_.SetChannel(nullptr);
  Enter(board_);
  Answer("sendPost", R"("post_info":)" + Texts(100, 100));
  // This empty list was asked for before the post was confirmed, so it can't know of it. The board
  // has to ask again, and the next answer holds the post.
  AnswerPosts("");
  AnswerPosts(Texts(100, 100));
  EXPECT_NE(cards().Find("100"), nullptr);
}

TEST_F(BoardTest, AFailedPostStaysAndIsSentAgain) {
  BeOwner();
  OpenBoard("");
  ChatMessageDraft draft;
  draft.text = "hello";
  board_.ShareDraft(draft);
  server_.Fail("sendPost");
  Click(GetText(Text::NotSent));
  // The failed post stays in the outbox, from where it can be sent again.
  ASSERT_EQ(store_.outbox().GetMessages(OutboxAddress::OfBoard(*channel_)).size(), 1u);
  const NoticeUI& notice = Open<NoticeUI>();
  Click("再傳一次");
  Answer("sendPost", R"("state":10)");
  EXPECT_EQ(notice.Require<KW_Label>("TextLabel")->caption(), "沒有送出，你現在不能這麼做。");
  // A refusal keeps it there too, so it can be tried once more after the notice.
  Click(GetText(Text::NotSent));
  Click("再傳一次");
  Answer("sendPost", R"("post_info":)" + Json(100, R"("text":"hello")"));
  // The confirmed post takes the place of the failed one instead of appearing beside it.
  ASSERT_EQ(std::ranges::distance(cards().items()), 1);
  EXPECT_EQ(cards().items().front().record->id, "100");
}

}  // namespace
}  // namespace quorli
