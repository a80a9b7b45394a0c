/*
 * Runs a scrolling list screen: it finds the hidden controls that items are drawn with, fills and
 * measures the items, and keeps asking a source for their records. A refill goes through
 * LayoutItems, which clears, fills, filters, loads pictures and then places, in that order.
 * RefreshItems adds the scroll position and the empty message, and Update makes up for a refill
 * that a drag held back. A call starts in AskServer, Update counts the waiting and the tries, and
 * the reply ends in another refresh. BindControls has to come first, since it creates list_, which
 * is used without a check.
 */
#include "app/core/list/custom_list_ui.h"

#include <algorithm>
#include <utility>

#include "app/core/screen/main_frame_ui.h"
#include "kit/base/search_text.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/motion/frame_animation.h"

namespace quorli {
namespace {

constexpr float kSecondsBetweenTries = 5;

}  // namespace

void CustomListBase::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  // This has to happen before list_ is made, which takes the anchor's control as its panel.
  if (KW_Object* panel = project().FindObject("BgPanel")) context.anchor = panel;
  item_panel_ = FindTemplate<KW_BitPanel>("ItemPanel");
  text_ = FindTemplate<KW_HTMLViewer>("ItemHTML");
  list_ =
      std::make_unique<ItemList>(ItemList::Controls{.panel = &context.anchor->control(),
                                                    .item = item_panel_,
                                                    .text = text_,
                                                    .bar = FindTemplate<KW_Scrollbar>("ScrollBar")},
                                 GetScrollCtrl());
  list_->draw_item = [this](ListItem& item, const ItemPainter& painter) {
    DrawListItem(item, painter);
  };
  list_->on_tap = [this](ListItem& item, int part) {
    // A tap on a disabled right button is swallowed, while taps on other parts of the same item
    // still get through.
    const bool is_disabled = static_cast<ItemInfo&>(item).button == ItemButton::kDisabled;
    if (part != kRightButton || !is_disabled) OnListItemClick(item, part);
  };
  if (auto* const search = project().Find<KW_Edit>("SearchEdit")) {
    list_->BindSearch(*search, [this] { return EnterOpensFirst(); });
  }
  // The standard look goes in first, so looks that a derived class adds after this call are drawn
  // on top of its background.
  AddStandardLook();
  loading_picture_ = FindTemplate("LoadingPicture");
  if (auto* const picture = dynamic_cast<KW_FrameAnimation*>(loading_picture_)) picture->Play();
  SetNoDataMessage("empty_box", Text::NothingYet);
  SetNotFoundMessage(Text::NothingFound, Text::NothingFoundHint);
  WhenShown([this] { AskServer(); });
  Listen(UIEventId::kRefreshRequested, [this] { AskServer(); });
}

void CustomListBase::Follow(std::initializer_list<UIEventId> events) {
  Listen(events, [this] { RefreshItems(); });
}

void CustomListBase::AddStandardLook() {
  const auto info = [](ListItem& item) -> ItemInfo& { return static_cast<ItemInfo&>(item); };
  KW_Control* const line = FindTemplate("SeperatorPanel");
  auto* const picture = FindTemplate<KW_BitPanel>("ImagePanel");
  auto* const left = FindTemplate<KW_Label>("LeftLabel");
  auto* const right = FindTemplate<KW_Label>("RightLabel");
  auto* const button = FindTemplate<KW_Button>("RightButton");
  AddLook([=, this](ListItem& item, const ItemPainter& painter) {
    painter.DrawBackground(item_panel_);
    painter.Draw(line);
    painter.DrawPicture(picture, item.GetPicture());
    if (!info(item).text.empty()) painter.DrawHTML(text_, info(item).document());
    painter.DrawText(left, info(item).left_text);
    painter.DrawText(right, info(item).right_text);
    if (!button || info(item).button == ItemButton::kNone) return;
    if (!info(item).button_text.empty()) button->SetCaption(info(item).button_text);
    // One button control is drawn for all items, so its state is set before each drawing.
    // Otherwise it would keep that of the item drawn before.
    button->SetEnabled(info(item).button == ItemButton::kWorks);
    painter.DrawButton(button, kRightButton);
  });
  if (!button) return;
  // A press on a button that is disabled by now isn't meant for the item behind it.
  list_->AddButton(kRightButton, *button, [](const ListItem& item) {
    return static_cast<const ItemInfo&>(item).button != ItemButton::kNone;
  });
}

void CustomListBase::DrawListItem(ListItem& item, const ItemPainter& painter) {
  for (const Draw& draw : look_) draw(item, painter);
}

// --- Items ---

void CustomListBase::LayoutItems() {
  ClearItems();
  // This refill also settles one that was put off, and lets the next page be requested again.
  is_loading_more_ = needs_refresh_ = false;
  if (loading_picture_) loading_picture_->Hide();
  FillItems();
  // Each refill brings new items, so the filter has to be applied to them again.
  ApplySearch();
  list_->LoadPictures();  // those that are on this computer already have their size at once
  PlaceItems();
}

// While the list is held, this only sets needs_refresh_, and Update calls it again each frame
// until the refill goes through.
void CustomListBase::RefreshItems() {
  needs_refresh_ = list_->IsHeld();
  if (needs_refresh_) return;
  // Taken before LayoutItems, which removes the items that are on view now.
  const ItemList::ScrollAnchor view = list_->GetScrollAnchor();
  LayoutItems();
  list_->RestoreScrollAnchor(view);
  // Only an empty list holds its message back while waiting. If there are items and the search
  // hides them all, the message appears at once, even with a call under way.
  const bool is_waiting = seconds_waited_ && list_->items().empty();
  ShowNoData(!is_waiting && !list_->HasVisibleItems());
}

void CustomListBase::ClearItems() {
  list_->Clear();
  ShowNoData(false);
}

void CustomListBase::PlaceItems() {
  list_->KeepAim();
  MeasureItems();
  list_->Place();
}

// Whether a height has changed.
bool CustomListBase::MeasureItems() {
  bool has_changed = false;
  for (const auto& item : list_->items()) {
    const int height = MeasureItem(*item);
    // Stores the new height and compares it with the old one. The |= doesn't stop at the first
    // change, so the remaining items are measured too.
    has_changed |= std::exchange(item->height, height) != height;
  }
  return has_changed;
}

// Only text that is higher than its control makes the item grow. With a panel of 60 and a text
// control of 20, a text of 50 gives 60 + 30 = 90, and one of 12 leaves it at 60.
int CustomListBase::MeasureItem(ListItem& item) {
  auto& info = static_cast<ItemInfo&>(item);
  const int growth = text_ && !info.text.empty() ? info.Layout(*text_) - text_->height() : 0;
  return item_panel_->height() + std::max(growth, 0);
}

void CustomListBase::ScrollToEnd() {
  constexpr float kPagesASecond = 5;
  const KW_Control& panel = context().anchor->control();
  GetScrollCtrl().ScrollTo(GetScrollCtrl().bar()->max(),
                           kPagesASecond * static_cast<float>(panel.height()));
}

void CustomListBase::FitToPage() {
  KW_Control& panel = context().anchor->control();
  panel.SetHeight(MainFrameUI::GetPageRect().bottom - panel.top());
  SetClientSize(panel.width(), panel.height());
  PlaceItems();
}

// --- The search ---

void CustomListBase::BindSearch(std::function<std::string(const ListItem&)> get_text) {
  // ApplySearch calls this without a check once search_ is set, so the two belong together.
  get_search_text_ = std::move(get_text);
  search_ = Require<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { OnSearchChanged(); };
  ClearOnClick("ClearButton", *search_);
  Require("ClearButton")->Hide();
}

void CustomListBase::OnSearchChanged() {
  Require("ClearButton")->SetVisible(!search_->text().empty());
  // Has to come before RefreshItems, which would otherwise keep the old scroll position for the
  // new results.
  GetScrollCtrl().bar()->SetValue(0);
  if (IsVisible()) RefreshItems();
}

void CustomListBase::ApplySearch() {
  if (!search_ || search_->text().empty()) return;
  const std::string wanted = FoldForSearch(search_->text());
  for (const auto& item : list_->items()) {
    // The &= keeps items hidden that FillItems has hidden already; a match never brings them back.
    item->visible &= FoldForSearch(get_search_text_(*item)).find(wanted) != std::string::npos;
  }
}

// --- The server, and an empty list ---

void CustomListBase::AskServer() {
  if (!source_) return;
  has_failed_ = false;
  // Set before the call, because the reply handler resets it. If the reply came within CallSource,
  // setting it afterwards would leave the list waiting.
  seconds_waited_ = 0;
  CallSource();
  if (IsVisible()) RefreshItems();  // what the store had may have been another's
}

void CustomListBase::CallSource() {
  // The time runs from the sending. When a list with a pause, or one that is trying again after a
  // failure, gets no reply within it, the next call goes out.
  seconds_to_next_try_ = kSecondsBetweenTries;
  const CallHandle call = source_();
  // The store doesn't ask for a list that is still fresh.
  Await(call, [this, number = ++calls_made_, is_sent = bool(call)](const Reply& reply) {
    if (number != calls_made_) return;  // the list asks for something else by now
    seconds_waited_.reset();
    has_failed_ = is_sent && !reply.answered();
    // Without a pause this becomes 0, but no call follows, because Update counts down only after a
    // failure or with a pause.
    seconds_to_next_try_ = has_failed_ ? kSecondsBetweenTries : pause_;
    if (IsVisible()) RefreshItems();
  });
}

void CustomListBase::ShowNoData(bool show) {
  // Hiding a message that was never made must not create its screen.
  if (!show && !no_data_.IfMade()) return;
  if (show) {
    const NoDataMessage offline{"offline", GetText(Text::Offline), GetText(Text::OfflineHint)};
    // The search is to blame only if there are items for it to hide. An empty list is reported as
    // offline or as having no data, whatever is typed.
    const bool is_searching = search_ && !search_->text().empty() && !list_->items().empty();
    no_data_->SetMessage(is_searching  ? not_found_message_
                         : has_failed_ ? offline
                                       : no_data_message_);
  }
  CenterNoData();
  no_data_->SetVisible(show);
}

void CustomListBase::CenterNoData() {
  const Rect& panel = context().anchor->control().bounds();
  no_data_->CenterAt((panel.left + panel.right) / 2, (panel.top + panel.bottom) / 2);
}

void CustomListBase::SetNoDataMessage(std::string_view picture, ScreenText title, ScreenText hint) {
  no_data_message_ = {std::string(picture), std::move(title.text), std::move(hint.text)};
}

void CustomListBase::SetNotFoundMessage(ScreenText title, ScreenText hint) {
  not_found_message_ = {"empty_search", std::move(title.text), std::move(hint.text)};
}

// --- What it does as a screen ---

void CustomListBase::OnVisibleChanged(bool visible) {
  if (!visible) return;
  MoveToDefaultPosition();
  FitToPage();
  // A fresh opening starts without a search, and a return keeps it. This comes before LayoutItems,
  // which filters by the field.
  if (search_ && !IsReturning()) search_->SetText("");
  const ItemList::ScrollAnchor view = list_->GetScrollAnchor();
  LayoutItems();
  if (IsReturning()) list_->RestoreScrollAnchor(view);
}

void CustomListBase::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  // A hidden list can skip this, as OnVisibleChanged fits it when it is shown.
  if (IsVisible()) FitToPage();
}

void CustomListBase::Update(float seconds) {
  CustomUI::Update(seconds);
  list_->Update(seconds);
  if (needs_refresh_) RefreshItems();
  if (seconds_waited_) WaitOn(seconds);
  if (has_failed_ || pause_ > 0) AskAgain(seconds);
  // It is a screen of its own, and has to be taken along when this one slides.
  if (no_data_.IfMade() && no_data_->IsVisible()) CenterNoData();
  const UI_ScrollCtrl& scroll = GetScrollCtrl();
  if (scroll.IsPulled() && scroll.bar()->value() >= scroll.bar()->max()) AskForMore();
}

// Shows the spinner only after half a second, so that it doesn't flicker.
void CustomListBase::WaitOn(float seconds) {
  constexpr float kSecondsInSilence = 0.5f;
  *seconds_waited_ += seconds;
  // Items from before stay in view without a spinner while new ones are awaited.
  if (*seconds_waited_ < kSecondsInSilence || !list_->items().empty()) return;
  const Rect& panel = context().anchor->control().bounds();
  ShowLoading((panel.top + panel.bottom) / 2);
}

// Goes to CallSource and not to AskServer, so has_failed_ stays set and no waiting time starts:
// the offline message remains during the new try instead of giving way to the spinner.
void CustomListBase::AskAgain(float seconds) {
  seconds_to_next_try_ -= seconds;
  if (seconds_to_next_try_ <= 0) CallSource();
}

void CustomListBase::AskForMore() {
  // Update comes here in every frame of a pull, so the flag keeps it to one request until
  // LayoutItems clears it.
  if (is_loading_more_ || list_->items().empty()) return;
  is_loading_more_ = RequestMore();
  if (is_loading_more_) ShowLoading(context().anchor->control().bottom());
}

void CustomListBase::ShowLoading(int bottom) {
  if (!loading_picture_) return;
  loading_picture_->SetTop(bottom - loading_picture_->height());
  loading_picture_->Show();
}

bool CustomListBase::OnEvent(const UIEvent& event) {
  if (IsVisible() && event.id == UIEventId::kImageDownloaded) {
    list_->LoadPictures();
    // An item that changes its height moves those below it, so they are placed again only in that
    // case.
    if (MeasureItems()) {
      list_->KeepAim();
      list_->Place();
    }
  }
  // The wheel can't pull.
  if (event.id == UIEventId::kWheelTurned && event.value < 0) {
    const KW_Scrollbar* const bar = GetScrollCtrl().bar();
    if (bar && bar->value() >= bar->max()) AskForMore();
  }
  // Nothing above consumes the event; the base class gets it in each case.
  return CustomUI::OnEvent(event);
}

}  // namespace quorli
