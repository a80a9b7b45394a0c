// Quizzes and study cards. Nearly every answer brings whole lists, those to changes as well.

#include <string_view>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"

namespace quorli {
namespace {

using enum UIEventId;

constexpr CallTraits kLook = kSession | kSignature | kAnyState;
constexpr CallTraits kChange = kLook | kBusy;

// The answer's list takes the place of the known one. Who refuses a change may leave it out.
template <class T>
void Replace(GCArray<T>& list, const Answer& answer, std::string_view name) {
  if (answer.Succeeded() || answer.node.Find(name)) {
    list.MergeFromNode(answer.node, name, /*keep=*/false);
  }
}

template <class T>
AnswerHandler Into(GCArray<T>& list, std::string_view name) {
  return [&list, name](Answer& answer) { Replace(list, answer, name); };
}

// With new records: the known ones would keep what the answer leaves out, such as an option that
// is gone.
template <class T>
AnswerHandler IntoEmptied(GCArray<T>& list, std::string_view name) {
  return [&list, name](Answer& answer) {
    if (answer.Succeeded()) list.Clear();
    Replace(list, answer, name);
  };
}

// For a change, whose answer brings the whole list as well. The list may be another's by then.
AnswerHandler IfSame(ListFilling& list, AnswerHandler apply) {
  return [&list, subject = list.subject, apply = std::move(apply)](Answer& answer) {
    if (list.subject != subject) return;
    apply(answer);
    list.MarkChanged();
  };
}

}  // namespace

// --- What there is ---

CallHandle GameCenter::getQuizTypeList(int32_t type) {
  return FillFor(quiz_types, std::to_string(type),
                 {"getQuizTypeList", kSignature | kAnyState, kQuizTypeListAnswered},
                 {{"type", type}, kSession}, Into(quiz_types, "quiztype_list"));
}

CallHandle GameCenter::getQuizAnnouncementList() {
  return Fill(quiz_announcements, {"getQuizAnnouncementList", kLook, kQuizAnnouncementListAnswered},
              {}, Into(quiz_announcements, "quizannouncement_list"));
}

CallHandle GameCenter::getQuizActivityList() {
  return Fill(quiz_activities, {"getQuizActivityList", kLook, kQuizActivityListAnswered}, {},
              [this](Answer& answer) {
                Replace(quiz_activities, answer, "quizactive_list");
                Replace(quiz_logs, answer, "quizlog_list");
              });
}

// --- Banks ---

CallHandle GameCenter::AskForQuizBanks(std::string_view call, const std::string& id) {
  return FillFor(quiz_banks, std::string(call) + ' ' + id, {call, kLook, kQuizBankListAnswered},
                 {{"type_id", id}}, [this](Answer& answer) {
                   Replace(quiz_banks, answer, "quizbank_list");
                   Replace(quiz_logs, answer, "quizlog_list");
                 });
}

CallHandle GameCenter::getQuizBankList(const std::string& type_id) {
  return AskForQuizBanks("getQuizBankList", type_id);
}

CallHandle GameCenter::getChannelQuizBankList(const std::string& channel_id) {
  return AskForQuizBanks("getChannelQuizBankList", channel_id);
}

CallHandle GameCenter::getPostQuizBankList(const std::string& id) {
  return AskForQuizBanks("getPostQuizBankList", id);
}

CallHandle GameCenter::setQuizBankList(const std::string& name, const std::string& type_id,
                                       int32_t seq, int32_t difficulty) {
  const auto find = FindNew(quiz_banks, [name](const QuizBank& bank) { return bank.name == name; });
  return attempts_.Make(
      "",
      {"quiz bank " + type_id + ' ' + name, [=, this] { return getChannelQuizBankList(type_id); },
       find},
      [=, this](const std::string& id) {
        if (!id.empty()) return updateQuizBankList(name, id, seq, difficulty);
        return Ask({"setQuizBankList", kChange, kSetQuizBankListAnswered},
                   {{"name", name}, {"id", type_id}, {"seq", seq}, {"difficulty", difficulty}},
                   IfSame(quiz_banks, [=, this](Answer& answer) {
                     Replace(quiz_banks, answer, "quizbank_list");
                     answer.data = find();
                   }));
      });
}

CallHandle GameCenter::updateQuizBankList(const std::string& name, const std::string& bank_id,
                                          int32_t seq, int32_t difficulty) {
  return Ask({"updateQuizBankList", kChange, kQuizBankListAnswered, bank_id},
             {{"name", name}, {"id", bank_id}, {"seq", seq}, {"difficulty", difficulty}},
             IfSame(quiz_banks, Into(quiz_banks, "quizbank_list")));
}

CallHandle GameCenter::updatePostQuizBank(const std::string& bank_id, bool post) {
  return Ask({"updatePostQuizBank", kChange, kUpdatePostQuizBankAnswered},
             {{"id", bank_id}, {"post", post}},
             IfSame(quiz_banks, Into(quiz_banks, "quizbank_list")));
}

CallHandle GameCenter::delQuizBankList(const std::string& bank_id) {
  return Ask({"delQuizBankList", kChange, kDelQuizBankListAnswered}, {{"id", bank_id}},
             IfSame(quiz_banks, Into(quiz_banks, "quizbank_list")));
}

CallHandle GameCenter::cloneQuizBank(const std::string& bank_id,
                                     const std::string& target_type_id) {
  return Ask({"cloneQuizBank", kChange, kCloneQuizBankAnswered, false},
             {{"bank_id", bank_id}, {"target_type_id", target_type_id}},
             IfSame(quiz_banks, [this](Answer& answer) {
               if (!answer.node.Find("quizbank_list")) return;
               Replace(quiz_banks, answer, "quizbank_list");
               answer.data = true;
             }));
}

// --- Questions ---

CallHandle GameCenter::getQuizList(const std::string& bank_id) {
  return FillFor(quiz_lists, bank_id, {"getQuizList", kChange, kQuizListAnswered},
                 {{"bank_id", bank_id}}, IntoEmptied(quiz_lists, "list"));
}

CallHandle GameCenter::setQuiz(const std::string& bank_id, const std::string& text, float seq) {
  return Ask({"setQuiz", kChange, kQuizListAnswered},
             {{"bank_id", bank_id}, {"text", text}, {"seq", seq}},
             IfSame(quiz_lists, IntoEmptied(quiz_lists, "list")));
}

CallHandle GameCenter::updateQuiz(const std::string& quiz_id, const std::string& text, float seq) {
  return Ask({"updateQuiz", kChange, kQuizListAnswered},
             {{"id", quiz_id}, {"text", text}, {"seq", seq}},
             IfSame(quiz_lists, IntoEmptied(quiz_lists, "list")));
}

CallHandle GameCenter::removeQuiz(const std::string& quiz_id) {
  return Ask({"removeQuiz", kChange, kRemoveQuizAnswered}, {{"id", quiz_id}},
             IfSame(quiz_lists, IntoEmptied(quiz_lists, "list")));
}

CallHandle GameCenter::submitQuizOption(const Quiz& quiz) {
  const auto get_questions = [this, bank_id = quiz.bank_id] {
    const RefPtr<QuizList> bank = quiz_lists.FindById(bank_id);
    return bank ? bank->questions.Snapshot() : std::vector<RefPtr<Quiz>>();
  };
  const auto is_same = [text = quiz.text](const Quiz& other) { return other.text == text; };
  return attempts_.Make(
      quiz.id,
      {"question " + quiz.bank_id + ' ' + quiz.text,
       [this, bank_id = quiz.bank_id] { return getQuizList(bank_id); },
       FindNewAmong(get_questions, is_same)},
      [this, quiz](const std::string& id) {
        ApiParams params{{"quiz_id", id},
                         {"quiz_text", quiz.text},
                         {"quiz_bankId", quiz.bank_id},
                         {"answer", quiz.answer},
                         {"quiz_seq", quiz.seq}};
        for (size_t i = 0; i < quiz.options.size(); ++i) {
          params.emplace_back("option" + std::to_string(i + 1), quiz.options.At(i)->text);
        }
        params.insert(params.end(), {{"url_image", quiz.image},
                                     {"url_vedio", quiz.video},
                                     {"description", quiz.description}});
        return Ask({"submitQuizOption", kSession | kBusy, kSubmitQuizOptionAnswered}, params);
      });
}

// --- How people do ---

CallHandle GameCenter::sendQuizLog(const std::string& bank_id, int32_t score, int32_t type,
                                   int32_t reward_count, int32_t reward_type) {
  return Ask({"sendQuizLog", kChange, kSendQuizLogAnswered}, {{"bank_id", bank_id},
                                                              {"score", score},
                                                              {"type", type},
                                                              {"reward_count", reward_count},
                                                              {"reward_type", reward_type}});
}

CallHandle GameCenter::getQuizLogRanks(const std::string& bank_id) {
  return FillFor(quiz_ranks, bank_id, {"getQuizLogRanks", kLook, kQuizLogRanksAnswered},
                 {{"bank_id", bank_id}}, Into(quiz_ranks, "quizLog_list"));
}

CallHandle GameCenter::getQuizRewardList(const std::string& action_id) {
  return FillFor(quiz_rewards, action_id, {"getQuizRewardList", kLook, kQuizRewardListAnswered},
                 {{"action_id", action_id}}, [this](Answer& answer) {
                   // All rewards of an activity have the same identity, and must not be merged.
                   if (answer.Succeeded()) quiz_rewards.Clear();
                   Replace(quiz_rewards, answer, "quizReward_list");
                   Replace(quiz_logs, answer, "quizlog_list");
                 });
}

CallHandle GameCenter::getQuizResponse(const std::string& bank_id, const std::string& quiz_id) {
  return FillFor(quiz_responses, quiz_id, {"getQuizResponse", kLook, kQuizResponseAnswered},
                 {{"bank_id", bank_id}, {"quiz_id", quiz_id}},
                 IntoEmptied(quiz_responses, "response_list"));
}

CallHandle GameCenter::submitQuizResponse(const std::string& bank_id, const std::string& quiz_id,
                                          int32_t answer, const std::string& reason) {
  return Ask(
      {"submitQuizResponse", kChange, kSubmitQuizResponseAnswered},
      {{"bank_id", bank_id}, {"quiz_id", quiz_id}, {"response_ans", answer}, {"reason", reason}});
}

CallHandle GameCenter::updateQuizResponse(int32_t read_flag, const std::string& bank_id,
                                          const std::string& quiz_id) {
  return Ask({"updateQuizResponse", kChange, kUpdateQuizResponseAnswered},
             {{"bank_id", bank_id}, {"quiz_id", quiz_id}, {"read_flag", read_flag}},
             IfSame(quiz_responses, IntoEmptied(quiz_responses, "response_list")));
}

// --- Study cards ---

CallHandle GameCenter::getStudyCardList(const std::string& channel_id) {
  return FillFor(study_cards, channel_id, {"getStudyCardList", kChange, kStudyCardListAnswered},
                 {{"channel_id", channel_id}}, IntoEmptied(study_cards, "study_card_list"));
}

CallHandle GameCenter::setStudyCardTitle(const std::string& set_id, const std::string& channel_id,
                                         const std::string& name) {
  const auto is_same = [name](const StudyCardList& set) { return set.name == name; };
  return attempts_.Make(
      set_id,
      {"study cards " + channel_id + ' ' + name, [=, this] { return getStudyCardList(channel_id); },
       FindNew(study_cards, is_same)},
      [=, this](const std::string& id) {
        return Ask({"setStudyCardTitle", kChange, kSetStudyCardTitleAnswered},
                   {{"id", id}, {"channel_id", channel_id}, {"name", name}});
      });
}

CallHandle GameCenter::updateStudyCardListSort(const std::string& set_id, float sort) {
  return Ask({"updateStudyCardListSort", kChange, kStudyCardListAnswered},
             {{"id", set_id}, {"sort", sort}},
             IfSame(study_cards, Into(study_cards, "study_card_list")));
}

CallHandle GameCenter::evaluateStudyCardList(const std::string& set_id, int32_t difficulty) {
  return Ask({"evaluateStudyCardList", kChange, kEvaluateStudyCardListAnswered},
             {{"id", set_id}, {"difficulty", difficulty}}, [this](Answer& answer) {
               std::string id;
               answer.node.ReadField("id", id);
               const RefPtr<StudyCardList> set = study_cards.FindById(id);
               if (set) answer.node.ReadField("difficulty", set->difficulty);
             });
}

CallHandle GameCenter::removeStudyCard(const std::string& set_id) {
  return Ask({"removeStudyCard", kChange, kRemoveStudyCardAnswered}, {{"id", set_id}},
             IfSame(study_cards, Into(study_cards, "study_card_list")));
}

CallHandle GameCenter::getStudyCardContentList(const std::string& set_id) {
  return FillFor(study_card_pages, set_id,
                 {"getStudyCardContentList", kChange, kStudyCardContentListAnswered, false},
                 {{"card_id", set_id}}, [this](Answer& answer) {
                   Replace(study_card_pages, answer, "study_card_content_list");
                   bool is_rated = false;
                   answer.node.ReadField("evaluated", is_rated);
                   answer.data = is_rated;
                 });
}

CallHandle GameCenter::setStudyCardContent(const std::string& page_id, const std::string& set_id,
                                           const std::string& title, const std::string& content,
                                           int32_t wallpaper_id) {
  const auto is_same = [title](const StudyCardContentList& page) { return page.title == title; };
  return attempts_.Make(
      page_id,
      {"study card " + set_id + ' ' + title, [=, this] { return getStudyCardContentList(set_id); },
       FindNew(study_card_pages, is_same)},
      [=, this](const std::string& id) {
        return Ask({"setStudyCardContent", kChange, kSetStudyCardContentAnswered},
                   {{"id", id},
                    {"card_id", set_id},
                    {"title", title},
                    {"content", content},
                    {"wallpaperId", wallpaper_id}});
      });
}

CallHandle GameCenter::updateStudyCardPage(const std::string& page_id, const std::string& set_id,
                                           float page) {
  return Ask({"updateStudyCardPage", kChange, kStudyCardContentListAnswered},
             {{"id", page_id}, {"card_id", set_id}, {"page", page}},
             IfSame(study_card_pages, Into(study_card_pages, "study_card_content_list")));
}

CallHandle GameCenter::removeStudyCardContent(const std::string& page_id) {
  return Ask({"removeStudyCardContent", kChange, kRemoveStudyCardContentAnswered},
             {{"id", page_id}},
             IfSame(study_card_pages, IntoEmptied(study_card_pages, "study_card_content_list")));
}

}  // namespace quorli
