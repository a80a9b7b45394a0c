#pragma once

#include <deque>
#include <memory>
#include <string>

#include "app/backend/records/chat.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_Button;
class KW_HTMLViewer;
class LiveLikes;

// The chat of a live stream as bubbles over its picture, with the likes. Only a program that embeds
// this one shows it, on a surface of its own: see OverlayHost. There is at most one.
class LiveChatUI final : public CustomUI {
 public:
  LiveChatUI();
  ~LiveChatUI() override;
  // Null while there is none.
  static LiveChatUI* Get();

  // The room that is shown from the next showing or the next chat on; null for none.
  static void SetSession(RefPtr<ChatSession> session);
  // Adds a line of our own, in markup.
  void AddNotice(const std::string& text);
  void ShowChat(bool show);

  const char* GetClassName() const override { return "LiveChatUI"; }
  void BindControls(ContextObjects& context) override;
  Point GetDefaultPosition() const override { return {}; }
  void OnResize(int width, int height) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

 private:
  struct ChatLine {
    HTMLDocument document;
    Rect bubble;  // in the content
  };

  void AddNewChats();
  void AddLine(const std::string& markup);
  void LayoutChatArea();
  void DrawChat();

  std::unique_ptr<LiveLikes> likes_;
  bool is_laid_out_ = false;
  std::deque<ChatLine> lines_;
  std::string last_chat_id_;
  int content_height_ = 0;
  KW_Scrollbar bar_;
  KW_Control* area_ = nullptr;
  KW_HTMLViewer* text_ = nullptr;
  KW_Button* arrow_ = nullptr;
};

}  // namespace quorli
