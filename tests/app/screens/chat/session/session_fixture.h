#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/ui/controls/rich_edit.h"
#include "tests/app/screens/chat/chat_fixture.h"

namespace quorli {

// The room is open, with forty messages.
class ChatSessionTest : public ChatTest {
 protected:
  ChatSessionTest() {
    stage_.manager().Create<ClipboardMenuUI>().Open(/*activate=*/false);
    AddChats(1, 40);
    chat_.SetChannel(channel_);
    chat_.SetChatSession(room_);
    page_.SlideOutTo(chat_);
    stage_.Wait(1);
    Answer("getChatList");
    Answer("getLastChatList");
  }

  void Write(const std::string& text) {
    Do("click=ChatPanel");
    Do("type=" + text);
    Do("key=enter");
  }
  std::vector<RefPtr<OutgoingMessage>> GetOutgoing() {
    return store_.outbox().GetMessages(OutboxAddress::Of(*room_));
  }
  // The middle of a message's bubble, as the stage's steps take it.
  std::string GetMiddleOf(int number) {
    const MessageItem& item = *chat_.list().Find(GetId(number));
    // The bubble's place is relative to its item, so the item's top is added: a bubble from 100,10
    // to 300,50 in an item at 200 gives "200,230".
    const Rect bubble = item.shape.bubble.MovedBy(0, chat_.list().GetPlace(item).top);
    return std::to_string((bubble.left + bubble.right) / 2) + "," +
           std::to_string((bubble.top + bubble.bottom) / 2);
  }
  // Tells of a new chat, and waits until it is read.
  void Relay() {
    chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
    stage_.Wait(0.6f);
  }
  bool IsShown(const char* screen) {
    const UI* const found = stage_.manager().FindUI(screen);
    return found && found->IsVisible();
  }
  KW_RichEdit& GetEdit() {
    return *chat_.FindChild("ChatInputUI")->project().Find<KW_RichEdit>("ChatEdit");
  }
  int CountWaiting(const std::string& call) {
    return static_cast<int>(std::ranges::count(server_.waiting(), call));
  }
  std::string GetSentText() { return *server_.Find("sendChat")->GetParam("text"); }
  void AnswerSent(int number, const std::string& text) {
    // The text goes into the JSON as it is, so it must not hold quotes or backslashes.
    Answer("sendChat", R"("chat_info":{"id":")" + GetId(number) + R"(","seq":)" +
                           std::to_string(number) + R"(,"text":")" + text +
                           R"(","sender":{"uid":"1000000001"}})");
  }

  // Must stay above chat_, which is made as its child; members are initialized in this order,
  // before the constructor's body uses them.
  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& chat_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

}  // namespace quorli
