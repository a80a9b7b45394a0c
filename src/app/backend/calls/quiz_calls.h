/*
 * Declares the calls that fetch and change quiz banks, quizzes, rewards, answers and study cards.
 * Each takes the store it works on and returns a handle for the call. Ids and texts are both plain
 * strings, and numbers are mostly int32_t, so arguments in the wrong order still compile. Check
 * the order at each call site.
 */
#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// A declaration is enough, because the store is only passed by reference here.
class GameCenter;

// Quizzes. Their answers bring whole lists.
CallHandle getQuizTypeList(GameCenter& store, int32_t type);
CallHandle getQuizAnnouncementList(GameCenter& store);
CallHandle getQuizActivityList(GameCenter& store);
CallHandle getQuizBankList(GameCenter& store, const std::string& type_id);
CallHandle getChannelQuizBankList(GameCenter& store, const std::string& channel_id);
CallHandle getPostQuizBankList(GameCenter& store, const std::string& id);
// Takes the id of a type, while updateQuizBankList has the id of a bank in the same place.
CallHandle setQuizBankList(GameCenter& store, const std::string& name, const std::string& type_id,
                           int32_t seq, int32_t difficulty);
CallHandle updateQuizBankList(GameCenter& store, const std::string& name,
                              const std::string& bank_id, int32_t seq, int32_t difficulty);
// Changes only the post flag; name, seq and difficulty go through updateQuizBankList.
CallHandle updatePostQuizBank(GameCenter& store, const std::string& bank_id, bool post);
CallHandle delQuizBankList(GameCenter& store, const std::string& bank_id);
CallHandle cloneQuizBank(GameCenter& store, const std::string& bank_id,
                         const std::string& target_type_id);
CallHandle getQuizList(GameCenter& store, const std::string& bank_id);
// A float seq lets a quiz go between two others, such as 1.5 between 1 and 2, without renumbering
// them. Banks take whole numbers.
CallHandle setQuiz(GameCenter& store, const std::string& bank_id, const std::string& text,
                   float seq);
CallHandle updateQuiz(GameCenter& store, const std::string& quiz_id, const std::string& text,
                      float seq);
CallHandle removeQuiz(GameCenter& store, const std::string& quiz_id);
// The question with its options, picture and video.
CallHandle submitQuizOption(GameCenter& store, const Quiz& quiz);
// Four numbers of the same type follow each other: score, type, reward_count, reward_type. The
// compiler won't notice if two are swapped.
CallHandle sendQuizLog(GameCenter& store, const std::string& bank_id, int32_t score, int32_t type,
                       int32_t reward_count, int32_t reward_type);
CallHandle getQuizLogRanks(GameCenter& store, const std::string& bank_id);
CallHandle getQuizRewardList(GameCenter& store, const std::string& action_id);
CallHandle getQuizResponse(GameCenter& store, const std::string& bank_id,
                           const std::string& quiz_id);
CallHandle submitQuizResponse(GameCenter& store, const std::string& bank_id,
                              const std::string& quiz_id, int32_t answer,
                              const std::string& reason);
// The flag comes before the ids here, unlike in submitQuizResponse.
CallHandle updateQuizResponse(GameCenter& store, int32_t read_flag, const std::string& bank_id,
                              const std::string& quiz_id);

// Study cards: sets of them, and the pages of one set.
CallHandle getStudyCardList(GameCenter& store, const std::string& channel_id);
CallHandle setStudyCardTitle(GameCenter& store, const std::string& set_id,
                             const std::string& channel_id, const std::string& name);
// Like the seq of a quiz, sort is a float, so a set can move between two neighbours.
CallHandle updateStudyCardListSort(GameCenter& store, const std::string& set_id, float sort);
CallHandle evaluateStudyCardList(GameCenter& store, const std::string& set_id, int32_t difficulty);
CallHandle removeStudyCard(GameCenter& store, const std::string& set_id);
CallHandle getStudyCardContentList(GameCenter& store, const std::string& set_id);
// An empty page id makes a new page.
CallHandle setStudyCardContent(GameCenter& store, const std::string& page_id,
                               const std::string& set_id, const std::string& title,
                               const std::string& content, int32_t wallpaper_id);
// Only moves a page: a float place such as 2.5 lies between pages 2 and 3. Title and content go
// through setStudyCardContent.
CallHandle updateStudyCardPage(GameCenter& store, const std::string& page_id,
                               const std::string& set_id, float page);
CallHandle removeStudyCardContent(GameCenter& store, const std::string& page_id);

}  // namespace quorli
