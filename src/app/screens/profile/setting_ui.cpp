/*
 * Builds the settings list, with one class serving the root page and the pages behind it: page_
 * decides which lines FillItems adds. The helpers all end in the first Add, which makes the item
 * and returns it, so that callers can still set its count, mark or switch state. A tap reaches the
 * item's action through OnItemClick. Links slide to other screens, OpenPage to another SettingUI
 * with its own page_, and switches write straight into the store and have the list filled again.
 */
#include "app/screens/profile/setting_ui.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/core/dialogs/custom_report_ui.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/update_offer.h"
#include "app/core/version.h"
#include "app/screens/account/change_passwd_ui.h"
#include "app/screens/classes/schedule_ticket_list_ui.h"
#include "app/screens/items/item_frame_ui.h"
#include "app/screens/kept/keep_frame_ui.h"
#include "app/screens/notifications/notification_list_ui.h"
#include "app/screens/profile/black_list_ui.h"
#include "app/screens/profile/profile_ui.h"
#include "app/screens/shop/subscribe_list_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "platform/main_window.h"
#include "texts/classes.h"
#include "texts/home.h"
#include "texts/kept.h"
#include "texts/profile.h"
#include "texts/shop.h"

namespace quorli {
namespace {

// The on and the off button share this one part, so OnItemClick needs to know only that the switch
// was hit. Which way it turns depends on the setting.
enum Part { kSwitch = kFirstOwnPart };

// Only posts the event; the session is ended by whoever handles it.
void SignOut() {
  GetUIManager()->PostEvent(UIEventId::kSessionEnded, static_cast<int64_t>(SessionEnd::kByUser));
}

// Up to the next ten, since the frame takes some of the height of a window that fills the screen. 0
// without a window.
int GetWindowHeightPercent() {
  const MainWindow* const window = GetMainWindow();
  const int whole = window ? window->GetWorkArea().height() : 0;
  // Whole-number division does the rounding. A client height of 770 in a work area of 1000 gives
  // 77, then 85 / 10 = 8, so 80. Since 8 is added and not 9, 71 still counts as 70, and 72 to 81
  // count as 80.
  return whole > 0 ? (100 * window->GetClientRect().height() / whole + 8) / 10 * 10 : 0;
}

bool HasWindowShape(float ratio) {
  const Rect place = GetMainWindow() ? GetMainWindow()->GetClientRect() : Rect{};
  // Less than two pixels of difference are allowed, as a width in whole pixels seldom meets the
  // ratio exactly. With a ratio of 0.5 and a height of 1000, a width of 501 matches and 502
  // doesn't. Without a window the height is 0 and no shape matches.
  return place.height() > 0 && std::abs(ratio * place.height() - place.width()) < 2;
}

}  // namespace

void SettingUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  gap_ = RequireTemplate("GapPanel");
  AddLook(
      [press = RequireTemplate("PressPanel")](const ListItem& item, const ItemPainter& painter) {
        // A press on the switch has its own part and doesn't light up the line. A press beside it
        // doesn't either, since CanBeTapped is false for a switch.
        const bool is_pressed = painter.pressed_part() == kWholeItem;
        if (is_pressed && static_cast<const SettingItem&>(item).CanBeTapped()) painter.Draw(press);
      });
  // The first line of a group has the gap above it and needs no dividing line.
  AddMark("LinePanel", [](const SettingItem& item) { return item.space_above == 0; });
  // Each caption goes to one of two labels, depending on whether the line has an icon; the other
  // label gets an empty text.
  AddLabel("ItemLabel",
           [](const SettingItem& item) { return item.icon ? item.caption : std::string(); });
  AddLabel("PlainLabel",
           [](const SettingItem& item) { return item.icon ? std::string() : item.caption; });
  AddMark("CheckPanel", &SettingItem::is_present);
  AddMark("RightPanel", &SettingItem::HasArrow);
  AddLabel<KW_BitButton>("CountLabel",
                         [](const SettingItem& item) { return FormatBadge(item.count); });
  AddButton(kSwitch, "OnButton", &SettingItem::IsOn);
  AddButton(kSwitch, "OffButton", &SettingItem::IsOff);
  // The unread counts are copied into the items when the list is filled, so it has to follow the
  // answers that can change them.
  Follow({UIEventId::kNotificationListAnswered, UIEventId::kItemListAnswered});
}

// --- What is in the list ---

void SettingUI::OpenPage(int32_t page) {
  // Set before sliding, because FillItems goes by page_. The next page has a next_page_ of its
  // own, which is how Me leads to WindowSize and that to WindowHeight.
  next_page_->page_ = page;
  SlideOutTo(*next_page_);
}

void SettingUI::FillItems() {
  // Makes the first line of any page start with a gap, even where no group is begun explicitly.
  begins_group_ = true;
  switch (page_) {
    case Text::WindowSize:
      AddPage(Text::WindowHeight);
      AddPage(Text::WindowShape);
      break;
    case Text::WindowHeight:
      FillWindowHeights();
      break;
    case Text::WindowShape:
      FillWindowShapes();
      break;
    case Text::NotificationSettings:
      FillNotifications();
      break;
    default:
      FillRoot();
  }
}

void SettingUI::FillRoot() {
  GameCenter& store = *GetGameCenter();
  if (store.IsSignedIn()) {
    AddLink(Text::Profile, "person", [this] {
      profile_->ShowUser();
      SlideOutTo(*profile_);
    });
    AddLink(Text::Notifications, "bell", [this] { SlideOutTo(*notifications_); }).count =
        store.CountUnreadNotifications();
    AddLink(Text::KeptItems, "bookmark", [this] { SlideOutTo(*kept_); });
    AddLink(Text::MyItems, "gift", [this] { SlideOutTo(*items_); }).count =
        store.CountUnreadItems(ItemType::kGoods);
    if (!store.IsTestUser()) {
      AddLink(Text::MySubscriptions, "wallet", [this] { SlideOutTo(*subscriptions_); });
      AddLink(Text::MyTickets, "ticket", [this] { SlideOutTo(*tickets_); });
    }
    BeginGroup();
    AddPage(Text::WindowSize, "window");
    AddPage(Text::NotificationSettings, "bell");
    const SavedLogin& login = store.GetSavedLogin();
    if (!login.account.empty() && !login.password.empty()) {
      AddLink(Text::ChangePassword, "key", [this] { SlideOutTo(*change_password_); });
    }
    BeginGroup();
    AddLink(Text::BlockedPeople, "block", [this] { SlideOutTo(*blocked_people_); });
  }
  BeginGroup();
  // Stays empty when no update is known. The version line then still shows its text, but
  // CanBeTapped is false without an action.
  std::function<void()> update;
  if (IsUpdateKnown()) update = [this] { OfferUpdate(*this); };
  Add(Text::Version, "info", std::move(update)).right_text = GetVersionText();
  AddLink(Text::PrivacyPolicy, "shield", [this] {
    about_->SetTitle(GetText(Text::PrivacyPolicy));
    about_->LoadDocument("privacy.html");
    about_->ShowModal();
  });
  AddLink(Text::ContactUs, "mail", [this] {
    report_->SetEmail(GetGameCenter()->user.email);
    report_->ShowModal();
  });

  BeginGroup();
  Add(Text::SignOut, "logout", [this, &store] {
    // Signing out needs no question when nothing would be lost: the outbox is empty and each draft
    // belongs to a room that is gone. Without drafts all_of is true, so the outbox alone decides.
    const bool has_sent_all =
        store.outbox().IsEmpty() && std::ranges::all_of(store.drafts, [&](const auto& draft) {
          return store.IsRoomGone(draft.first);
        });
    has_sent_all ? SignOut() : ConfirmLoss(Text::AskSignOut, SignOut);
  });
  if (store.IsTestUser()) {
    Add(Text::DeleteAccount, "trash",
        [this] { ConfirmLoss(Text::AskDeleteAccount, [this] { DeleteAccount(); }); });
  }
}

// The session ends only after the server has confirmed the deletion. On failure the user stays
// signed in and is told why.
void SettingUI::DeleteAccount() {
  Await(GetGameCenter()->deleteAccount(), [this](const Reply& reply) {
    if (reply.ok()) return SignOut();
    Tell(ExplainFailure(reply, Text::AccountNotDeleted));
  });
}

// In parts of the screen's height.
void SettingUI::FillWindowHeights() {
  // 0 without a window, which equals none of the values from 50 to 100, so no line is marked.
  const int present = GetWindowHeightPercent();
  for (int percent = 50; percent <= 100; percent += 10) {
    Add(std::to_string(percent) + "%", [this, percent] {
      GetMainWindow()->SetHeightFraction(static_cast<float>(percent) / 100);
      AskForRestart();
    }).is_present = percent == present;
  }
}

// The texts say what the shapes are.
void SettingUI::FillWindowShapes() {
  for (const int32_t text : {Text::SlimWindow, Text::NarrowWindow, Text::WideWindow}) {
    float width = 0;
    float height = 0;
    // The text must begin with two numbers and a colon between them: "9:16" gives 9 / 16 = 0.5625.
    // One that doesn't gets no line, and neither does a height below 1, which keeps the division
    // away from zero.
    if (std::sscanf(GetText(text).c_str(), "%f:%f", &width, &height) != 2 || height < 1) continue;
    const float ratio = width / height;
    Add(GetText(text), [this, ratio] {
      GetMainWindow()->SetAspectRatio(ratio);
      AskForRestart();
    }).is_present = HasWindowShape(ratio);
  }
}

// The window has been given its new value before this question. No leaves that value in place and
// only goes back a page.
void SettingUI::AskForRestart() {
  ShowMessageBox({.text = GetText(Text::AskRestart),
                  .buttons = MessageButtons::kYesNo,
                  .on_result = [this](DialogResult result) {
                    if (result == DialogResult::kYes) return GetMainWindow()->Quit();
                    SlideBack();
                  }});
}

void SettingUI::FillNotifications() {
  GameCenter& store = *GetGameCenter();
  // Reads the setting when it is called, not when it is made. AddSwitch has turned it over by
  // then, so switching notifications on sends clear as false.
  const auto tell_server = [&store] {
    store.setPushNotifToken(/*clear=*/!store.receive_push_notif);
  };
  AddSwitch(Text::ReceiveNotifications, {}, store.receive_push_notif, tell_server);
  // The sound can be set only while notifications are received. AddSwitch fills the list again
  // after each change, which makes this second switch come and go.
  if (!store.receive_push_notif) return;
  AddSwitch(Text::NotificationSound, {}, store.play_notif_sound, tell_server);
}

// --- Lines ---

SettingItem& SettingUI::Add(std::string caption, std::function<void()> action) {
  SettingItem& item = AddItem(std::move(caption), std::move(action));
  // The exchange uses up the flag, so only the first line after BeginGroup gets the gap.
  if (std::exchange(begins_group_, false)) item.space_above = gap_->height();
  return item;
}

SettingItem& SettingUI::Add(int32_t caption, std::string_view icon, std::function<void()> action) {
  SettingItem& item = Add(GetText(caption), std::move(action));
  // The icon is a part of the file name: "bell" stands for img/menu_bell.png.
  if (!icon.empty()) item.icon = BitmapCache::Get().Find("img/menu_" + std::string(icon) + ".png");
  return item;
}

SettingItem& SettingUI::AddLink(int32_t caption, std::string_view icon,
                                std::function<void()> action) {
  SettingItem& item = Add(caption, icon, std::move(action));
  item.leads_on = true;
  return item;
}

// The same number is the caption of the line and the page that it opens.
void SettingUI::AddPage(int32_t page, std::string_view icon) {
  AddLink(page, icon, [this, page] { OpenPage(page); });
}

// The action keeps a reference to the setting, which must therefore outlive the list's items; the
// fields of the store do. on_change runs after the turn, so it sees the new value. The item holds
// only a copy in is_on, so without RefreshItems the line would go on showing the old state.
void SettingUI::AddSwitch(int32_t caption, std::string_view icon, bool& setting,
                          std::function<void()> on_change) {
  Add(caption, icon, [this, &setting, on_change = std::move(on_change)] {
    setting = !setting;
    GetGameCenter()->SaveStateSoon();
    if (on_change) on_change();
    RefreshItems();
  }).is_on = setting;
}

void SettingUI::OnItemClick(SettingItem& item, int part) {
  // Here item.is_on asks whether the line is a switch at all, not whether it is on. A pointer has
  // to hit the switch itself, but a key can't aim at a part of the line, so it turns the switch
  // from anywhere on it.
  const bool is_on_switch = part == kSwitch || (item.is_on && list().IsTappedByKey());
  if (is_on_switch || item.CanBeTapped()) item.action();
}

}  // namespace quorli
