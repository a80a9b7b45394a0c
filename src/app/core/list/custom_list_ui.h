#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/core/list/item_info.h"
#include "app/core/list/item_list.h"
#include "app/core/list/item_painter.h"
#include "app/core/list/no_data_ui.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"

namespace quorli {

class KW_Edit;

// What CustomListUI does whatever its items are.
class CustomListBase : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnClose() override { ClearItems(); }
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;

  // --- Items ---
  // Refills the list when something has changed: not during a drag, and keeping the scroll
  // position. An empty list shows its message.
  void RefreshItems();
  // Refills it at once, and hides the message. Only for lists that show theirs by themselves.
  void LayoutItems();
  virtual void ClearItems();
  // Call this after items have changed their heights.
  void PlaceItems();
  void ScrollToEnd();
  // Makes the list as high as the page, whenever it is shown or the window changes its size. A list
  // that takes less room overrides it.
  virtual void FitToPage();

  // --- The server, and an empty list ---
  // Asks for the records with the call of SetSource, as showing the list does.
  void AskServer();
  virtual void ShowNoData(bool show);
  // Whether the last call got no answer.
  bool HasFailed() const { return has_failed_; }
  // See NoDataUI::SetMessage.
  void SetNoDataMessage(std::string_view picture, ScreenText title, ScreenText hint = {});
  // The same for when a search finds nothing.
  void SetNotFoundMessage(ScreenText title, ScreenText hint = {});

 protected:
  std::string GetInput() const override { return {}; }  // its field searches

  // --- For BindControls ---
  // The call that fetches the records. It is made whenever the list is shown, and again while no
  // answer comes; an empty list tells whether it waits, has no network or really is empty.
  // With a pause, also every so many seconds: for what nobody is told of when others change it.
  void SetSource(std::function<CallHandle()> call, float pause = 0) {
    source_ = std::move(call);
    pause_ = pause;
  }
  // The items are refreshed on these events.
  void Follow(std::initializer_list<UIEventId> events);
  // "SearchEdit" and its "ClearButton" leave out the items whose text doesn't contain what is
  // typed.
  void BindSearch(std::function<std::string(const ListItem&)> get_text);

  // Adds every item that the list has now.
  virtual void FillItems() = 0;
  // Whether Enter in the search field chooses the first item now.
  virtual bool EnterOpensFirst() const { return true; }
  // Called when the user scrolls past the end. Returns true when the next page was requested;
  // "LoadingPicture" then spins until the list is refilled.
  virtual bool RequestMore() { return false; }

  using Draw = std::function<void(ListItem& item, const ItemPainter& painter)>;
  void AddLook(Draw draw) { look_.push_back(std::move(draw)); }
  // A control that is drawn on items; null when the layout has none of that name.
  template <typename T = KW_Control>
  T* FindTemplate(std::string_view name) {
    T* const control = project().Find<T>(name);
    if (control) control->Hide();
    return control;
  }
  // The same for one that must exist.
  template <typename T = KW_Control>
  T* RequireTemplate(std::string_view name) {
    T* const control = Require<T>(name);
    control->Hide();
    return control;
  }
  ItemList& list() { return *list_; }
  const ItemList& list() const { return *list_; }

  // Returns the item's height: that of "ItemPanel", or more for a long text.
  virtual int MeasureItem(ListItem& item);
  virtual void DrawListItem(ListItem& item, const ItemPainter& painter);
  virtual void OnListItemClick(ListItem& item, int part) = 0;

 private:
  void AddStandardLook();
  bool MeasureItems();
  void ApplySearch();
  void OnSearchChanged();
  void CallSource();
  void WaitOn(float seconds);
  void AskAgain(float seconds);
  void AskForMore();
  void ShowLoading(int bottom);
  void CenterNoData();

  std::unique_ptr<ItemList> list_;
  std::vector<Draw> look_;
  KW_BitPanel* item_panel_ = nullptr;
  KW_HTMLViewer* text_ = nullptr;
  KW_Control* loading_picture_ = nullptr;
  bool is_loading_more_ = false;
  bool needs_refresh_ = false;
  std::function<CallHandle()> source_;
  int calls_made_ = 0;
  KW_Edit* search_ = nullptr;
  std::function<std::string(const ListItem&)> get_search_text_;
  std::optional<float> seconds_waited_;  // while an answer is awaited
  bool has_failed_ = false;              // the last one
  float pause_ = 0;                      // between calls; 0 when one is enough
  float seconds_to_next_try_ = 0;
  NoDataMessage no_data_message_;
  NoDataMessage not_found_message_;
  LazyScreen<NoDataUI> no_data_{*this};
};

// A screen that is a list. It takes a layout, a row type with the record behind it, and the few
// functions that say what is in the list and what a tap does; src/app/README.md has an example.
//
// Items are drawn with hidden controls that stand in the layout where the first item has them.
// "BgPanel" is the list, "ItemPanel" an item; ItemInfo lists those that every list knows, and the
// Add functions name more. They take a member of the row type as well as a function.
template <std::derived_from<ItemInfo> Item = ItemInfo>
class CustomListUI : public CustomListBase {
 public:
  // Valid from the press until OnItemClick returns; owners read it while the list hides.
  Item* GetPressedItem() const {
    ListItem* const item = list().pressed().item.get();
    return item ? &Cast(*item) : nullptr;
  }

 protected:
  // --- For BindControls ---
  // Draws the control on the items that meet the condition.
  template <typename Condition>
  void AddMark(std::string_view control, Condition has_it) {
    KW_Control* const mark = RequireTemplate(control);
    AddLook([=](const ListItem& item, const ItemPainter& painter) {
      if (std::invoke(has_it, Cast(item))) painter.Draw(mark);
    });
  }
  // A count on a plate is a KW_BitButton.
  template <typename Label = KW_Label, typename GetText>
  void AddLabel(std::string_view control, GetText text) {
    auto* const label = RequireTemplate<Label>(control);
    AddLook([=](const ListItem& item, const ItemPainter& painter) {
      painter.DrawText(label, std::invoke(text, Cast(item)));
    });
  }
  // Until there is a picture, the layout's own stands for it.
  template <typename GetBitmap>
  void AddPicture(std::string_view control, GetBitmap picture) {
    AddPicture(control, picture, [](const Item&) { return true; });
  }
  template <typename GetBitmap, typename Condition>
  void AddPicture(std::string_view control, GetBitmap picture, Condition has_it) {
    auto* const panel = RequireTemplate<KW_BitPanel>(control);
    AddLook([=](const ListItem& item, const ItemPainter& painter) {
      const Item& shown = Cast(item);
      if (std::invoke(has_it, shown)) painter.DrawPicture(panel, std::invoke(picture, shown));
    });
  }
  // A tap on the button reaches OnItemClick with that part.
  template <typename Condition>
  void AddButton(int part, std::string_view control, Condition has_it) {
    auto* const button = RequireTemplate<KW_Button>(control);
    const auto has = [=](const ListItem& item) { return std::invoke(has_it, Cast(item)); };
    list().AddButton(part, *button, has);
    AddLook([=](const ListItem& item, const ItemPainter& painter) {
      if (has(item)) painter.DrawButton(button, part);
    });
  }
  void AddButton(int part, std::string_view control) {
    AddButton(part, control, [](const Item&) { return true; });
  }

  // See BindSearch.
  template <typename GetText>
  void SetSearch(GetText text) {
    BindSearch([=](const ListItem& item) { return std::string(std::invoke(text, Cast(item))); });
  }

  // RightButton is then the handle by which items are dragged into another order. The key is the
  // number that they are sorted by, and setting one tells the server.
  template <typename GetKey, typename SetKey>
  void EnableDragOrder(GetKey get_key, SetKey set_key) {
    list().SetOrder(kRightButton,
                    {[=](const ListItem& item) { return std::invoke(get_key, Cast(item)); },
                     [=](ListItem& item, float key) { std::invoke(set_key, Cast(item), key); }});
  }
  // Items can be pulled aside, to reach the buttons of those parts. The layout has them inside the
  // item; the list puts them right of it, in that order.
  void EnableSwipe(std::vector<int> parts) { list().EnableSwipe(std::move(parts)); }

  // --- Items ---
  template <typename... Args>
  Item& AddItem(Args&&... args) {
    return Cast(*list().items().emplace_back(MakeRef<Item>(std::forward<Args>(args)...)));
  }
  // Each as an Item&.
  auto items() const {
    return list().items() |
           std::views::transform([](const auto& item) -> Item& { return Cast(*item); });
  }
  size_t item_count() const { return list().items().size(); }
  template <typename Less>
  void SortItems(Less less) {
    std::ranges::stable_sort(
        list().items(), [&](const auto& a, const auto& b) { return less(Cast(*a), Cast(*b)); });
  }
  // --- What a list overrides ---
  virtual void OnItemClick(Item& item, int part) {}
  // Override this for drawing that the Add functions can't express.
  virtual void DrawItem(Item& item, const ItemPainter& painter) {
    CustomListBase::DrawListItem(item, painter);
  }

 private:
  static Item& Cast(ListItem& item) { return static_cast<Item&>(item); }
  static const Item& Cast(const ListItem& item) { return static_cast<const Item&>(item); }

  void DrawListItem(ListItem& item, const ItemPainter& painter) final {
    DrawItem(Cast(item), painter);
  }
  void OnListItemClick(ListItem& item, int part) final { OnItemClick(Cast(item), part); }
};

}  // namespace quorli
