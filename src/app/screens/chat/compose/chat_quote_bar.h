#pragma once

#include <memory>

#include "app/screens/chat/messages/chat_quote.h"

namespace quorli {

class KW_Control;

// Above the line in which a message is written: what it will answer.
class ChatQuoteBar {
 public:
  explicit ChatQuoteBar(KW_Project& project);

  // An empty record hides it.
  void SetQuote(const MessageRecord& record);
  MessageRecord GetQuote() const { return quote_ ? quote_->record : MessageRecord(); }
  // Puts its lower edge there. Returns its height, 0 while it is hidden.
  int Place(int bottom);
  void Update();

 private:
  void Draw();

  KW_Control& panel_;
  KW_Control& close_button_;
  ChatQuotePainter painter_;
  std::unique_ptr<ChatQuote> quote_;
};

}  // namespace quorli
