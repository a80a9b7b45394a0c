#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class SendReportUI;

// The menu of a message, and what it does to chats and posts alike. Other parts add their entries
// in AddMenuActions.
class MessageMenu final : public SessionPart {
 public:
  explicit MessageMenu(ChatSessionUI& screen);

  // --- For other menus too ---
  void CopyText(const MessageItem& item);
  void CopyPicture(const MessageItem& item);
  void Keep(const MessageRecord& record, bool with_parts);
  void Download(const MessageItem& item);
  void Delete(const MessageRecord& record, ScreenText question);
  void Hide(const MessageRecord& record, ScreenText question);
  void Report(const MessageRecord& record);
  // Makes copies of the message, for ChannelPicker. Its parts are its further pictures.
  static ChannelPicker::MakeMessage MakeCopier(const MessageItem& item, bool with_parts = true);
  ChannelPicker& channel_picker() { return channel_picker_; }

  bool OnTap(const MessageHit& hit) override;
  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;

 private:
  using Actions = ClipboardMenuUI::Actions;

  bool Show(const MessageHit& hit, Point point);
  Actions GetActions(const MessageHit& hit);
  void AddContentActions(const MessageHit& hit, Actions& actions);
  void AddChatActions(const MessageHit& hit, Actions& actions);
  void AwaitChange(const CallHandle& call, ScreenText done);

  ChannelPicker channel_picker_;
  LazyScreen<SendReportUI> report_;
};

}  // namespace quorli
