/*
 * Instantiates the readers and writers of the quiz and study card records, and puts difficulty
 * levels into words.
 */
#include "app/backend/records/quiz.h"

#include "app/backend/records/quiz_fields.h"
#include "app/backend/records/record_io.h"
#include "kit/base/text_table.h"

namespace quorli {

// Other source files see only the declarations of ReadNode and WriteNode, so a new record needs
// its line here to link.
template class Record<QuizType>;
template class Record<QuizAnnouncement, ImageData>;
template class Record<QuizActivity>;
template class Record<QuizBank>;
template class Record<QuizOption, ImageData>;
template class Record<Quiz>;
template class Record<QuizList>;
template class Record<QuizLog, ImageData>;
template class Record<QuizResponse, ImageData>;
template class Record<QuizReward>;
template class Record<QuizTemp>;
template class Record<StudyCardList, ImageData>;
template class Record<StudyCardContentList, ImageData>;

std::string DifficultyText(int32_t level) {
  constexpr int32_t kTexts[] = {Text::VeryEasy, Text::Easy, Text::Medium, Text::Hard,
                                Text::VeryHard};
  // Level 1 takes the first text and 5 the last. Anything else, such as the 0 of a bank whose
  // level was never read, counts as medium.
  return GetText(level >= 1 && level <= 5 ? kTexts[level - 1] : Text::Medium);
}

std::string QuizBank::GetDifficultyText() const { return DifficultyText(difficulty); }

}  // namespace quorli
