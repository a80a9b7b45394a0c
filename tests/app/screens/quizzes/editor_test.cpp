#include "app/backend/calls/quiz_calls.h"
#include "app/backend/records/channel.h"
#include "app/screens/quizzes/editor/edit_quiz_bank_ui.h"
#include "app/screens/quizzes/editor/edit_quiz_option_ui.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/controls/rich_edit.h"
#include "platform/service.h"
#include "tests/app/screens/page_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/app/screens/quizzes/questions.h"
#include "tests/temporary_folder.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {
namespace {

constexpr char kOldBank[] = R"({"id":"b1","name":"Tea","sort":7,"difficulty":1,"quizCount":4})";

class BankEditorTest : public PageTest {
 protected:
  void Start(EditQuizBankUI::Mode mode) {
    banks_.SetChannel("c1", mode);
    Enter(banks_);
    AnswerBanks();
  }
  void AnswerBanks() {
    Answer("getChannelQuizBankList", std::string(R"("quizbank_list":[)") + kOldBank + "]");
  }
  void DragFirstQuestion() {
    Start(EditQuizBankUI::Mode::kManage);
    Click("Tea");
    Click("PageButton2");
    Answer("getQuizList", kFourQuestions);
    DragFirstRow(*static_cast<CustomUI*>(stage_.manager().FindUI("EditQuizListUI")), 2);
    Answer("getQuizList", kFourQuestions);
  }

  EditQuizBankUI& banks_ = MakeChild<EditQuizBankUI>(page_);
};

TEST_F(BankEditorTest, QuestionsGoIntoTheNewBankAndNotItsNamesake) {
  Start(EditQuizBankUI::Mode::kManage);
  Press(OptionButton::kNew);
  Do("type=Tea");
  Click("PageButton2");
  Click("SubmitButton");
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());  // no id yet, and no difficulty
  Click("AnsLabel");
  Click("適中");
  Click("SubmitButton");
  EXPECT_EQ(Sent("setQuizBankList", "seq"), "8");
  EXPECT_EQ(Sent("setQuizBankList", "difficulty"), "3");
  Answer("setQuizBankList",
         std::string(R"("quizbank_list":[{"id":"b2","name":"Tea","sort":"8"},)") + kOldBank + "]");
  EXPECT_EQ(Sent("getQuizList", "bank_id"), "b2");
}

TEST_F(BankEditorTest, ANewNameIsntLostBehindTheQuestions) {
  Start(EditQuizBankUI::Mode::kManage);
  Click("Tea");
  Click("QuizEdit");
  Do("type=s");
  Click("PageButton2");
  Do("key=escape");
  EXPECT_TRUE(Sees(GetText(Text::AskDiscardInput)));
  Click("NoButton");
  Click("PageButton1");
  Click("SubmitButton");
  AnswerBanks();
  EXPECT_EQ(Sent("updateQuizBankList", "name"), "Teas");
  Do("key=escape");  // too early: it is asked about what is saved then
  Answer("updateQuizBankList");
  stage_.Wait(1);
  Do("key=escape");
  stage_.Wait(1);
  EXPECT_TRUE(banks_.IsVisible());
}

TEST_F(BankEditorTest, PostsABankAndStepsBackFromManaging) {
  Start(EditQuizBankUI::Mode::kAttach);
  Press(OptionButton::kEdit);
  Do("key=escape");
  Click("Tea");
  Click("YesButton");
  Answer("updatePostQuizBank", R"("state":10)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuizBankNotPosted)));
  EXPECT_FALSE(banks_.GetChosenBank());
  Click("Tea");
  Click("YesButton");
  Answer("updatePostQuizBank");
  stage_.Wait(1);
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_EQ(banks_.GetChosenBank()->id, "b1");
}

TEST_F(BankEditorTest, CopiesIntoAnotherChannel) {
  const auto channel = MakeRef<Channel>();
  channel->id = "c2";
  channel->name = "Garden";
  channel->creator = store_.GetUid();
  channel->grant_status = GrantStatus::kMember;
  store_.channels.Add(channel);
  Start(EditQuizBankUI::Mode::kManage);
  const Rect more = banks_.project().Find("RightButton")->bounds();
  Click(std::to_string(more.left + 10) + "," + std::to_string(more.top + 10));
  Click(GetText(Text::CopyQuizBank));
  Click("Garden");
  EXPECT_EQ(Sent("cloneQuizBank", "bank_id"), "b1");
  EXPECT_EQ(Sent("cloneQuizBank", "target_type_id"), "c2");
}

TEST_F(BankEditorTest, ARefusedOrderGoesBack) {
  DragFirstQuestion();
  EXPECT_EQ(Sent("updateQuiz", "id"), "q1");
  EXPECT_EQ(std::stof(Sent("updateQuiz", "seq")), 3.5f);
  Answer("updateQuiz", R"("state":0)");
  EXPECT_EQ(store_.quiz_lists.At(0)->questions.At(0)->seq, 1);
  EXPECT_TRUE(Sees("1. <b>fruit?"));
}

// Others may have changed it since the answer was given first.
TEST_F(BankEditorTest, ShowsTheListAsItIsAfterAnAnswerThatIsGivenAgain) {
  DragFirstQuestion();
  server_.idempotency = "repeated";
  Answer("updateQuiz", kFourQuestions);
  store_.Update(0);
  stage_.Wait(0.1f);
  Answer("getQuizList", R"("list":[{"id":"b1","quizlist":[{"id":"q9","seq":1,"text":"new?"}]}])");
  EXPECT_TRUE(Sees("1. new?"));
}

TEST_F(BankEditorTest, AsksBeforeDeletingAndNamesTheQuestionAsItWasTyped) {
  Start(EditQuizBankUI::Mode::kManage);
  Click("Tea");
  Click("PageButton2");
  Answer("getQuizList", kFourQuestions);
  const Rect button =
      stage_.manager().FindUI("EditQuizListUI")->project().Find("DeleteButton")->bounds();
  Click(std::to_string(button.left + 10) + "," + std::to_string(button.top + 10));
  EXPECT_TRUE(Sees("「<b>fruit?」"));
  EXPECT_FALSE(server_.Find("removeQuiz"));
  Click("YesButton");
  EXPECT_EQ(Sent("removeQuiz", "id"), "q1");
}

class QuestionEditorTest : public PageTest {
 protected:
  void EditOption(int row) { ClickRow(row, 320); }
  void RemoveOption(int row) {
    ClickRow(row, editor_.project().Find("ListBox")->bounds().right - 20);
  }
  void ClickRow(int row, int x) {
    const Rect list = editor_.project().Find("ListBox")->bounds();
    Do("click=" + std::to_string(x) + "," + std::to_string(list.top + 30 + row * 69));
  }
  void ChooseAnswer(const std::string& caption) {
    Click("AnsLabel");
    Click(caption);
  }
  Quiz& LoadQuestion() {
    getQuizList(store_, "b1");
    Answer("getQuizList", kFourQuestions);
    return *store_.quiz_lists.At(0)->questions.At(0);
  }
  void SubmitWithFilm() {
    const std::string preview = folder_ / "preview.png";
    SaveImageFile(preview, PixelBuffer(2048, 1024, 3));
    ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector<PickedFile>{
        {PickedFile::Kind::kVideo, folder_.Write("film.mp4", "film"), preview}}));
    editor_.SetQuiz(LoadQuestion());
    Enter(editor_);
    Click("PicButton");
    RemoveServices();
    Click("SubmitButton");
  }

  const TemporaryFolder folder_;
  EditQuizOptionUI& editor_ = MakeChild<EditQuizOptionUI>(page_);
};

TEST_F(QuestionEditorTest, TheAnswerNeverSlipsToAnotherOption) {
  editor_.NewQuiz("b1", 4.5f);
  Enter(editor_);
  Do("type=Which?");
  EditOption(1);
  for (const char* step : {"type=second", "key=enter", "type=third"}) Do(step);
  ChooseAnswer("2. third");
  const auto answer = [this] { return editor_.Require<KW_Label>("AnsLabel")->caption(); };
  EditOption(0);
  Do("type=first");
  EXPECT_EQ(answer(), "3. third");
  RemoveOption(0);
  EXPECT_EQ(answer(), "2. third");
  RemoveOption(1);
  Click("SubmitButton");
  EXPECT_FALSE(server_.Find("submitQuizOption"));

  EditOption(1);
  Do("type=fourth");
  ChooseAnswer("2. fourth");
  Click("SubmitButton");
  Answer("submitQuizOption", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuestionNotSaved)));
  Click("SubmitButton");
  const std::pair<const char*, const char*> sent[] = {
      {"quiz_id", ""},          {"quiz_text", "Which?"}, {"answer", "2"},
      {"option1", "second"},    {"option2", "fourth"},   {"quiz_seq", "5.500000"},
      {"option3", "(not sent)"}};
  for (const auto& [name, value] : sent) EXPECT_EQ(Sent("submitQuizOption", name), value) << name;
  Answer("submitQuizOption");
  stage_.Wait(1);
  EXPECT_EQ(result_, DialogResult::kOk);
}

TEST_F(QuestionEditorTest, AFilmIsUploadedOnceAndSentWithItsPreview) {
  SubmitWithFilm();
  Answer("uploadFiles", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::PhotoNotSent)));
  EXPECT_FALSE(server_.Find("submitQuizOption"));

  Click("SubmitButton");
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg","gcp_data":{"token":"t",
    "api":"http://server/storage.do","target_url":"http://server/a.mp4"})");
  Answer("storage", R"("id":"film")");
  Answer("getQuizList", kFourQuestions);
  Answer("submitQuizOption", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuestionNotSaved)));
  Click("SubmitButton");
  Answer("getQuizList", kFourQuestions);
  EXPECT_EQ(Sent("submitQuizOption", "url_image"), "http://server/a.jpg");
  EXPECT_EQ(Sent("submitQuizOption", "url_vedio"), "http://server/a.mp4");
}

TEST_F(QuestionEditorTest, WhoeverGoesOnWritingWhileTheFilmIsUploadedSavesItThemselves) {
  SubmitWithFilm();
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg","gcp_data":{"token":"t",
    "api":"http://server/storage.do","target_url":"http://server/a.mp4"})");
  Click("ExplainEdit");
  Do("type=more");
  Answer("storage", R"("id":"film")");
  EXPECT_FALSE(server_.FindNext("getQuizList"));

  Click("SubmitButton");
  Answer("getQuizList", kFourQuestions);
  EXPECT_EQ(Sent("submitQuizOption", "url_vedio"), "http://server/a.mp4");
}

TEST_F(QuestionEditorTest, WhoeverLooksForAnotherFilmMeanwhileDoesNotSaveTheFirst) {
  SubmitWithFilm();
  ASSERT_TRUE(server_.FindNext("uploadFiles"));
  ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector<PickedFile>()));
  Click("PicButton");
  RemoveServices();
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg","gcp_data":{"token":"t",
    "api":"http://server/storage.do","target_url":"http://server/a.mp4"})");
  Answer("storage", R"("id":"film")");
  EXPECT_FALSE(server_.FindNext("getQuizList"));

  Click("SubmitButton");  // they have found none, and needn't wait anew
  Answer("getQuizList", kFourQuestions);
  EXPECT_EQ(Sent("submitQuizOption", "url_vedio"), "http://server/a.mp4");
}

TEST_F(QuestionEditorTest, TheFilmOfAQuestionThatWasGivenUpIsNotUploadedAnyFurther) {
  SubmitWithFilm();
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg","gcp_data":{"token":"t",
    "api":"http://server/storage.do","target_url":"http://server/a.mp4"})");
  ASSERT_TRUE(server_.FindNext("storage"));
  Do("key=escape");
  EXPECT_EQ(ReadMessage(), GetText(Text::AskDiscardInput));
  stage_.Wait(1);
  ASSERT_FALSE(editor_.IsVisible());
  EXPECT_FALSE(server_.FindNext("storage"));
}

TEST_F(QuestionEditorTest, WorksOnACopyThatOutlastsTheResponses) {
  Quiz& question = LoadQuestion();
  question.video = "http://server/film.mp4";
  editor_.SetQuiz(question);
  Enter(editor_);
  Answer("getQuizResponse", R"("response_list":[{"uid":"2","reason":"unclear"},
                                                {"uid":"3","reason":"old news","read_flag":1}])");
  editor_.project().Find<KW_RichEdit>("QuizEdit")->SetText("changed");
  Click("DeletePicPanel");
  Click("1 則");
  EXPECT_TRUE(Sees("unclear"));
  EXPECT_FALSE(Sees("old news"));
  Press(OptionButton::kAction);
  Answer("updateQuizResponse", R"("response_list":[{"uid":"2","read_flag":1}])");
  EXPECT_TRUE(Sees(GetText(Text::NoQuizResponses)));
  Do("key=escape");
  stage_.Wait(1);

  EXPECT_FALSE(Sees("ResponseLabel"));
  Click("SubmitButton");
  EXPECT_EQ(question.text, "<b>fruit?");
  Answer("getQuizList", kFourQuestions);
  EXPECT_EQ(Sent("submitQuizOption", "quiz_text"), "changed");
  EXPECT_EQ(Sent("submitQuizOption", "url_vedio"), "");
}

class QuestionPictureLookTest : public QuestionEditorTest {
 protected:
  QuestionPictureLookTest() {
    InitImageDownloader({&server_, folder_.path(), folder_ / "memory",
                         [] { PostServiceEvent(UIEventId::kImageDownloaded); }});
  }
  ~QuestionPictureLookTest() override { ShutdownImageDownloader(); }
};

TEST_F(QuestionPictureLookTest, ShowsAPictureThatHasComeWhileTheScreenOpened) {
  Quiz question = LoadQuestion();
  question.image = "http://server/black.png";
  SaveImageFile(folder_ / "black.png", PixelBuffer(64, 64, 3));
  editor_.SetQuiz(question);
  server_.AnswerExactly("black.png", folder_.Read("black.png"));
  stage_.Wait(1);
  Enter(editor_);
  stage_.Wait(1);
  const Rect panel = editor_.Require("QuizPicPanel")->bounds();
  const PixelBuffer seen = stage_.ReadPixels();
  const uint8_t* const middle =
      seen.Row(seen.height - 1 - (panel.top + panel.bottom) / 2) +
      static_cast<ptrdiff_t>(seen.channels) * ((panel.left + panel.right) / 2);
  EXPECT_EQ(std::vector<int>(middle, middle + 3), std::vector<int>(3, 0));
}

}  // namespace
}  // namespace quorli
