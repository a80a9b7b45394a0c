#pragma once

#include <memory>
#include <string>
#include <utility>

#include "app/core/list/no_data_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

struct Page;

// The part that owns the list: a room or a board. This base fetches older pages, finds a message
// that isn't loaded yet, moves the read mark, and says why the list is empty.
class Conversation : public SessionPart {
 public:
  MessageList& list() const { return *list_; }
  // Fetches what isn't loaded yet first; on a hidden screen that waits until it is opened. An empty
  // id is the end.
  virtual void Show(const std::string& id, MessageList::Motion motion);
  // Leads to what the user should read next, or else to the end.
  virtual void ShowNext() { Show("", MessageList::Motion::kScroll); }
  // Whether there is something below that they haven't seen yet.
  virtual bool HasNewsBelow() const { return false; }
  virtual void FetchNews() = 0;
  // Those before the oldest that is listed, unless they have been asked for.
  void FetchOlder();

  // Before the parts are opened: lets the screen find what it shows, if it wasn't told.
  virtual void FindSubject() {}
  virtual std::string GetTitle() const = 0;
  virtual void Send(const ChatMessageDraft& draft) = 0;
  virtual std::string GetPinnedId() const = 0;
  // An empty record pins none.
  virtual CallHandle Pin(const MessageRecord& record) = 0;

  // An override opens its list first, and then calls this.
  void OnOpened() override;
  void Reset() override;

 protected:
  Conversation(ChatSessionUI& screen, std::unique_ptr<MessageList> list);

  // `is_jump` when the page leads to a certain message.
  virtual CallHandle Fetch(const Page& page, bool is_jump) = 0;
  // All that were asked for are here, or the last of them doesn't come.
  virtual void OnPagesAwaited(bool have_come) {}
  // Of those that are listed; empty when there are none.
  virtual std::string GetOldestId() const = 0;
  // Null while the message isn't loaded.
  virtual MessageItem* Find(const std::string& id) { return list_->Find(id); }
  // Takes a step towards a message that isn't loaded. Returns false when there is none left.
  virtual bool FetchTarget(const std::string& id) = 0;
  // Called every frame while the line works and nothing is awaited.
  virtual void FetchMissing() {}
  virtual NoDataMessage ExplainEmptiness() const = 0;
  // Called every frame in which the user can read the list, with the newest message in view.
  virtual void MarkReadUpTo(const std::string& id, float seconds) = 0;

  void FetchPage(const Page& page, bool is_jump = false);
  // Returns false when the same was asked for last. What got no answer may be asked for again.
  bool AskOnce(const std::string& what) { return std::exchange(asked_, what) != what; }
  // Whether the last try has got no answer; the next comes by itself.
  bool is_offline() const { return news_ == News::kFailed; }
  // Since a page was asked for, or has arrived.
  float seconds_waited() const { return seconds_waited_; }
  // Where the user is led to; empty when they look around by themselves.
  const std::string& target_id() const { return target_id_; }

 private:
  enum class News { kAwaited, kHere, kFailed };

  void Update(float seconds);
  void MarkSeen();
  void ShowNoData();
  void SeekTarget();

  const std::unique_ptr<MessageList> list_;
  KW_Control& spinner_;
  LazyScreen<NoDataUI> no_data_;
  NoDataMessage shown_message_;

  News news_ = News::kAwaited;
  int awaited_pages_ = 0;
  float seconds_waited_ = 0;
  // The oldest message when older ones were asked for. It stays that where the room begins.
  std::string asked_;
  std::string target_id_;  // to be shown as soon as it is loaded
  MessageList::Motion target_motion_ = MessageList::Motion::kJump;
};

}  // namespace quorli
