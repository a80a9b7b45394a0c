#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "app/backend/api_client.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"

namespace quorli {

// Tells the user on the desktop of what they don't see in the program: what is said in rooms, new
// notifications, and classes that begin or end soon. Everything is told once, unless it was in
// view. It follows the store, so what was read, here or elsewhere, goes away by itself.
class DesktopNews {
 public:
  DesktopNews();
  ~DesktopNews();

  // They take the place of all that were set before and are still to come.
  void SetReminders(const std::vector<Reminder>& reminders);
  // Once a frame.
  void Update(float seconds);

 private:
  // What is shown on the desktop.
  struct Notice {
    std::function<bool()> is_new;  // what it says
    std::function<void()> open;
    std::function<void()> on_gone = {};  // has the rest told anew if that was taken back
  };
  struct Room {
    int notice = 0;        // the id of its notice
    int32_t told_seq = 0;  // nothing up to that message is to be told any more
    int32_t old_seq = 0;   // nor counted with what comes
  };
  // How much is known of one of the store's lists.
  enum class Knowledge { kNone, kAwaited, kHere };

  void Forget();
  void Await(Knowledge& list, const CallHandle& call);
  void FindOldNews();
  void FollowNotifications();
  void FollowRoom(const RefPtr<ChatSession>& session, Room& room);
  void FetchWords(ChatSession& session);
  void Tell(std::vector<RefPtr<Notification>> notifications);
  void Tell(int id, const std::string& text, Notice notice);
  void DropOldNotices();
  void Open(int id);

  float countdown_ = 0;
  bool has_asked_for_attention_ = false;  // since the user left the window
  std::string uid_;                       // whose news these are
  std::map<int, Reminder> reminders_;
  Knowledge room_list_ = Knowledge::kNone;
  Knowledge notification_list_ = Knowledge::kNone;
  bool has_found_old_news_ = false;
  std::map<std::string, Room> rooms_;
  std::string last_old_notification_;
  std::set<std::string> told_;  // later ones that need no telling, and what they are about
  std::map<int, Notice> notices_;
  int next_notice_;
};

}  // namespace quorli
