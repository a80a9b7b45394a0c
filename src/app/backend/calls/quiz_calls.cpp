// Quizzes and study cards. Nearly every answer brings whole lists, those to changes as well.

#include "app/backend/calls/quiz_calls.h"

#include <string>
#include <string_view>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"

namespace quorli {
namespace {

using enum UIEventId;

// kAnyState is part of all three, so handlers have to expect refusals too. That is why Replace and
// IntoEmptied ask whether the answer succeeded.
constexpr CallTraits kLook = kSession | kSignature | kAnyState;
constexpr CallTraits kWait = kLook | kBusy;
constexpr CallTraits kEdit = kLook | kChange;

// The answer's list takes the place of the known one. A refusal may come without a list.
template <class T>
void Replace(GCArray<T>& list, const Answer& answer, std::string_view name) {
  // A success without the list empties the known one, since nothing is kept, while a refusal
  // without it leaves all as it was. A refusal that does bring a list replaces the known one just
  // as a success would.
  if (answer.Succeeded() || answer.node.Find(name)) {
    list.MergeFromNode(answer.node, name, /*keep=*/false);
  }
}

// The handler runs later and holds a reference and a view. So `list` has to outlive the call, as
// the store's own lists are meant to, and `name` should be a literal.
template <class T>
AnswerHandler Into(GCArray<T>& list, std::string_view name) {
  return [&list, name](Answer& answer) { Replace(list, answer, name); };
}

// With new records: the known ones would keep what the answer leaves out, such as an option that
// is gone.
template <class T>
AnswerHandler IntoEmptied(GCArray<T>& list, std::string_view name) {
  return [&list, name](Answer& answer) {
    // A refusal mustn't empty the list, since its answer may have nothing to put there. If it does
    // bring a list, that one is merged into the known records.
    if (answer.Succeeded()) list.Clear();
    Replace(list, answer, name);
  };
}

// For a change, whose answer brings the whole list as well. The list may be another's by then.
AnswerHandler IfSame(ListFilling& list, AnswerHandler apply) {
  // The subject is copied when the call is made and compared when the answer comes. If a question
  // of bank b1 is changed and b2 is opened before the answer, that answer is dropped whole, along
  // with any `answer.data` it would have set. The parameters sent aren't compared, so a change has
  // to concern what the list holds at the time of the call.
  return [&list, subject = list.subject, apply = std::move(apply)](Answer& answer) {
    if (list.subject != subject) return;
    apply(answer);
    list.MarkChanged();
  };
}

// The calls that come here share `quiz_banks` and send their id as `type_id`, even that of a
// channel. The call's name in the subject keeps them apart: "getQuizBankList 5" and
// "getChannelQuizBankList 5" are different lists.
CallHandle AskForQuizBanks(GameCenter& store, std::string_view call, const std::string& id) {
  return store.FillFor(store.quiz_banks, std::string(call) + ' ' + id,
                       {call, kLook, kQuizBankListAnswered}, {{"type_id", id}},
                       [&store](Answer& answer) {
                         Replace(store.quiz_banks, answer, "quizbank_list");
                         // The logs come along with the banks. A success without them empties
                         // `quiz_logs`, by the same rule as for the banks.
                         Replace(store.quiz_logs, answer, "quizlog_list");
                       });
}

}  // namespace

// --- What there is ---

CallHandle getQuizTypeList(GameCenter& store, int32_t type) {
  return store.FillFor(store.quiz_types, std::to_string(type),
                       {"getQuizTypeList", kSignature | kAnyState, kQuizTypeListAnswered},
                       {{"type", type}, kSession}, Into(store.quiz_types, "quiztype_list"));
}

CallHandle getQuizAnnouncementList(GameCenter& store) {
  return store.Fill(store.quiz_announcements,
                    {"getQuizAnnouncementList", kLook, kQuizAnnouncementListAnswered}, {},
                    Into(store.quiz_announcements, "quizannouncement_list"));
}

CallHandle getQuizActivityList(GameCenter& store) {
  return store.Fill(store.quiz_activities,
                    {"getQuizActivityList", kLook, kQuizActivityListAnswered}, {},
                    [&store](Answer& answer) {
                      // One answer fills two lists, and Replace judges each by itself: a refusal
                      // that brings only one of them leaves the other alone.
                      Replace(store.quiz_activities, answer, "quizactive_list");
                      Replace(store.quiz_logs, answer, "quizlog_list");
                    });
}

// --- Banks ---

CallHandle getQuizBankList(GameCenter& store, const std::string& type_id) {
  return AskForQuizBanks(store, "getQuizBankList", type_id);
}

CallHandle getChannelQuizBankList(GameCenter& store, const std::string& channel_id) {
  return AskForQuizBanks(store, "getChannelQuizBankList", channel_id);
}

CallHandle getPostQuizBankList(GameCenter& store, const std::string& id) {
  return AskForQuizBanks(store, "getPostQuizBankList", id);
}

// The answer has the id of the new one only in the list.
CallHandle setQuizBankList(GameCenter& store, const std::string& name, const std::string& type_id,
                           int32_t seq, int32_t difficulty) {
  return store.Ask({"setQuizBankList", kEdit, kSetQuizBankListAnswered},
                   {{"name", name}, {"id", type_id}, {"seq", seq}, {"difficulty", difficulty}},
                   IfSame(store.quiz_banks, [=, &store](Answer& answer) {
                     Replace(store.quiz_banks, answer, "quizbank_list");
                     // Runs after Replace, so that the new bank is among those searched. Name and
                     // place together identify it. If several match, the id of the last one stays,
                     // and if none does, `answer.data` isn't set here.
                     for (const RefPtr<QuizBank>& bank : store.quiz_banks) {
                       if (bank->name == name && bank->sort == seq) answer.data = bank->id;
                     }
                   }));
}

CallHandle updateQuizBankList(GameCenter& store, const std::string& name,
                              const std::string& bank_id, int32_t seq, int32_t difficulty) {
  // Uses the event of the fetches, kQuizBankListAnswered, so whoever follows those learns of this
  // change too.
  return store.Ask({"updateQuizBankList", kEdit, kQuizBankListAnswered},
                   {{"name", name}, {"id", bank_id}, {"seq", seq}, {"difficulty", difficulty}},
                   IfSame(store.quiz_banks, Into(store.quiz_banks, "quizbank_list")));
}

CallHandle updatePostQuizBank(GameCenter& store, const std::string& bank_id, bool post) {
  return store.Ask({"updatePostQuizBank", kEdit, kUpdatePostQuizBankAnswered},
                   {{"id", bank_id}, {"post", post}},
                   IfSame(store.quiz_banks, Into(store.quiz_banks, "quizbank_list")));
}

CallHandle delQuizBankList(GameCenter& store, const std::string& bank_id) {
  // The deleted bank goes because the answer's list lacks it and Replace keeps nothing else.
  return store.Ask({"delQuizBankList", kEdit, kDelQuizBankListAnswered}, {{"id", bank_id}},
                   IfSame(store.quiz_banks, Into(store.quiz_banks, "quizbank_list")));
}

CallHandle cloneQuizBank(GameCenter& store, const std::string& bank_id,
                         const std::string& target_type_id) {
  return store.Ask({"cloneQuizBank", kEdit, kCloneQuizBankAnswered, false},
                   {{"bank_id", bank_id}, {"target_type_id", target_type_id}},
                   IfSame(store.quiz_banks, [&store](Answer& answer) {
                     // `answer.data` turns true only if a list came and `quiz_banks` still has the
                     // subject it had at the call. Without a list nothing is replaced, even after
                     // a success.
                     if (!answer.node.Find("quizbank_list")) return;
                     Replace(store.quiz_banks, answer, "quizbank_list");
                     answer.data = true;
                   }));
}

// --- Questions ---

CallHandle getQuizList(GameCenter& store, const std::string& bank_id) {
  // Questions are made anew with each successful answer, so a record that a caller held from
  // before is no longer the one in the list.
  return store.FillFor(store.quiz_lists, bank_id, {"getQuizList", kWait, kQuizListAnswered},
                       {{"bank_id", bank_id}}, IntoEmptied(store.quiz_lists, "list"));
}

CallHandle setQuiz(GameCenter& store, const std::string& bank_id, const std::string& text,
                   float seq) {
  // The questions in the answer go into `quiz_lists`, so `bank_id` has to be the bank whose
  // questions that list holds when the call is made.
  return store.Ask({"setQuiz", kEdit, kQuizListAnswered},
                   {{"bank_id", bank_id}, {"text", text}, {"seq", seq}},
                   IfSame(store.quiz_lists, IntoEmptied(store.quiz_lists, "list")));
}

CallHandle updateQuiz(GameCenter& store, const std::string& quiz_id, const std::string& text,
                      float seq) {
  return store.Ask({"updateQuiz", kEdit, kQuizListAnswered},
                   {{"id", quiz_id}, {"text", text}, {"seq", seq}},
                   IfSame(store.quiz_lists, IntoEmptied(store.quiz_lists, "list")));
}

CallHandle removeQuiz(GameCenter& store, const std::string& quiz_id) {
  return store.Ask({"removeQuiz", kEdit, kRemoveQuizAnswered}, {{"id", quiz_id}},
                   IfSame(store.quiz_lists, IntoEmptied(store.quiz_lists, "list")));
}

CallHandle submitQuizOption(GameCenter& store, const Quiz& quiz) {
  ApiParams params{{"quiz_id", quiz.id},
                   {"quiz_text", quiz.text},
                   {"quiz_bankId", quiz.bank_id},
                   {"answer", quiz.answer},
                   {"quiz_seq", quiz.seq}};
  // The names count from 1: three options go as option1, option2 and option3, in the order of the
  // list. A quiz without options sends none of these.
  for (size_t i = 0; i < quiz.options.size(); ++i) {
    params.emplace_back("option" + std::to_string(i + 1), quiz.options.At(i)->text);
  }
  params.insert(
      params.end(),
      {{"url_image", quiz.image}, {"url_vedio", quiz.video}, {"description", quiz.description}});
  // Nothing is read from the answer; the list is only marked as changed. The traits lack
  // kSignature and kAnyState, unlike those of the other changes here.
  return store.Ask({"submitQuizOption", kSession | kChange, kSubmitQuizOptionAnswered}, params,
                   [&store](Answer&) { store.quiz_lists.MarkChanged(); });
}

// --- How people do ---

CallHandle sendQuizLog(GameCenter& store, const std::string& bank_id, int32_t score, int32_t type,
                       int32_t reward_count, int32_t reward_type) {
  // No handler is passed, so this call doesn't add to `quiz_logs`. The logs are replaced by the
  // answers about banks, activities and rewards.
  return store.Ask({"sendQuizLog", kEdit, kSendQuizLogAnswered}, {{"bank_id", bank_id},
                                                                  {"score", score},
                                                                  {"type", type},
                                                                  {"reward_count", reward_count},
                                                                  {"reward_type", reward_type}});
}

CallHandle getQuizLogRanks(GameCenter& store, const std::string& bank_id) {
  // Mind the capital L in the node's name: the ranks come as quizLog_list, the logs as
  // quizlog_list.
  return store.FillFor(store.quiz_ranks, bank_id, {"getQuizLogRanks", kLook, kQuizLogRanksAnswered},
                       {{"bank_id", bank_id}}, Into(store.quiz_ranks, "quizLog_list"));
}

CallHandle getQuizRewardList(GameCenter& store, const std::string& action_id) {
  return store.FillFor(store.quiz_rewards, action_id,
                       {"getQuizRewardList", kLook, kQuizRewardListAnswered},
                       {{"action_id", action_id}}, [&store](Answer& answer) {
                         // All rewards of an activity have the same identity, and must not be
                         // merged.
                         if (answer.Succeeded()) store.quiz_rewards.Clear();
                         // After a success this fills an empty list. After a refusal the old
                         // rewards stay, unless the answer brings others.
                         Replace(store.quiz_rewards, answer, "quizReward_list");
                         Replace(store.quiz_logs, answer, "quizlog_list");
                       });
}

CallHandle getQuizResponse(GameCenter& store, const std::string& bank_id,
                           const std::string& quiz_id) {
  // The subject is the question alone, and the bank is merely sent along. IfSame in
  // updateQuizResponse therefore checks that the list is still for the same question.
  return store.FillFor(store.quiz_responses, quiz_id,
                       {"getQuizResponse", kLook, kQuizResponseAnswered},
                       {{"bank_id", bank_id}, {"quiz_id", quiz_id}},
                       IntoEmptied(store.quiz_responses, "response_list"));
}

CallHandle submitQuizResponse(GameCenter& store, const std::string& bank_id,
                              const std::string& quiz_id, int32_t answer,
                              const std::string& reason) {
  // Without a handler, `quiz_responses` isn't refilled by this call; getQuizResponse has to follow
  // for that.
  return store.Ask(
      {"submitQuizResponse", kEdit, kSubmitQuizResponseAnswered},
      {{"bank_id", bank_id}, {"quiz_id", quiz_id}, {"response_ans", answer}, {"reason", reason}});
}

CallHandle updateQuizResponse(GameCenter& store, int32_t read_flag, const std::string& bank_id,
                              const std::string& quiz_id) {
  return store.Ask(
      {"updateQuizResponse", kEdit, kUpdateQuizResponseAnswered},
      {{"bank_id", bank_id}, {"quiz_id", quiz_id}, {"read_flag", read_flag}},
      IfSame(store.quiz_responses, IntoEmptied(store.quiz_responses, "response_list")));
}

// --- Study cards ---

CallHandle getStudyCardList(GameCenter& store, const std::string& channel_id) {
  return store.FillFor(
      store.study_cards, channel_id, {"getStudyCardList", kWait, kStudyCardListAnswered},
      {{"channel_id", channel_id}}, IntoEmptied(store.study_cards, "study_card_list"));
}

CallHandle setStudyCardTitle(GameCenter& store, const std::string& set_id,
                             const std::string& channel_id, const std::string& name) {
  return store.Ask({"setStudyCardTitle", kEdit, kSetStudyCardTitleAnswered},
                   {{"id", set_id}, {"channel_id", channel_id}, {"name", name}},
                   [&store](Answer& answer) {
                     std::string id;
                     // The caller gets an id only if the answer has one. The list isn't refilled,
                     // just marked, so getStudyCardList has to follow for a new set to appear in
                     // it.
                     if (answer.node.ReadField("id", id)) answer.data = id;
                     store.study_cards.MarkChanged();
                   });
}

CallHandle updateStudyCardListSort(GameCenter& store, const std::string& set_id, float sort) {
  return store.Ask({"updateStudyCardListSort", kEdit, kStudyCardListAnswered},
                   {{"id", set_id}, {"sort", sort}},
                   IfSame(store.study_cards, Into(store.study_cards, "study_card_list")));
}

CallHandle evaluateStudyCardList(GameCenter& store, const std::string& set_id, int32_t difficulty) {
  return store.Ask({"evaluateStudyCardList", kEdit, kEvaluateStudyCardListAnswered},
                   {{"id", set_id}, {"difficulty", difficulty}}, [&store](Answer& answer) {
                     std::string id;
                     answer.node.ReadField("id", id);
                     // Found by the id in the answer, not by the one that was sent. If the set is
                     // no longer in the list, there is nothing to update.
                     const RefPtr<StudyCardList> set = store.study_cards.FindById(id);
                     if (set) answer.node.ReadField("difficulty", set->difficulty);
                   });
}

CallHandle removeStudyCard(GameCenter& store, const std::string& set_id) {
  return store.Ask({"removeStudyCard", kEdit, kRemoveStudyCardAnswered}, {{"id", set_id}},
                   IfSame(store.study_cards, Into(store.study_cards, "study_card_list")));
}

CallHandle getStudyCardContentList(GameCenter& store, const std::string& set_id) {
  return store.FillFor(store.study_card_pages, set_id,
                       {"getStudyCardContentList", kWait, kStudyCardContentListAnswered, false},
                       {{"card_id", set_id}}, [&store](Answer& answer) {
                         Replace(store.study_card_pages, answer, "study_card_content_list");
                         // Stays false if the answer doesn't say. It is handed on after a refusal
                         // too, so the caller finds a bool in either case.
                         bool is_rated = false;
                         answer.node.ReadField("evaluated", is_rated);
                         answer.data = is_rated;
                       });
}

CallHandle setStudyCardContent(GameCenter& store, const std::string& page_id,
                               const std::string& set_id, const std::string& title,
                               const std::string& content, int32_t wallpaper_id) {
  // The answer isn't read, so this call puts no new content into `study_card_pages`; it only marks
  // the list as changed.
  return store.Ask({"setStudyCardContent", kEdit, kSetStudyCardContentAnswered},
                   {{"id", page_id},
                    {"card_id", set_id},
                    {"title", title},
                    {"content", content},
                    {"wallpaperId", wallpaper_id}},
                   [&store](Answer&) { store.study_card_pages.MarkChanged(); });
}

CallHandle updateStudyCardPage(GameCenter& store, const std::string& page_id,
                               const std::string& set_id, float page) {
  return store.Ask(
      {"updateStudyCardPage", kEdit, kStudyCardContentListAnswered},
      {{"id", page_id}, {"card_id", set_id}, {"page", page}},
      IfSame(store.study_card_pages, Into(store.study_card_pages, "study_card_content_list")));
}

CallHandle removeStudyCardContent(GameCenter& store, const std::string& page_id) {
  // Only the page is sent, not its set. The pages in the answer are taken if `study_card_pages`
  // still has the subject it had at the call, so the page has to belong to the set shown then.
  return store.Ask({"removeStudyCardContent", kEdit, kRemoveStudyCardContentAnswered},
                   {{"id", page_id}},
                   IfSame(store.study_card_pages,
                          IntoEmptied(store.study_card_pages, "study_card_content_list")));
}

}  // namespace quorli
