#pragma once

namespace quorli {

// An answer to getQuizList. The right options are apple, dog, east and green.
inline constexpr char kFourQuestions[] = R"("list":[{"id":"b1","quizlist":[
  {"id":"q1","bank_id":"b1","seq":1,"answer":1,"text":"<b>fruit?","description":"a \"tree\" > grass",
   "quizOptionList":[{"id":"1","seq":1,"text":"apple"},{"id":"2","seq":2,"text":"bread"}]},
  {"id":"q2","bank_id":"b1","seq":2,"answer":2,"text":"barks?",
   "quizOptionList":[{"id":"3","seq":1,"text":"cat"},{"id":"4","seq":2,"text":"dog"}]},
  {"id":"q3","bank_id":"b1","seq":3,"answer":1,"text":"sunrise?",
   "quizOptionList":[{"id":"5","seq":1,"text":"east"},{"id":"6","seq":2,"text":"west"}]},
  {"id":"q4","bank_id":"b1","seq":4,"answer":1,"text":"leaves?",
   "quizOptionList":[{"id":"7","seq":1,"text":"green"},{"id":"8","seq":2,"text":"blue"}]}]}])";

}  // namespace quorli
