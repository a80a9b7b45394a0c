#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

#include "app/backend/records/content.h"
#include "app/backend/records/record.h"

namespace quorli {

class QuizType : public Record<QuizType> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string name;
};

class QuizAnnouncement : public Record<QuizAnnouncement, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string title;
  std::string title1;
  std::string url;
};

class QuizActivity : public Record<QuizActivity> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string name;
  std::string bank_id;
  std::tm start_time{};
  std::tm end_time{};
};

// "Very easy" for 1, up to 5.
std::string DifficultyText(int32_t level);

// A set of questions.
class QuizBank : public Record<QuizBank> {
 public:
  const std::string& identity() const { return id; }

  std::string GetDifficultyText() const;

  std::string id;
  std::string name;
  std::string type_id;
  std::string description;
  int32_t sort = 0;
  int32_t score = 0;
  int32_t difficulty = 0;  // 1 to 5
  int32_t question_count = 0;
  int32_t response_count = 0;  // which its manager hasn't read
  int32_t post = 0;            // not 0 when it is attached to its channel
};

class QuizOption : public Record<QuizOption, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string quiz_id;
  std::string text;
  int32_t seq = 0;  // from 1

  bool selected = false;
};

// One question.
class Quiz : public Record<Quiz> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string bank_id;
  std::string text;
  int32_t answer = 0;  // the `seq` of the right option
  int32_t response_count = 0;
  float seq = 0;
  std::string image;  // addresses
  std::string video;
  std::string description;
  GCArray<QuizOption> options;
};

class QuizList : public Record<QuizList> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string name;
  GCArray<Quiz> questions;
};

// In points: 100 only when all are right.
inline int ComputeScore(int right, int questions) {
  return questions > 0 ? right * 100 / questions : 0;
}

// How somebody did.
class QuizLog : public Record<QuizLog, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string bank_id;
  std::string activity_id;
  std::string user_name;
  int32_t score = 0;
  int32_t count = 0;

  int32_t rank = 0;
};

// What somebody has to say about a question. Each may say one thing.
class QuizResponse : public Record<QuizResponse, ImageData> {
 public:
  const std::string& identity() const { return uid; }

  std::string uid;
  std::string id;
  std::string username;
  std::string reason;
  int32_t response_ans = 0;
  int32_t read_flag = 0;
  std::tm create_time{};
};

enum class RewardType : int32_t { kFishHook = 1 };  // every other number is coins

class QuizReward : public Record<QuizReward> {
 public:
  const std::string& identity() const { return action_id; }

  std::string action_id;
  std::string level;  // "a+" to "c"
  RewardType type{};
  int32_t count = 0;
};

// A quiz that the user has begun and will go on with.
class QuizTemp : public Record<QuizTemp> {
 public:
  const std::string& identity() const { return scored_id; }

  std::string scored_id;                   // of the bank or activity that the score counts for
  std::vector<std::string> question_list;  // ids, in the order in which they are asked
  std::vector<int32_t> answer_list;        // the options chosen so far
};

// A set of study cards.
class StudyCardList : public Record<StudyCardList, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string name;
  std::tm create_time{};
  float sort = 0;
  float difficulty = 0;  // as its readers rate it, 0 to 5
};

// A page of one.
class StudyCardContentList : public Record<StudyCardContentList, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string card_id;
  std::string title;
  std::string content;
  std::tm create_time{};
  float page = 0;
  int32_t wallpaperId = 0;
};

}  // namespace quorli
