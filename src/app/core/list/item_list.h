#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "app/core/list/item_order.h"
#include "app/core/list/item_swipe.h"
#include "app/core/list/list_item.h"
#include "kit/base/clock.h"
#include "kit/base/geometry.h"
#include "kit/base/key_code.h"

namespace quorli {

class ItemPainter;
class KW_Control;
class KW_EditBase;
class KW_Scrollbar;
class UI_ScrollCtrl;

// Rows or tiles that are drawn, scrolled and tapped, but aren't controls: the layout has hidden
// controls where the first item stands, and they are drawn anew at the place of every other one.
// Screens seldom need it directly; CustomListUI and CustomOptionListUI do.
class ItemList {
 public:
  struct Controls {
    KW_Control* panel = nullptr;  // in which the items are seen and touched
    KW_Control* item = nullptr;   // the place of the first one; the others are at least as high
    KW_Control* text = nullptr;   // of an item; may be missing. When one grows with its text, what
                                  // the layout has below the text moves down
    KW_Scrollbar* bar = nullptr;  // knows how far the list is scrolled
  };
  ItemList(const Controls& controls, UI_ScrollCtrl& scroll);

  // Draws one item, and hears when it is tapped, or one of its buttons.
  std::function<void(ListItem& item, const ItemPainter& painter)> draw_item;
  std::function<void(ListItem& item, int part)> on_tap;
  // Draws an overlay above all items.
  std::function<void()> draw_above;
  // What the keys step through within an item, from left to right. Unless this is set, it is the
  // item and its buttons.
  struct Stop {
    int part;
    Rect frame;  // in the window
    Rect place;  // is pressed in its middle
  };
  std::function<std::vector<Stop>(ListItem& item)> get_stops;
  // The stops lie below each other, so Up and Down lead through them as well.
  void StackStops() { are_stops_stacked_ = true; }

  // Adds a button to the items that meet the condition. Add the front-most first.
  using Condition = std::function<bool(const ListItem& item)>;
  void AddButton(int part, KW_Control& button, Condition has_it);
  // Lets the user drag items into another order, by that button.
  void SetOrder(int handle, ItemKeys keys);
  // Lets the user pull items aside, to reach the buttons of those parts. They stand right of the
  // item, in that order.
  void EnableSwipe(std::vector<int> parts);
  // Arranges items as tiles in columns, with the spare width between them.
  void SetColumns(int columns) { columns_ = columns; }
  // Between items, and below the last.
  void SetGap(int gap) { gap_ = gap; }
  // Sets the height of a footer that covers the panel. The last item can be scrolled above it.
  void SetFooter(int height) { footer_ = height; }

  // --- Items ---
  const std::vector<RefPtr<ListItem>>& items() const { return items_; }
  std::vector<RefPtr<ListItem>>& items() { return items_; }
  void Clear();
  // After items or heights have changed: gives each its place, and the list its range. Returns the
  // total height.
  int Place();
  // The same when only the items from that index on have changed. One column, no hidden items.
  void PlaceFrom(size_t first);
  // Returns the items that overlap the panel. Lists with hidden or draggable items return
  // all of theirs.
  std::span<const RefPtr<ListItem>> GetItemsInView() const;
  // The visible items and the chosen one, so that a refill leaves the user where they were.
  struct ScrollAnchor {
    int scrolled = 0;
    RefPtr<ListItem> chosen = {};
    RefPtr<ListItem> start = {};
    std::vector<RefPtr<ListItem>> items = {};
  };
  ScrollAnchor GetScrollAnchor() const;
  void RestoreScrollAnchor(const ScrollAnchor& before);
  bool HasVisibleItems() const;
  // The first that need a download start it; the others follow when one has ended. A server that is
  // slow to answer doesn't hold up them all.
  static constexpr int kMostDownloads = 6;
  void LoadPictures();

  // --- Keys ---
  // Down leads from the search field into the list, and Enter opens its first item, if
  // `may_open` doesn't say otherwise.
  void BindSearch(KW_EditBase& field, std::function<bool()> may_open = {});
  // Gives the list the focus, and chooses the first item in view. False when there is none.
  bool EnterByKey();
  // Enters from the end, where the newest items are.
  void EnterAtEnd() { enters_at_end_ = true; }
  // The arrows begin there while it is in view, and not at the edge of the list. A click does the
  // same, unless they enter from the end.
  void BeginAt(RefPtr<ListItem> item);
  // What the keys have chosen, or null. A list that is entered from the end moves on with what is
  // new, and the keys begin anew once their choice is out of sight.
  RefPtr<ListItem> FindChosen() const;

  // --- Hit testing ---
  struct Hit {
    RefPtr<ListItem> item;
    int part = kNoPart;
  };
  // At a point of the window.
  Hit HitTest(Point point) const;

  // --- Aim ---
  // Call this before the items change or move by themselves; Clear does. Nobody notices that at
  // once, so for a moment a press still counts for the item that stood there, and for the same
  // place in it. What follows a press or a key of the user surprises nobody.
  void KeepAim();
  // Returns where the thing is now that a press at that point is meant for, or nothing when it is
  // gone.
  std::optional<Point> FollowAim(Point point) const;
  // What is there.
  Hit FindMeant(Point point) const;

  // The pressed item and part, until the release has been handled.
  const Hit& pressed() const { return pressed_; }
  // During on_tap.
  bool IsTappedByKey() const { return !pressed_.item; }
  // Where the finger is or was last, in the window.
  Point pointer() const { return pointer_; }
  // Whether the finger holds the list, or an item is opening, so that the items should stay.
  bool IsHeld() const { return is_held_ || (swipe_ && swipe_->IsMoving()); }
  // Returns the window rectangle of an item, or of a template control drawn on it.
  Rect GetPlace(const ListItem& item) const;
  Rect GetPlace(const ListItem& item, const KW_Control& control) const;

  // Once a frame while the list is shown.
  void Update(float seconds);

 private:
  struct Button {
    int part;
    KW_Control* control;
    Condition has_it;
  };

  // What was in view before the items moved by themselves.
  struct FormerView {
    int64_t time;
    std::vector<std::pair<RefPtr<ListItem>, Rect>> places;
  };

  void PlaceSwipeButtons();
  int PlaceInColumns();
  void SetRange(int height);
  bool IsInView(const ListItem& item) const;
  // Returns the total width of the swipe buttons.
  int GetSwipeWidth() const;
  void Draw();
  void DrawItem(ListItem& item, int pressed_part);
  void DrawChosen() const;
  void OnPress(Point finger);
  void OnMove(Point point);
  void OnRelease(Point point);
  void LetGo();
  bool IsTap() const;
  void Tap(ListItem& item, int part);
  // The item that stands for this one after a refill, or null.
  RefPtr<ListItem> FindAgain(const RefPtr<ListItem>& former) const;
  std::vector<Stop> GetStops(ListItem& item) const;
  // Returns the stop that the keys are at. The item must be the chosen one.
  Stop GetChosenStop(ListItem& item) const;
  Point GetChosenPoint(ListItem& item) const;
  // Returns by how many items a key moves the selection.
  int GetStep(KeyCode key) const;
  bool ChooseByKey(KeyCode key);
  // Moves the selection to the next stop of the chosen item, or back. Returns whether there is one.
  bool ChoosePart(ListItem& item, bool forward);
  // Scrolls within the chosen item while it goes on beyond the view. Returns false at its end.
  bool ReadOn(KeyCode key);
  // Returns how far the list has to scroll until that is in view, or until it fills the view.
  int GetDistance(const Rect& frame) const;
  void ScrollToChosen();
  void TapChosen();
  // Converts panel coordinates to window coordinates.
  Point ToWindow(int x, int y) const;

  const Controls controls_;
  UI_ScrollCtrl& scroll_;
  std::vector<Button> buttons_;
  int columns_ = 1;
  int gap_ = 0;
  int footer_ = 0;
  bool are_items_stacked_ = true;  // none begins or ends above the one before it
  std::vector<RefPtr<ListItem>> items_;
  Hit pressed_;
  RefPtr<ListItem> chosen_;  // with the keys
  int chosen_part_ = kWholeItem;
  RefPtr<ListItem> start_;  // see BeginAt
  bool enters_at_end_ = false;
  bool are_stops_stacked_ = false;
  bool is_held_ = false;
  bool is_pulled_aside_ = false;
  std::vector<FormerView> former_views_;  // the oldest first
  int64_t seen_at_ = -kMillisecondsToNotice;
  Point aim_offset_;  // from the finger to what it means; pointer_ has it added
  Point press_point_;
  Point pointer_;
  std::unique_ptr<ItemOrder> order_;
  std::unique_ptr<ItemSwipe> swipe_;
  std::vector<int> swipe_parts_;
};

}  // namespace quorli
