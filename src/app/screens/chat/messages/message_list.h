#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "app/core/list/item_list.h"
#include "app/screens/chat/messages/message_painter.h"

namespace quorli {

// A list of chats or posts, the oldest first: the stored ones, then those in the outbox. Whatever
// comes and goes, the message that the user reads stays in place; at its end the list follows the
// newest one. A frame costs the same however long the list is.
class MessageList {
 public:
  virtual ~MessageList() = default;

  std::function<void(const MessageHit& hit)> on_tap;

  // Rebuilds the rows from the store and the outbox. Known rows keep their layout.
  void Refresh();
  // Measures all rows again, after the window or their content has changed.
  void LayOut();
  // Likewise, but each row only when it is in view.
  void LayOutInView() { ++changes_; }
  // Call with a function that changes the size of the list's panel.
  void Resize(const std::function<void()>& resize);
  virtual void Update(float seconds);
  // Shows the whole of a long text, which grows downwards.
  void Expand(MessageItem& row);
  // Shows what a menu is for while it is open: the message, or one of its pictures.
  void Mark(MessageHit hit) { marked_ = std::move(hit); }

  // --- Finding ---
  static MessageItem& Cast(const RefPtr<ListItem>& item) {
    return static_cast<MessageItem&>(*item);
  }
  bool IsEmpty() const { return list_.items().empty(); }
  // Whether only those who have paid may read it.
  virtual bool IsLocked(const MessageRecord& record) const = 0;
  // Each as a MessageItem&.
  auto items() const { return list_.items() | std::views::transform(&MessageList::Cast); }
  auto GetItemsInView() const {
    return list_.GetItemsInView() | std::views::transform(&MessageList::Cast);
  }
  // Returns the row with that id, or the row that has such a part. Null when there is none.
  MessageItem* Find(const std::string& id) const;
  // The newest stored message whose words can be read to their end, if there is room for them. Null
  // when there is none.
  const MessageItem* GetLastInView() const;
  // Whether its words can be read there, or without any its picture. Of what fills more than half
  // the view, the beginning is enough.
  bool IsReadable(const MessageItem& row) const;
  // Whether others have written nothing after that message that begins above the view.
  bool IsReadOnFrom(const std::string& id) const;
  MessageHit HitTest(Point point) const;
  // See ItemList::FollowAim.
  std::optional<Point> FollowAim(Point point) const { return list_.FollowAim(point); }
  // See ItemList::EnterByKey.
  bool EnterByKey() { return list_.EnterByKey(); }
  // Where a message was tapped, in the window.
  Point pointer() const { return list_.pointer(); }
  // During on_tap.
  bool IsTappedByKey() const { return list_.IsTappedByKey(); }
  // In the window.
  Rect GetPlace(const MessageItem& item) const { return list_.GetPlace(item); }

  // --- Moving ---
  enum class Motion { kJump, kScroll };
  bool IsAtTop() const;
  bool IsAtEnd() const;
  // Whether what comes next has yet to be fetched.
  bool IsAtGap() const;
  // Less than a page away from what is listed.
  bool IsNearTop() const;
  bool IsNearEnd() const;
  // Also while it scrolls there, or will after a press.
  bool FollowsEnd() const { return is_going_to_end_ || goes_on_to_end_ || IsAtEnd(); }
  // Whether it stands where it last followed others to, and the user has seen all that they wrote.
  // Then it goes on to what they write next.
  bool HasSeenNews() const;
  // Whether it scrolls somewhere by itself, past what nobody can read meanwhile. When it only
  // follows others, the last page can be read.
  bool IsOnItsWay() const;
  // Whether nothing moves it.
  bool IsAtRest() const;
  void ShowEnd(Motion motion);
  // Leads to the message, which then stays in its place.
  virtual void Show(MessageItem& item, Motion motion);

 protected:
  MessageList(KW_Project& project, UI_ScrollCtrl& scroll, std::unique_ptr<MessagePainter> painter);

  // Calls Add for every stored message, and then AddOutgoing.
  virtual void FillItems() = 0;
  virtual RefPtr<MessageItem> MakeItem(const MessageRecord& record,
                                       RefPtr<OutgoingMessage> outgoing);
  // Whether a message that names a root is shown inside it. Otherwise it gets a row of its own.
  virtual bool IsShownInside(const MessageItem& part, const MessageItem& root) const;
  // Called for each row as it is added, before it is measured.
  virtual void OnRowAdded(MessageItem& row, const MessageItem* previous) {}
  // Where the list is scrolled to show that message.
  virtual int GetPositionFor(const MessageItem& row) const;
  // Where the list opens, if not at its end: a scroll position.
  virtual std::optional<int> GetStartPosition() const { return std::nullopt; }
  // Whether the list ends with the newest message, and not at a gap.
  virtual bool EndsAtNewest() const { return true; }
  // The first message that the user hasn't had in view yet. The list doesn't follow others past it.
  virtual const MessageItem* GetFirstUnseen() const { return nullptr; }
  // Whether that position is sought again when the list changes.
  virtual bool SeeksStartOn() const { return !IsAtEnd(); }
  // Whether it goes on from its end to what others add there.
  virtual bool FollowsOthers() const { return true; }

  void Add(const MessageRecord& record, const RefPtr<OutgoingMessage>& outgoing = nullptr);
  void AddOutgoing(const OutboxAddress& address);
  // Like Refresh when only the end has changed: drops the unsent messages, and lets `add` call Add
  // for the new ones and then AddOutgoing.
  void Append(const std::function<void()>& add);
  void Clear();
  // Shows the start position as soon as there is one, and holds it until the user moves on.
  void SeekStart(bool seeks) { seeks_start_ = seeks; }

  MessagePainter& painter() const { return *painter_; }
  ItemList& list() { return list_; }
  const ItemList& list() const { return list_; }
  KW_Control& panel() const { return panel_; }
  // Whether the user drags the list, or it goes somewhere by itself.
  bool IsScrolling() const;

 private:
  // What the user sees, taken before the list changes.
  struct Anchor {
    int position = 0;  // a shorter list may no longer have it
    bool follows_end = false;
    bool has_seen_news = false;
    // With their distance from the top. The first that is still there stays in its place: what the
    // keys have chosen, or Show has led to, or else the uppermost text.
    std::vector<std::pair<RefPtr<ListItem>, int>> rows = {};
  };

  std::vector<MessageArea> GetAreas(MessageItem& row) const {
    return painter_->GetAreas(row, list_.GetPlace(row));
  }
  std::vector<ItemList::Stop> GetStops(MessageItem& row) const;
  MessageHit GetHitByKey(MessageItem& row, int part) const;

  MessageItem* FindRoot(const MessageItem& part) const;
  void DropOutgoing();
  void MarkChanged(const MessageItem& row);
  size_t GetIndex(const MessageItem& row) const;

  Anchor GetAnchor() const;
  // Places the rows from that index on, and scrolls to where the user was.
  void Place(size_t first, const Anchor& anchor, Motion motion_to_end);
  int GetPositionForNews(const MessageItem& first) const;
  void Restore(const Anchor& anchor);
  bool IsListed(const ListItem& row) const;
  void Measure(MessageItem& row);
  void LoadPictures();
  void Animate();
  void MoveTo(int value, Motion motion);
  bool HasScrollTarget() const;

  KW_Control& panel_;
  KW_Scrollbar& bar_;
  UI_ScrollCtrl& scroll_;
  ItemList list_;
  const std::unique_ptr<MessagePainter> painter_;

  std::unordered_map<std::string, MessageItem*> rows_by_id_;  // parts lead to their row
  std::vector<MessageItem*> rows_with_unsent_parts_;
  // While the list is filled: the items that can be used again, and the first row that has changed.
  std::unordered_map<const ContentData*, RefPtr<MessageItem>> reusable_;
  size_t first_changed_ = 0;
  int changes_ = 0;  // of what rows show

  std::vector<RefPtr<ListItem>> animated_;  // the rows that were in view in the last frame
  MessageHit marked_;
  bool seeks_start_ = false;
  int placed_at_ = 0;  // the scroll position after the last change that the user didn't make
  bool is_going_to_end_ = false;
  bool goes_on_to_end_ = false;     // when the press that holds it up has ended
  bool is_sent_to_end_ = false;     // likewise, but not to follow others
  RefPtr<const MessageItem> news_;  // to which the list has followed others
  int news_distance_ = 0;           // of its text from the top
  RefPtr<MessageItem> looked_up_;   // see Show
  bool is_going_to_looked_up_ = false;
};

}  // namespace quorli
