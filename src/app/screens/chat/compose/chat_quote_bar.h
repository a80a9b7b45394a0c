#pragma once

#include <memory>

#include "app/screens/chat/messages/chat_quote.h"

namespace quorli {

class KW_Control;

// Above the line in which a message is written: what it will answer. It covers the lower end of the
// list.
class ChatQuoteBar {
 public:
  explicit ChatQuoteBar(KW_Project& project);

  // Null hides it.
  void SetChat(RefPtr<Chat> chat);
  RefPtr<Chat> chat() const { return quote_ ? quote_->chat : nullptr; }
  // Stands on the lower edge of the list. Answers its height, 0 while it is hidden.
  int Place();
  void Update();

 private:
  void Draw();

  KW_Control& list_;
  KW_Control& panel_;
  KW_Control& close_button_;
  ChatQuotePainter painter_;
  std::unique_ptr<ChatQuote> quote_;
};

}  // namespace quorli
