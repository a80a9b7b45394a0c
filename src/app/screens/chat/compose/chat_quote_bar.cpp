/*
 * Shows the quoted message in a panel with a close button, both visible only while there is a
 * quote; Place must run again after SetQuote, as the height depends on the quote.
 */
#include "app/screens/chat/compose/chat_quote_bar.h"

#include "kit/ui/layout/project.h"

namespace quorli {

ChatQuoteBar::ChatQuoteBar(KW_Project& project)
    : panel_(*project.Find("QuotePanel")),
      close_button_(*project.Find("QuoteCloseButton")),
      painter_(project) {
  panel_.on_after_draw = [this] { Draw(); };
}

void ChatQuoteBar::SetQuote(const MessageRecord& record) {
  quote_ = record ? std::make_unique<ChatQuote>(record, record.channel_id()) : nullptr;
  panel_.SetVisible(quote_ != nullptr);
  close_button_.SetVisible(quote_ != nullptr);
}

int ChatQuoteBar::Place(int bottom) {
  if (!quote_) return 0;
  panel_.SetHeight(painter_.Measure(*quote_).height);
  panel_.SetTop(bottom - panel_.height());
  // Centred on the panel: with a top of 100 and heights of 40 and 20, the button's top is 110.
  close_button_.SetTop(panel_.top() + (panel_.height() - close_button_.height()) / 2);
  return panel_.height();
}

void ChatQuoteBar::Update() {
  if (quote_) quote_->LoadPicture();
}

void ChatQuoteBar::Draw() {
  // The gap to the right of the button is repeated on the left.
  const int margin = panel_.right() - close_button_.right();
  painter_.Draw(*quote_,
                {panel_.left() + margin, panel_.top(), close_button_.left(), panel_.bottom()});
}

}  // namespace quorli
