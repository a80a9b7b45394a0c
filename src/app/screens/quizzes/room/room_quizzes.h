#pragma once

#include <string>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class ChatQuizUI;
class CustomUI;
class EditQuizBankUI;
class QuizBankHistoryUI;

// Quizzes in a room: posting a bank, following its link, sharing a result.
class RoomQuizzes final : public SessionPart {
 public:
  explicit RoomQuizzes(ChatSessionUI& screen);

  void ChooseBankToPost();

  void OnOpened() override;
  bool OnLink(MessageItem& item, const std::string& link) override;

 private:
  void ShowPostedBanks();
  std::string GetRoomName() const;
  void Start(CustomUI& from, const std::string& bank_id);
  void ShareResult(const std::string& markup);

  LazyScreen<ChatQuizUI> quiz_;
  LazyScreen<EditQuizBankUI> banks_;
  LazyScreen<QuizBankHistoryUI> history_;
  RefPtr<Channel> linked_from_;  // the channel of the message whose quiz was started last
};

}  // namespace quorli
