#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "app/core/list/custom_list_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/base/text_table.h"
#include "texts/profile.h"

namespace quorli {

class AboutUI;
class BlackListUI;
class ChangePasswdUI;
class CustomReportUI;
class ItemFrameUI;
class KeepFrameUI;
class NotificationListUI;
class ProfileUI;
class ScheduleTicketListUI;
class SubscribeListUI;

// A line of the settings: leads somewhere, does something, or turns something on and off.
class SettingItem : public ItemInfo {
 public:
  SettingItem(std::string caption, std::function<void()> action)
      : caption(std::move(caption)), action(std::move(action)) {}

  Bitmap* GetPicture() const override { return icon; }
  // All of it; of a switch, only the switch itself.
  bool CanBeTapped() const { return action && !is_on; }
  bool HasArrow() const { return leads_on && count == 0; }
  bool IsOn() const { return is_on.value_or(false); }
  bool IsOff() const { return !is_on.value_or(true); }

  const std::string caption;
  const std::function<void()> action;
  Bitmap* icon = nullptr;
  int count = 0;  // of what is new behind it
  bool leads_on = false;
  bool is_present = false;    // the value that a setting has now
  std::optional<bool> is_on;  // when it is a switch
};

// What the user can set, and the way to everything that is theirs. It is a page of the main frame;
// lines with more behind them open another one of these.
class SettingUI : public CustomListUI<SettingItem> {
 public:
  const char* GetClassName() const override { return "SettingUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override { return PageBars{page_}; }

  // Slides to one of the pages behind this one.
  void OpenPage(int32_t page);

 protected:
  void FillItems() override;
  void OnItemClick(SettingItem& item, int part) override;

 private:
  void FillRoot();
  void FillWindowHeights();
  void FillWindowShapes();
  void FillNotifications();

  // The next line stands apart from those above.
  void BeginGroup() { begins_group_ = true; }
  SettingItem& Add(std::string caption, std::function<void()> action);
  SettingItem& Add(int32_t caption, std::string_view icon, std::function<void()> action);
  // One that leads to another screen.
  SettingItem& AddLink(int32_t caption, std::string_view icon, std::function<void()> action);
  void AddPage(int32_t page, std::string_view icon = {});
  // Turns a setting of the store on and off, and saves it.
  void AddSwitch(int32_t caption, std::string_view icon, bool& setting,
                 std::function<void()> on_change = nullptr);

  void AskForRestart();
  void DeleteAccount();

  int32_t page_ = Text::Me;  // its title
  bool begins_group_ = false;
  KW_Control* gap_ = nullptr;  // between groups
  LazyScreen<SettingUI> next_page_{*this};
  LazyScreen<ProfileUI> profile_{*this};
  LazyScreen<KeepFrameUI> kept_{*this};
  LazyScreen<ItemFrameUI> items_{*this};
  LazyScreen<SubscribeListUI> subscriptions_{*this};
  LazyScreen<NotificationListUI> notifications_{*this};
  LazyScreen<ChangePasswdUI> change_password_{*this};
  LazyScreen<ScheduleTicketListUI> tickets_{*this};
  LazyScreen<BlackListUI> blocked_people_{*this};
  LazyScreen<AboutUI> about_{*this};
  LazyScreen<CustomReportUI> report_{*this};
};

}  // namespace quorli
