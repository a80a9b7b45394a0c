#pragma once

#include <functional>
#include <map>
#include <string_view>
#include <vector>

#include "app/backend/records/names.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_BitButton;
class KW_Label;
class PopupMenuUI;

enum class FramePage { kHome, kPosts, kChats, kSchedules, kTalks, kMe };

// Why the user is signed out, as kSessionEnded has it.
enum class SessionEnd { kByServer, kToRegister, kByUser };

// How the frame reaches the screens of higher libraries. app/main fills it in.
struct ScreenRoutes {
  // In the order of FramePage. They belong to the frame from then on.
  std::function<std::vector<CustomUI*>(UIManager& manager)> make_pages;
  std::function<PopupMenuUI&(CustomUI& owner)> make_menu;
  // Lets the page of chats show the rooms of one channel, or of all.
  std::function<void(CustomUI& page, const RefPtr<Channel>& channel)> choose_rooms;
  // Forgets what screens and services know of the user, before the store does.
  std::function<void(SessionEnd end)> forget_user;
  std::function<void(bool show_register)> open_sign_in;
};

// The frame around the pages of a signed-in user: a top bar with title and buttons, and the tabs.
// Screens reach it through static functions; while there is no frame these do nothing, and a screen
// that is shown alone has the window to itself.
class MainFrameUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "MainFrameUI"; }

  // Null while nobody is signed in.
  static MainFrameUI* Get();
  // Call once, before the first frame.
  static void SetRoutes(ScreenRoutes routes);
  // Somebody has signed in: opens the frame with its first page.
  static void Enter();

  // --- Pages ---
  // Shows that page, and closes all screens that were opened from the previous one.
  static void ShowPage(FramePage page);
  static void ShowSelectedPage();
  static void ShowChannelRooms(const RefPtr<Channel>& channel);
  static bool IsPage(const UI& screen);
  // These two require an open frame.
  static CustomUI& GetPage(FramePage page);
  static CustomUI& GetSelectedPage();
  // What the bars belong to: the selected page, or the last one that was opened from it.
  static CustomUI* GetShownPage();
  // The part of the window between the bars.
  static Rect GetPageRect();

  // --- Bars. Screens declare theirs in GetBars ---
  static void ShowBars(CustomUI& screen, const PageBars& bars);
  static void ShowTabBar(bool show);
  // Keeps the bottom of the window free for a screen's own bar; 0 gives it back to the page.
  static void SetBottomBarHeight(int height);
  // An empty title hides the label.
  static void SetTitle(std::string_view title);
  static std::string GetTitle();
  // Shows exactly these buttons; on the right side the last one is outermost.
  static void ShowOptionButtons(std::vector<OptionButton> buttons);
  // Returns the shown buttons in their order, so that a screen can restore them.
  static std::vector<OptionButton> GetOptionButtons();
  static void SetOptionCaption(OptionButton button, std::string_view caption);

  void BindControls(ContextObjects& context) override;
  void OnClose() override;
  void OnResize(int width, int height) override;
  void OnVisibleChanged(bool visible) override;
  Point GetDefaultPosition() const override { return {}; }
  // The bars belong to the screen that has filled them.
  bool BelongsTo(const UI& dialog) const override;

 private:
  struct Tab {
    FramePage page;
    KW_Control* area;
    KW_BitButton* icon;
    KW_BitButton* caption;
  };

  void BindOptionButtons();
  void BindTabs();
  void PlaceOptionButtons();
  void PlaceTabs();
  CustomUI& page(FramePage page) const { return *pages_[static_cast<size_t>(page)]; }
  // The user has clicked its tab.
  void Select(FramePage page);
  void Show(FramePage page, const RefPtr<Channel>& channel);
  void HideScreensOf(const CustomUI& page);
  void OnOptionButton(OptionButton button);
  void EndSession(SessionEnd end);
  void LeaveFrame();

  std::vector<CustomUI*> pages_;
  FramePage selected_ = FramePage::kHome;
  RefPtr<Channel> channel_;  // whose rooms the page of chats shows; none for all
  UIRef menu_;
  SessionEnd end_ = SessionEnd::kByServer;

  KW_Control* top_bar_ = nullptr;
  KW_Label* title_ = nullptr;
  int title_left_ = 0;  // without a button before it
  std::map<OptionButton, KW_BitButton*> option_buttons_;
  std::vector<OptionButton> shown_buttons_;
  UIRef bars_owner_;
  KW_Control* bottom_bar_ = nullptr;
  std::vector<Tab> tabs_;
  std::vector<KW_Control*> tab_bar_;  // all of its controls, the background first
};

}  // namespace quorli
