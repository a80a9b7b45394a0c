/*
 * Opens the quiz screens, from choosing a bank through answering to editing, on canned replies to
 * backend calls. The usual path creates a screen through ShowScreen with a lambda that sets it up,
 * then passes JSON to AnswerSampleCall under the name of a call. LoadQuestion and LoadBank run a
 * request and its reply without a screen and return a record from the shared store, for samples
 * that need one during setup.
 */
#include "app/backend/calls/quiz_calls.h"
#include "app/screens/quizzes/browse/quiz_choose_ui.h"
#include "app/screens/quizzes/browse/quiz_popup_menu_ui.h"
#include "app/screens/quizzes/browse/quiz_record_ui.h"
#include "app/screens/quizzes/browse/quiz_type_ui.h"
#include "app/screens/quizzes/editor/edit_quiz_bank_ui.h"
#include "app/screens/quizzes/editor/edit_quiz_option_ui.h"
#include "app/screens/quizzes/editor/quiz_frame_ui.h"
#include "app/screens/quizzes/editor/quiz_response_list_ui.h"
#include "app/screens/quizzes/exam/quiz_list_ui.h"
#include "app/screens/quizzes/room/quiz_bank_history_ui.h"
#include "app/screens/quizzes/room/quiz_ranks_ui.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "app/screens/quizzes/thread/edit_quiz_response_ui.h"
#include "app/screens/quizzes/thread/quiz_explain_ui.h"
#include "app/screens/quizzes/thread/quiz_result_popup_ui.h"
#include "texts/common.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// A reply is a run of JSON members without the outer braces. Bank "b1" has a quizCount of 2,
// matching the two questions in kQuestions. The log holds scores for "b1" and "b2" and none for
// "b3".
constexpr char kBanks[] = R"("quizbank_list":[
  {"id":"b1","name":"第 4 章小測驗","difficulty":2,"quizCount":2,"resCount":1,"sort":1},
  {"id":"b2","name":"看懂 K 線","difficulty":3,"quizCount":10,"sort":2},
  {"id":"b3","name":"一個名字長到一行放不下、還想再多說幾句的題庫","difficulty":5,"quizCount":20,"sort":3}],
  "quizlog_list":[{"id":"1","bank_id":"b1","score":100},{"id":"2","bank_id":"b2","score":70}])";

// An answer refers to an option's seq, not its id: "q2" has answer 1, and its first option has seq
// 1 but id "4".
constexpr char kQuestions[] = R"("list":[{"id":"b1","quizlist":[
  {"id":"q1","bank_id":"b1","seq":1,"answer":2,"rescount":1,"text":"什麼時候「有獲利、沒現金」？",
   "description":"賣出去不等於收到錢。","quizOptionList":[
    {"id":"1","seq":1,"text":"獲利變多，現金一定變多"},{"id":"2","seq":2,"text":"賣出去了，錢還沒收到"},
    {"id":"3","seq":3,"text":"公司把股票分給股東，而且這個選項長到要換行才放得下"}]},
  {"id":"q2","bank_id":"b1","seq":2,"answer":1,"text":"哪一個屬於「投資活動」？","quizOptionList":[
    {"id":"4","seq":1,"text":"買新的機器設備"},{"id":"5","seq":2,"text":"向銀行借款"}]}]}])";

RefPtr<Quiz> LoadQuestion() {
  // The request comes first, then its reply; only after that can the questions be read from the
  // store. At(0) takes the first list, so "b1" has to be the first one loaded.
  getQuizList(GetSampleStore(), "b1");
  AnswerSampleCall("getQuizList", kQuestions);
  return GetSampleStore().quiz_lists.At(0)->questions.At(0);
}

RefPtr<QuizBank> LoadBank() {
  getChannelQuizBankList(GetSampleStore(), "c1");
  AnswerSampleCall("getChannelQuizBankList", kBanks);
  // This is "b1", the first bank in kBanks, provided the store held no other bank before.
  return GetSampleStore().quiz_banks.At(0);
}

// --- The quiz section ---

void OpenMenu(UIManager& manager) {
  ShowScreen<QuizPopupMenuUI>(manager, [](auto& menu) {
    for (const auto text : {Text::StudyQuizzes, Text::FunQuizzes, Text::MediaLessons}) {
      // The action is left empty, so picking an entry runs nothing.
      menu.AddAction(text, {});
    }
  });
}

void OpenTypes(UIManager& manager) {
  ShowScreen<QuizTypeUI>(manager, [](auto& types) { types.SetMode(QuizTypeUI::Mode::kKnowledge); });
  AnswerSampleCall("getQuizAnnouncementList", R"("quizannouncement_list":[
    {"id":"1","title":"這週的挑戰開始了","title1":"答對越多，金幣越多"},{"id":"2","title":"新題庫"}])");
  AnswerSampleCall("getQuizTypeList", R"("quiztype_list":[
    {"id":"1","name":"理財"},{"id":"2","name":"生活"},{"id":"3","name":"課堂"}])");
}

void OpenChoice(UIManager& manager) {
  ShowScreen<QuizChooseUI>(manager, [](auto& choice) { choice.ShowBanks("1", "理財"); });
  AnswerSampleCall("getQuizBankList", kBanks);
}

void OpenRecord(UIManager& manager) {
  ShowScreen<QuizRecordUI>(manager, [](auto& record) { record.SetActivity("a1", "每週挑戰"); });
  AnswerSampleCall("getQuizRewardList", R"("quizlog_list":[{"activity_id":"a1","score":80}],
    "quizReward_list":[{"level":"b+","count":20},{"level":"A+","type":1,"count":2}])");
}

// --- Answering ---

void OpenThread(UIManager& manager) {
  // SetBank below gets only the id "b1", so the description has to be on the stored bank before
  // the screen is set up.
  LoadBank()->description = "一共 2 題，慢慢想沒關係。\n答完每一題，都可以看解說。";
  ShowScreen<ChatQuizUI>(manager, [](auto& quiz) { quiz.SetBank("b1", ChatQuizUI::Mode::kBank); });
  AnswerSampleCall("getQuizList", kQuestions);
}

void OpenPopup(UIManager& manager) {
  ShowScreen<QuizResultPopupUI>(manager, [](auto& popup) { popup.SetResult(9, 1, 90, 80); });
}

void OpenExplanation(UIManager& manager) {
  ShowScreen<QuizExplainUI>(manager, [](auto& card) {
    card.SetText(
        "賣出去不等於收到錢。\n客人三個月後才付款的話，損益表上已經有獲利，現金卻還沒進來。");
  });
}

void OpenResponse(UIManager& manager) {
  // LoadQuestion requests and answers getQuizList itself, so no reply follows ShowScreen here.
  ShowScreen<EditQuizResponseUI>(manager,
                                 [](auto& form) { form.SetQuiz("b1", LoadQuestion(), 1); });
}

void OpenExam(UIManager& manager) {
  // No question is loaded up front; the reply follows once the exam has its bank.
  ShowScreen<QuizListUI>(manager, [](auto& exam) { exam.SetBank("b1", "第 4 章小測驗"); });
  AnswerSampleCall("getQuizList", kQuestions);
}

void OpenExamResult(UIManager& manager) {
  ShowScreen<QuizResultUI>(manager, [](auto& card) { card.SetResult({10, 7, 2, 95}); });
}

void OpenHistory(UIManager& manager) {
  ShowScreen<QuizBankHistoryUI>(manager, [](auto& history) {
    history.SetChannel("c1");
    history.on_picked = [](const QuizBank&) {};
  });
  AnswerSampleCall("getPostQuizBankList", kBanks);
}

void OpenRanks(UIManager& manager) {
  ShowScreen<QuizRanksUI>(manager, [](auto& ranks) { ranks.SetBank(*LoadBank()); });
  // Rows come sorted by score with ties, two at 100 and three at 80, and their ids are out of
  // order.
  AnswerSampleCall("getQuizLogRanks", R"("quizLog_list":[
    {"id":"3","user_name":"阿哲","score":100,"count":1},{"id":"8","user_name":"小美","score":100},
    {"id":"1","user_name":"小雪","score":90},{"id":"4","user_name":"名字很長很長很長的人","score":80},
    {"id":"5","user_name":"阿凱","score":80},{"id":"6","user_name":"佩佩","score":80},
    {"id":"7","user_name":"阿豪","score":50}])");
}

// --- Editors ---

void OpenBanks(UIManager& manager) {
  ShowScreen<EditQuizBankUI>(
      manager, [](auto& banks) { banks.SetChannel("c1", EditQuizBankUI::Mode::kManage); });
  AnswerSampleCall("getChannelQuizBankList", kBanks);
}

QuizFrameUI& OpenBank(UIManager& manager) {
  // The raw pointer outlives the temporary RefPtr because the store's bank list holds the bank
  // too.
  return ShowScreen<QuizFrameUI>(manager,
                                 [](auto& frame) { frame.SetBank(LoadBank().get(), "c1"); });
}

void OpenQuestions(UIManager& manager) {
  // The bank is already set when page 1 is selected, and the questions arrive after that.
  OpenBank(manager).SelectPage(1);
  AnswerSampleCall("getQuizList", kQuestions);
}

void OpenQuestion(UIManager& manager) {
  ShowScreen<EditQuizOptionUI>(manager, [](auto& editor) { editor.SetQuiz(*LoadQuestion()); });
  AnswerSampleCall("getQuizResponse", R"("response_list":[{"uid":"2"}])");
}

void OpenResponses(UIManager& manager) {
  // Here the request and its reply come before the screen is created, so the response is loaded by
  // the time SetQuiz names the question.
  getQuizResponse(GetSampleStore(), "b1", "q1");
  // The response_ans of 3 is the seq of the third option of "q1", the one about shares that the
  // reason talks about.
  AnswerSampleCall("getQuizResponse", R"("response_list":[{"uid":"2","username":"小美",
    "response_ans":3,"reason":"發股票股利的時候，不是也沒有現金進來嗎？","create_time":"2024/5/6 7:8:9"}])");
  ShowScreen<QuizResponseListUI>(manager, [](auto& list) { list.SetQuiz("b1", "q1"); });
}

const SampleRegistration kSamples({
    {"quizpopupmenuui", OpenMenu},
    {"quiztypeui", OpenTypes},
    {"quizchooseui", OpenChoice},
    {"quizrecordui", OpenRecord},
    {"chatquizui", OpenThread},
    {"quizresultpopupui", OpenPopup},
    {"quizexplainui", OpenExplanation},
    {"editquizresponseui", OpenResponse},
    {"quizlistui", OpenExam},
    {"quizresultui", OpenExamResult},
    {"quizbankhistoryui", OpenHistory},
    {"quizranksui", OpenRanks},
    {"editquizbankui", OpenBanks},
    {"quizframeui", OpenBank},
    {"editquizlistui", OpenQuestions},
    {"editquizoptionui", OpenQuestion},
    {"quizresponselistui", OpenResponses},
});

}  // namespace
}  // namespace quorli
