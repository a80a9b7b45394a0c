#include "app/main/desktop_news.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/one_line.h"
#include "app/core/screen/find_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/room_item.h"
#include "app/screens/notifications/notification_actions.h"
#include "app/screens/screen_routes.h"
#include "kit/base/date_time.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/app_notification.h"
#include "platform/main_window.h"
#include "platform/registry_key.h"
#include "platform/web_view_dialog.h"
#include "texts/notifications.h"

namespace quorli {
namespace {

// Of the desktop's notifications.
enum Id {
  kFirstReminder = 5,
  kLastReminder = kFirstReminder + Reminder::kMaxCount - 1,
  kNotifications,
  kFirstRoom
};

constexpr float kSecondsBetweenLooks = 1;  // what comes in a rush is told once
constexpr const char* kToldReminders = "told_reminders";

// One that has come isn't told again in other words.
bool IsSame(const Reminder& a, const Reminder& b) {
  return a.schedule_id == b.schedule_id && SecondsBetween(a.time, b.time) == 0 &&
         (a.text == b.text || !IsEarlier(LocalTimeNow(), a.time));
}

bool IsWindowActive() { return !GetMainWindow() || GetMainWindow()->IsActive(); }

bool IsInFront(const ChatSession& room) {
  return IsWindowActive() && std::ranges::any_of(GetUIManager()->screens(), [&](const UI* screen) {
           const auto* const chat = dynamic_cast<const ChatSessionUI*>(screen);
           return chat && chat->IsVisible() && chat->session() == &room;
         });
}

bool HasOwnWordsLast(const ChatSession& room) {
  const RefPtr<Chat> last = room.chat_list.At(room.chat_list.size() - 1);
  return last && last->seq == room.last_chat_seq && last->sender->uid == GetGameCenter()->GetUid();
}

std::string DescribeNews(const RefPtr<ChatSession>& room, int known_unread) {
  if (room->unread_count <= known_unread || room->is_hidden) return "";
  const RefPtr<RoomItem> item = MakeRoomItem(room, /*is_among_all=*/true);
  if (!item || !item->channel->notif_status || item->CountUnread() == 0) return "";
  const int count = room->unread_count - known_unread;
  const auto kind = item->IsWithPerson() ? Text::NamedMember
                    : item->IsClass()    ? Text::NamedClass
                                         : Text::NamedCommunity;
  const std::string name = GetText(kind, MakeLine(item->title));
  std::string text = MakeLine(item->GetLastText());
  // Anybody's words would look like the community's own.
  if (!item->IsWithPerson() && !item->IsClass()) {
    const RefPtr<Chat> last = room->FindLastShownChat();
    if (!last) {
      text = "";
    } else if (last->sender->uid != room->channel_id) {
      text = GetText(Text::NamedMember, MakeLine(last->sender->name)) + "：" + text;
    }
  }
  return (count == 1 ? name : GetText(Text::NewMessagesInRoom, name, count)) + "\n" + text;
}

// What the user has begun to write isn't lost to a click elsewhere.
void LeaveScreen(std::function<void()> leave) {
  CustomUI* const form = FindUnsavedForm(*GetUIManager());
  form ? form->Discard([leave = std::move(leave)] { LeaveScreen(leave); }) : leave();
}

}  // namespace

DesktopNews::DesktopNews() : next_room_(kFirstRoom) {
  AppNotification::GetInstance().on_notification_clicked = [this](int id) { Open(id); };
  int id = kFirstReminder;
  for (const std::string& told :
       SplitText(RegistryKey().ReadText(kToldReminders).value_or(""), ',')) {
    const size_t blank = told.find(' ');
    Reminder& reminder = reminders_[id++];
    reminder.schedule_id = told.substr(0, blank);
    ReadDateTime(told.substr(blank + 1), &reminder.time);
  }
}

// The next start doesn't remind of the same again.
DesktopNews::~DesktopNews() {
  AppNotification::GetInstance().on_notification_clicked = nullptr;
  std::vector<std::string> told;
  for (const auto& [id, reminder] : reminders_) {
    if (IsEarlier(LocalTimeNow(), reminder.time)) continue;
    told.push_back(reminder.schedule_id + " " + WriteDateTime(reminder.time));
  }
  RegistryKey().WriteText(kToldReminders, JoinText(told, ','));
}

// One that has come stays where it is: the user may not have seen it yet.
void DesktopNews::SetReminders(const std::vector<Reminder>& reminders) {
  AppNotification& computer = AppNotification::GetInstance();
  const std::tm now = LocalTimeNow();
  std::erase_if(reminders_, [&](const auto& known) {
    const auto& [id, reminder] = known;
    const auto is_it = [&](const Reminder& other) { return IsSame(reminder, other); };
    if (!IsEarlier(now, reminder.time) || std::ranges::any_of(reminders, is_it)) return false;
    computer.CancelNotification(id);
    return true;
  });
  for (const Reminder& reminder : reminders) {
    const auto is_it = [&](const auto& known) { return IsSame(known.second, reminder); };
    if (std::ranges::any_of(reminders_, is_it)) continue;
    int id = kFirstReminder;
    while (id < kLastReminder && reminders_.contains(id)) ++id;
    if (reminders_.contains(id)) {
      id = std::ranges::min_element(reminders_, IsEarlier, [](const auto& known) {
             return known.second.time;
           })->first;
    }
    reminders_[id] = reminder;
    computer.ScheduleNotification(id, MakeLine(reminder.text), reminder.time);
  }
}

void DesktopNews::Update(float seconds) {
  if (IsWindowActive()) has_asked_for_attention_ = false;
  countdown_ -= seconds;
  if (countdown_ > 0) return;
  countdown_ = kSecondsBetweenLooks;

  GameCenter& store = *GetGameCenter();
  AppNotification::GetInstance().SetNotificationWishes(store.receive_push_notif,
                                                       store.play_notif_sound);
  if (store.GetUid() != uid_ || store.session_state() == SessionState::kSignedOut) Forget();
  if (!store.IsSignedIn()) return;
  uid_ = store.GetUid();
  if (room_list_ == Knowledge::kNone) Await(room_list_, getChatSessionList(store, nullptr));
  if (notification_list_ == Knowledge::kNone) {
    Await(notification_list_, RefreshNotifications(store));
  }
  if (room_list_ != Knowledge::kHere) return;
  FollowRooms();
  if (notification_list_ == Knowledge::kHere) FollowNotifications();
}

// The first answer says what is old.
void DesktopNews::Await(Knowledge& list, const CallHandle& call) {
  constexpr float kSecondsBetweenTries = 5;
  if (!call) return;
  list = Knowledge::kAwaited;
  call.Then([&list, this](const Reply& reply) {
    list = reply.ok() ? Knowledge::kHere : Knowledge::kNone;
    if (!reply.ok()) countdown_ = kSecondsBetweenTries;
  });
}

void DesktopNews::Forget() {
  while (!shown_.empty()) Show(shown_.begin()->first, "");
  rooms_.clear();
  notifications_.clear();
  knows_rooms_ = knows_notifications_ = false;
  room_list_ = notification_list_ = Knowledge::kNone;
}

// What was there at the start is no news. A room that comes later is: the user was let in.
void DesktopNews::FollowRooms() {
  const GCArray<ChatSession>& all = GetGameCenter()->chat_sessions;
  for (const RefPtr<ChatSession>& session : all) {
    const auto [place, is_new] = rooms_.try_emplace(session->id);
    Room& room = place->second;
    if (is_new) room.id = next_room_++;
    const bool is_old = is_new && !knows_rooms_;
    const bool is_known = is_old || IsInFront(*session) || HasOwnWordsLast(*session);
    const int unread = session->unread_count;
    room.known_unread = is_known ? unread : std::min(room.known_unread, unread);
    const std::string news = DescribeNews(session, room.known_unread);
    const bool lacks_words = news.ends_with('\n');
    const int last = session->last_chat_seq;
    if (lacks_words && std::exchange(room.fetched_seq, last) != last) {
      getChatList(*GetGameCenter(), *session, {});
    }
    if (!lacks_words || !session->chat_list.IsPending()) Show(room.id, news);
    const RefPtr<Chat> newest = session->chat_list.At(session->chat_list.size() - 1);
    if (newest && shown_.contains(room.id)) room.told_id = newest->id;
  }
  knows_rooms_ = true;
  if (rooms_.size() == all.size()) return;
  std::erase_if(rooms_, [&](const auto& room) {
    if (all.FindById(room.first)) return false;
    Show(room.second.id, "");
    return true;
  });
}

bool DesktopNews::IsNew(const Notification& notification) const {
  return notification.status == NotificationStatus::kUnread &&
         notification.id > last_known_notification_;
}

// Whether the user has read what it is about, or has heard of it by the room's own news.
bool DesktopNews::IsKnown(const Notification& notification) {
  const RefPtr<ChatSession> session = FindRoomOf(notification);
  if (!session) return false;
  const std::string& id = notification.content_id;
  Room& room = rooms_.at(session->id);
  const bool is_about_to_tell =
      room.fetched_seq == session->last_chat_seq && session->chat_list.IsPending();
  if (is_about_to_tell || shown_.contains(room.id)) room.told_id = std::max(room.told_id, id);
  return id <= std::max(session->last_read_chat, room.told_id);
}

// Of the first new message there that names or quotes the user. Null when none does.
RefPtr<Notification> DesktopNews::FindMention(const ChatSession& room) const {
  RefPtr<Notification> first;
  for (const RefPtr<Notification>& notification : GetGameCenter()->notifications) {
    if (!IsNew(*notification) || FindRoomOf(*notification).get() != &room) continue;
    if (!first || notification->content_id < first->content_id) first = notification;
  }
  return first;
}

void DesktopNews::FollowNotifications() {
  const GCArray<Notification>& all = GetGameCenter()->notifications;
  if (!std::exchange(knows_notifications_, true)) {
    last_known_notification_.clear();
    for (const auto& known : all) {
      last_known_notification_ = std::max(last_known_notification_, known->id);
    }
  }
  notifications_.clear();
  for (const RefPtr<Notification>& notification : all) {
    if (IsNew(*notification) && !IsKnown(*notification)) notifications_.push_back(notification);
  }
  if (notifications_.empty()) return Show(kNotifications, "");
  const Notification& newest =
      **std::ranges::max_element(notifications_, {}, [](const auto& one) { return one->id; });
  // Without a sender, the program itself says it.
  std::string name = MakeLine(newest.name);
  if (newest.IsFromPerson() && !newest.sender_id.empty()) {
    name = GetText(Text::NamedMember, name);
  } else if (!newest.IsFromPerson() && !newest.channel_id.empty()) {
    name = GetText(Text::NamedCommunity, name);
  }
  const std::string text = MakeLine(newest.text);
  const int count = static_cast<int>(notifications_.size());
  Show(kNotifications, count == 1
                           ? name + "\n" + text
                           : GetText(Text::NewNotifications, count) + "\n" + name + " " + text);
}

void DesktopNews::Show(int id, const std::string& text) {
  AppNotification& computer = AppNotification::GetInstance();
  const auto shown = shown_.find(id);
  if (text.empty()) {
    if (shown == shown_.end()) return;
    shown_.erase(shown);
    computer.CancelNotification(id);
    return;
  }
  if (shown != shown_.end() && shown->second == text) return;
  shown_[id] = text;
  if (!GetGameCenter()->receive_push_notif) return;
  computer.ScheduleNotification(id, text, LocalTimeNow());
  const bool is_away = !IsWindowActive();
  if (is_away && !std::exchange(has_asked_for_attention_, true)) GetMainWindow()->AskForAttention();
}

void DesktopNews::Open(int id) {
  if (MainWindow* const window = GetMainWindow()) window->Raise();
  if (!MainFrameUI::Get()) return;
  WebViewDialog::GetInstance().Close();
  if (const auto reminder = reminders_.find(id); reminder != reminders_.end()) {
    return LeaveScreen([id = reminder->second.schedule_id] { OpenClass(id); });
  }
  if (id == kNotifications) {
    return LeaveScreen([news = notifications_] { OpenNotifications(news); });
  }
  const auto room =
      std::ranges::find(rooms_, id, [](const auto& known) { return known.second.id; });
  if (room == rooms_.end()) return;
  const RefPtr<ChatSession> session = GetGameCenter()->chat_sessions.FindById(room->first);
  if (!session) return;
  const RefPtr<Notification> mention = FindMention(*session);
  LeaveScreen([=] { mention ? OpenNotifications({mention}) : OpenChatRoom(session); });
}

}  // namespace quorli
