/*
 * Runs the frame around a signed-in user's pages: it switches pages, lays out the bars and takes
 * everything down when the session ends. Other screens call static functions, which go through
 * main_frame; BindControls sets that pointer and OnClose clears it. ShowBars records which screen
 * the bars belong to, and clicks on the buttons go out as events. The routes must be set before
 * Enter, because their functions are called without a check.
 */
#include "app/core/screen/main_frame_ui.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <utility>

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/list/custom_option_list_ui.h"
#include "app/core/update_offer.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/button.h"

namespace quorli {
namespace {

// Highest number tried when looking for OptionButton1, OptionButton2 and so on; gaps are allowed.
constexpr int kOptionButtons = 20;

MainFrameUI* main_frame = nullptr;

ScreenRoutes& Routes() {
  // Built at the first call, so it doesn't depend on the order in which static objects are
  // initialized.
  static ScreenRoutes routes;
  return routes;
}

// These buttons keep the place they have in the layout and push the title to the right. All others
// are lined up from the right edge.
bool StandsLeft(OptionButton button) {
  return button == OptionButton::kBack || button == OptionButton::kMenu ||
         button == OptionButton::kCancel;
}

int MeasureCaption(KW_Button& button) {
  // TextExtent measures with the canvas font, so the button's own font has to be selected first.
  button.canvas().SetFont(button.font());
  return button.canvas().TextExtent(button.caption()).width;
}

bool IsOpenedFrom(const CustomUI& screen, const CustomUI& page) {
  // The walk starts at the parent, so a page doesn't count as opened from itself.
  const CustomUI* parent = screen.GetParentScreen();
  while (parent && parent != &page) parent = parent->GetParentScreen();
  return parent != nullptr;
}

// Part of another screen, like the note in an empty list, and shown and hidden with it.
bool IsPanel(const CustomUI& screen) {
  // Requires a parent screen. HideScreensOf makes sure of it by asking IsOpenedFrom first.
  return !screen.IsModal() && screen.GetParentScreen()->IsVisible();
}

}  // namespace

MainFrameUI* MainFrameUI::Get() { return main_frame; }

void MainFrameUI::SetRoutes(ScreenRoutes routes) { Routes() = std::move(routes); }

void MainFrameUI::Enter() {
  auto& frame = GetUIManager()->Create<MainFrameUI>();
  if (frame.Open(/*activate=*/false)) frame.SetVisible(true);
}

// --- The frame as a screen ---

// Its pages take the focus, and scroll beneath its bars.
void MainFrameUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  SetFlag(kFocusable, false);
  SetFlag(kTopMost, true);
  top_bar_ = project().Find("TopPanel");
  bottom_bar_ = project().Find("BottomPanel");
  bottom_bar_->Hide();
  title_ = project().Find<KW_Label>("TitleLabel");
  BindOptionButtons();
  BindTabs();
  Listen(UIEventId::kSessionEnded,
         [this](const UIEvent& event) { EndSession(static_cast<SessionEnd>(event.value)); });
  main_frame = this;
  // Comes after main_frame is set, so pages can already reach the bars while they are being made.
  // GetPage can't be used until this has returned, as pages_ is still empty.
  pages_ = Routes().make_pages(manager());
}

void MainFrameUI::BindOptionButtons() {
  for (int number = 1; number <= kOptionButtons; ++number) {
    auto* const control = project().Find<KW_BitButton>("OptionButton" + std::to_string(number));
    if (!control) continue;
    const auto button = static_cast<OptionButton>(number);
    control->on_click = [this, button] { OnOptionButton(button); };
    option_buttons_[button] = control;
  }
}

void MainFrameUI::BindTabs() {
  for (const auto& object : project().objects()) {
    // Takes in the background as well as the parts of the tabs. The background must come first
    // among the objects, because PlaceTabs and GetPageRect measure the bar by front().
    if (object->name().starts_with("Tab")) tab_bar_.push_back(&object->control());
  }
  // The loop ends at kMe: a page added behind it in FramePage gets no tab unless this limit
  // changes too.
  for (int number = 0; number <= static_cast<int>(FramePage::kMe); ++number) {
    const std::string suffix = std::to_string(number);
    KW_Control* const area = project().Find("TabButton" + suffix);
    // A page may lack a tab, so a position in tabs_ is not a page number; Tab::page holds that.
    // Where there is an area, Show also needs the icon and the caption.
    if (!area) continue;
    const auto page = static_cast<FramePage>(number);
    area->on_click = [this, page] { Select(page); };
    tabs_.push_back({page, area, project().Find<KW_BitButton>("TabIcon" + suffix),
                     project().Find<KW_BitButton>("TabCaption" + suffix)});
  }
}

void MainFrameUI::OnClose() {
  // Cleared before the pages close, so that whatever they do to the bars on their way out has no
  // effect.
  main_frame = nullptr;
  for (CustomUI* page : pages_) page->Close();
}

void MainFrameUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  // Recorded once, before PlaceOptionButtons first moves the title. A later resize would find it
  // already pushed aside by a button; 0 stands for not recorded yet.
  if (title_left_ == 0) title_left_ = title_->left();
  PlaceOptionButtons();
  PlaceTabs();
}

void MainFrameUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  GameCenter& store = *GetGameCenter();
  Await(store.appBuild(), [this](const Reply& reply) {
    if (reply.ok()) OfferUpdate(*this);
  });
  getChatSessionList(store, nullptr);
  getScheduleList(store, nullptr);
  Show(FramePage::kHome, nullptr);
}

// --- Signing out ---

void MainFrameUI::EndSession(SessionEnd end) {
  // Kept in a member because LeaveFrame may run only later, when the message box is closed.
  end_ = end;
  if (GetGameCenter()->session_state() != SessionState::kEnded) return LeaveFrame();
  Tell(Text::SignInExpired, [this] { LeaveFrame(); });
}

void MainFrameUI::LeaveFrame() {
  // The order matters: the state is saved after the session has been reset, so the ended session
  // isn't written back, and the sign-in screen opens only after the frame was told to close.
  Routes().forget_user(end_);
  GetGameCenter()->ResetSession();
  GetGameCenter()->SaveState();
  Close();
  Routes().open_sign_in(/*show_register=*/end_ == SessionEnd::kToRegister);
}

// --- Pages ---

void MainFrameUI::ShowPage(FramePage page) {
  if (main_frame) main_frame->Show(page, nullptr);
}

void MainFrameUI::ShowSelectedPage() {
  if (main_frame) main_frame->Show(main_frame->selected_, main_frame->channel_);
}

void MainFrameUI::ShowChannelRooms(const RefPtr<Channel>& channel) {
  if (main_frame) main_frame->Show(FramePage::kChats, channel);
}

bool MainFrameUI::IsPage(const UI& screen) {
  return main_frame && std::ranges::find(main_frame->pages_, &screen) != main_frame->pages_.end();
}

CustomUI& MainFrameUI::GetPage(FramePage page) { return main_frame->page(page); }

CustomUI& MainFrameUI::GetSelectedPage() { return main_frame->page(main_frame->selected_); }

CustomUI* MainFrameUI::GetShownPage() {
  // The cast holds because only ShowBars sets bars_owner_, and it takes a CustomUI.
  return main_frame ? static_cast<CustomUI*>(main_frame->bars_owner_.get()) : nullptr;
}

// A page may have something better to do than to be shown again.
void MainFrameUI::Select(FramePage page) {
  CustomUI& screen = this->page(page);
  if (screen.DispatchEvent({UIEventId::kPageSelecting, static_cast<int64_t>(page)})) return;
  // A click on the tab of the page in view does nothing, unless it shows the rooms of one channel:
  // then Show with no channel brings back all rooms.
  if (page != selected_ || !screen.IsVisible() || channel_) Show(page, nullptr);
}

// The old page goes first: it may change the bars when it hides.
void MainFrameUI::Show(FramePage page, const RefPtr<Channel>& channel) {
  CustomUI& old_page = this->page(selected_);
  HideScreensOf(old_page);
  // With the same page and channel only the screens above the page are hidden, and its visit goes
  // on.
  if (page != selected_ || channel != channel_) {
    old_page.SetVisible(false);
    // A page that is already hidden behind a child still has an open visit, which hiding it again
    // needn't end. If hiding has ended it, this does nothing.
    old_page.EndVisit();
  }
  selected_ = page;
  channel_ = channel;
  for (const Tab& tab : tabs_) {
    tab.icon->SetDown(tab.page == page);
    tab.caption->SetDown(tab.page == page);
  }
  // The rooms are chosen before the page becomes active, so that it comes up with the right ones.
  if (page == FramePage::kChats) Routes().choose_rooms(this->page(page), channel);
  this->page(page).SetActive(true);
}

void MainFrameUI::HideScreensOf(const CustomUI& page) {
  // Walks a copy, as hiding a screen can run handlers that open or close others. Visibility is
  // therefore also checked at each step.
  for (UI* screen : std::vector(manager().screens())) {
    const auto* const custom = dynamic_cast<const CustomUI*>(screen);
    if (!custom || !custom->IsVisible() || !IsOpenedFrom(*custom, page)) continue;
    // A panel goes with its parent. Hiding it separately would leave a gap in a page that stays in
    // view.
    if (!IsPanel(*custom)) screen->SetVisible(false);
  }
}

Rect MainFrameUI::GetPageRect() {
  const Size window = GetUIManager()->GetScreenSize();
  Rect area = Rect::At(0, 0, window.width, window.height);
  if (!main_frame || !main_frame->IsVisible()) return area;
  area.top = main_frame->top_bar_->bottom();
  // With a window 800 high, a top bar ending at 50, a tab bar starting at 740 and a bottom bar of
  // 40, the page gets 50 to 700. Without the tab bar it gets 50 to 760.
  const KW_Control& tab_bar = *main_frame->tab_bar_.front();
  if (tab_bar.visible()) area.bottom = tab_bar.top();
  if (main_frame->bottom_bar_->visible()) area.bottom -= main_frame->bottom_bar_->height();
  return area;
}

// --- Bars ---

bool MainFrameUI::BelongsTo(const UI& dialog) const {
  return bars_owner_ && bars_owner_->BelongsTo(dialog);
}

void MainFrameUI::ShowBars(CustomUI& screen, const PageBars& bars) {
  // A screen that only refreshes its own bars doesn't make the pointer lose its aim.
  if (main_frame && main_frame->bars_owner_.get() != &screen) {
    main_frame->bars_owner_ = &screen;
    screen.manager().desktop().LoseAim();  // the same buttons do something else now
  }
  std::vector<OptionButton> buttons;
  for (const BarButton& button : bars.buttons) {
    buttons.push_back(button.button);
    // An empty caption leaves the button the text it already has.
    if (!button.caption.text.empty()) SetOptionCaption(button.button, button.caption.text);
  }
  // A screen that names no left button gets one: the menu on a page, Back elsewhere.
  if (std::ranges::none_of(buttons, StandsLeft)) {
    buttons.insert(buttons.begin(), IsPage(screen) ? OptionButton::kMenu : OptionButton::kBack);
  }
  SetTitle(bars.title.text);
  ShowOptionButtons(std::move(buttons));
  ShowTabBar(bars.tab_bar.value_or(IsPage(screen)));
}

void MainFrameUI::ShowTabBar(bool show) {
  if (!main_frame) return;
  // A hosting program has a navigation of its own.
  if (GetGameCenter() && GetGameCenter()->hosted) show = false;
  for (KW_Control* control : main_frame->tab_bar_) control->SetVisible(show);
}

void MainFrameUI::SetBottomBarHeight(int height) {
  if (!main_frame) return;
  main_frame->bottom_bar_->SetVisible(height > 0);
  // At 0 the bar is only hidden and keeps its old height, which GetPageRect ignores while it is
  // invisible.
  if (height > 0) main_frame->bottom_bar_->SetHeight(height);
}

void MainFrameUI::PlaceTabs() {
  const Rect bar = tab_bar_.front()->bounds();
  const auto count = static_cast<int>(tabs_.size());
  for (int i = 0; i < count; ++i) {
    // Multiplying before dividing lets neighbours share an edge and spreads the remainder: a bar
    // 100 wide with three tabs has its edges at 0, 33, 66 and 100.
    const int left = bar.left + bar.width() * i / count;
    const int right = bar.left + bar.width() * (i + 1) / count;
    tabs_[i].area->SetBounds({left, bar.top, right, bar.bottom});
    for (KW_Control* control : {tabs_[i].icon, tabs_[i].caption}) {
      control->SetLeft((left + right - control->width()) / 2);
    }
  }
}

void MainFrameUI::SetTitle(std::string_view title) {
  if (!main_frame) return;
  main_frame->title_->SetCaption(title);
  main_frame->title_->SetVisible(!title.empty());
}

std::string MainFrameUI::GetTitle() {
  return main_frame && main_frame->title_->visible() ? main_frame->title_->caption() : "";
}

void MainFrameUI::ShowOptionButtons(std::vector<OptionButton> buttons) {
  if (!main_frame) return;
  main_frame->shown_buttons_ = std::move(buttons);
  main_frame->PlaceOptionButtons();
}

std::vector<OptionButton> MainFrameUI::GetOptionButtons() {
  return main_frame ? main_frame->shown_buttons_ : std::vector<OptionButton>();
}

void MainFrameUI::SetOptionCaption(OptionButton button, std::string_view caption) {
  if (!main_frame) return;
  // The button must have a control in the layout, since at() throws for one that BindOptionButtons
  // didn't find.
  main_frame->option_buttons_.at(button)->SetCaption(caption);
  main_frame->PlaceOptionButtons();
}

// The title has what the buttons leave.
void MainFrameUI::PlaceOptionButtons() {
  // The Back button's distance from the left edge serves as the margin everywhere, so the layout
  // must have that button. Say it spans 10 to 50, the top bar ends at 400, and two buttons 30 and
  // 40 wide follow it in the list. The last takes 350 to 390, the other 320 to 350, and the title
  // gets 55 to 320.
  const int margin = option_buttons_.at(OptionButton::kBack)->left();
  int left = title_left_;
  int right = top_bar_->right() - margin;
  for (const auto& [button, control] : option_buttons_) control->Hide();
  for (const OptionButton button : std::views::reverse(shown_buttons_)) {
    KW_BitButton& control = *option_buttons_.at(button);
    // Fits the width to the caption before any position is derived from it. Buttons without a
    // caption keep their width.
    if (!control.caption().empty()) control.SetWidth(MeasureCaption(control) + 2 * margin);
    control.Show();
    if (StandsLeft(button)) {
      left = control.right() + margin / 2;
    } else {
      right -= control.width();
      control.SetLeft(right);
    }
  }
  title_->SetBounds({left, title_->top(), right, title_->bottom()});
}

void MainFrameUI::OnOptionButton(OptionButton button) {
  if (button == OptionButton::kMenu) {
    // Made at the first click and then reused. The menu button returns here and posts no event.
    if (!menu_) menu_ = &Routes().make_menu(*this);
    return static_cast<PopupMenuUI*>(menu_.get())->ShowModal();
  }
  manager().PostEvent(UIEventId::kOptionButtonClicked, static_cast<int64_t>(button));
  // Back is posted twice over: as a button click, and as the general request that FormUI, for one,
  // handles.
  if (button == OptionButton::kBack) manager().PostEvent(UIEventId::kBackRequested);
}

}  // namespace quorli
