#include "app/screens/quizzes/editor/edit_qz_bank_content_ui.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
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
  opened_ = bank ? *bank : QuizBank();
  opened_.type_id = std::move(channel_id);
  if (!bank) opened_.sort = GetLastSort() + 1;
  name_->SetText(opened_.name);
  difficulty_->SetValue(bank ? bank->difficulty : MenuField::kNone);
  RememberInput();
}

void EditQzBankContentUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  name_ = Require<KW_Edit>("QuizEdit");
  LinkFields({name_}, [this] { Submit(); });
  difficulty_.emplace(*this, Text::QuizDifficulty);
  difficulty_->get_choices = GetDifficulties;
  KW_Control* const submit_button = Require("SubmitButton");
  submit_button->on_click = [this] { Submit(); };
  EachFrame([this, submit_button](float) {
    submit_button->SetVisible(opened_.id.empty() || HasUnsavedInput());
  });
}

void EditQzBankContentUI::OnVisibleChanged(bool visible) {
  if (visible && opened_.id.empty()) name_->SetFocus();
}

void EditQzBankContentUI::Submit() {
  QuizBank bank = opened_;
  bank.name = TrimBlanks(name_->text());
  bank.difficulty = difficulty_->value();
  if (!CheckForm({{bank.difficulty != MenuField::kNone, Text::ChooseDifficulty},
                  {!bank.name.empty(), Text::EnterQuizBankName}})) {
    return;
  }
  Await(SaveChanges(opened_, bank), [this, bank](const Reply& reply) { OnSaved(bank, reply); });
}

void EditQzBankContentUI::OnSaved(const QuizBank& bank, const Reply& reply) {
  const bool is_new = opened_.id.empty();
  const auto* const made = reply.Data<std::string>();
  const std::string id = made ? *made : bank.id;
  if (!reply.ok() || id.empty()) {
    return Tell(ExplainFailure(reply, is_new ? Text::QuizBankNotCreated : Text::QuizBankNotSaved));
  }
  opened_ = bank;
  opened_.id = id;
  ShowNotice(is_new ? Text::QuizBankCreated : Text::QuizBankSaved);
  RememberInput();
  if (is_new) on_created();
}

}  // namespace quorli
