/*
 * Update is called each frame but works about once a second: it asks for the room and notification
 * lists, notes what was already there, withdraws notices that no longer hold, then tells of new
 * notifications and after them of new messages. Both kinds end in the Tell that takes an id, which
 * keeps a Notice with its callbacks in notices_; a click returns through Open with the same id.
 * The order matters, since notifications fill told_ before the rooms consult it. Reminders go
 * their own way: they are scheduled ahead with their time, and those already told are kept in
 * RegistryKey between runs.
 */
#include "app/main/desktop_news.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "app/core/one_line.h"
#include "app/core/screen/find_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/room_item.h"
#include "app/screens/screen_routes.h"
#include "app/screens/topics/topic_content_ui.h"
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
  // With n as Reminder::kMaxCount, reminders have the ids 5 to n + 4 and notices count up from n +
  // 5, so Open can tell them apart by the id alone.
  kFirstReminder = 5,
  kLastReminder = kFirstReminder + Reminder::kMaxCount - 1,
  kFirstNotice
};

constexpr float kSecondsBetweenLooks = 1;  // what comes in a rush is told once
constexpr float kSecondsBetweenTries = 5;
constexpr const char* kToldReminders = "told_reminders";

// One that has come isn't told again in other words.
bool IsSame(const Reminder& a, const Reminder& b) {
  // While the time is still ahead, a changed text makes it another reminder, so SetReminders
  // cancels the old one and schedules the new words.
  return a.schedule_id == b.schedule_id && SecondsBetween(a.time, b.time) == 0 &&
         (a.text == b.text || !IsEarlier(LocalTimeNow(), a.time));
}

// Without a main window this is true, so wherever it is false GetMainWindow() can be used without
// a check, as Tell does.
bool IsWindowActive() { return !GetMainWindow() || GetMainWindow()->IsActive(); }

template <class Screen>
bool IsInFront(const std::function<bool(const Screen& screen)>& shows_it) {
  return IsWindowActive() && std::ranges::any_of(GetUIManager()->screens(), [&](const UI* screen) {
           const auto* const shown = dynamic_cast<const Screen*>(screen);
           return shown && shown->IsVisible() && shows_it(*shown);
         });
}

bool IsInFront(const ChatSession& room) {
  return IsInFront<ChatSessionUI>([&](const auto& chat) { return chat.session() == &room; });
}

// Whether the user is where it leads, and may see it without being told.
bool IsInFront(const Notification& notification) {
  // A notification that belongs to a room is judged by the chat screen alone. Otherwise a code
  // such as "topic 42" is compared with the id of the topic on screen.
  const RefPtr<ChatSession> room = GetGameCenter()->FindRoomOf(notification);
  if (room) return IsInFront(*room);
  return IsInFront<TopicContentUI>([&](const auto& topic) {
    return topic.topic() && notification.redeem_code == "topic " + topic.topic()->id;
  });
}

// The list must not be empty. One message gives the name above its words; three give the line with
// the name and the number 3 above the words of the last.
std::string Describe(const RoomItem& room, const std::vector<RefPtr<Chat>>& news) {
  const auto kind = room.IsWithPerson() ? Text::NamedMember
                    : room.IsClass()    ? Text::NamedClass
                                        : Text::NamedCommunity;
  const std::string name = GetText(kind, MakeLine(room.title));
  const Chat& last = *news.back();
  std::string text = MakeLine(last.display_text);
  // Anybody's words would look like the community's own.
  if (!room.IsWithPerson() && last.sender->uid != last.channel_id) {
    text = GetText(Text::NamedMember, MakeLine(last.sender->name)) + "：" + text;
  }
  const int count = static_cast<int>(news.size());
  return (count == 1 ? name : GetText(Text::NewMessagesInRoom, name, count)) + "\n" + text;
}

std::string DescribeSender(const Notification& notification) {
  const std::string name = MakeLine(notification.name);
  // The kind is put before the name only where there is an id of a sender or channel to go with
  // it.
  if (notification.IsFromPerson() && !notification.sender_id.empty()) {
    return GetText(Text::NamedMember, name);
  }
  if (!notification.IsFromPerson() && !notification.channel_id.empty()) {
    return GetText(Text::NamedCommunity, name);
  }
  return name;  // the program itself says it
}

bool IsStillNew(const Notification& notification) {
  if (notification.status != NotificationStatus::kUnread) return false;
  if (GetGameCenter()->notifications.FindById(notification.id)) return true;
  // Of somebody's answers the server keeps only the latest notification, but the others may still
  // have to be seen.
  const RefPtr<ChatSession> room = GetGameCenter()->FindRoomOf(notification);
  // Without a room or without that message in it the answer is no, and DropOldNotices then
  // withdraws the notice.
  const RefPtr<Chat> chat = room ? room->FindChat(notification.content_id) : nullptr;
  return chat && room->IsNew(*chat);
}

// What the user has begun to write isn't lost to a click elsewhere.
void LeaveScreen(std::function<void()> leave) {
  // Each round deals with one form. The callback given to Discard starts over, so leave runs only
  // once no unsaved form is found.
  CustomUI* const form = FindUnsavedForm(*GetUIManager());
  form ? form->Discard([leave = std::move(leave)] { LeaveScreen(leave); }) : leave();
}

}  // namespace

DesktopNews::DesktopNews() : next_notice_(kFirstNotice) {
  // The callback holds this, which is why the destructor has to take it back.
  AppNotification::GetInstance().on_notification_clicked = [this](int id) { Open(id); };
  // Only the id and time of a told reminder are stored, not its text. IsSame still recognizes it,
  // because the text stops counting once the time has come.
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
    // Reminders still to come are not written down, or the next start would take them for told.
    if (IsEarlier(LocalTimeNow(), reminder.time)) continue;
    told.push_back(reminder.schedule_id + " " + WriteDateTime(reminder.time));
  }
  RegistryKey().WriteText(kToldReminders, JoinText(told, ','));
}

// One that has come stays where it is: the user may not have seen it yet.
void DesktopNews::SetReminders(const std::vector<Reminder>& reminders) {
  AppNotification& computer = AppNotification::GetInstance();
  const std::tm now = LocalTimeNow();
  // Dropping comes before adding, so that the ids of cancelled reminders are free for the new
  // ones.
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
    // The search stops at kLastReminder even if that id is taken. Then the reminder with the
    // earliest time gives up its id and its entry is overwritten.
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
  // This is set before the work because the steps below may replace it: 0 looks again on the next
  // frame, and a failed call waits 5 seconds.
  countdown_ = kSecondsBetweenLooks;

  GameCenter& store = *GetGameCenter();
  AppNotification::GetInstance().SetNotificationWishes(store.receive_push_notif,
                                                       store.play_notif_sound);
  // This must come before uid_ is renewed below, or the news of one user would be carried over to
  // the next.
  if (store.GetUid() != uid_ || store.session_state() == SessionState::kSignedOut) Forget();
  if (!store.IsSignedIn()) return;
  uid_ = store.GetUid();
  if (room_list_ == Knowledge::kNone) Await(room_list_, getChatSessionList(store, nullptr));
  if (notification_list_ == Knowledge::kNone) {
    Await(notification_list_, RefreshNotifications(store));
  }
  if (room_list_ != Knowledge::kHere || notification_list_ != Knowledge::kHere) return;
  // Somebody's words may come with a notification, which then tells of them.
  if (!store.notifications.IsFresh()) {
    countdown_ = 0;
    return;
  }
  if (!std::exchange(has_found_old_news_, true)) FindOldNews();
  // This must precede FollowRoom, which takes a missing notice as the sign to count afresh and
  // relies on the told_seq that on_gone may have set back.
  DropOldNotices();
  FollowNotifications();
  for (const RefPtr<ChatSession>& session : store.chat_sessions) {
    // One that comes later is new as a whole: the user was let in.
    const auto [place, is_new] =
        rooms_.try_emplace(session->id, Room{next_notice_, session->last_read_seq});
    // The id is used up only if the room was added. Its old_seq is still 0 here, but FollowRoom
    // sets it to told_seq at once, as no notice has that id yet.
    if (is_new) ++next_notice_;
    FollowRoom(session, place->second);
  }
}

void DesktopNews::Await(Knowledge& list, const CallHandle& call) {
  // Without a call the list stays at kNone, so the next look asks again.
  if (!call) return;
  list = Knowledge::kAwaited;
  // The callback keeps a reference to the list, so only a member such as room_list_ may be passed.
  // While it is kAwaited, Update sends no second request.
  call.Then([&list, this](const Reply& reply) {
    list = reply.ok() ? Knowledge::kHere : Knowledge::kNone;
    if (!reply.ok()) countdown_ = kSecondsBetweenTries;
  });
}

// next_notice_ is not reset, so a click on a notice from before can't open a later one with the
// same id.
void DesktopNews::Forget() {
  // on_gone is left out on purpose: the rooms it refers to are cleared as well.
  for (const auto& [id, notice] : notices_) AppNotification::GetInstance().CancelNotification(id);
  notices_.clear();
  rooms_.clear();
  told_.clear();
  last_old_notification_.clear();
  has_found_old_news_ = false;
  room_list_ = notification_list_ = Knowledge::kNone;
}

// What was there at the start is no news, but for what was said to the user alone since they were
// last here.
void DesktopNews::FindOldNews() {
  const GameCenter& store = *GetGameCenter();
  // If it isn't known since when the user was away, everything is old. With 10:00 as that time,
  // 9:59 is old and 10:00 is not.
  const auto is_old = [since = store.away_since()](const std::tm& time) {
    return !IsTimeSet(since) || IsEarlier(time, since);
  };
  for (const RefPtr<Notification>& notification : store.notifications) {
    if (!is_old(notification->create_time)) continue;
    last_old_notification_ = std::max(last_old_notification_, notification->id);
  }
  for (const RefPtr<ChatSession>& session : store.chat_sessions) {
    const bool is_news =
        session->type == SessionType::kOwnerRoom && !is_old(session->last_chat_time);
    // With 12 read and 15 as the last message, a kOwnerRoom with recent words starts at 12, so 13
    // to 15 can still be told. Any other room starts at 15.
    const int32_t old_seq = is_news ? session->last_read_seq : session->last_chat_seq;
    rooms_[session->id] = {next_notice_++, old_seq, old_seq};
  }
}

void DesktopNews::DropOldNotices() {
  std::erase_if(notices_, [](const auto& shown) {
    const auto& [id, notice] = shown;
    if (notice.is_new()) return false;
    AppNotification::GetInstance().CancelNotification(id);
    if (notice.on_gone) notice.on_gone();
    return true;
  });
}

void DesktopNews::FollowNotifications() {
  std::vector<RefPtr<Notification>> mentions;
  std::vector<RefPtr<Notification>> others;
  for (const RefPtr<Notification>& notification : GetGameCenter()->notifications) {
    if (notification->id <= last_old_notification_ || told_.contains(notification->id)) continue;
    const bool is_unread = notification->status == NotificationStatus::kUnread;
    if (is_unread && IsInFront(*notification)) continue;  // told once they have left without seeing
    // The content id is kept too, so that FollowRoom leaves out a message its notification has
    // dealt with.
    told_.insert({notification->id, notification->content_id});
    if (is_unread) (notification->IsMention() ? mentions : others).push_back(notification);
  }
  // The two groups are limited separately: 2 mentions and 5 others make two notices for the
  // mentions and a single one for the rest.
  Tell(mentions);
  Tell(others);
}

// Each in its own words. Of more than three, told as one, only the senders are named: a message may
// be removed while the others are still to be read.
void DesktopNews::Tell(std::vector<RefPtr<Notification>> notifications) {
  constexpr size_t kMostAtOnce = 3;
  std::ranges::sort(notifications, {}, [](const auto& one) { return one->id; });
  if (notifications.size() <= kMostAtOnce) {
    for (const RefPtr<Notification>& notification : notifications) {
      // The callbacks copy the RefPtr, so the record lives as long as the notice, even if the
      // store lets go of it.
      Tell(next_notice_++, DescribeSender(*notification) + "\n" + MakeLine(notification->text),
           {.is_new = [=] { return IsStillNew(*notification); },
            .open = [=] { OpenNotifications({notification}); }});
    }
    return;
  }
  std::set<std::string> senders;
  std::string names;
  for (const RefPtr<Notification>& notification : notifications) {
    // Each sender is named once, in the order of first appearance: five from A, B, A, C, B give
    // "A、B、C", while the number stays 5.
    const auto [sender, is_first] = senders.insert(DescribeSender(*notification));
    if (is_first) names += (names.empty() ? "" : "、") + *sender;
  }
  Tell(next_notice_++,
       GetText(Text::NewNotifications, static_cast<int>(notifications.size())) + "\n" +
           MakeLine(names),
       {.is_new =
            [=] {
              // The common notice stays until the last of them has been seen.
              return std::ranges::any_of(notifications,
                                         [](const auto& one) { return IsStillNew(*one); });
            },
        .open = [=] { OpenNotifications(notifications); }});
}

void DesktopNews::FollowRoom(const RefPtr<ChatSession>& session, Room& room) {
  // While the notice is shown, old_seq stays put and later messages are added to its count. With
  // 10 told, 11 and 12 make a notice of two; if 13 follows before it is gone, the same id is told
  // again with three.
  if (!notices_.contains(room.notice)) room.old_seq = room.told_seq;
  if (IsInFront(*session)) return;  // what they don't see there is told once they have left
  const RefPtr<RoomItem> item = MakeRoomItem(session, /*is_among_all=*/true);
  if (!item) return;
  const int32_t last_seq = session->last_chat_seq;
  const bool is_told = !session->is_hidden && (item->channel->notif_status || item->IsWithPerson());
  if (is_told && item->CountUnread() > 0 && last_seq > room.told_seq) {
    const RefPtr<Chat> newest = session->chat_list.At(session->chat_list.size() - 1);
    // Returning without moving told_seq leaves the message untold, so a later look tells it once
    // its words are here.
    if (!newest || newest->seq < last_seq) return FetchWords(*session);
    std::vector<RefPtr<Chat>> news;
    for (const RefPtr<Chat>& chat : session->chat_list) {
      const bool is_new = chat->seq > room.old_seq && session->IsNew(*chat);
      if (is_new && !told_.contains(chat->id)) news.push_back(chat);
    }
    // If the newest words were already told through a notification, what remains may all be known,
    // and the notice isn't repeated.
    if (!news.empty() && news.back()->seq > room.told_seq) {
      Tell(room.notice, Describe(*item, news),
           {.is_new =
                [session, chat = news.back()] {
                  // A room that was left, or replaced in the store by another object, ends its
                  // notice too.
                  return GetGameCenter()->chat_sessions.FindById(session->id) == session &&
                         session->IsNew(*chat) && !IsInFront(*session);
                },
            .open = [session] { OpenChatRoom(session); },
            .on_gone =
                [&room, chat = news.back()] {
                  // If 13 is taken back from a notice that began after 10, told_seq returns to 10
                  // and FollowRoom can tell of 11 and 12 again. The reference to the room stays
                  // valid because map entries don't move and Forget clears the notices first.
                  if (chat->IsHidden()) room.told_seq = room.old_seq;
                }});
    }
  }
  // This is also reached for muted, hidden or read rooms, so their messages aren't told in a rush
  // when that changes.
  room.told_seq = last_seq;
}

void DesktopNews::FetchWords(ChatSession& session) {
  if (session.chat_list.IsPending()) return;
  getChatList(*GetGameCenter(), session, {}).Then([this](const Reply& reply) {
    if (!reply.ok()) countdown_ = kSecondsBetweenTries;
  });
}

void DesktopNews::Tell(int id, const std::string& text, Notice notice) {
  // The notice is kept even if the user wants none shown, since FollowRoom and DropOldNotices do
  // their counting by it.
  notices_[id] = std::move(notice);
  if (!GetGameCenter()->receive_push_notif) return;
  AppNotification::GetInstance().ScheduleNotification(id, text, LocalTimeNow());
  const bool is_away = !IsWindowActive();
  // The flag is touched only while the user is away, so attention is asked for once until the
  // window has been active again.
  if (is_away && !std::exchange(has_asked_for_attention_, true)) GetMainWindow()->AskForAttention();
}

void DesktopNews::Open(int id) {
  if (MainWindow* const window = GetMainWindow()) window->Raise();
  if (!MainFrameUI::Get()) return;
  WebViewDialog::GetInstance().Close();
  if (const auto reminder = reminders_.find(id); reminder != reminders_.end()) {
    return LeaveScreen([id = reminder->second.schedule_id] { OpenClass(id); });
  }
  // An id that is in neither map, such as that of a withdrawn notice, only raises the window.
  // LeaveScreen gets a copy of open, so the notice may go while a form is still being discarded.
  if (const auto notice = notices_.find(id); notice != notices_.end()) {
    LeaveScreen(notice->second.open);
  }
}

}  // namespace quorli
