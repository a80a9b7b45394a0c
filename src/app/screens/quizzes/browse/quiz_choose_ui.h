/*
 * Declares the card list of quiz banks or activities, its items, and the screens a card can lead
 * to.
 */
#pragma once

#include <optional>
#include <string>

#include "app/core/list/custom_list_ui.h"

namespace quorli {

class ChatQuizUI;
class QuizListUI;
class QuizRecordUI;

struct QuizChoiceItem : ItemInfo {
  std::string bank_id;
  std::string activity_id;  // empty for a bank
  std::string name;
  std::string details;
  // Zero stands for no score, and then neither medal nor stars are drawn.
  int score = 0;
  // Counts from 0 in the order of adding; it decides the column and the background of the card.
  int position = 0;
};

// The banks of a type, or the activities, as cards with the user's grades.
class QuizChooseUI final : public CustomListUI<QuizChoiceItem> {
 public:
  void ShowBanks(std::string type_id, std::string title);
  void ShowActivities();

  const char* GetClassName() const override { return "QuizChooseUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override { return PageBars{title_}; }

 private:
  // Numbered from kFirstOwnPart to stay apart from the parts that the base list defines.
  enum Part { kExam = kFirstOwnPart };

  void FillItems() override;
  QuizChoiceItem& AddCard(const std::string& bank_id, const std::string& name, int score);
  void DrawItem(QuizChoiceItem& item, const ItemPainter& painter) override;
  void DrawScore(int score, const ItemPainter& painter);
  void OnItemClick(QuizChoiceItem& item, int part) override;
  void Start(const QuizChoiceItem& item);

  std::string type_id_;  // empty for the activities
  std::string title_;
  // The template controls are null until BindControls, and drawing relies on them.
  KW_Control* card_ = nullptr;
  KW_Control* medal_ = nullptr;
  KW_BitPanel* stars_ = nullptr;
  LazyScreen<ChatQuizUI> thread_{*this};
  LazyScreen<QuizListUI> exam_{*this};
  LazyScreen<QuizRecordUI> record_{*this};
};

}  // namespace quorli
