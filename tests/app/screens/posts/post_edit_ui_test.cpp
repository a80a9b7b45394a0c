/*
 * Drives the post editor on top of a board whose server answers come from the tests. A test opens
 * the editor for a new or a stored post, types, clicks or drags, and presses the action button.
 * Saving a stored post first makes the editor ask for what the server holds, and the answer
 * decides whether messages go into the outbox or the user gets a message instead. The outbox then
 * sends the queued messages in order, so a test has to give its answers in that same order.
 * Results are read from the queue, from the request parameters and from the cards on the board.
 */
#include "app/screens/posts/editor/post_edit_ui.h"

#include "kit/ui/controls/rich_edit.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/app/screens/posts/board_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PostEditTest : public BoardTest {
 protected:
  // Opens the three-picture post for editing. It has to return void because ASSERT_TRUE leaves the
  // function with a plain return.
  void EditPictures() {
    BeOwner();
    OpenBoard(pictures_);
    ASSERT_TRUE(editor_.EditPost(channel_->post_list, "100"));
    board_.SlideOutTo(editor_);
    stage_.Wait(1);
  }
  // A point near the top of a cell of the first row, in parts of the panel's width.
  std::string PointAt(float x) const {
    // With a panel that starts at 10 and is 600 wide, 0.6 gives 10 + 360 = 370. On the row of
    // three pictures, 0.6 lies on the second one and 0.95 on the spot that removes it.
    const Rect panel = editor_.Require("ItemPanel")->bounds();
    return std::to_string(panel.left + static_cast<int>(x * static_cast<float>(panel.width()))) +
           "," + std::to_string(panel.top + 30);
  }
  // Turns the order a, b, c into b, a, c and saves. Just the editor's own question is answered
  // here. The one the outbox asks before sending is still open, so callers go on with another
  // AnswerPosts.
  void MoveSecondPictureToFront() {
    EditPictures();
    Do("press=" + PointAt(0.6f));
    Do("drag=-250,0");
    Do("release");
    Press(OptionButton::kAction);
    AnswerPosts(pictures_);
    stage_.Wait(1);
  }
  // The editor asks for what is stored, and the outbox once more when it is the post's turn.
  void SaveOnTopOf(const std::string& stored) {
    AnswerPosts(stored);
    stage_.Wait(1);
    // If the editor has refused to save, nothing is queued and no second question comes, so there
    // is nothing more to answer.
    if (!GetOutgoing().empty()) AnswerPosts(stored);
  }
  // As "id/root/seq/picture/text", or "-id" for a removal.
  std::vector<std::string> GetOutgoing() {
    // The cast holds as long as the records queued for a board are posts. A new post has no id
    // yet, so "/100/1/a/" is a new part of post 100 at place 1 with the picture "a", and
    // "//0//hello" is a new post of its own.
    std::vector<std::string> lines;
    for (const auto& message : store_.outbox().GetMessages(OutboxAddress::OfBoard(*channel_))) {
      const auto& post = static_cast<const Post&>(*message->record);
      lines.push_back(message->removes
                          ? "-" + post.id
                          : post.id + "/" + post.root_id + "/" + std::to_string(post.seq) + "/" +
                                post.image_path + "/" + post.text);
    }
    return lines;
  }

  // A post with the picture "a", and the parts "b" and "c".
  const std::string pictures_ = Json(100, R"("type":2,"text":"<b>trip</b>","image":"a")") + "," +
                                Json(101, R"("type":2,"root_id":"100","seq":1,"image":"b")") + "," +
                                Json(102, R"("type":2,"root_id":"100","seq":2,"image":"c")");
  PostEditUI& editor_ = MakeChild<PostEditUI>(board_);
};

TEST_F(PostEditTest, SendsANewPostWithItsTagAndRefusesAnEmptyOne) {
  editor_.NewPost(channel_);
  Enter(editor_);
  Press(OptionButton::kAction);
  EXPECT_THAT(GetOutgoing(), IsEmpty());

  Do("type=1 < 2");
  // Going back with unsaved text raises a question. "NoButton" keeps the editor open with its
  // text, which the later check of the sent text relies on.
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  stage_.Wait(1);
  Click("NoButton");
  Click("TagButton");
  AnswerTags();
  Click("notes");
  Press(OptionButton::kAction);
  Press(OptionButton::kAction);
  EXPECT_EQ(result_, DialogResult::kOk);
  // The typed "<" has to arrive escaped, or it would be read as markup.
  EXPECT_EQ(Sent("sendPost", "text"), "1 &lt; 2");
  EXPECT_EQ(Sent("sendPost", "tag_sn"), "t2");
  EXPECT_EQ(Sent("sendPost", "locked"), "1");
  EXPECT_EQ(Sent("sendPost", "sharable"), "0");
}

// The three characters are typed after three different situations: a fresh editor, a click on the
// picture button, and a lost focus followed by a question. They must still end up in the text in
// that order.
TEST_F(PostEditTest, WhatIsTypedGoesIntoTheTextWhateverWasClickedBefore) {
  const PickedFile added{.path = "/new.png", .second_path = "/new.png"};
  ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{added}));
  editor_.NewPost(channel_);
  Enter(editor_);
  Do("type=早");
  Click("PicButton");
  Do("type=安");
  stage_.manager().desktop().SetFocus(nullptr);  // a click on the bar's button does
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  stage_.Wait(1);
  Click("NoButton");
  Do("type=！");
  EXPECT_EQ(editor_.BuildPost().text, "早安！");
  RemoveServices();
}

TEST_F(PostEditTest, AFileIsThePostItselfUnlessThatHasAText) {
  // The file's name travels as the text of the draft. Without words of its own the post takes over
  // the file, which gives one message. With words, the text becomes the post and the file follows
  // as part 1, whose root is still empty because the post has no id before it is sent.
  ChatMessageDraft picked(ContentType::kFile);
  picked.text = "notes.pdf";
  PublishPost(*channel_, {"", {Attachment::Of(picked)}});
  PublishPost(*channel_, {"read this", {Attachment::Of(picked)}});
  EXPECT_THAT(GetOutgoing(), ElementsAre("//0//notes.pdf", "//0//read this", "//1//notes.pdf"));
  // The lone file post mentions no parts, while the post with a text announces one. The answer
  // inside the loop is what lets the next message go out.
  for (const char* parts : {"(not sent)", "1"}) {
    EXPECT_EQ(Sent("sendPost", "parts"), parts);
    Answer("sendPost", R"("post_info":)" + Json(100, R"("text":"")"));
  }
}

TEST_F(PostEditTest, AsksOnlyInAPaidChannelWhetherThePostIsForSubscribers) {
  // The price is set before NewPost, so the button is judged for the channel as it is at that
  // moment.
  const auto asks = [&](int price) {
    channel_->price = price;
    editor_.NewPost(channel_);
    return editor_.Require("LockButton")->visible();
  };
  EXPECT_FALSE(asks(0));
  EXPECT_TRUE(asks(99));
}

TEST_F(PostEditTest, APostWithoutAChannelStaysInTheEditorUntilOneIsChosen) {
  BeOwner();
  editor_.NewPost(nullptr);
  Enter(editor_);
  Do("type=hello");
  // Without a channel this press leads to the choice of one. Leaving that choice with "BackButton"
  // neither sends the post nor closes the editor, so the next press can ask again.
  Press(OptionButton::kAction);
  Click("BackButton");
  EXPECT_EQ(result_, std::nullopt);
  Press(OptionButton::kAction);
  Click("茶會");
  Click("ConfirmButton");
  EXPECT_THAT(GetOutgoing(), ElementsAre("//0//hello"));
}

TEST_F(PostEditTest, ADraggedPictureMovesIntoThePostItselfThoughEveryStepFailsOnce) {
  MoveSecondPictureToFront();
  // The order protects the pictures. "a" is first stored as a new part, then the post itself takes
  // "b", and the old part 101 goes last. Stopping after any step leaves a copy of both on the
  // server. "c" keeps its place 2 and needs no message.
  EXPECT_THAT(GetOutgoing(), ElementsAre("/100/1/a/", "100//0/b/<b>trip</b>", "-101"));
  AnswerPosts(pictures_);
  // Makes the waiting call fail, opens the failure shown on the card and chooses to send again.
  // The count makes sure that the failed step hasn't added a second card.
  const auto fail_and_retry = [&](const char* call, int32_t failure) {
    server_.Fail(call);
    Click(GetText(failure));
    EXPECT_EQ(std::ranges::distance(cards().items()), 1);
    Click("再傳一次");
  };
  fail_and_retry("sendPost", Text::NotSent);
  EXPECT_EQ(Sent("sendPost", "image_url"), "a");
  Answer("sendPost", R"("post_info":)" + Json(103, R"("root_id":"100","seq":1,"image":"a")"));
  AnswerPosts(pictures_);
  fail_and_retry("sendPost", Text::EditNotSent);
  // The edit of the stored post asks for the current posts again when it is retried; the new part
  // and the removal go out again without that.
  AnswerPosts(pictures_);
  EXPECT_EQ(Sent("sendPost", "post_sn"), "100");
  // Post 100 is the root itself, so its edit must not name a root.
  EXPECT_EQ(server_.Find("sendPost")->GetParam("root_sn"), nullptr);
  EXPECT_EQ(server_.Find("removePost"), nullptr) << "it is the only copy so far";
  Answer("sendPost", R"("post_info":)" + Json(100, R"("image":"b")"));
  fail_and_retry("removePost", Text::EditNotSent);
  EXPECT_EQ(Sent("removePost", "post_sn"), "101");
  Answer("removePost");
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  EXPECT_EQ(cards().items().front().GetUnsent(), nullptr);
}

TEST_F(PostEditTest, AFailedEditThatIsGivenUpChangesNothing) {
  MoveSecondPictureToFront();
  AnswerPosts(pictures_);
  server_.Fail("sendPost");
  stage_.Wait(1);
  // Cancelling the failed first step has to drop the two that wait behind it. Otherwise the post
  // would take "b" and lose "a", which was never stored anew.
  store_.outbox().Cancel(*cards().items().front().GetUnsent());
  stage_.Wait(1);
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("sendPost")));
  EXPECT_EQ(server_.Find("removePost"), nullptr);
}

// The user touches nothing but the text, so both flags have to come back as they were stored. A
// new post, by contrast, is sent with sharable 0.
TEST_F(PostEditTest, AnEditedPostStaysForPayingMembers) {
  BeOwner();
  OpenBoard(Json(100, R"("text":"for members","locked":1,"sharable":1)"));
  ASSERT_TRUE(editor_.EditPost(channel_->post_list, "100"));
  board_.SlideOutTo(editor_);
  stage_.Wait(1);
  editor_.Require<KW_RichEdit>("DescEdit")->SetText("still for members");
  Press(OptionButton::kAction);
  SaveOnTopOf(Json(100, R"("text":"for members","locked":1,"sharable":1)"));
  EXPECT_EQ(Sent("sendPost", "text"), "still for members");
  EXPECT_EQ(Sent("sendPost", "locked"), "1");
  EXPECT_EQ(Sent("sendPost", "sharable"), "1");
}

TEST_F(PostEditTest, WhoChangesTheSameWordsAsSomebodyElseHearsOfItFirst) {
  BeOwner();
  OpenBoard(Json(100, R"("text":"walk")"));
  ASSERT_TRUE(editor_.EditPost(channel_->post_list, "100"));
  board_.SlideOutTo(editor_);
  stage_.Wait(1);
  editor_.Require<KW_RichEdit>("DescEdit")->SetText("walk, bring food");
  // The same save is tried twice. The first time the stored text differs from the "walk" that was
  // opened, so the user is shown the other version and nothing is queued. The second time that
  // version is already known, and the user's words replace it.
  const auto save = [&] {
    Press(OptionButton::kAction);
    SaveOnTopOf(Json(100, R"("text":"walk, <b>take an umbrella</b>")"));
  };
  Press(OptionButton::kAction);
  server_.Fail("getPostList");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::NotDone)));
  EXPECT_THAT(GetOutgoing(), IsEmpty()) << "it would come on top of theirs";
  save();
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("walk, take an umbrella"));
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  save();
  EXPECT_EQ(Sent("sendPost", "text"), "walk, bring food");
  server_.Fail("sendPost");
  stage_.Wait(1);
  EXPECT_EQ(cards().items().front().GetPlainText(), "walk, bring food") << "to be copied";
}

TEST_F(PostEditTest, ACardShowsWhatWasChangedBeforeTheServerHasIt) {
  BeOwner();
  const PickedFile added{.path = "/new.png", .second_path = "/new.png"};
  ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{added}));
  // Counts what the card should show: 0 stored plus 1 added in the first pass, 1 plus 1 in the
  // second.
  size_t pictures = 0;
  for (const char* picture : {"", R"("type":2,"image":"a",)"}) {
    const std::string stored = Json(100, picture + std::string(R"("text":"walk")"));
    OpenBoard(stored);
    ASSERT_TRUE(editor_.EditPost(channel_->post_list, "100"));
    board_.SlideOutTo(editor_);
    stage_.Wait(1);
    editor_.Require<KW_RichEdit>("DescEdit")->SetText("bring food");
    Click("PicButton");
    Press(OptionButton::kAction);
    SaveOnTopOf(stored);
    EXPECT_TRUE(Sees("bring food"));
    EXPECT_FALSE(Sees("walk"));
    EXPECT_EQ(cards().items().front().GetPictures().size(), ++pictures);
    // The edit is never answered, so it is taken out of the queue before the next pass opens the
    // same post id.
    store_.outbox().Clear();
    board_.SlideBack();
    stage_.Wait(1);
  }
}

TEST_F(PostEditTest, ADeletedPartIsRemovedAndTheOthersCloseUp) {
  EditPictures();
  Click(PointAt(0.95f));
  Press(OptionButton::kAction);
  SaveOnTopOf(Json(100, R"("type":2,"text":"theirs","image":"a")"));
  // With "b" gone, "c" moves from place 2 to 1, and the removal comes last. The queue still holds
  // the text as it was opened, but since the user didn't change it, the text found on the server
  // at sending time wins.
  EXPECT_THAT(GetOutgoing(), ElementsAre("100//0/a/<b>trip</b>", "102/100/1/c/", "-101"));
  EXPECT_EQ(Sent("sendPost", "text"), "theirs");
}

TEST_F(PostEditTest, AttachmentsThatOthersHaveChangedMeanwhileComeIntoTheEditor) {
  EditPictures();
  editor_.Require<KW_RichEdit>("DescEdit")->SetText("second trip");
  Click(PointAt(0.95f));
  const PickedFile added{.path = "/new.png", .second_path = "/new.png"};
  ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{added}));
  Click("PicButton");
  Press(OptionButton::kAction);
  const std::string theirs =
      Json(100, R"("type":2,"text":"<b>trip</b>","image":"a","edition":"9")") + "," +
      Json(103, R"("type":2,"root_id":"100","seq":1,"image":"d","edition":"9")");
  AnswerPosts(theirs);
  EXPECT_THAT(ReadMessage(), testing::HasSubstr(GetText(Text::LookAndRetry)));
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  // After the message the editor loads the post anew, and this answers that request.
  AnswerPosts(theirs);
  Press(OptionButton::kAction);
  AnswerPosts(theirs);
  // The new picture lands at place 2, behind their "a" and "d", and the user's text is kept. The
  // removal of "b" needs no message because it is already gone from the server.
  EXPECT_THAT(GetOutgoing(), ElementsAre("/100/2//new.png/", "100//0/a/second trip"));
}

TEST_F(PostEditTest, TheKeysReachTheButtonThatRemovesAnAttachment) {
  EditPictures();
  editor_.Require("PicButton")->SetFocus();
  const auto is_on_attachment = [this] {
    const KW_Control* const focus = stage_.manager().desktop().focus();
    return focus && editor_.Require("ItemPanel")->bounds().Contains({focus->left(), focus->top()});
  };
  // The limit of ten keeps the test from running on forever if the focus never gets there.
  for (int i = 0; i < 10 && !is_on_attachment(); ++i) Do("key=tab");
  Do("key=enter");  // that of "a"
  Do("key=tab");
  Do("key=enter");  // "b" has taken its place
  EXPECT_TRUE(is_on_attachment());
  Press(OptionButton::kAction);
  AnswerPosts(pictures_);
  // "a" and "c" were removed, so "b" moves into the post itself and both former parts go.
  EXPECT_THAT(GetOutgoing(), ElementsAre("100//0/b/<b>trip</b>", "-101", "-102"));
}

TEST_F(PostEditTest, ATextThatTheServerWouldRefuseStaysInTheEditor) {
  editor_.NewPost(channel_);
  Enter(editor_);
  // Each "<" is sent as "&lt;", so these 15,001 characters would become 60,004.
  editor_.Require<KW_RichEdit>("DescEdit")->SetText(std::string(15'001, '<'));
  Press(OptionButton::kAction);
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  EXPECT_EQ(result_, std::nullopt);
}

}  // namespace
}  // namespace quorli
