#include "app/screens/quizzes/grade.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

int FindScore(std::string QuizLog::* field, const std::string& id) {
  int best = 0;
  for (const RefPtr<QuizLog>& log : GetGameCenter()->quiz_logs) {
    if ((*log).*field == id) best = std::max(best, log->score);
  }
  return best;
}

}  // namespace

Bitmap* Grade::GetMedal(bool is_earned) const {
  return BitmapCache::Get().Find(
      GetText(is_earned ? Text::EarnedGradePicture : Text::UnearnedGradePicture, picture));
}

RefPtr<QuizReward> Grade::FindReward() const {
  for (const RefPtr<QuizReward>& reward : GetGameCenter()->quiz_rewards) {
    if (LowerAscii(reward->level) == LowerAscii(letters)) return reward;
  }
  return nullptr;
}

const Grade& GradeOf(int score) {
  const auto reached = std::find_if(kGrades.rbegin(), kGrades.rend(), [=](const Grade& grade) {
    return score >= grade.lowest_score;
  });
  return reached == kGrades.rend() ? kGrades.front() : *reached;
}

int FindBankScore(const std::string& bank_id) { return FindScore(&QuizLog::bank_id, bank_id); }

int FindActivityScore(const std::string& activity_id) {
  return FindScore(&QuizLog::activity_id, activity_id);
}

}  // namespace quorli
