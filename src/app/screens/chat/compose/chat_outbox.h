#pragma once

#include <string>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "kit/ui/screen/ui_event.h"

namespace quorli {

// A message that the user has sent and the server hasn't confirmed yet.
class OutgoingChat : public RefCountable {
 public:
  // What the user has written or picked, without its parts. The chat that it answers may be null.
  OutgoingChat(RefPtr<Channel> channel, RefPtr<ChatSession> session, const ChatMessageDraft& draft,
               RefPtr<Chat> answered);
  OutgoingChat(RefPtr<OutgoingChat> root, const ChatMessageDraft& part);
  // A message of another room, passed on.
  OutgoingChat(RefPtr<Channel> channel, RefPtr<ChatSession> session, const Chat& original);

  bool HasFailed() const { return state_ == State::kFailed; }
  // The room has it already, although the outbox hasn't heard so.
  bool IsStored() const { return request_ && !request_->user_text.empty(); }
  // Of its files; 100 when there are none.
  int GetUploadProgress() const;

  const RefPtr<Channel> channel;
  const RefPtr<ChatSession> session;
  const RefPtr<Chat> chat;          // as it will be in the room; it has no id
  const RefPtr<OutgoingChat> root;  // of what is a part; it goes first

 private:
  friend class ChatOutbox;
  enum class State { kWaiting, kUploading, kSending, kFailed, kChecking };

  bool IsUnderWay() const { return state_ != State::kWaiting && state_ != State::kFailed; }
  bool IsWaitingForRoot() const { return root && chat->root_id.empty(); }
  bool NeedsUpload() const { return !file_path_.empty() && !(upload_ && !upload_->failed); }
  Chat MakeMessage() const;
  RefPtr<Chat> FindDelivered() const;

  const std::string file_path_;
  std::vector<std::string> tagged_users_;
  State state_ = State::kWaiting;
  RefPtr<UploadState> upload_;
  RefPtr<HTTPRequest> request_;
  // It was sent, and no answer came. It may be one of the chats behind that id.
  bool is_in_doubt_ = false;
  std::string last_chat_id_;
};

// The messages on their way, of all rooms. They go on when the user leaves the room, stay until the
// server has them or the user gives them up, and are never said twice. In a room they go one after
// the other, so that they arrive as they were written.
class ChatOutbox {
 public:
  static ChatOutbox& Get();

  void Send(RefPtr<OutgoingChat> chat, const std::vector<ChatMessageDraft>& parts = {});
  void Retry(OutgoingChat& chat);
  void Cancel(const OutgoingChat& chat);
  // Of one room, the oldest first.
  std::vector<RefPtr<OutgoingChat>> GetChats(const ChatSession& session) const;
  // The user signs out.
  void Clear() { chats_.clear(); }

  // What became of them. All chat screens pass on what they hear, whether they are shown or not.
  void OnEvent(const UIEvent& event);

 private:
  void SendNext(const RefPtr<ChatSession>& session);
  void Start(OutgoingChat& chat);
  void OnUploaded(const UploadState& upload);
  void OnAnswered(const HTTPRequest& request, int64_t state);
  void Deliver(const OutgoingChat& chat, const std::string& id);
  void OnChatsChanged(const ChatSession& session, bool is_news);
  void Fail(OutgoingChat& chat);
  void Remove(const OutgoingChat& chat);

  std::vector<RefPtr<OutgoingChat>> chats_;
};

}  // namespace quorli
