/*
 * Places, draws, scrolls and taps items that have no controls of their own. Place gives each item
 * a position relative to the first one, and GetPlace subtracts the scroll value to get window
 * rectangles, on which drawing, hit testing and the keys all rest. The mouse goes through OnPress,
 * OnMove and OnRelease, the keys through ChooseByKey and TapChosen, and both ways end in Tap.
 * After a refill, records tell which new item stands for an old one. KeepAim and GetScrollAnchor
 * have to come before a change of the items, Place after it, and RestoreScrollAnchor last.
 */
#include "app/core/list/item_list.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <ranges>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/list/item_painter.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/desktop.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

constexpr float kBarWidth = 0.1875f;  // as CornerSize takes it

// Stays the same when the list is filled anew, if the item has a record. Only to be compared.
const void* GetIdentity(const ListItem& item) {
  // An item without a record is known by its own address, so the one that replaces it in a refill
  // counts as another.
  return item.GetRecord() ? static_cast<const void*>(item.GetRecord()) : &item;
}

}  // namespace

// The handlers capture this, so the list has to stay at its address for as long as the panel may
// call them.
ItemList::ItemList(const Controls& controls, UI_ScrollCtrl& scroll)
    : controls_(controls), scroll_(scroll) {
  KW_Control& panel = *controls_.panel;
  panel.on_mouse_down = [this](MouseButton button, int x, int y) {
    if (button == MouseButton::kLeft) OnPress(ToWindow(x, y));
    // The left button has just set it. Another button starts nothing, and gets true only while the
    // left one holds the list.
    return is_held_;
  };
  panel.on_mouse_move = [this](int x, int y) {
    // The offset found at the press is kept for the whole gesture, so that the point doesn't jump
    // on the way.
    if (is_held_) OnMove(ToWindow(x, y) + aim_offset_);
    return is_held_;
  };
  panel.on_mouse_up = [this](MouseButton button, int x, int y) {
    if (button == MouseButton::kLeft && is_held_) OnRelease(ToWindow(x, y) + aim_offset_);
  };
  panel.identify = [this](int x, int y) -> const void* {
    const RefPtr<ListItem> item = FindMeant(ToWindow(x, y)).item;
    return item ? GetIdentity(*item) : nullptr;
  };
  panel.get_chosen_point = [this]() -> std::optional<Point> {
    const RefPtr<ListItem> chosen = FindChosen();
    if (!chosen) return std::nullopt;
    return GetChosenPoint(*chosen);
  };
  panel.on_after_draw = [this] { Draw(); };
  panel.SetFocusable(true);
  panel.on_key_down = [this](KeyCode key) { return ChooseByKey(key); };
  // Enter does it, and so does the mouse, which has taken the choice away.
  panel.on_click = [this] { TapChosen(); };
  controls_.bar->SetOrientation(KW_Scrollbar::Orientation::kVertical);
  scroll_.Attach(controls_.bar);
  scroll_.SetShowBarOnTouch(true);
}

void ItemList::AddButton(int part, KW_Control& button, Condition has_it) {
  buttons_.push_back({part, &button, std::move(has_it)});
}

void ItemList::SetOrder(int handle, ItemKeys keys) {
  order_ = std::make_unique<ItemOrder>(handle, std::move(keys));
}

void ItemList::EnableSwipe(std::vector<int> parts) {
  swipe_ = std::make_unique<ItemSwipe>();
  swipe_parts_ = std::move(parts);
}

Point ItemList::ToWindow(int x, int y) const {
  return {x + controls_.panel->left(), y + controls_.panel->top()};
}

// --- Items ---

void ItemList::Clear() {
  // Comes first, while the items and their places are still there to be remembered.
  KeepAim();
  items_.clear();
  pressed_ = {};
  chosen_ = start_ = nullptr;
  if (order_) order_->Cancel();
  if (swipe_) swipe_->Clear();
}

int ItemList::Place() {
  PlaceSwipeButtons();
  const int height = PlaceInColumns();
  // GetItemsInView may search by halves only if tops and bottoms never go back along the list.
  // Hidden items get no new place, a dragged one leaves its own, and tiles of unequal height end
  // at different depths within a row.
  are_items_stacked_ = !order_ && std::ranges::all_of(items_, [this](const auto& item) {
    return item->visible && (columns_ == 1 || item->height == items_.front()->height);
  });
  SetRange(height);
  return height;
}

void ItemList::PlaceFrom(size_t first) {
  // Goes on below the item before, whose place must be right already. If that one has y 100 and
  // height 40 and the gap is 8, the next begins at 148, plus its own space_above.
  int y = first > 0 ? items_[first - 1]->y + items_[first - 1]->height + gap_ : 0;
  for (const RefPtr<ListItem>& item : std::span(items_).subspan(first)) {
    item->y = y + item->space_above;
    y = item->y + item->height + gap_;
  }
  SetRange(y);
}

std::span<const RefPtr<ListItem>> ItemList::GetItemsInView() const {
  if (!are_items_stacked_) return items_;
  const Rect& panel = controls_.panel->bounds();
  // Items that end exactly at the panel's top or begin exactly at its bottom are left out.
  const auto first = std::ranges::partition_point(
      items_, [&](const auto& item) { return GetPlace(*item).bottom <= panel.top; });
  const auto last = std::partition_point(
      first, items_.end(), [&](const auto& item) { return GetPlace(*item).top < panel.bottom; });
  return {first, last};
}

void ItemList::SetRange(int height) {
  const KW_Control& panel = *controls_.panel;
  const int seen = panel.bottom() - controls_.item->top();
  const int bar_width = CornerSize(kBarWidth);
  // Leaves the width of one bar free at the panel's right edge.
  controls_.bar->SetBounds({panel.right() - 2 * bar_width, panel.bottom() - seen,
                            panel.right() - bar_width, panel.bottom()});
  // The range is what doesn't fit. With a height of 900, a footer of 50 and 600 seen, the bar goes
  // from 0 to 350; a list that fits gets 0.
  controls_.bar->SetRange(0, std::max(height + footer_ - seen, 0));
  controls_.bar->SetPageSize(seen);
  scroll_.Attach(controls_.bar, UI_ScrollCtrl::Motion::kKeep);
}

// Each button begins where the one before it ends. With the item's right edge at 300 and buttons
// 60 and 80 wide, they stand at 300 and 360.
void ItemList::PlaceSwipeButtons() {
  int left = controls_.item->right();
  for (const int part : swipe_parts_) {
    // Each swipe part must belong to an added button by the time of Place, as the result of the
    // search is used at once.
    KW_Control& control = *std::ranges::find(buttons_, part, &Button::part)->control;
    control.SetLeft(left);
    left = control.right();
  }
}

// Returns the total height.
int ItemList::PlaceInColumns() {
  const KW_Control& panel = *controls_.panel;
  const KW_Control& first = *controls_.item;
  const int side = first.left() - panel.left();
  // What the tiles leave free is shared by the spaces between them. A panel 320 wide with 10 at
  // each side and three tiles of 90 has 30 to spare, which makes 15 between two tiles.
  const int room = panel.width() - 2 * side - columns_ * first.width();
  const int between = columns_ > 1 ? room / (columns_ - 1) : 0;
  // Tiles are as far apart downwards as sideways, so gap_ counts only for a single column here.
  const int below = columns_ > 1 ? between : gap_;
  int column = 0;
  int y = 0;
  int row_height = 0;
  for (const auto& item : items_) {
    // A hidden item takes up no cell, and keeps whatever place it had.
    if (!item->visible) continue;
    if (column == columns_) {
      column = 0;
      y += row_height + below;
      row_height = 0;
    }
    if (columns_ > 1) item->x = column * (first.width() + between);
    if (columns_ == 1) y += item->space_above;
    item->y = y;
    // The tallest item of a row decides where the next row begins.
    row_height = std::max(row_height, item->height);
    ++column;
  }
  // The loop adds a row only when the next one begins, so the last is added here. Items 40 and 50
  // high with a gap of 8 stand at 0 and 48, and the total is 106.
  return y + row_height + below;
}

bool ItemList::HasVisibleItems() const {
  return std::ranges::any_of(items_, [](const auto& item) { return item->visible; });
}

bool ItemList::IsInView(const ListItem& item) const {
  const Rect place = GetPlace(item);
  return item.visible && place.top < controls_.panel->bottom() &&
         place.bottom > controls_.panel->top();
}

ItemList::ScrollAnchor ItemList::GetScrollAnchor() const {
  // Take this before Clear, which drops the choice and the items. The anchor's references keep the
  // old items alive with their places. An item object that is used again in the refill would have
  // its old y overwritten, and so seem not to have moved.
  ScrollAnchor anchor{.scrolled = controls_.bar->value(), .chosen = chosen_, .start = start_};
  std::ranges::copy_if(GetItemsInView(), std::back_inserter(anchor.items),
                       [this](const auto& item) { return IsInView(*item); });
  return anchor;
}

// Call this after Place, since it compares the new y of each item with the old one.
void ItemList::RestoreScrollAnchor(const ScrollAnchor& before) {
  chosen_ = before.chosen;
  start_ = before.start;
  std::vector<int> shifts;
  for (const auto& old : before.items) {
    const auto is_same = [&](const auto& item) { return item->GetRecord() == old->GetRecord(); };
    const auto found = std::ranges::find_if(items_, is_same);
    // Two items without records would compare as equal, so those are passed over.
    if (!old->GetRecord() || found == items_.end() || !(*found)->visible) continue;
    shifts.push_back((*found)->y - old->y);
    // A row that was pulled aside is opened again as far as before.
    if (swipe_ && old->x != 0) swipe_->Open(**found, old->x);
  }
  // At the beginning, what is new shall be seen.
  if (before.scrolled <= 0 || shifts.empty()) return;
  // The list follows most of the items, not the one that has gone to the top.
  const auto middle = shifts.begin() + static_cast<std::ptrdiff_t>(shifts.size() / 2);
  // Shifts of -300, 60 and 60 have 60 in the middle, so a list that was scrolled to 200 goes to
  // 260.
  std::ranges::nth_element(shifts, middle);
  if (*middle != 0) controls_.bar->SetValue(before.scrolled + *middle);
}

void ItemList::LoadPictures() {
  int running = 0;
  for (const auto& item : items_) {
    // The count starts from 0 at each call, so a picture that is still loading takes up one of the
    // places only if LoadPicture returns true for it again.
    if (item->visible && item->LoadPicture() && ++running == kMostDownloads) return;
  }
}

// --- Places ---

Rect ItemList::GetPlace(const ListItem& item) const {
  const KW_Control& first = *controls_.item;
  // With the first item's top at 100 and the bar at 200, an item whose y is 250 has its top at 150
  // in the window.
  return Rect::At(first.left() + item.x, first.top() + item.y - controls_.bar->value(),
                  first.width(), item.height);
}

Rect ItemList::GetPlace(const ListItem& item, const KW_Control& control) const {
  const KW_Control& first = *controls_.item;
  // What begins at or below the bottom of the text moves down by as much as the item has grown. If
  // the first item is 60 high and this one 90, a button below the text goes 30 lower, while one
  // beside the text keeps its distance from the top.
  const bool is_below_text = controls_.text && control.top() >= controls_.text->bottom();
  const int growth = is_below_text ? item.height - first.height() : 0;
  const Rect place = GetPlace(item);
  return control.bounds().MovedBy(place.left - first.left(), place.top - first.top() + growth);
}

ItemList::Hit ItemList::HitTest(Point point) const {
  // Items and buttons may reach beyond the panel, but can't be touched there.
  if (!controls_.panel->bounds().Contains(point)) return {};
  for (const auto& item : GetItemsInView()) {
    if (!item->visible) continue;
    // Buttons go before the item, which would otherwise take the point for itself. They are tested
    // even when the point is outside the item, since those of a swipe stand to the right of it.
    for (const Button& button : buttons_) {
      const bool is_hit = GetPlace(*item, *button.control).Contains(point);
      if (is_hit && button.has_it(*item)) return {item, button.part};
    }
    if (GetPlace(*item).Contains(point)) return {item, kWholeItem};
  }
  return {};
}

ItemList::Hit ItemList::FindMeant(Point point) const {
  const std::optional<Point> meant = FollowAim(point);
  // When the thing has gone, the point itself isn't tried instead, so the press can't hit what has
  // moved in there.
  return meant ? HitTest(*meant) : Hit{};
}

void ItemList::KeepAim() {
  const int64_t now = ClockMilliseconds();
  std::erase_if(former_views_,
                [now](const FormerView& view) { return now - view.time >= kMillisecondsToNotice; });
  const KW_Desktop* const desktop = controls_.panel->desktop();
  const bool is_users_doing = desktop && now - desktop->input_time() < kMillisecondsToNotice;
  // Update sets seen_at_ in each frame. If that was too long ago, the list hasn't been on show,
  // and nobody can have aimed at anything in it.
  const bool has_just_opened = now - seen_at_ >= kMillisecondsToNotice;
  if (is_users_doing || has_just_opened) return former_views_.clear();
  // Nobody aims at what is scrolling by.
  if (former_views_.empty() && scroll_.IsMoving()) return;
  FormerView& view = former_views_.emplace_back(now);
  for (const auto& item : items_) {  // the newest may not have their places yet
    if (IsInView(*item)) view.places.emplace_back(item, GetPlace(*item));
  }
}

std::optional<Point> ItemList::FollowAim(Point point) const {
  // A press that met nothing goes on meaning nothing, wherever the finger moves.
  if (is_held_) return pressed_.item ? std::optional(point + aim_offset_) : std::nullopt;
  const int64_t now = ClockMilliseconds();
  // Of several changes in a short time the oldest view that still counts is used, as it shows what
  // stood there before the first of them.
  const auto view = std::ranges::find_if(former_views_, [now](const FormerView& former) {
    return now - former.time < kMillisecondsToNotice;
  });
  // The keys choose an item, wherever it is.
  const RefPtr<ListItem> chosen = FindChosen();
  if (view == former_views_.end() || (chosen && GetChosenPoint(*chosen) == point)) return point;
  // An item that has just grown may reach over the next one's former place.
  const auto places = view->places | std::views::reverse;
  const auto former = std::ranges::find_if(
      places, [point](const auto& place) { return place.second.Contains(point); });
  // No item stood there, so the press counts for whatever is there now.
  if (former == places.end()) return point;
  const auto find = [this](const ListItem& item) {
    return std::ranges::find(items_, GetIdentity(item),
                             [](const auto& listed) { return GetIdentity(*listed); });
  };
  const auto found = find(*former->first);
  if (found == items_.end() || !(*found)->visible) {
    // The item has gone. If none of the former ones is left either, this is another list, and the
    // point is taken as it is. Otherwise the press was for the missing item, and must not hit its
    // neighbour.
    const bool is_other_list = std::ranges::all_of(
        places, [&](const auto& place) { return find(*place.first) == items_.end(); });
    return is_other_list ? std::optional(point) : std::nullopt;
  }
  const Rect& place = former->second;
  const Rect now_at = GetPlace(**found);
  // Keeps the place within the item. A press at y 130 on an item that stood at 100 and now stands
  // at 180 means 210.
  const Point meant = point + Point{now_at.left - place.left, now_at.top - place.top};
  // An item that has become smaller may no longer reach that far, and then nothing is meant.
  return now_at.Contains(meant) ? std::optional(meant) : std::nullopt;
}

int ItemList::GetSwipeWidth() const {
  int right = controls_.item->right();
  // Buttons within the item add nothing. With its right edge at 300 and the farthest button ending
  // at 440, the width is 140.
  for (const Button& button : buttons_) right = std::max(right, button.control->right());
  return right - controls_.item->right();
}

// --- Drawing ---

void ItemList::Draw() {
  const RefPtr<ListItem> dragged = order_ ? order_->dragged() : nullptr;
  // Nothing looks pressed any more once the finger has gone too far for a tap.
  const Hit pressed = is_held_ && IsTap() ? pressed_ : Hit{};
  for (const auto& item : GetItemsInView()) {
    // The dragged item is drawn after the loop, so that it lies above the others. The view is
    // checked again because an unstacked list returns all its items.
    if (item == dragged || !IsInView(*item)) continue;
    DrawItem(*item, item == pressed.item ? pressed.part : kNoPart);
  }
  if (dragged) {
    DrawRoundRectPolygon(GetPlace(*dragged).Inset(2), look::kEdge, look::kCard, kSmallCorner);
    DrawItem(*dragged, kNoPart);
  }
  DrawChosen();
  if (draw_above) draw_above();
}

void ItemList::DrawChosen() const {
  // A panel that can't take the focus shows the choice at any time, others only while they have
  // it.
  const bool has_keys = controls_.panel->focused() || !controls_.panel->focusable();
  const RefPtr<ListItem> chosen = has_keys ? FindChosen() : nullptr;
  if (chosen) DrawFocusFrame(GetChosenStop(*chosen).frame);
}

void ItemList::DrawItem(ListItem& item, int pressed_part) {
  if (draw_item) draw_item(item, ItemPainter(*this, item, pressed_part));
}

// --- The finger ---

void ItemList::OnPress(Point finger) {
  const std::optional<Point> meant = FollowAim(finger);
  const Point point = meant.value_or(finger);
  // Moves the press to where the meant thing stands now. The handlers add the same offset to each
  // later point, so that press, moves and release agree.
  aim_offset_ = point - finger;
  // A press that means nothing hits no item, but can still scroll the list.
  pressed_ = meant ? HitTest(point) : Hit{};
  chosen_ = nullptr;
  is_held_ = true;
  is_pulled_aside_ = false;
  press_point_ = pointer_ = point;
  // The handle starts a drag and returns before the scroll controller hears of the press, so the
  // list doesn't scroll along with the item.
  if (order_ && pressed_.item && pressed_.part == order_->handle()) {
    order_->Start(*pressed_.item, point.y);
    return;
  }
  // The swipe and the scroll controller both get the press, as only the moves will show which of
  // them it is for.
  if (swipe_ && pressed_.item) swipe_->OnPress(*pressed_.item, point, GetSwipeWidth());
  scroll_.TouchDown(point.x, point.y);
}

void ItemList::OnMove(Point point) {
  if (order_ && order_->dragged()) return order_->Move(point.y, items_);
  // Once the item is pulled aside, the touch ends for the scroll controller at the last point it
  // has heard of, and pointer_ stays there.
  if (swipe_ && swipe_->OnMove(point)) {
    is_pulled_aside_ = true;
    scroll_.TouchUp(pointer_.x, pointer_.y);
    return;
  }
  pointer_ = point;
  scroll_.TouchMove(point.x, point.y);
}

bool ItemList::IsTap() const {
  // A gesture that has become a pull or a drag is no tap, even if the finger comes back to where
  // it began.
  if (is_pulled_aside_ || (order_ && order_->dragged())) return false;
  // While somebody has locked the list, its controller takes no notice of the finger.
  const int travelled =
      scroll_.IsLocked() ? std::abs(pointer_.y - press_point_.y) : scroll_.travelled();
  return travelled <= TapSlop();
}

void ItemList::OnRelease(Point point) {
  // The finger may have moved since the last move that was reported. Without this, such a release
  // could pass for a tap.
  OnMove(point);
  const bool is_tap = IsTap();
  const Hit released = HitTest(point);
  // The copy keeps the item alive even if on_tap clears the list. It is taken before LetGo, as are
  // the tap and the hit, because LetGo ends the touch and drops a dragged item into its new place.
  const Hit pressed = pressed_;
  LetGo();
  if (is_tap && pressed.item && released.item == pressed.item && released.part == pressed.part) {
    if (!enters_at_end_) BeginAt(pressed.item);
    // pressed_ is still set during this call, which is how IsTappedByKey tells a finger from a
    // key.
    Tap(*pressed.item, pressed.part);
  }
  pressed_ = {};
}

void ItemList::Tap(ListItem& item, int part) {
  const bool was_open = swipe_ && swipe_->Close(item);
  // A tap on an item that is pulled aside only closes it, while a tap on one of its buttons closes
  // it and still counts.
  const bool only_closes = was_open && part == kWholeItem;
  if (!only_closes && on_tap) on_tap(item, part);
}

void ItemList::LetGo() {
  // pressed_ is left to the caller: OnRelease needs it for the tap, Update clears it at once.
  is_held_ = false;
  if (order_ && order_->dragged()) order_->Drop(items_);
  if (swipe_) swipe_->OnRelease();
  scroll_.TouchUp(pointer_.x, pointer_.y);
}

// --- Keys ---

void ItemList::BindSearch(KW_EditBase& field, std::function<bool()> may_open) {
  field.on_key_down = [this, &field, may_open = std::move(may_open)](KeyCode key) {
    if (key == KeyCode::kDown) return EnterByKey();
    const bool opens = key == KeyCode::kEnter && !field.text().empty();
    // EnterByKey comes last because it moves the focus, which must stay in the field when Enter
    // isn't allowed to open anything.
    if (!opens || (may_open && !may_open()) || !EnterByKey()) return false;
    TapChosen();
    return true;
  };
}

bool ItemList::EnterByKey() {
  if (!HasVisibleItems()) return false;
  // Without an old choice ChooseByKey looks for a place to begin, instead of going one row
  // further.
  chosen_ = nullptr;
  controls_.panel->SetFocus();
  return ChooseByKey(KeyCode::kDown);
}

// The list may have been filled anew since. An item without a record is known by its place.
RefPtr<ListItem> ItemList::FindAgain(const RefPtr<ListItem>& former) const {
  if (!former) return nullptr;
  const auto found = std::ranges::find_if(items_, [&former](const auto& item) {
    return item->visible && item->GetRecord() == former->GetRecord() &&
           (item->GetRecord() || (item->x == former->x && item->y == former->y));
  });
  return found != items_.end() ? *found : nullptr;
}

RefPtr<ListItem> ItemList::FindChosen() const {
  const RefPtr<ListItem> chosen = FindAgain(chosen_);
  return !enters_at_end_ || (chosen && IsInView(*chosen)) ? chosen : nullptr;
}

int ItemList::GetStep(KeyCode key) const {
  // Steps count visible items, so with three columns a page is 18. Home and End may go past the
  // ends, since ChooseByKey clamps the result. 0 means that the key doesn't lead to another item.
  constexpr int kRowsOfPage = 6;
  switch (key) {
    case KeyCode::kUp:
      return -columns_;
    case KeyCode::kDown:
      return columns_;
    case KeyCode::kLeft:
      return columns_ > 1 ? -1 : 0;
    case KeyCode::kRight:
      return columns_ > 1 ? 1 : 0;
    case KeyCode::kPageUp:
      return -kRowsOfPage * columns_;
    case KeyCode::kPageDown:
      return kRowsOfPage * columns_;
    case KeyCode::kHome:
      return -static_cast<int>(items_.size());
    case KeyCode::kEnd:
      return static_cast<int>(items_.size());
    default:
      return 0;
  }
}

void ItemList::BeginAt(RefPtr<ListItem> item) {
  // A choice would go before start_ in ChooseByKey, so it has to go.
  chosen_ = nullptr;
  start_ = std::move(item);
}

// The first key chooses where to begin, otherwise what is uppermost in view, or the newest. Up
// comes from below when the list shows all it has, as in a menu.
bool ItemList::ChooseByKey(KeyCode key) {
  // The order matters: first the stops within the item, then scrolling through an item that is
  // larger than the view, and only then the step to another item.
  const bool is_up = key == KeyCode::kUp;
  if (are_stops_stacked_ && (is_up || key == KeyCode::kDown)) {
    const RefPtr<ListItem> chosen = FindChosen();
    if (chosen && ChoosePart(*chosen, /*forward=*/!is_up)) return true;
  }
  if (ReadOn(key)) return true;
  const int step = GetStep(key);
  if (step == 0) {
    const RefPtr<ListItem> chosen = FindChosen();
    if (!chosen || (key != KeyCode::kLeft && key != KeyCode::kRight)) return false;
    // The key counts as used even when there is no further stop on that side.
    ChoosePart(*chosen, key == KeyCode::kRight);
    return true;
  }
  std::vector<RefPtr<ListItem>> shown;
  std::ranges::copy_if(items_, std::back_inserter(shown), &ListItem::visible);
  if (shown.empty()) return true;
  const int last = static_cast<int>(shown.size()) - 1;
  int next = 0;
  if (key == KeyCode::kHome || key == KeyCode::kEnd) {
    next = step;
  } else if (const RefPtr<ListItem> chosen = FindChosen()) {
    const auto from = static_cast<int>(std::ranges::find(shown, chosen) - shown.begin());
    const int row = step < 0 ? -columns_ : columns_;
    const auto is_far = [&](int index) {
      const Rect place = GetPlace(*shown[std::clamp(index, 0, last)]);
      return std::abs(GetDistance(place)) > controls_.bar->page_size();
    };
    // From item 10 in a single column, Page Down tries 16 and comes back row by row until the item
    // is at most one page of scrolling away, but never to less than 11.
    next = from + step;
    while (next != from + row && is_far(next)) next -= row;  // a page passes nothing unseen
  } else if (const RefPtr<ListItem> start = FindAgain(start_); start && IsInView(*start)) {
    next = static_cast<int>(std::ranges::find(shown, start) - shown.begin());
  } else if (enters_at_end_) {
    const int bottom = controls_.panel->bottom() - footer_;
    // Goes up from the newest to the last item that begins above the footer.
    next = last;
    while (next > 0 && GetPlace(*shown[next]).top >= bottom) --next;
  } else if (is_up && !controls_.bar->HasRange()) {
    next = last;
  } else {
    const int top = controls_.item->top();
    const int bottom = controls_.panel->bottom() - footer_;
    // Passes items that begin above the view, but stays at one that fills it, when the next begins
    // only below.
    while (next < last && GetPlace(*shown[next]).top < top &&
           GetPlace(*shown[next + 1]).top < bottom) {
      ++next;
    }
  }
  if (swipe_ && chosen_) swipe_->Close(*chosen_);
  // Has to be asked before chosen_ changes. Going up from another item enters this one at its last
  // stop, while a first choice begins with the whole item. Below 0 there is no item to go up to,
  // so the first one isn't entered from below again.
  const bool is_entered_below = are_stops_stacked_ && is_up && next >= 0 && FindChosen();
  // In a list of ten, End gives 10 and becomes 9, Home gives -10 and becomes 0.
  chosen_ = shown[std::clamp(next, 0, last)];
  chosen_part_ = is_entered_below ? GetStops(*chosen_).back().part : kWholeItem;
  ScrollToChosen();
  return true;
}

std::vector<ItemList::Stop> ItemList::GetStops(ListItem& item) const {
  if (get_stops) return get_stops(item);
  const Rect whole = GetPlace(item);
  std::vector<Stop> stops{{kWholeItem, whole, whole}};
  for (const Button& button : buttons_) {
    // The handle is for dragging, so the keys pass it by.
    const bool is_handle = order_ && button.part == order_->handle();
    const Rect place = GetPlace(item, *button.control);
    if (button.has_it(item) && !is_handle) stops.push_back({button.part, place, place});
  }
  // Being stable, the sort keeps the item before a button with the same left edge.
  std::ranges::stable_sort(stops, {}, [](const Stop& stop) { return stop.place.left; });
  return stops;
}

ItemList::Stop ItemList::GetChosenStop(ListItem& item) const {
  const std::vector<Stop> stops = GetStops(item);
  auto chosen = std::ranges::find(stops, chosen_part_, &Stop::part);
  // The part may be missing after a refill. The whole item takes its place, or else the first
  // stop, so get_stops must return at least one.
  if (chosen == stops.end()) chosen = std::ranges::find(stops, kWholeItem, &Stop::part);
  return chosen != stops.end() ? *chosen : stops.front();
}

// Of a large one the middle of what is in view.
Point ItemList::GetChosenPoint(ListItem& item) const {
  const Rect place = GetChosenStop(item).place.Intersect(controls_.panel->bounds());
  return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

bool ItemList::ChoosePart(ListItem& item, bool forward) {
  const std::vector<Stop> stops = GetStops(item);
  const auto chosen = std::ranges::find(stops, GetChosenStop(item).part, &Stop::part);
  if (chosen == (forward ? stops.end() - 1 : stops.begin())) return false;
  chosen_part_ = chosen[forward ? 1 : -1].part;
  chosen_ = RefPtr(&item);  // the list may have been filled anew since
  ScrollToChosen();
  if (!swipe_) return true;
  // Buttons of a swipe are reached by pulling the item open, and a move to any other stop closes
  // it again.
  const bool is_aside = std::ranges::count(swipe_parts_, chosen_part_) > 0;
  if (is_aside) {
    swipe_->PullOpen(item, GetSwipeWidth());
  } else {
    swipe_->Close(item);
  }
  return true;
}

bool ItemList::ReadOn(KeyCode key) {
  const bool is_up = key == KeyCode::kUp || key == KeyCode::kPageUp;
  const bool is_down = key == KeyCode::kDown || key == KeyCode::kPageDown;
  const RefPtr<ListItem> chosen = FindChosen();
  if (!chosen || (!is_up && !is_down)) return false;
  const Rect place = GetPlace(*chosen);
  const int top = controls_.item->top();
  const int bottom = controls_.panel->bottom() - footer_;
  const bool goes_on = is_up ? place.top < top : place.bottom > bottom;
  // Down in an item of 1000 with 400 in view scrolls until its bottom has appeared; after that
  // ChooseByKey goes on to the next item.
  return goes_on && place.height() > bottom - top && controls_.bar->ScrollWithKey(key);
}

int ItemList::GetDistance(const Rect& frame) const {
  const int to_top = frame.top - controls_.item->top();
  const int to_bottom = frame.bottom - (controls_.panel->bottom() - footer_);
  // With a view from 100 to 500, a frame from 450 to 550 gives 50, and one from 50 to 90 gives
  // -50. One that lies within the view, or covers it from 50 to 700, gives 0.
  return std::clamp(0, std::min(to_top, to_bottom), std::max(to_top, to_bottom));
}

void ItemList::ScrollToChosen() {
  // chosen_ must be set, as both callers have just done. The frame is that of the stop, so a large
  // item scrolls to the part the keys are at.
  const int distance = GetDistance(GetChosenStop(*chosen_).frame);
  if (distance != 0) controls_.bar->SetValue(controls_.bar->value() + distance);
}

void ItemList::TapChosen() {
  const RefPtr<ListItem> chosen = FindChosen();
  if (!chosen) return;
  // Lets on_tap find a sensible pointer(), as if a finger had touched the middle of the stop.
  pointer_ = GetChosenPoint(*chosen);
  Tap(*chosen, GetChosenStop(*chosen).part);
}

void ItemList::Update(float seconds) {
  seen_at_ = ClockMilliseconds();
  // A press may end without a release, when something else comes in between.
  if (is_held_ && !controls_.panel->pressed()) {
    // Ends the gesture without a tap, so nothing opens by a press that was broken off.
    LetGo();
    pressed_ = {};
  }
  if (swipe_) swipe_->Update(seconds);
  // Who scrolls the list sees the items move, so from then on a press counts for what is under it.
  if (scroll_.IsMovedByUser()) former_views_.clear();
}

}  // namespace quorli
