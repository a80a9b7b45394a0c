#pragma once

#include <map>
#include <string>
#include <vector>

#include "app/backend/api_client.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"

namespace quorli {

// Tells the user on the desktop of what they don't see in the program: what is said in rooms that
// aren't in front, new notifications, and classes that begin or end soon. It follows the store, so
// what was read, here or elsewhere, goes away by itself.
class DesktopNews {
 public:
  DesktopNews();
  ~DesktopNews();

  // They take the place of all that were set before and are still to come.
  void SetReminders(const std::vector<Reminder>& reminders);
  // Once a frame.
  void Update(float seconds);

 private:
  struct Room {
    int id = 0;            // of its notification
    int known_unread = 0;  // of the unread messages, those that are no news
    int fetched_seq = 0;   // the last message for whose words the server was asked
    std::string told_id;   // of the last message that its notification has told of
  };

  // How much is known of one of the store's lists.
  enum class Knowledge { kNone, kAwaited, kHere };

  void Forget();
  void Await(Knowledge& list, const CallHandle& call);
  void FollowRooms();
  void FollowNotifications();
  bool IsNew(const Notification& notification) const;
  bool IsKnown(const Notification& notification);
  RefPtr<Notification> FindMention(const ChatSession& room) const;
  // An empty text takes back what is shown.
  void Show(int id, const std::string& text);
  void Open(int id);

  float countdown_ = 0;
  bool has_asked_for_attention_ = false;  // since the user left the window
  std::string uid_;                       // whose news these are
  std::map<int, Reminder> reminders_;
  std::map<std::string, Room> rooms_;
  int next_room_;
  Knowledge room_list_ = Knowledge::kNone;
  bool knows_rooms_ = false;
  std::vector<RefPtr<Notification>> notifications_;  // the new ones
  std::string last_known_notification_;
  Knowledge notification_list_ = Knowledge::kNone;
  bool knows_notifications_ = false;
  std::map<int, std::string> shown_;
};

}  // namespace quorli
