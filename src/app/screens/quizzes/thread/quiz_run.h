#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/quiz.h"

namespace quorli {

// One way through the questions of a bank. Until the server has the score the store keeps the
// answers, so that the run can be resumed after a restart.
class QuizRun {
 public:
  QuizRun() = default;
  // The id is that of the bank or activity that the score counts for.
  QuizRun(std::string scored_id, std::vector<RefPtr<Quiz>> questions);

  // The run that was left, if the store has its answers. What it has answered comes first, whatever
  // the order of the questions is now.
  std::optional<QuizRun> FindSaved() const;
  void DropSavedAnswers() const;

  // Answers the next question with an option's `seq`. Only while the run isn't over.
  void Answer(int option);

  const std::vector<RefPtr<Quiz>>& questions() const { return questions_; }
  const std::vector<int32_t>& answers() const { return answers_; }
  bool IsOver() const { return answers_.size() == questions_.size(); }
  bool IsRight(size_t index) const { return answers_[index] == questions_[index]->answer; }
  int CountRight() const;
  int CountWrong() const { return static_cast<int>(answers_.size()) - CountRight(); }
  int GetScore() const;

 private:
  bool IsSavedAs(const QuizTemp& saved) const;

  std::string scored_id_;
  std::vector<RefPtr<Quiz>> questions_;
  std::vector<int32_t> answers_;
};

}  // namespace quorli
