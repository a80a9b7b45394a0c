#include "app/screens/quizzes/editor/edit_qz_bank_content_ui.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"
#include "app/core/refusal_text.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

std::vector<std::string> GetDifficulties() {
  constexpr int kHardest = 5;
  std::vector<std::string> names;
  for (int level = 1; level <= kHardest; ++level) names.push_back(DifficultyText(level));
  return names;
}

int GetLastSort() {
  int last = 0;
  for (const RefPtr<QuizBank>& bank : GetGameCenter()->quiz_banks)
    last = std::max(last, bank->sort);
  return last;
}

}  // namespace

void EditQzBankContentUI::SetBank(const QuizBank* bank, std::string channel_id) {
  channel_id_ = std::move(channel_id);
  bank_id_ = bank ? bank->id : "";
  sort_ = bank ? bank->sort : GetLastSort() + 1;
  name_->SetText(bank ? bank->name : "");
  difficulty_->SetValue(bank ? bank->difficulty : MenuField::kNone);
  RememberInput();
}

void EditQzBankContentUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  name_ = Require<KW_Edit>("QuizEdit");
  difficulty_.emplace(*this, Text::QuizDifficulty);
  difficulty_->get_choices = GetDifficulties;
  KW_Control* const submit_button = Require("SubmitButton");
  submit_button->on_click = [this] { Submit(); };
  EachFrame([this, submit_button](float) {
    submit_button->SetVisible(bank_id_.empty() || HasUnsavedInput());
  });
}

void EditQzBankContentUI::OnVisibleChanged(bool visible) {
  if (visible && bank_id_.empty()) name_->SetFocus();
}

void EditQzBankContentUI::Submit() {
  const std::string name(TrimBlanks(name_->text()));
  if (!CheckForm({{difficulty_->value() != MenuField::kNone, Text::ChooseDifficulty},
                  {!name.empty(), Text::EnterQuizBankName}})) {
    return;
  }
  if (bank_id_.empty()) return Create(name);
  Await(GetGameCenter()->updateQuizBankList(name, bank_id_, sort_, difficulty_->value()),
        [this](const Reply& reply) {
          if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuizBankNotSaved));
          ShowNotice(Text::QuizBankSaved);
          RememberInput();
        });
}

void EditQzBankContentUI::Create(const std::string& name) {
  Await(GetGameCenter()->setQuizBankList(name, channel_id_, sort_, difficulty_->value()),
        [this](const Reply& reply) {
          const auto* const id = reply.Data<std::string>();
          if (!reply.ok() || !id || id->empty()) {
            return Tell(ExplainFailure(reply, Text::QuizBankNotCreated));
          }
          bank_id_ = *id;
          ShowNotice(Text::QuizBankCreated);
          RememberInput();
          on_created();
        });
}

}  // namespace quorli
