#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/quizzes/thread/quiz_bubble.h"
#include "app/screens/quizzes/thread/quiz_run.h"

namespace quorli {

class EditQuizResponseUI;
class QuizExplainUI;
class QuizResultPopupUI;

// A bank that is answered as a conversation: a question, what the answer was worth, the next one.
// It ends with kOk when the user wants to share the result in the room.
class ChatQuizUI final : public CustomListUI<QuizBubble> {
 public:
  enum class Mode { kBank, kActivity, kRoom };

  void SetTitle(std::string title) { title_ = std::move(title); }
  std::string GetTitle() const;
  void SetBank(std::string bank_id, Mode mode);
  void SetActivity(std::string bank_id, std::string activity_id);
  // Where the result of a posted quiz can be shared.
  void SetRoomName(std::string name) { room_name_ = std::move(name); }

  const std::string& bank_id() const { return bank_id_; }
  const QuizRun& run() const { return run_; }

  const char* GetClassName() const override { return "ChatQuizUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override { return PageBars{GetTitle()}; }
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;

 private:
  // The run
  void Load();
  void Begin();
  void Resume(QuizRun run);
  QuizBubble& Say(std::string markup);
  QuizBubble& AddQuestion(size_t index);
  void ShowQuestion();
  void SayOutcome(size_t index);
  void CheckAnswer(QuizBubble& bubble, int option);
  void ShowResult();
  void SendScore();
  void Celebrate();

  // The thread. Rows are added as the run goes on, never refilled.
  void FillItems() override {}
  void DrawItem(QuizBubble& bubble, const ItemPainter& painter) override;
  void OnItemClick(QuizBubble& bubble, int part) override;
  void OnLink(std::string_view link);
  std::vector<ItemList::Stop> GetStops(QuizBubble& bubble) const;
  Point GetPointerOn(const QuizBubble& bubble) const;
  QuizBubble* FindQuestion(std::string_view id) const;
  void ScrollToRow(const QuizBubble& bubble);
  void FollowEnd();

  std::string title_;
  std::string bank_id_;
  std::string scored_id_;  // of the bank or activity that the score counts for
  std::string room_name_;
  Mode mode_ = Mode::kBank;
  QuizRun run_;
  std::optional<float> seconds_to_question_;

  BubbleControls controls_;
  std::vector<KW_Control*> speaker_;  // its plate, mark and name
  KW_Control* room_mark_ = nullptr;
  KW_Label* separator_ = nullptr;
  KW_Control* down_button_ = nullptr;
  bool follows_end_ = true;
  int known_end_ = 0;
  LazyScreen<QuizResultPopupUI> result_{*this};
  LazyScreen<EditQuizResponseUI> response_{*this};
  LazyScreen<QuizExplainUI> explanation_{*this};
};

}  // namespace quorli
