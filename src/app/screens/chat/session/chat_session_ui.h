#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/dialogs/send_report_ui.h"
#include "app/core/list/no_data_ui.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_input_ui.h"
#include "app/screens/chat/compose/chat_quote_bar.h"
#include "app/screens/chat/messages/chat_list.h"
#include "app/screens/chat/session/pinned_chat_bar.h"
#include "app/screens/profile/profile_lite_ui.h"

namespace quorli {

// The messages of one room, and the bar to write the next one.
//
//   chat_->SetChannel(channel);
//   chat_->SetChatSession(room);
//   SlideOutTo(*chat_);
class ChatSessionUI final : public CustomUI {
 public:
  // Which of a channel's rooms it opens when it is shown without one.
  explicit ChatSessionUI(SessionType kind) : kind_(kind) {}

  // Another channel has other rooms: the room is then dropped.
  void SetChannel(RefPtr<Channel> channel);
  void SetChatSession(RefPtr<ChatSession> session);
  // Brings a message into view, or the end of the chat for an empty id. It jumps there, or scrolls.
  void ShowChat(const std::string& id, bool jump);

  const char* GetClassName() const override { return "ChatSessionUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override;
  void OnChildHidden(UI& child, DialogResult result) override;

 private:
  // What the server tells, and what the user wants. Whether it is dealt with.
  bool OnNews(const UIEvent& event);
  bool OnWish(const UIEvent& event);

  std::string GetTitle() const;
  void FindRoom();
  void OpenRoom();
  void SaveDraft();
  bool MayWrite() const;
  void UpdateInputBar();
  void FitToPage();

  // Asks for what the room has beyond the messages that are known.
  void AskForNews();
  void WaitForNews(float seconds);
  void ShowNoData();
  void AskForOlder();
  void MarkRead();
  void OnChatsChanged(const UIEvent& event);
  void SendDraft(const ChatMessageDraft& draft);

  void OnTap(ChatItem& item, const ChatPainter::Hit& hit);
  void AskForMember(const UserDataLite& sender);
  void ShowMember();
  void PlayOrStop(const ChatItem& item);
  void OpenLink(ChatItem& item, const std::string& link);
  void SetQuote(RefPtr<Chat> chat);

  // A menu for the message at a point. False when there is no message.
  bool ShowMenu(Point point);
  bool IsMenuOpen() const;
  void OnMenuChoice(int option);
  void Copy(const ChatList::Touched& touched);
  void Forward();
  void SendToChannels(const Chat& chat);

  const SessionType kind_;
  RefPtr<Channel> channel_;
  RefPtr<ChatSession> session_;
  std::unique_ptr<ChatList> list_;
  std::unique_ptr<ChatQuoteBar> quote_bar_;
  std::unique_ptr<PinnedChatBar> pinned_bar_;
  std::string awaited_chat_;  // to be shown once it has been fetched
  ChatList::Touched chosen_;  // what the menu is for
  bool has_played_ = false;   // a voice message
  enum class News { kAwaited, kHere, kFailed } news_ = News::kAwaited;
  float seconds_waited_ = 0;    // for them
  std::string pasted_picture_;  // until the user has said whether to send it

  KW_Control* down_panel_ = nullptr;
  KW_Control* loading_picture_ = nullptr;
  LazyScreen<ChatInputUI> input_{*this};
  LazyScreen<NoDataUI> no_data_{*this};
  LazyScreen<OptionListUI> channels_{*this};
  LazyScreen<ProfileLiteUI> member_card_{*this};
  LazyScreen<SendReportUI> report_{*this};
};

}  // namespace quorli
