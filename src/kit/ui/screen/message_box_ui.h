#pragma once

#include <utility>

#include "kit/ui/screen/ui.h"

namespace quorli {

// Asks one question at a time for the screen that owns it, with the buttons that the question
// wants. A subclass brings the layout and shows the text.
class MessageBoxUI : public UI {
 public:
  MessageBoxUI() : UI("MessageBox") {}

  const MessageBoxRequest& request() const { return request_; }
  void SetRequest(MessageBoxRequest request) { request_ = std::move(request); }

  void OnVisibleChanged(bool visible) override;

 private:
  void PlaceButtons();

  MessageBoxRequest request_;
};

}  // namespace quorli
