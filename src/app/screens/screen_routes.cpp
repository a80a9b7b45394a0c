/*
 * Gives the main frame the functions that build its pages and menu, choose rooms, forget the user
 * and open the sign-in, and offers direct ways into some pages. Those switch to the page first and
 * then cast it to its concrete class. The casts aren't checked at run time, so a page that changes
 * its place in MakePages but not in FramePage would be used as the wrong class.
 */
#include "app/screens/screen_routes.h"

#include "app/backend/calls/notification_calls.h"
#include "app/backend/game_center.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/menu_screens.h"
#include "app/screens/account/kept_login.h"
#include "app/screens/account/login_select_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/chat_room_list_ui.h"
#include "app/screens/classes/schedule_list_ui.h"
#include "app/screens/home/home_page_ui.h"
#include "app/screens/home/main_menu_ui.h"
#include "app/screens/notifications/notification_list_ui.h"
#include "app/screens/profile/setting_ui.h"
#include "app/screens/talks/talk_room_list_ui.h"
#include "kit/graphics/animated_image.h"
#include "platform/janus_rtc.h"

namespace quorli {
namespace {

template <typename Page, typename... Args>
CustomUI* MakePage(UIManager& manager, Args&&... args) {
  auto& page = manager.Create<Page>(std::forward<Args>(args)...);
  // Opened without being activated, so that building the pages in a row doesn't activate one after
  // the other.
  page.Open(/*activate=*/false);
  return &page;
}

// In the order of FramePage.
std::vector<CustomUI*> MakePages(UIManager& manager) {
  return {MakePage<HomePageUI>(manager),     MakePage<BoardUI>(manager),
          MakePage<ChatRoomListUI>(manager), MakePage<ScheduleListUI>(manager),
          MakePage<TalkRoomListUI>(manager), MakePage<SettingUI>(manager)};
}

void ForgetUser(SessionEnd end) {
  FlushAnimatedImageCache();
  JanusRTC::GetInstance().Reset();
  // The social login is forgotten only when the user ended the session; after another end it is
  // kept.
  if (end == SessionEnd::kByUser) ForgetSocialLogin();
}

}  // namespace

void OpenChatRoom(const RefPtr<ChatSession>& session) {
  MainFrameUI::ShowPage(FramePage::kChats);
  static_cast<ChatRoomListUI&>(MainFrameUI::GetPage(FramePage::kChats)).OpenRoom(session);
}

void OpenClass(const std::string& schedule_id) {
  MainFrameUI::ShowPage(FramePage::kSchedules);
  static_cast<ScheduleListUI&>(MainFrameUI::GetPage(FramePage::kSchedules)).OpenClass(schedule_id);
}

void OpenNotifications(const std::vector<RefPtr<Notification>>& notifications) {
  MainFrameUI::ShowPage(FramePage::kHome);
  auto& home = static_cast<HomePageUI&>(MainFrameUI::GetPage(FramePage::kHome));
  // An empty vector leads to the list too, not only several notifications.
  if (notifications.size() != 1) return home.SlideOutTo(GetMenuScreen<NotificationListUI>());
  const RefPtr<Notification>& notification = notifications.front();
  // Only a single notification is marked as read here; on the way to the list none is.
  setNotificationStatus(*GetGameCenter(), notification.get(), NotificationStatus::kRead);
  home.OpenNotification(notification);
}

ScreenRoutes MakeScreenRoutes() {
  return {
      .make_pages = MakePages,
      .make_menu = [](CustomUI& owner) -> PopupMenuUI& { return MakeChild<MainMenuUI>(owner); },
      .choose_rooms =
          [](CustomUI& page, const RefPtr<Channel>& channel) {
            // The frame has to pass its chats page, as this cast isn't checked either.
            static_cast<ChatRoomListUI&>(page).SetChannel(channel);
          },
      .forget_user = ForgetUser,
      .open_sign_in = OpenSignIn,
  };
}

}  // namespace quorli
