#include "app/screens/quizzes/editor/quiz_frame_ui.h"

#include "app/core/screen/lazy_screen.h"
#include "app/screens/quizzes/editor/edit_quiz_list_ui.h"
#include "app/screens/quizzes/editor/edit_qz_bank_content_ui.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizFrameUI::SetBank(const QuizBank* bank, const std::string& channel_id) {
  content_->SetBank(bank, channel_id);
  questions_->SetBank(content_->bank_id());
  SelectPage(kContent);
}

void QuizFrameUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  content_ = &MakeChild<EditQzBankContentUI>(*this);
  questions_ = &MakeChild<EditQuizListUI>(*this);
  AddPage(*content_);
  AddPage(*questions_);
  content_->on_created = [this] {
    questions_->SetBank(content_->bank_id());
    SelectPage(kQuestions);
  };
}

std::optional<PageBars> QuizFrameUI::GetBars() {
  PageBars bars{content_->bank_id().empty() ? Text::NewQuizBank : Text::EditQuizBank};
  if (selected_page() == kQuestions) {
    bars.buttons.push_back({OptionButton::kNew, [this] { questions_->AddQuestion(); }});
  }
  return bars;
}

void QuizFrameUI::SelectPage(int index) {
  if (index == kQuestions && content_->bank_id().empty()) {
    ShowNotice(Text::SaveQuizBankFirst);
    index = kContent;
  }
  ChildFrameUI::SelectPage(index);
  UpdateBars();
}

}  // namespace quorli
