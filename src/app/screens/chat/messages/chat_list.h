#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/core/list/item_list.h"
#include "app/screens/chat/messages/chat_item.h"
#include "app/screens/chat/messages/chat_painter.h"

namespace quorli {

// The messages of one room, the oldest first: what the store has, and what is still on its way.
// Whatever comes and goes, the message that the user reads stays where it is; at the end the list
// follows the newest one.
class ChatList {
 public:
  ChatList(KW_Project& project, UI_ScrollCtrl& scroll);

  std::function<void(ChatItem& item, const ChatPainter::Hit& hit)> on_tap;

  // The user begins to read. There may be none.
  void Open(RefPtr<ChatSession> session);
  // Takes in what the store and the outbox have now.
  void Refresh();
  // After something has changed its size.
  void LayOut();
  void Update(float seconds);
  // What covers the lower end of the list.
  void SetFooter(int height) { list_.SetFooter(height); }
  // One message looks pressed as long as its menu is open.
  void Mark(RefPtr<ChatItem> item) { marked_ = std::move(item); }

  bool IsEmpty() const { return list_.items().empty(); }
  ChatItem* Find(std::string_view id) const;
  // The one that was written last of all that can be seen; null when there is none.
  const ChatItem* GetLastInSight() const;
  struct Touched {
    RefPtr<ChatItem> item;
    ChatPainter::Hit hit;
  };
  Touched HitTest(Point point) const;

  // --- Moving ---
  enum class Way { kJump, kScroll };
  bool IsAtEnd() const;
  void ShowEnd(Way way);
  // In the middle of what can be seen.
  void Show(const ChatItem& item, Way way);

 private:
  static ChatItem& Cast(ListItem& item) { return static_cast<ChatItem&>(item); }
  ChatItem& item(size_t index) const { return Cast(*list_.items()[index]); }
  size_t size() const { return list_.items().size(); }

  void FillItems();
  ChatItem* FindRoot(const ChatItem& part) const;
  void SetLines();
  bool IsInSight(const ListItem& item) const;
  // Where the messages stand that must not move while the list changes.
  using Places = std::vector<std::pair<RefPtr<ListItem>, int>>;
  Places GetPlacesInSight() const;
  void LayOut(const Places& before, bool was_at_end, Way way_to_end);
  void StayAt(const Places& before);
  bool ShowFirstUnread();
  void LoadPictures();
  void DrawDayOnTop() const;
  void GoToEnd(Way way);
  void MoveTo(int value, Way way);
  bool FollowsEnd() const { return is_going_to_end_ || IsAtEnd(); }

  KW_Control& panel_;
  KW_Scrollbar& bar_;
  UI_ScrollCtrl& scroll_;
  ItemList list_;
  ChatPainter painter_;

  RefPtr<ChatSession> session_;
  RefPtr<ChatItem> marked_;
  // How far the user had read when the room was opened with something new in it. The line above
  // the new messages stays until it is opened again.
  std::optional<std::string> read_before_;
  bool is_at_start_ = false;      // the first new message is shown until the user moves on
  bool is_going_to_end_ = false;  // by itself
};

}  // namespace quorli
