#pragma once

#include <array>
#include <string>
#include <string_view>

#include "app/backend/records/quiz.h"

namespace quorli {

class Bitmap;

struct Grade {
  // Grey unless it is earned.
  Bitmap* GetMedal(bool is_earned = true) const;
  // What the grade earns in the activity whose rewards the store has; null for nothing.
  RefPtr<QuizReward> FindReward() const;

  std::string_view letters;
  std::string_view picture;
  int lowest_score;
  int stars;
};

inline constexpr std::array<Grade, 6> kGrades{{{"C", "c", 0, 1},
                                               {"C+", "c1", 60, 2},
                                               {"B", "b", 70, 3},
                                               {"B+", "b1", 80, 4},
                                               {"A", "a", 90, 5},
                                               {"A+", "a1", 100, 6}}};

const Grade& GradeOf(int score);

// The user's score in the store's logs; 0 when there is none.
int FindBankScore(const std::string& bank_id);
int FindActivityScore(const std::string& activity_id);

}  // namespace quorli
