/*
 * Opens the tag list from a board filtered by "notes" and checks what adding, renaming, moving and
 * deleting send. Refused changes must leave the channel's own tags alone.
 */
#include "app/screens/posts/tags/hash_tag_list_ui.h"

#include "tests/app/screens/posts/board_fixture.h"

namespace quorli {
namespace {

class TagListTest : public BoardTest {
 protected:
  // Only "notes" is chosen on the board here, which the test of deletion relies on. The board's
  // requests are answered before the list's own.
  TagListTest() {
    BeOwner();
    OpenBoard(Texts(100, 101));
    Click("#notes");
    AnswerPosts("");
    Click(GetText(Text::EditTags));
    AnswerTags();
  }
  CustomUI& list() { return static_cast<CustomUI&>(*stage_.manager().FindUI("HashTagListUI")); }
};

TEST_F(TagListTest, AddsATagAtTheEndUnlessItsNameIsTaken) {
  Press(OptionButton::kNew);
  Do("type=news");
  Do("key=enter");
  EXPECT_EQ(ReadMessage(), GetText(Text::TagExists));
  // The refused name is still in the edit, so this makes it "news!".
  Do("type=!");
  Do("key=enter");
  EXPECT_EQ(Sent("submitHashTag", "text"), "news!");
  EXPECT_EQ(std::stof(Sent("submitHashTag", "seq")), 3);
}

TEST_F(TagListTest, ARefusedChangeLeavesTheTagsAsTheyWere) {
  Click("notes");
  Do("type=2");
  Do("key=enter");
  // The tags are fetched afresh before the change is sent, so this answer has to come first.
  AnswerTags();
  EXPECT_EQ(Sent("submitHashTag", "tag_sn"), "t2");
  Answer("submitHashTag", R"("state":9)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::TagNotSaved)));
  EXPECT_EQ(channel_->hashtag_list.FindById("t2")->text, "notes");

  stage_.Wait(1);
  DragFirstRow(list(), 2);
  AnswerTags();
  // The first row goes behind the one with seq 2, which makes 3.
  EXPECT_EQ(std::stof(Sent("submitHashTag", "seq")), 3);
  Answer("submitHashTag", R"("state":9)");
  EXPECT_EQ(channel_->hashtag_list.FindById("t1")->seq, 1);
}

TEST_F(TagListTest, TheBoardShowsAllPostsWhenItsTagIsDeleted) {
  const Rect button = list().Require("DeleteButton")->bounds();
  // The button found belongs to the first row, so one row's height is added to reach "notes".
  Click(std::to_string(button.left + 10) + "," +
        std::to_string(button.top + list().Require("ItemPanel")->height() + 10));
  Click("YesButton");
  EXPECT_EQ(Sent("removeHashTag", "tag_sn"), "t2");
  Answer("removeHashTag");
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  stage_.Wait(1);
  // Without the deleted tag the request has no filter at all.
  EXPECT_EQ(Sent("getPostList", "with_tag_sn"), "(not sent)");
  AnswerPosts(Texts(100, 101));
  EXPECT_TRUE(Sees("post 101"));
}

}  // namespace
}  // namespace quorli
