#include "app/screens/quizzes/browse/quiz_choose_ui.h"
#include "app/screens/quizzes/browse/quiz_type_ui.h"
#include "app/screens/quizzes/exam/quiz_list_ui.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "kit/ui/controls/rich_edit.h"
#include "tests/app/screens/page_fixture.h"
#include "tests/app/screens/quizzes/questions.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class AnsweringTest : public PageTest {
 protected:
  void Choose(std::initializer_list<const char*> options) {
    for (const char* option : options) {
      Click(option);
      stage_.Wait(2);
    }
  }
};

class ThreadTest : public AnsweringTest {
 protected:
  void Start(ChatQuizUI::Mode mode = ChatQuizUI::Mode::kBank) {
    quiz_.SetBank("b1", mode);
    Enter(quiz_);
    Answer("getQuizList", kFourQuestions);
  }
  void Leave() {
    Do("key=escape");
    stage_.Wait(1);
  }

  ChatQuizUI& quiz_ = MakeChild<ChatQuizUI>(page_);
};

TEST_F(ThreadTest, AsksEachQuestionOnceAndReportsTheScore) {
  Start();
  EXPECT_TRUE(Sees("<b>fruit?"));
  Click("bread");
  EXPECT_TRUE(Sees("正確答案是 1"));
  EXPECT_FALSE(Sees("barks?"));
  Click("apple");  // too late, but any tap ends the pause
  EXPECT_TRUE(Sees("barks?"));
  Choose({"dog", "east", "green"});
  EXPECT_THAT(quiz_.run().answers(), ElementsAre(2, 2, 1, 1));
  EXPECT_EQ(Sent("sendQuizLog", "score"), "75");

  server_.Fail("sendQuizLog");
  stage_.Wait(0.1f);
  EXPECT_EQ(ReadMessage(), GetText(Text::QuizScoreNotSent));
  Answer("sendQuizLog");
  stage_.Wait(1);
  EXPECT_TRUE(store_.quiz_temps.empty());
  EXPECT_TRUE(Sees("答對 3 題"));
  Click("OkButton");
  stage_.Wait(1);
  Click("再答一次");
  Answer("getQuizList", kFourQuestions);
  EXPECT_TRUE(Sees("fruit?"));
  EXPECT_FALSE(Sees("barks?"));
}

TEST_F(ThreadTest, TheKeysAnswer) {
  Start();
  for (const char* key : {"down", "down", "enter"}) Do("key=" + std::string(key));
  stage_.Wait(2);
  for (const char* key : {"enter", "down", "enter"}) Do("key=" + std::string(key));
  EXPECT_THAT(quiz_.run().answers(), ElementsAre(2, 1));
}

TEST_F(ThreadTest, TheKeysReachTheLinksOfAnAnswer) {
  Start();
  Choose({"bread"});
  for (const char* key : {"down", "up", "up", "enter"}) Do("key=" + std::string(key));
  EXPECT_TRUE(Sees("a \"tree\" > grass"));
}

TEST_F(ThreadTest, ARefusedScoreIsToldAndNotCelebrated) {
  Start(ChatQuizUI::Mode::kActivity);
  Choose({"apple", "dog", "east", "green"});
  Answer("sendQuizLog", R"("state":11)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuizScoreNotCounted)));
  EXPECT_FALSE(Sees("答對 4 題"));
}

TEST_F(ThreadTest, ResumesOrBeginsAnew) {
  Start();
  Choose({"apple", "cat"});
  Leave();
  Start();
  Leave();  // not now
  EXPECT_FALSE(quiz_.IsVisible());
  Start();
  stage_.Wait(1);
  Click("YesButton");
  EXPECT_TRUE(Sees("sunrise?"));
  EXPECT_EQ(quiz_.run().CountRight(), 1);
  EXPECT_EQ(quiz_.run().CountWrong(), 1);
  Click("看解說");
  EXPECT_TRUE(Sees("a \"tree\" > grass")) << "also of what was answered before";
  Click("知道了");
  Leave();
  Start();
  stage_.Wait(1);
  Click("NoButton");
  EXPECT_FALSE(Sees("barks?"));
  EXPECT_TRUE(store_.quiz_temps.empty());
}

TEST_F(ThreadTest, GoesOnWithWhatWasNotAnswered) {
  const auto get = [](std::initializer_list<const char*> ids) {
    std::vector<RefPtr<Quiz>> questions;
    for (const char* id : ids) questions.emplace_back(MakeRef<Quiz>())->id = id;
    return questions;
  };
  const auto resume = [&](std::initializer_list<const char*> ids) {
    const QuizRun run = QuizRun("b1", get(ids)).FindSaved().value();
    std::string text;
    for (size_t i = 0; i < run.questions().size(); ++i) {
      text += run.questions()[i]->id;
      if (i < run.answers().size()) text += "=" + std::to_string(run.answers()[i]);
      text += " ";
    }
    return text;
  };
  QuizRun run("b1", get({"a", "b", "c"}));
  run.Answer(1);
  run.Answer(2);
  EXPECT_EQ(resume({"c", "b", "a"}), "a=1 b=2 c ") << "reordered";
  EXPECT_EQ(resume({"d", "b", "c"}), "b=2 d c ") << "one deleted, one added";
  store_.quiz_temps.At(0)->question_list.clear();
  EXPECT_EQ(resume({"a", "b", "c"}), "a=1 b=2 c ") << "as earlier versions have saved it";
}

TEST_F(ThreadTest, AScoreThatHasNotArrivedIsSentNextTime) {
  Start();
  Choose({"apple", "dog", "east", "green"});
  server_.Fail("sendQuizLog");
  stage_.Wait(1);
  Click("NoButton");
  Leave();
  Start();
  EXPECT_TRUE(Sees("再答一次")) << "the whole run, and no question";
  ASSERT_TRUE(server_.FindNext("sendQuizLog"));
  server_.Fail("sendQuizLog");
  stage_.Wait(1);
  Click("NoButton");
  Click("再答一次");
  Answer("getQuizList", kFourQuestions);
  EXPECT_FALSE(Sees("barks?"));
}

TEST_F(ThreadTest, AScoreIsSentForWhatItWasEarnedFor) {
  quiz_.SetActivity("b1", "a1");
  Enter(quiz_);
  Answer("getQuizList", kFourQuestions);
  Choose({"apple", "dog", "east", "green"});
  server_.Fail("sendQuizLog");
  stage_.Wait(1);
  Click("NoButton");
  Leave();
  Start();
  EXPECT_FALSE(server_.FindNext("sendQuizLog")) << "the same questions, but not the challenge";
  EXPECT_FALSE(Sees("barks?"));
}

TEST_F(ThreadTest, AScoreThatArrivesAfterLeavingIsNotSentAgain) {
  Start();
  Choose({"apple", "dog", "east", "green"});
  Leave();
  Answer("sendQuizLog");
  EXPECT_TRUE(store_.quiz_temps.empty());
}

TEST_F(ThreadTest, ExplainsAndTakesAResponse) {
  Start();
  Choose({"bread"});
  Click("看解說");
  EXPECT_TRUE(Sees("a \"tree\" > grass"));
  Click("知道了");
  Click("我有疑問");
  EXPECT_TRUE(Sees("2. bread")) << "it begins with one's own answer";
  auto* const reason =
      quiz_.FindChild("EditQuizResponseUI")->project().Find<KW_RichEdit>("QuizEdit");
  reason->SetText(std::string(10'001, 'x'));
  quiz_.FindChild("EditQuizResponseUI")->project().Find("SubmitButton")->OnClick();
  EXPECT_FALSE(server_.Find("submitQuizResponse")) << "the server would refuse it every time";
  reason->Clear();
  Do("type=tasty");
  Click("AnsLabel");
  Click("1. apple");
  Click("SubmitButton");
  Answer("submitQuizResponse", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuizResponseNotSent)));
  Click("SubmitButton");
  EXPECT_EQ(Sent("submitQuizResponse", "quiz_id"), "q1");
  EXPECT_EQ(Sent("submitQuizResponse", "response_ans"), "1");
  EXPECT_EQ(Sent("submitQuizResponse", "reason"), "tasty");
  Answer("submitQuizResponse");
  EXPECT_FALSE(Sees("SubmitButton"));
}

TEST_F(ThreadTest, InARoomItEndsWithSharing) {
  quiz_.SetRoomName("讀書會聊天室");
  Start(ChatQuizUI::Mode::kRoom);
  EXPECT_TRUE(Sees("社群的測驗"));
  EXPECT_FALSE(Sees("Quorli"));
  Choose({"apple", "dog", "east", "green"});
  Answer("sendQuizLog");
  EXPECT_TRUE(Sees("「" + quiz_.GetTitle() + "」")) << "the whole name, as it will be shared";
  Click("分享成績");
  EXPECT_TRUE(Sees("「讀書會聊天室」"));
  Click("NoButton");
  EXPECT_TRUE(Sees("分享成績")) << "nothing is shared yet";
  Click("分享成績");
  Click("YesButton");
  EXPECT_EQ(result_, DialogResult::kOk);
}

TEST_F(ThreadTest, LeavesWhenTheBankIsGone) {
  quiz_.SetBank("b1", ChatQuizUI::Mode::kRoom);
  Enter(quiz_);
  Answer("getQuizList", R"("state":11)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::QuizNotLoaded)));
  stage_.Wait(1);
  EXPECT_EQ(result_, DialogResult::kCancel);
}

TEST_F(AnsweringTest, AnActivityShowsItsRewardsAndReportsOne) {
  constexpr char kRewards[] = R"("quizReward_list":[
    {"action_id":"a1","level":"A+","type":1,"count":2},{"action_id":"a1","level":"b+","count":37}],
    "quizlog_list":[{"id":"1","activity_id":"a1","score":85}])";
  auto& choice = MakeChild<QuizChooseUI>(page_);
  choice.ShowActivities();
  Enter(choice);
  Answer("getQuizActivityList", R"("quizactive_list":[{"id":"a1","bank_id":"b1","name":"Cup"}])");
  Click("Cup");
  Answer("getQuizRewardList", kRewards);
  EXPECT_TRUE(Sees("37"));
  Click("CloseButton");
  EXPECT_FALSE(server_.Find("getQuizList"));

  Click("Cup");
  Answer("getQuizRewardList", kRewards);
  Click("CheckPointPanel6");
  EXPECT_FALSE(Sees("37"));
  Click("StartButton");
  Answer("getQuizList", kFourQuestions);
  Choose({"apple", "dog", "east", "green"});
  const std::pair<const char*, const char*> sent[] = {
      {"bank_id", "a1"}, {"type", "1"}, {"reward_count", "2"}, {"reward_type", "1"}};
  for (const auto& [name, value] : sent) EXPECT_EQ(Sent("sendQuizLog", name), value) << name;
  Answer("sendQuizLog");
  EXPECT_TRUE(Sees(GetText(Text::NewQuizRecord)));
  Answer("getUserData", R"("user":{"rods":7})");
  EXPECT_EQ(store_.user.rods, 7);
  Answer("getQuizRewardList", R"("quizlog_list":[{"id":"1","activity_id":"a1","score":100}])");
  Click("OkButton");
  stage_.Wait(1);

  Click("再答一次");
  Answer("getQuizList", kFourQuestions);
  Choose({"apple", "dog", "east", "green"});
  EXPECT_EQ(Sent("sendQuizLog", "bank_id"), "a1");
  EXPECT_EQ(Sent("sendQuizLog", "type"), "1");
  Answer("sendQuizLog");
  EXPECT_TRUE(Sees(GetText(Text::QuizFinished))) << "the record is as good";
}

TEST_F(AnsweringTest, AnExamCountsTheLastChoices) {
  auto& exam = MakeChild<QuizListUI>(page_);
  exam.SetBank("b1", "Exam");
  Enter(exam);
  Answer("getQuizList", kFourQuestions);
  EXPECT_FALSE(Sees("UpButton"));
  for (const char* step : {"bread", "NextButton", "cat", "UpButton", "apple", "FinishButton"}) {
    Click(step);
  }
  EXPECT_TRUE(Sees("還有 2 題"));
  Click("YesButton");
  Answer("sendQuizLog", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::ExamNotSent)));
  Click("FinishButton");
  Click("YesButton");
  EXPECT_EQ(Sent("sendQuizLog", "score"), "25");
  Answer("sendQuizLog");
  EXPECT_TRUE(Sees("25%"));
  Click("ReviewButton");
  EXPECT_TRUE(Sees("fruit?"));
  EXPECT_FALSE(Sees("FinishButton"));
}

TEST_F(AnsweringTest, AnnouncementsTurnByThemselvesAndWaitAfterASwipe) {
  auto& types = MakeChild<QuizTypeUI>(page_);
  types.SetMode(QuizTypeUI::Mode::kKnowledge);
  Enter(types);
  Answer("getQuizTypeList", R"("quiztype_list":[{"id":"t1","name":"Money"}])");
  Answer("getQuizAnnouncementList",
         R"("quizannouncement_list":[{"id":"1"},{"id":"2"},{"id":"3"}])");
  EXPECT_TRUE(Sees("1/3"));
  stage_.Wait(4);
  EXPECT_TRUE(Sees("2/3"));
  for (const char* step : {"press=400,100", "drag=-200,0", "release"}) Do(step);
  stage_.Wait(5);
  EXPECT_TRUE(Sees("3/3"));
  stage_.Wait(2);
  EXPECT_TRUE(Sees("1/3"));
  Click("Money");
  EXPECT_EQ(Sent("getQuizBankList", "type_id"), "t1");
}

TEST_F(AnsweringTest, AnAnnouncementLeadsToItsQuiz) {
  auto& types = MakeChild<QuizTypeUI>(page_);
  types.SetMode(QuizTypeUI::Mode::kKnowledge);
  Enter(types);
  const auto follow = [this](const std::string& link) {
    Answer("getQuizTypeList", R"("quiztype_list":[{"id":"t1","name":"Money"}])");
    Answer("getQuizAnnouncementList",
           R"("quizannouncement_list":[{"id":")" + link + R"(","url":")" + link + "\"}]");
    Do("click=400,100");
    stage_.Wait(1);
  };
  follow("quiz:b7");
  EXPECT_EQ(Sent("getQuizList", "bank_id"), "b7");
  Do("key=escape");
  stage_.Wait(1);
  follow("quiz:");
  EXPECT_TRUE(server_.Find("getQuizActivityList"));
}

}  // namespace
}  // namespace quorli
