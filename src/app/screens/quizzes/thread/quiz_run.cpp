/*
 * Collects the answers to a list of questions and keeps a copy of them in the store's quiz_temps.
 * answers_[i] belongs to questions_[i], which the counts, the score and a resumed run rely on.
 * Answer replaces the saved copy each time, while FindSaved builds a second run from it and leaves
 * this one unchanged.
 */
#include "app/screens/quizzes/thread/quiz_run.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/screens/quizzes/grade.h"

namespace quorli {
namespace {

std::vector<std::string> GetIds(const std::vector<RefPtr<Quiz>>& questions) {
  std::vector<std::string> ids;
  for (const RefPtr<Quiz>& question : questions) ids.push_back(question->id);
  return ids;
}

}  // namespace

QuizRun::QuizRun(std::string scored_id, std::vector<RefPtr<Quiz>> questions)
    : scored_id_(std::move(scored_id)), questions_(std::move(questions)) {}

// Earlier versions have saved the answers alone, and those to an activity as its bank's.
bool QuizRun::IsSavedAs(const QuizTemp& saved) const {
  return saved.scored_id == scored_id_ ||
         (saved.question_list.empty() && saved.scored_id == questions_.front()->bank_id);
}

std::optional<QuizRun> QuizRun::FindSaved() const {
  const auto& runs = GetGameCenter()->quiz_temps;
  const auto found = std::ranges::find_if(runs, [this](const auto& e) { return IsSavedAs(*e); });
  if (found == runs.end()) return std::nullopt;
  const QuizTemp& saved = **found;
  const std::vector<std::string> asked =
      saved.question_list.empty() ? GetIds(questions_) : saved.question_list;
  QuizRun run(scored_id_, questions_);
  for (size_t i = 0; i < std::min(asked.size(), saved.answer_list.size()); ++i) {
    // Counts the answers taken over rather than `i`, as the two differ once a deleted question was
    // skipped.
    const auto next = run.questions_.begin() + std::ssize(run.answers_);
    const auto question = std::ranges::find(next, run.questions_.end(), asked[i],
                                            [](const auto& other) { return other->id; });
    if (question == run.questions_.end()) continue;  // deleted since
    // With A B C D now and C, A answered, C moves to the front and gives C A B D, then A stays
    // second. A swap would give C B A D and disturb the order of the open questions.
    std::rotate(next, question, question + 1);
    run.answers_.push_back(saved.answer_list[i]);
  }
  if (run.answers_.empty()) return std::nullopt;
  return run;
}

void QuizRun::DropSavedAnswers() const {
  GetGameCenter()->quiz_temps.RemoveIf([this](const QuizTemp& saved) { return IsSavedAs(saved); });
  GetGameCenter()->SaveStateSoon();
}

void QuizRun::Answer(int option) {
  answers_.push_back(option);
  // Removes the former entry, even one in the older form, before the new one is added.
  DropSavedAnswers();
  const auto saved = MakeRef<QuizTemp>();
  saved->scored_id = scored_id_;
  saved->answer_list = answers_;
  saved->question_list = GetIds(questions_);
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
