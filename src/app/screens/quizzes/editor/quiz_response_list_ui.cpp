#include "app/screens/quizzes/editor/quiz_response_list_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizResponseListUI::SetQuiz(std::string bank_id, std::string quiz_id) {
  bank_id_ = std::move(bank_id);
  quiz_id_ = std::move(quiz_id);
}

void QuizResponseListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddMark("DotPanel", [](const ItemInfo&) { return true; });
  SetNoDataMessage("empty_messages", Text::NoQuizResponses, Text::NoQuizResponsesHint);
}

std::optional<PageBars> QuizResponseListUI::GetBars() {
  return PageBars{Text::QuizResponses,
                  {{OptionButton::kAction, [this] { MarkAllRead(); }, Text::MarkResponsesRead}}};
}

void QuizResponseListUI::FillItems() {
  for (const RefPtr<QuizResponse>& response : GetGameCenter()->quiz_responses) {
    if (response->read_flag) continue;
    ItemInfo& item = AddItem();
    item.record = response;
    item.text =
        GetText(Text::QuizResponseAnswer, response->response_ans) + EscapeHtml(response->reason);
    item.left_text = response->username;
    const std::tm& time = response->create_time;
    item.right_text = GetText(Text::QuizResponseTime, time.tm_year + 1900, time.tm_mon + 1,
                              time.tm_mday, time.tm_hour, time.tm_min);
  }
}

void QuizResponseListUI::MarkAllRead() {
  Await(updateQuizResponse(*GetGameCenter(), /*read_flag=*/1, bank_id_, quiz_id_),
        [this](const Reply& reply) {
          reply.ok() ? RefreshItems() : Tell(ExplainFailure(reply, Text::QuizResponsesNotMarked));
        });
}

}  // namespace quorli
