#pragma once

#include <string>
#include <vector>

#include "app/backend/records/content.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class Channel;
class Chat;
class ChatSession;
class GameCenter;
class Schedule;

// Where a message goes. It holds ids, since the records may not be loaded yet after a restart.
struct OutboxAddress {
  // They take a Chat, a Post and a Material. The numbers are saved in the state document.
  enum class Kind { kRoom = 0, kBoard = 1, kMaterials = 3 };

  static OutboxAddress Of(const ChatSession& room);
  static OutboxAddress OfBoard(const Channel& channel);
  static OutboxAddress OfMaterials(const Schedule& schedule);

  // A new record of the address's kind, written by the user now.
  RefPtr<ContentData> MakeRecord() const;

  friend bool operator==(const OutboxAddress&, const OutboxAddress&) = default;

  Kind kind = Kind::kRoom;
  std::string channel_id = {};
  std::string id = {};  // of the room or the class
};

// A message, or one of its parts, as it is handed to the outbox.
struct OutboxEntry {
  RefPtr<ContentData> record;  // with an id, it replaces the stored one
  // Local files. Once uploaded they become the record's picture and its content.
  std::string picture_file = {};
  std::string file = {};
  std::vector<std::string> tagged_users = {};
  bool removes = false;             // the stored post with the record's id, instead of replacing it
  RefPtr<ContentData> opened = {};  // the post that the record changes, as the user has seen it
};

// A message that the user has sent and the server hasn't confirmed yet.
class OutgoingMessage : public RefCountable, public OutboxEntry {
 public:
  OutgoingMessage(OutboxAddress address, OutboxEntry entry, RefPtr<OutgoingMessage> root);

  bool HasFailed() const { return state_ == State::kFailed; }
  const Reply& failure() const { return failure_; }
  bool IsUploading() const { return state_ == State::kUploading; }
  int GetUploadProgress() const { return upload_ ? upload_->progress : 0; }

  const OutboxAddress address;
  const RefPtr<OutgoingMessage> root;  // of a part; it is sent first

 private:
  friend class Outbox;
  enum class State { kWaiting, kUploading, kSending, kFailed };

  bool HasFiles() const { return !picture_file.empty() || !file.empty(); }
  // A file that is gone or large isn't tried again by itself.
  bool NeedsUser() const;
  bool IsUnderWay() const { return state_ != State::kWaiting && state_ != State::kFailed; }
  bool IsWaitingForRoot() const { return root && record->id.empty() && record->root_id.empty(); }

  State state_ = State::kWaiting;
  double started_at_;  // by ClockSeconds; until it starts, when it was written
  Reply failure_;      // of the last try
  RefPtr<UploadState> upload_;
  CallHandle outcome_;  // shared with its parts
  std::string key_;     // under which it is sent, also when it is sent again
};

// Uploads and sends what the user has written, whichever screen is shown. Messages to one address
// go one after the other, so that they arrive in order; only in a room, a text doesn't wait long
// for files. They stay until the server has them or the user cancels them, also over a restart.
// Each keeps the key under which it is sent, so nothing is there twice. What arrives although it
// was cancelled on its way is removed.
//
// Every change posts the "list changed" event of the address's kind, with value 1 and no data.
class Outbox {
 public:
  explicit Outbox(GameCenter& store) : store_(store) {}
  ~Outbox() { Clear(); }

  // The first entry is the message, the others are its parts. The handle is finished when all have
  // arrived, with the message's id as data, or when the first of them has failed.
  // An entry that replaces or removes something is held back until all before it have arrived.
  CallHandle Send(const OutboxAddress& address, std::vector<OutboxEntry> entries);
  // Both act on the message's unsent parts as well. The handle is like that of Send, and finished
  // when the message has arrived meanwhile.
  CallHandle Retry(OutgoingMessage& message);
  void Cancel(const OutgoingMessage& message);
  // What waits for a channel or a room that the user doesn't have any more doesn't count.
  bool IsEmpty() const;
  // Whether something goes out by itself, now or when the line is back. An empty id stands for all
  // channels.
  bool IsSending(const std::string& channel_id = {}) const;
  // The oldest first.
  const std::vector<RefPtr<OutgoingMessage>>& messages() const { return messages_; }
  // Those for one address. An empty channel id stands for all channels.
  std::vector<RefPtr<OutgoingMessage>> GetMessages(const OutboxAddress& address) const;
  void Clear();

  // --- For the store ---
  // Once a frame.
  void Update();
  // Sends again what got no answer, now or in an earlier run. Call it when the server is there
  // again, and has said which rooms the user has.
  void SendUnanswered();
  // Drops the messages that the fetched list has by now, although no answer said so. An empty
  // channel id stands for that of all boards.
  void TakeOutArrived(const OutboxAddress& fetched);
  void ReadNode(const DocNode& node);
  void WriteNode(DocNode& node) const;

 private:
  using State = OutgoingMessage::State;

  bool Contains(const OutgoingMessage& message) const;
  bool IsRoomGone(const OutboxAddress& address) const;
  bool HasPlace(const OutgoingMessage& message) const;
  bool IsSentAgain(const OutgoingMessage& message) const;
  std::vector<RefPtr<OutgoingMessage>> GetUnsentOfWhole(const OutgoingMessage& message) const;
  bool IsFirstOfWhole(const OutgoingMessage& message) const;
  bool IsHeldBack(const OutgoingMessage& message) const;
  template <class Visit>
  void VisitStored(const OutboxAddress& address, const Visit& visit) const;
  void Await(const CallHandle& call, OutgoingMessage& message, State state,
             void (Outbox::*handler)(OutgoingMessage&, const Reply&));
  CallHandle Remove(const OutboxAddress& from, const std::string& id);
  bool MayPass(const OutgoingMessage& message, const OutgoingMessage& other) const;
  bool MayStart(const OutgoingMessage& message) const;
  void SendNext(const OutboxAddress& address);
  void Start(OutgoingMessage& message);
  CallHandle Publish(OutgoingMessage& message);
  CallHandle PublishPost(OutgoingMessage& message, const RefPtr<Channel>& channel);
  void OnUploaded(OutgoingMessage& message, const Reply& reply);
  void OnSent(OutgoingMessage& message, const Reply& reply);
  void FollowUpPost(const OutgoingMessage& message, const std::string& id);
  void Deliver(OutgoingMessage& message, const std::string& id);
  void FollowUpChat(const OutgoingMessage& message, const std::string& id);
  void Fail(OutgoingMessage& message, const Reply& reply);

  GameCenter& store_;
  std::vector<RefPtr<OutgoingMessage>> messages_;
};

}  // namespace quorli
