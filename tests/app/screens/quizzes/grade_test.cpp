/*
 * Checks how quiz results become scores, letters, dense ranks and the counts of a ten-column
 * chart.
 */
#include "app/screens/quizzes/grade.h"

#include <gmock/gmock.h>

#include <utility>

#include "app/screens/quizzes/room/quiz_ranks_ui.h"

namespace quorli {
namespace {

using testing::ElementsAre;

TEST(GradeTest, FollowsTheScore) {
  const std::pair<int, const char*> cases[] = {{100, "A+"}, {99, "A"}, {90, "A"},  {89, "B+"},
                                               {80, "B+"},  {70, "B"}, {60, "C+"}, {59, "C"},
                                               {0, "C"},    {-5, "C"}};
  for (const auto& [score, letters] : cases) EXPECT_EQ(GradeOf(score).letters, letters) << score;
}

TEST(GradeTest, NobodyLosesPointsForTheNumberOfQuestions) {
  EXPECT_EQ(ComputeScore(3, 3), 100);
  // Fractions are cut off and not rounded: 16 of 17 is 94.1 and gives 94, while 199 of 200 is 99.5
  // and still gives 99.
  EXPECT_EQ(ComputeScore(16, 17), 94);
  EXPECT_EQ(ComputeScore(50, 51), 98);
  EXPECT_EQ(ComputeScore(199, 200), 99) << "only all of them are 100";
  EXPECT_EQ(ComputeScore(0, 0), 0);
}

TEST(QuizRankingTest, RanksDenselyAndCountsByTens) {
  GCArray<QuizLog> logs, own_logs;
  for (const int score : {100, 100, 91, 90, 11, 10, 0, 0}) {
    const auto log = MakeRef<QuizLog>();
    log->score = score;
    log->id = std::to_string(logs.size());
    log->user_name = "Mei";  // others may have the user's name
    logs.Add(log);
    if (score == 90) own_logs.Add(log);
  }
  const QuizRanking ranking(logs, own_logs);
  EXPECT_THAT(ranking.ranks, ElementsAre(1, 1, 2, 3, 4, 5, 6, 6));
  // Column n holds the scores from 10n + 1 to 10n + 10, so 10 is in column 0 and 11 in column 1.
  // The two zeros are in no column, so the counts add up to 6 for 8 logs.
  EXPECT_THAT(ranking.counts, ElementsAre(1, 1, 0, 0, 0, 0, 0, 0, 1, 3));
  EXPECT_EQ(ranking.own_column, 8);
}

}  // namespace
}  // namespace quorli
