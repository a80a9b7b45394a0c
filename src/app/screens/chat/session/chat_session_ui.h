#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/screen/custom_ui.h"
#include "app/screens/chat/members/private_room.h"

namespace quorli {

class Conversation;
class MessageList;
class Schedule;
class SessionPart;
struct ChatMessageDraft;
struct MessageHit;

// The messages of one room, or the posts of a BoardUI. The screen itself only knows which that is:
// everything else is done by its parts (SessionPart).
//
//   chat_->SetChannel(channel);
//   chat_->SetChatSession(room);
//   SlideOutTo(*chat_);
class ChatSessionUI : public CustomUI {
 public:
  // Which of a channel's rooms it opens when it is shown without one.
  explicit ChatSessionUI(SessionType kind);
  ~ChatSessionUI() override;

  // Another channel has other rooms, so the room is dropped.
  void SetChannel(RefPtr<Channel> channel);
  void SetChatSession(RefPtr<ChatSession> session);
  // Brings a message into view, or the end for an empty id: at once with `jump`, or by scrolling.
  void ShowChat(const std::string& id, bool jump);
  // Sends it here, also while the screen is hidden.
  void ShareDraft(const ChatMessageDraft& draft);
  // Returns a function that does the same after the user has left for another room.
  std::function<void(const ChatMessageDraft&)> GetLateSender() const;
  // See PrivateRoom::Open.
  bool OpenNestedSession(const RefPtr<Channel>& channel, const RefPtr<ChatSession>& session,
                         const RefPtr<Post>& post = nullptr);

  // --- For the parts ---
  bool is_board() const { return is_board_; }
  SessionType kind() const { return kind_; }
  const RefPtr<Channel>& channel() const { return channel_; }
  const RefPtr<ChatSession>& session() const { return session_; }
  // For Conversation::FindSubject.
  void TakeFoundSession(RefPtr<ChatSession> session) { session_ = std::move(session); }
  // The first part.
  Conversation& conversation() const;
  MessageList& list() const;
  PrivateRoom& private_room() { return private_room_; }
  const std::vector<std::unique_ptr<SessionPart>>& parts() const { return parts_; }

  template <typename Part>
  void AddPart() {
    parts_.push_back(std::make_unique<Part>(*this));
  }
  // Null when the screen has none.
  template <typename Part>
  Part* FindPart() const {
    for (const auto& part : parts_) {
      if (auto* const found = dynamic_cast<Part*>(part.get())) return found;
    }
    return nullptr;
  }

  // Whether the user has to pay before they may read and write here.
  bool IsContentLocked() const;
  bool IsManagerSignedIn() const;
  // Null unless it is the room of a class.
  RefPtr<Schedule> FindScheduleOfSession() const;
  // Shares the page between the parts' bars and the list.
  void FitToPage();

  const char* GetClassName() const override { return "ChatSessionUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;

 protected:
  ChatSessionUI();  // a board

 private:
  void ResetParts();
  void OpenParts();
  void OnTap(const MessageHit& hit);

  const bool is_board_ = false;
  const SessionType kind_ = SessionType::kChannelRoom;
  RefPtr<Channel> channel_;
  RefPtr<ChatSession> session_;
  PrivateRoom private_room_{*this};
  std::vector<std::unique_ptr<SessionPart>> parts_;
};

// The posts of the channel, or of all the user's channels while none is set.
class BoardUI final : public ChatSessionUI {};

}  // namespace quorli
