#include "app/screens/posts/editor/post_edit_ui.h"

#include "tests/app/screens/posts/board_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PostEditTest : public BoardTest {
 protected:
  // A post with the picture "a", and the parts "b" and "c".
  void EditPictures() {
    BeOwner();
    OpenBoard(Json(100, R"("type":2,"text":"<b>trip</b>","image":"a")") + "," +
              Json(101, R"("type":2,"root_id":"100","seq":1,"image":"b")") + "," +
              Json(102, R"("type":2,"root_id":"100","seq":2,"image":"c")"));
    ASSERT_TRUE(editor_.EditPost(channel_->post_list, "100"));
    board_.SlideOutTo(editor_);
    stage_.Wait(1);
  }
  // A point near the top of a cell of the first row, in parts of the panel's width.
  std::string PointAt(float x) const {
    const Rect panel = editor_.Require("ItemPanel")->bounds();
    return std::to_string(panel.left + static_cast<int>(x * static_cast<float>(panel.width()))) +
           "," + std::to_string(panel.top + 30);
  }
  // As "id/root/seq/picture/text".
  std::vector<std::string> GetOutgoing() {
    std::vector<std::string> lines;
    for (const auto& message : store_.outbox().GetMessages(OutboxAddress::OfBoard(*channel_))) {
      const auto& post = static_cast<const Post&>(*message->record);
      lines.push_back(post.id + "/" + post.root_id + "/" + std::to_string(post.seq) + "/" +
                      post.image_path + "/" + post.text);
    }
    return lines;
  }

  PostEditUI& editor_ = MakeChild<PostEditUI>(board_);
};

TEST_F(PostEditTest, SendsANewPostWithItsTagAndRefusesAnEmptyOne) {
  editor_.NewPost(channel_);
  Enter(editor_);
  Press(OptionButton::kAction);
  EXPECT_THAT(GetOutgoing(), IsEmpty());

  Do("type=1 < 2");
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  stage_.Wait(1);
  Click("NoButton");
  Click("TagButton");
  AnswerTags();
  Click("notes");
  Press(OptionButton::kAction);
  Press(OptionButton::kAction);
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_EQ(Sent("sendPost", "text"), "1 &lt; 2");
  EXPECT_EQ(Sent("sendPost", "tag_sn"), "t2");
  EXPECT_EQ(Sent("sendPost", "locked"), "1");
  EXPECT_EQ(Sent("sendPost", "sharable"), "0");
}

TEST_F(PostEditTest, AFileIsThePostItselfUnlessThatHasAText) {
  ChatMessageDraft picked(ContentType::kFile);
  picked.text = "notes.pdf";
  PublishPost(*channel_, {"", {Attachment::Of(picked)}});
  PublishPost(*channel_, {"read this", {Attachment::Of(picked)}});
  EXPECT_THAT(GetOutgoing(), ElementsAre("//0//notes.pdf", "//0//read this", "//1//notes.pdf"));
}

TEST_F(PostEditTest, APostWithoutAChannelStaysInTheEditorUntilOneIsChosen) {
  BeOwner();
  editor_.NewPost(nullptr);
  Enter(editor_);
  Do("type=hello");
  Press(OptionButton::kAction);
  Click("BackButton");
  EXPECT_EQ(result_, std::nullopt);
  Press(OptionButton::kAction);
  Click("茶會");
  Click("ConfirmButton");
  EXPECT_THAT(GetOutgoing(), ElementsAre("//0//hello"));
}

TEST_F(PostEditTest, ADraggedPictureMovesIntoThePostItself) {
  EditPictures();
  Do("press=" + PointAt(0.6f));
  Do("drag=-250,0");
  Do("release");
  Press(OptionButton::kAction);
  EXPECT_THAT(GetOutgoing(), ElementsAre("100//0/b/<b>trip</b>", "/100/1/a/"));
  EXPECT_EQ(server_.Find("removePost"), nullptr) << "it is the only copy so far";
  Answer("sendPost", R"("post_info":)" + Json(100, R"("image":"b")"));
  Answer("sendPost", R"("post_info":)" + Json(103, R"("root_id":"100","seq":1,"image":"a")"));
  EXPECT_EQ(Sent("removePost", "post_sn"), "101");
}

TEST_F(PostEditTest, ADeletedPartIsRemovedAndTheOthersCloseUp) {
  EditPictures();
  Click(PointAt(0.95f));
  Press(OptionButton::kAction);
  EXPECT_THAT(GetOutgoing(), ElementsAre("100//0/a/<b>trip</b>", "102/100/1/c/"));
  EXPECT_EQ(Sent("removePost", "post_sn"), "101");
}

}  // namespace
}  // namespace quorli
