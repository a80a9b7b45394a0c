#include "app/screens/quizzes/loaded_questions.h"

#include <algorithm>

#include "app/backend/game_center.h"

namespace quorli {

std::vector<RefPtr<Quiz>> GetLoadedQuestions() {
  const RefPtr<QuizList> list = GetGameCenter()->quiz_lists.At(0);
  if (!list) return {};
  std::vector<RefPtr<Quiz>> questions = list->questions.Snapshot();
  std::ranges::stable_sort(questions, {}, [](const RefPtr<Quiz>& quiz) { return quiz->seq; });
  return questions;
}

}  // namespace quorli
