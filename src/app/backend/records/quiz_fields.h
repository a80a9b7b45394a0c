/*
 * Names the keys under which quiz and study card records are read. Except for QuizTemp, the fields
 * here have no use given: they are read from answers, and a WriteNode for the state document
 * passes them over. Keys are compared exactly, so their spelling and case have to match the names
 * of the nodes, whatever the member is called.
 */
#pragma once

#include <tuple>

#include "app/backend/records/quiz.h"
#include "app/backend/records/record_fields.h"

namespace quorli {

template <>
inline constexpr auto kFields<QuizType> = std::tuple{
    Field{"id", &QuizType::id},
    Field{"name", &QuizType::name},
};

// The picture goes through SetImagePath into the part inherited from ImageData, so no member is
// named for it.
template <>
inline constexpr auto kFields<QuizAnnouncement> = std::tuple{
    Field{"id", &QuizAnnouncement::id},         Field{"title", &QuizAnnouncement::title},
    Field{"title1", &QuizAnnouncement::title1}, OwnPicture{"img"},
    Field{"url", &QuizAnnouncement::url},
};

template <>
inline constexpr auto kFields<QuizActivity> = std::tuple{
    Field{"id", &QuizActivity::id},
    Field{"name", &QuizActivity::name},
    Field{"bank_id", &QuizActivity::bank_id},
    Field{"start_time", &QuizActivity::start_time},
    Field{"end_time", &QuizActivity::end_time},
};

// The two counts have keys that differ from their members: "quizCount" fills question_count and
// "resCount" fills response_count.
template <>
inline constexpr auto kFields<QuizBank> = std::tuple{
    Field{"id", &QuizBank::id},
    Field{"name", &QuizBank::name},
    Field{"type_id", &QuizBank::type_id},
    Field{"description", &QuizBank::description},
    Field{"sort", &QuizBank::sort},
    Field{"score", &QuizBank::score},
    Field{"difficulty", &QuizBank::difficulty},
    Field{"quizCount", &QuizBank::question_count},
    Field{"resCount", &QuizBank::response_count},
    Field{"post", &QuizBank::post},
};

// `selected` isn't listed, so no answer sets it. Options read as part of a Quiz are new objects,
// in which it starts as false.
template <>
inline constexpr auto kFields<QuizOption> = std::tuple{
    Field{"id", &QuizOption::id},
    Field{"quiz_id", &QuizOption::quiz_id},
    Field{"text", &QuizOption::text},
    Field{"seq", &QuizOption::seq},
    OwnPicture{"image"},
};

// The image is an ordinary text field here, not an OwnPicture, since Quiz doesn't derive from
// ImageData. Each option is a separate child named "quizOptionList", and `answer` is to be
// compared with the seq of an option, not with its place in the list.
template <>
inline constexpr auto kFields<Quiz> = std::tuple{
    Field{"id", &Quiz::id},
    Field{"bank_id", &Quiz::bank_id},
    Field{"text", &Quiz::text},
    Field{"answer", &Quiz::answer},
    Field{"rescount", &Quiz::response_count},
    Field{"seq", &Quiz::seq},
    Field{"image", &Quiz::image},
    Field{"vedio", &Quiz::video},
    Field{"description", &Quiz::description},
    Field{"quizOptionList", &Quiz::options},
};

// Reading a list reads its questions one level down and their options two levels down, well within
// kMaxRecordDepth when the list is the outermost record.
template <>
inline constexpr auto kFields<QuizList> = std::tuple{
    Field{"id", &QuizList::id},
    Field{"name", &QuizList::name},
    Field{"quizlist", &QuizList::questions},
};

// The rank isn't listed and keeps its value when a log is read again.
template <>
inline constexpr auto kFields<QuizLog> = std::tuple{
    Field{"id", &QuizLog::id},
    Field{"bank_id", &QuizLog::bank_id},
    Field{"activity_id", &QuizLog::activity_id},
    Field{"user_name", &QuizLog::user_name},
    Field{"score", &QuizLog::score},
    Field{"count", &QuizLog::count},
    OwnPicture{"img_url"},
};

// The identity of a response is its uid, so "id" is no more than a further field.
template <>
inline constexpr auto kFields<QuizResponse> = std::tuple{
    Field{"uid", &QuizResponse::uid},
    Field{"id", &QuizResponse::id},
    Field{"username", &QuizResponse::username},
    Field{"reason", &QuizResponse::reason},
    Field{"response_ans", &QuizResponse::response_ans},
    Field{"read_flag", &QuizResponse::read_flag},
    Field{"create_time", &QuizResponse::create_time},
    OwnPicture{"photo"},
};

// The type is read as a number and cast, so numbers without a name in RewardType are kept as they
// came.
template <>
inline constexpr auto kFields<QuizReward> = std::tuple{
    Field{"action_id", &QuizReward::action_id},
    Field{"level", &QuizReward::level},
    Field{"type", &QuizReward::type},
    Field{"count", &QuizReward::count},
};

// The one table here whose fields are saved. The key "uid" holds scored_id. Empty lists are not
// written, and a missing field keeps its value, so a saved quiz should be read into a new object,
// or old answers could remain.
template <>
inline constexpr auto kFields<QuizTemp> = std::tuple{
    Field{"uid", &QuizTemp::scored_id, kSaved},
    Field{"answer_list", &QuizTemp::answer_list, kSaved},
    Field{"question_list", &QuizTemp::question_list, kSaved},
};

// Here sort and difficulty are fractions, unlike those of QuizBank: a rating of 4.5 is kept as it
// is.
template <>
inline constexpr auto kFields<StudyCardList> = std::tuple{
    Field{"id", &StudyCardList::id},
    Field{"name", &StudyCardList::name},
    Field{"create_time", &StudyCardList::create_time},
    Field{"sort", &StudyCardList::sort},
    Field{"difficulty", &StudyCardList::difficulty},
};

// A page belongs to its set by card_id; its own number is a float as well.
template <>
inline constexpr auto kFields<StudyCardContentList> = std::tuple{
    Field{"id", &StudyCardContentList::id},
    Field{"card_id", &StudyCardContentList::card_id},
    Field{"title", &StudyCardContentList::title},
    Field{"content", &StudyCardContentList::content},
    Field{"create_time", &StudyCardContentList::create_time},
    Field{"page", &StudyCardContentList::page},
    Field{"wallpaperId", &StudyCardContentList::wallpaperId},
};

}  // namespace quorli
