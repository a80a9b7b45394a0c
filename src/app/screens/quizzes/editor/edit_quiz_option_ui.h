#pragma once

#include <optional>
#include <string>

#include "app/backend/edits.h"
#include "app/core/option_grid.h"
#include "app/core/picture_field.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/quizzes/menu_field.h"

namespace quorli {

class KW_Button;
class QuizResponseListUI;

// Writes one question: its text, options, answer, explanation, and a picture or a film. The
// store's record stays as it is; the list fetches the bank again afterwards.
class EditQuizOptionUI final : public CustomUI {
 public:
  // It comes after the question with that order key.
  void NewQuiz(const std::string& bank_id, float last_seq);
  void SetQuiz(const Quiz& question);

  const char* GetClassName() const override { return "EditQuizOptionUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;

 private:
  void BindOptions();
  void FollowOptions();
  void BindPicture();
  bool IsNew() const { return opened_.id.empty(); }
  const std::string& GetVideo() const;
  void DrawPicture(KW_Control& panel) const;
  void ShowResponseCount();
  Quiz BuildQuiz() const;
  void Submit();
  void Send();

  Opened<Quiz> opened_;  // what the fields held at first
  KW_RichEdit* text_ = nullptr;
  KW_RichEdit* explanation_ = nullptr;
  std::optional<OptionGrid> options_;
  bool has_fixed_options_ = false;
  std::optional<MenuField> answer_;
  std::string chosen_text_;  // of the answer, when the user has chosen it
  // What is on the server, until the user picks something else.
  RefPtr<ImageData> saved_picture_ = MakeRef<ImageData>();
  std::string saved_video_;
  PictureField picked_{*this};
  KW_Button* responses_button_ = nullptr;
  LazyScreen<QuizResponseListUI> responses_{*this};
};

}  // namespace quorli
