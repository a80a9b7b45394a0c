#include "app/screens/quizzes/thread/quiz_run.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/screens/quizzes/grade.h"

namespace quorli {

QuizRun::QuizRun(std::string bank_id, std::vector<RefPtr<Quiz>> questions)
    : bank_id_(std::move(bank_id)), questions_(std::move(questions)) {}

bool QuizRun::CanResume() const {
  const RefPtr<QuizTemp> saved = GetGameCenter()->quiz_temps.FindById(bank_id_);
  return saved && !saved->answer_list.empty() && saved->answer_list.size() <= questions_.size();
}

void QuizRun::Resume() {
  if (CanResume()) answers_ = GetGameCenter()->quiz_temps.FindById(bank_id_)->answer_list;
}

void QuizRun::DropSavedAnswers() const {
  GetGameCenter()->quiz_temps.RemoveIf(
      [this](const QuizTemp& saved) { return saved.bank_id == bank_id_; });
  GetGameCenter()->SaveStateSoon();
}

void QuizRun::Answer(int option) {
  answers_.push_back(option);
  DropSavedAnswers();
  const auto saved = MakeRef<QuizTemp>();
  saved->bank_id = bank_id_;
  saved->answer_list = answers_;
  GetGameCenter()->quiz_temps.Add(saved);
}

int QuizRun::CountRight() const {
  int right = 0;
  for (size_t i = 0; i < answers_.size(); ++i) right += IsRight(i);
  return right;
}

int QuizRun::GetScore() const {
  return ComputeScore(CountRight(), static_cast<int>(questions_.size()));
}

}  // namespace quorli
