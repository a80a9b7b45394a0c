/*
 * Quiz requests are sent through two clients, owner and guest, and the tests check the returned
 * documents. Ids are read from one reply and passed into later requests, so the calls within a
 * test build on each other and their order matters. The cases follow a bank from writing and
 * posting to answers, scores and deletion, and also cover adding questions, cloning and coin
 * rewards.
 */
#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// GoogleTest constructs this fixture anew for each test, so the constructor's request runs every
// time and bank holds the id from that run's reply.
class Quizzes : public ChannelTest {
 protected:
  Quizzes() {
    const DocNode banks =
        owner.Call("setQuizBankList",
                   {{"name", "小測驗"}, {"id", channel}, {"seq", "1"}, {"difficulty", "2"}});
    bank = TextAt(banks, "quizbank_list/id");
  }
  std::string bank;
};

TEST_F(Quizzes, AreWrittenAndAnswered) {
  EXPECT_EQ(StateOf(guest.Call("setQuiz", {{"bank_id", bank}, {"text", "x"}})), 10);
  const DocNode list = owner.Call("setQuiz", {{"bank_id", bank}, {"text", "1 + 1"}, {"seq", "1"}});
  // The id stays valid while submitQuizOption replaces the text "1 + 1" with "1 + 1 = ?", the
  // wording the notification must quote later.
  const std::string quiz = TextAt(list, "list/quizlist/id");
  EXPECT_EQ(StateOf(owner.Call("submitQuizOption", {{"quiz_id", quiz},
                                                    {"quiz_text", "1 + 1 = ?"},
                                                    {"answer", "2"},
                                                    {"option1", "1"},
                                                    {"option2", "2"}})),
            1);
  // This must run before the bank is posted: the guest gets no quizbank_list node at all, and the
  // same request shows the bank with its one question afterwards.
  EXPECT_EQ(guest.Call("getPostQuizBankList", {{"type_id", channel}}).Find("quizbank_list"),
            nullptr);
  owner.Call("updatePostQuizBank", {{"id", bank}, {"post", "1"}});
  EXPECT_EQ(
      TextAt(guest.Call("getPostQuizBankList", {{"type_id", channel}}), "quizbank_list/quizCount"),
      "1");
  const DocNode asked = guest.Call("getQuizList", {{"bank_id", bank}});
  EXPECT_EQ(TextAt(asked, "list/quizlist/answer"), "2");
  EXPECT_THAT(TextsOf(*asked.Find("list")->Find("quizlist"), "quizOptionList", "text"),
              ElementsAre("1", "2"));

  guest.Call("submitQuizResponse", {{"quiz_id", quiz}, {"response_ans", "2"}, {"reason", "數過"}});
  const DocNode notices = owner.Call("getNotificationList");
  EXPECT_THAT(TextsOf(notices, "list", "text"), ElementsAre("對題目有疑問：1 + 1 = ?"));
  // The code carries both ids, separated by single spaces, bank first.
  EXPECT_EQ(TextAt(notices, "list/redeem_code"), "question " + bank + " " + quiz);
  owner.Call("submitQuizResponse", {{"quiz_id", quiz}, {"response_ans", "1"}, {"reason", "猜的"}});
  const Fields of_quiz{{"bank_id", bank}, {"quiz_id", quiz}};
  // The guest gets back only their own reason, while the owner gets both, with the later
  // submission first.
  EXPECT_THAT(TextsOf(guest.Call("getQuizResponse", of_quiz), "response_list", "reason"),
              ElementsAre("數過"));
  EXPECT_THAT(TextsOf(owner.Call("getQuizResponse", of_quiz), "response_list", "reason"),
              ElementsAre("猜的", "數過"));

  // Three scores must give two rows: the guest's later 60 neither adds a row nor replaces their
  // 80, and the owner's 100 ranks first although it was sent second.
  guest.Call("sendQuizLog", {{"bank_id", bank}, {"score", "80"}});
  owner.Call("sendQuizLog", {{"bank_id", bank}, {"score", "100"}});
  guest.Call("sendQuizLog", {{"bank_id", bank}, {"score", "60"}});
  const DocNode ranks = guest.Call("getQuizLogRanks", {{"bank_id", bank}});
  EXPECT_THAT(TextsOf(ranks, "quizLog_list", "user_name"), ElementsAre("owner", "guest"));
  EXPECT_THAT(TextsOf(ranks, "quizLog_list", "score"), ElementsAre("100", "80"));

  // The refused attempt comes first, while the bank still exists for the owner to delete.
  EXPECT_EQ(StateOf(guest.Call("delQuizBankList", {{"id", bank}})), 10);
  EXPECT_EQ(owner.Call("delQuizBankList", {{"id", bank}}).Find("quizbank_list"), nullptr);
}

TEST_F(Quizzes, AQuestionWithoutIdIsAdded) {
  // Both clients send identical fields, so differing results can only come from who asks or what
  // was stored before. With quiz_id empty, quiz_bankId says where the question goes.
  const auto submit = [this](TestClient& client) {
    return StateOf(client.Call("submitQuizOption", {{"quiz_id", ""},
                                                    {"quiz_bankId", bank},
                                                    {"quiz_text", "1 < 2?"},
                                                    {"answer", "1"},
                                                    {"option1", "對"},
                                                    {"option2", "錯"}}));
  };
  owner.Call("updatePostQuizBank", {{"id", bank}, {"post", "1"}});
  EXPECT_EQ(submit(guest), 10);
  EXPECT_EQ(submit(owner), 1);
  const DocNode asked = guest.Call("getQuizList", {{"bank_id", bank}});
  // Matching exactly one element also proves that the guest's refused submission stored nothing.
  EXPECT_THAT(TextsOf(*asked.Find("list"), "quizlist", "text"), testing::ElementsAre("1 < 2?"));
  EXPECT_EQ(TextAt(asked, "list/quizlist/quizOptionList/text"), "對");
}

TEST_F(Quizzes, AClonedBankIsACopy) {
  owner.Call("setQuiz", {{"bank_id", bank}, {"text", "1 + 1"}});
  const std::string other = Create({{"name", "另一個"}});
  EXPECT_EQ(owner.Call("cloneQuizBank", {{"bank_id", bank}, {"target_type_id", other}})
                .Find("quizbank_list"),
            nullptr);
  // Deleting the source before reading the copy makes the test fail if the clone still depends on
  // the original's questions.
  owner.Call("delQuizBankList", {{"id", bank}});
  const DocNode banks = owner.Call("getChannelQuizBankList", {{"type_id", other}});
  const DocNode copy = owner.Call("getQuizList", {{"bank_id", TextAt(banks, "quizbank_list/id")}});
  EXPECT_EQ(TextAt(copy, "list/quizlist/text"), "1 + 1");
}

TEST_F(Quizzes, TheServerCountsTheReward) {
  const std::string activity = TextAt(guest.Call("getQuizActivityList"), "quizactive_list/id");
  // Each call fetches the balance again, and the checks compare it with before, so the starting
  // amount doesn't matter.
  const auto coins = [&] { return std::stoi(TextAt(guest.Call("getUserData"), "user/coins")); };
  const int before = coins();
  const Fields result{{"bank_id", activity},
                      {"score", "85"},
                      {"type", "1"},
                      {"reward_count", "9999"},
                      {"reward_type", "0"}};
  EXPECT_EQ(StateOf(guest.Call("sendQuizLog", result)), 1);
  // The claimed reward_count of 9999 has no effect: a balance of 100 would become 120, not 10099.
  EXPECT_EQ(coins(), before + 20);
  guest.Call("sendQuizLog", result);
  EXPECT_EQ(coins(), before + 20) << "once";

  const DocNode banks = owner.Call("setQuizBankList", {{"id", channel}, {"name", "自己出的"}});
  // Read after the bank is created, so the comparison covers only the sendQuizLog call that
  // follows.
  const std::string own_before = TextAt(owner.Call("getUserData"), "user/coins");
  EXPECT_EQ(StateOf(owner.Call("sendQuizLog", {{"bank_id", TextAt(banks, "quizbank_list/id")},
                                               {"score", "85"},
                                               {"activity", activity},
                                               {"_activity", activity}})),
            1);
  EXPECT_EQ(TextAt(owner.Call("getUserData"), "user/coins"), own_before)
      << "a request can't set the server's own values";
}

}  // namespace
}  // namespace quorli
