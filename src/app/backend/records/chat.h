#pragma once

#include <cstdint>
#include <ctime>
#include <ranges>
#include <set>
#include <string>
#include <string_view>

#include "app/backend/records/content.h"
#include "app/backend/records/names.h"
#include "app/backend/records/record.h"
#include "app/backend/records/room_draft.h"
#include "app/backend/records/user.h"

namespace quorli {

class Chat : public Record<Chat, ContentData> {
 public:
  explicit Chat(std::string channel_id = "");
  Chat(const Chat& other);
  Chat& operator=(const Chat& other);
  ~Chat() override;

  bool IsHidden() const { return hidden || blocked; }
  void AfterRead(const DocNode& node);
  // Leaves only its place, since somebody has removed it. One of several pictures leaves theirs.
  void Empty();
  // Whether it is removed, and says so in its place.
  bool TellsOfRemoval() const { return hidden && !blocked && !text.empty(); }

  int32_t seq = 0;      // its place in the room, without gaps
  bool hidden = false;  // removed
  bool shared = false;  // stands in the share strip
  int32_t reported = 0;
  std::string display_text;  // one plain line for the list of rooms
  int32_t read_count = 0;    // members who have read it
  RefPtr<UserDataLite> sender = MakeRef<UserDataLite>();
  RefPtr<Post> reply_post;
  RefPtr<Chat> reply_chat;

  std::string channel_id;
  bool blocked = false;   // the user doesn't want to see it
  bool is_local = false;  // this client made it, and nobody else knows of it
  // Of the user's own: members whose known mark says that they have read it. The server may have
  // counted more.
  int32_t read_marks = 0;
};

// Before and behind all chats, where an id is expected.
inline constexpr char kStartOfRoom[] = "0";
inline constexpr char kEndOfRoom[] = "~";

// Whether chats are missing between two that follow each other in a list.
bool HasGapBetween(const Chat& earlier, const Chat& later);

// How far a member has read.
class UserLastChat : public Record<UserLastChat> {
 public:
  const std::string& identity() const { return user_id; }

  std::string user_id;
  std::string last_chat_id;
};

enum class SessionType : int32_t {
  kChannelRoom = 0,
  kOwnerRoom = 1,  // one member with the owner of the channel
  kScheduleRoom = 2,
};

// A chat room.
class ChatSession : public Record<ChatSession, ImageData> {
 public:
  const std::string& identity() const { return id; }

  // An answer may have left before the last chat came. What it says of an earlier one is skipped.
  void ReadNode(const DocNode& node, RecordScope scope = kAnswer);
  // Puts a new chat in its place. What the list of rooms shows follows the last one.
  void AddChat(RefPtr<Chat> chat);
  // A binary search, since rooms can be long. Returns null when there is none.
  RefPtr<Chat> FindChat(const std::string& chat_id) const;
  // Empties the chat with its parts, and where it is quoted. It keeps what the removal says of it,
  // a field "text". Returns null when it isn't loaded.
  RefPtr<Chat> RemoveChat(const std::string& chat_id, const DocNode& removal = {});
  // The one that the list of rooms shows: people whom the user has blocked don't speak there
  // either. Null when it isn't loaded.
  RefPtr<Chat> FindLastShownChat() const;
  // Call it when chats have changed: brings what the list of rooms shows up to date.
  void UpdateLastChat();
  void RecountUnread();
  // Takes over how many unread chats the server has counted: it also knows those that aren't
  // loaded.
  void TakeUnreadCount(const ChatSession& answered);
  // A member has read up to that chat.
  void SetUserLastChat(const std::string& user_id, const std::string& chat_id);
  // Counts for each of the user's own chats who has read it.
  void RecountReadCounts();
  // The user has seen everything up to that chat.
  void MarkReadUpTo(const std::string& chat_id);
  // The same, but the server knows it already: they have read it on another computer.
  void TakeReadMark(const std::string& chat_id, int32_t seq);
  // Whether the user has yet to see what somebody else says there.
  bool IsNew(const Chat& chat) const;
  // Whether there are such chats behind that one.
  bool HasNewsBehind(const Chat& chat) const;
  // Puts a chat into the share strip, or takes it out.
  void SetShared(const std::string& chat_id, bool shared);
  // The chat behind which the next ones are to be fetched: the last one, or the last before a gap.
  std::string GetChatIdBeforeGap() const;
  // Where those of `chat_list` begin that follow each other without a gap up to that chat, or to
  // the next one if it isn't loaded: an index.
  size_t FindStretch(const std::string& chat_id) const;
  // The chats after the last gap.
  auto GetNewestChats() const { return chat_list | std::views::drop(FindStretch(kEndOfRoom)); }
  // Whether the chats are loaded at which the user reads on.
  bool KnowsWhereToReadOn() const;
  // Drops all chats but those from one id to another. They are fetched again when they are needed.
  void DropOthers(const std::string& first, const std::string& last);
  void AfterRead(const DocNode& node);

  std::string id;
  std::string channel_id;
  std::string schedule_id;
  std::string creator;
  std::string name;
  SessionType type = SessionType::kChannelRoom;
  std::string last_read_chat;
  std::string last_chat_text;
  int32_t last_chat_seq = 0;
  std::tm last_chat_time{};
  int32_t unread_count = 0;
  int32_t last_read_seq = -1;  // negative while it is unknown
  std::string pinned_chat_id;
  bool is_pinned = false;
  bool is_hidden = false;
  bool is_muted = false;          // only managers may write
  bool is_deserted = false;       // a private room whose other end has left the channel
  bool is_over = false;           // a class that has ended
  bool was_missed = false;        // a class that had ended before the user came
  std::string last_editing_text;  // use GameCenter::GetDraft, which also knows earlier runs
  // Ascending by id. A gap in the numbers is one in the list: a long room is loaded in pieces.
  // Outdated while some of them may have been recalled or shared unheard.
  GCArray<Chat> chat_list;

  GCArray<Chat> shared_chats;
  GCArray<UserLastChat> last_reads;  // ascending by id
  std::tm last_reads_time{};         // when they were asked for
  float read_countdown = 0;   // seconds until the server may be told again how far the user is
  bool read_pending = false;  // it has yet to be told

 private:
  // When the server last counted the unread chats: the newest one then, and how many of them the
  // user doesn't get to see.
  int32_t counted_seq_ = 0;
  int32_t counted_unseen_ = 0;
  // The user has read on from one number to the other. Chats that aren't loaded there count as
  // unseen.
  void ForgetUnseen(int32_t from, int32_t to);
};

// An effect that plays while a word is written in a chat.
class ChatFxEvent : public Record<ChatFxEvent> {
 public:
  const std::string& identity() const { return id; }

  bool MatchesText(std::string_view text) const;
  bool IsActiveNow() const;

  std::string id;
  std::string name;
  std::tm start_time{};
  std::tm end_time{};
  float duration = 0;  // seconds
  std::string bg_image_path;
  std::string bg_color;  // hexadecimal, 0xAABBGGRR
  std::string fg_image_path;
  std::string fg_fx_name;  // a scene template
  std::set<std::string> keywords;
};

}  // namespace quorli
