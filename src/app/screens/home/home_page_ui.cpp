/*
 * Shows the channels in which the user is a member as a grid of tiles, with a row of entry buttons
 * above them. BindControls() gathers the controls of the layout, and the other methods move and
 * widen those same controls, so sizes are worked out from where they stand now. The order is
 * columns and widths first, then the entries, which decide where the tiles begin, then the items,
 * whose names are broken to the width of the label. The call that is set as the source only asks
 * for channels; FillItems() reads them from the game center.
 */
#include "app/screens/home/home_page_ui.h"

#include <algorithm>
#include <string>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/screen/menu_screens.h"
#include "app/screens/channels/joining/search_channel_ui.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "kit/base/line_breaks.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/look.h"
#include "texts/home.h"

namespace quorli {
namespace {

constexpr float kTileCorner = kButtonCorner;

// The upper part of a tile, with only its upper corners round.
void DrawWallpaper(const WallpaperPreset& wallpaper, Rect tile, int bottom) {
  const int corner = CornerSize(kTileCorner);
  // One pixel higher than what it covers, so that no seam shows.
  const Rect below{tile.left, bottom, tile.right, bottom + corner + 1};
  // The image reaches one corner below the visible part, so that its lower round corners fall
  // where the plain rectangle is painted next. With bottom at 100 and a corner of 8 it ends at
  // 108, and the rectangle covers 100 to 109.
  tile.bottom = bottom + corner;
  DrawRoundImage(tile, 0, wallpaper.GetThumbnail().bitmap, {1, 1, 1, 1}, kTileCorner);
  FillRoundRect(below, 0, wallpaper.bg_color, 0);
}

}  // namespace

// The wallpaper is looked up through the member, since the argument has been moved from by then.
// This needs `channel` to stay declared before `wallpaper`.
ChannelTile::ChannelTile(RefPtr<Channel> joined)
    : channel(std::move(joined)), wallpaper(WallpaperPresets().Find(channel->wallpaper)) {
  record = channel;
}

// --- Controls ---

void HomePageUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  menu_ = Require("MenuPanel");
  tile_ = Require<KW_BitPanel>("ItemPanel");
  wallpaper_ = RequireTemplate("WallpaperPanel");
  name_ = RequireTemplate<KW_Label>("ItemLabel");
  for (const char* name : {"ItemPanel", "WallpaperPanel", "ImagePanel", "ItemLabel"}) {
    tile_controls_.push_back(Require(name));
  }
  for (const char* name : {"GreetingPicture", "GreetingTitle", "GreetingText"}) {
    greeting_.push_back(RequireTemplate(name));
  }
  // The layout decides how many entries there can be. Its buttons are numbered from 1 without a
  // gap, as the first missing number ends the search, and each needs a caption with the same
  // number.
  for (int number = 1;; ++number) {
    const std::string suffix = std::to_string(number);
    auto* const button = project().Find<KW_BitButton>("EntryButton" + suffix);
    if (!button) break;
    entries_.push_back({button, Require<KW_Label>("EntryCaption" + suffix)});
  }
  SetSource([] {
    return searchChannels(*GetGameCenter(), "", /*is_serial=*/false, /*has_joined=*/true);
  });
  Follow({UIEventId::kChannelListChanged});
  // The answer can change which entries are offered. With the first or the last of them the top of
  // the tiles moves too, so the items are placed again.
  Listen(UIEventId::kAppBuildAnswered, [this] {
    ShowEntries();
    PlaceItems();
  });
}

void HomePageUI::OnResize(int width, int height) {
  CustomListUI::OnResize(width, height);
  // Measured once, before FitTiles() widens the tile and PlaceEntries() moves it. Later values
  // would no longer be those of the layout.
  if (tile_width_ == 0) {
    tile_width_ = tile_->width();
    tile_top_ = tile_->top() - context().anchor->control().top();
  }
  FitTiles();
  // A hidden page only fits its tiles, because OnVisibleChanged() brings the entries up to date
  // when it is shown.
  if (!IsVisible()) return;
  ShowEntries();
  RefreshItems();
}

// As many as there is room for, and then as wide as they can be.
void HomePageUI::FitTiles() {
  const KW_Control& page = context().anchor->control();
  const int margin = tile_->left() - page.left();
  const int gap = margin / 2;
  // One gap is added because the last column has none after it. With a page of 400, a margin of 16
  // and tiles of at least 170, the gap is 8 and the room 376, which gives 376 / 178 = 2 columns of
  // 188 - 8 = 180 each.
  const int room = page.width() - 2 * margin + gap;
  const int columns = std::max(room / (tile_width_ + gap), 1);
  // The difference from the present width, so that fitting twice to the same page changes nothing.
  // It is negative when the tiles have to shrink.
  const int growth = room / columns - gap - tile_->width();
  for (KW_Control* control :
       {static_cast<KW_Control*>(tile_), wallpaper_, static_cast<KW_Control*>(name_)}) {
    control->SetWidth(control->width() + growth);
  }
  list().SetColumns(columns);
}

// --- Ways to other screens ---

void HomePageUI::ShowEntries() {
  const std::vector<MenuEntry> entries = get_entries_();
  // Entries for which the layout has no button are left out, and buttons without an entry are
  // hidden.
  const size_t count = std::min(entries.size(), entries_.size());
  for (size_t i = 0; i < entries_.size(); ++i) {
    const EntryControls& controls = entries_[i];
    controls.button->SetVisible(i < count);
    controls.caption->SetVisible(i < count);
    if (i >= count) continue;
    controls.button->glyph().bitmap = BitmapCache::Get().Find("img/" + entries[i].icon + ".png");
    // The function is copied into the handler, since `entries` is gone when the button is clicked.
    controls.button->on_click = [this, open = entries[i].open] { open(*this); };
    controls.caption->on_click = controls.button->on_click;
    controls.caption->SetCaption(GetText(entries[i].caption));
  }
  PlaceEntries(count);
}

// They share the width, and without any the tiles begin at the top.
void HomePageUI::PlaceEntries(size_t count) {
  menu_->SetVisible(count > 0);
  const int margin = tile_->left() - menu_->left();
  const int room = menu_->width() - margin;
  for (size_t i = 0; i < count; ++i) {
    const auto at = static_cast<int>(2 * i + 1);
    // Each entry is centered in its own equal share of the room. With a menu of 376 at 0 and a
    // margin of 16 the room is 360, and three entries have their middles at 68, 188 and 308.
    // Multiplying before dividing keeps the rounding below one pixel.
    const int middle = menu_->left() + margin / 2 + room * at / static_cast<int>(2 * count);
    for (KW_Control* control : {static_cast<KW_Control*>(entries_[i].button),
                                static_cast<KW_Control*>(entries_[i].caption)}) {
      control->SetLeft(middle - control->width() / 2);
    }
  }
  const KW_Control& page = context().anchor->control();
  const int top = page.top() + (count > 0 ? tile_top_ : margin);
  // Counted from where the tile is now, so that a second call with the same count moves nothing.
  // The parts of the tile move together and keep their places within it.
  const int offset = top - tile_->top();
  for (KW_Control* control : tile_controls_) control->MoveBy(0, offset);
}

// --- Channels ---

void HomePageUI::FillItems() {
  for (const RefPtr<Channel>& channel : GetGameCenter()->channels) {
    if (channel->grant_status == GrantStatus::kMember) {
      AddItem(channel).name = BreakName(channel->name);
    }
  }
}

// The label cuts what the second line has no room for.
std::string HomePageUI::BreakName(const std::string& name) const {
  // The canvas measures with the font that is set on it, so the label's own font has to be set
  // first.
  name_->canvas().SetFont(name_->font());
  const size_t first = FitLine(
      name, name_->width(), [this](auto text) { return name_->canvas().TextExtent(text).width; });
  // Spaces at the break are dropped: when 7 characters of "Morning Readers" fit, the lines are
  // "Morning" and "Readers". If nothing but spaces is left, or nothing at all, the name stays as
  // it is.
  const size_t second = name.find_first_not_of(' ', first);
  return second == name.npos ? name : name.substr(0, first) + "\n" + name.substr(second);
}

void HomePageUI::DrawItem(ChannelTile& tile, const ItemPainter& painter) {
  const WallpaperPreset* const wallpaper = tile.wallpaper;
  const Rect place = painter.GetPlace(*tile_);
  const Color background = wallpaper ? wallpaper->bg_color : look::kSoft;
  // The whole tile is filled first and the wallpaper covers its upper part. The layer for a
  // pressed tile comes last, so that it lies over the picture and the name as well.
  FillRoundRect(place, 0, background, kTileCorner);
  if (wallpaper) DrawWallpaper(*wallpaper, place, painter.GetPlace(*wallpaper_).bottom);
  CustomListUI::DrawItem(tile, painter);
  name_->SetTextColor(wallpaper ? wallpaper->color : look::kInk);
  painter.DrawText(name_, tile.name);
  if (painter.pressed_part() == kWholeItem) FillRoundRect(place, 0, look::kPress, kTileCorner);
}

void HomePageUI::OnItemClick(ChannelTile& tile, int part) {
  auto& page = GetMenuScreen<ChannelEditUI>();
  page.SetChannel(tile.channel);
  SlideOutTo(page);
}

// The greeting stands in for the usual message only when the list is really empty. After a failure
// nothing is known about the user's channels, so the base class shows its own message.
void HomePageUI::ShowNoData(bool show) {
  const bool greets = show && !HasFailed();
  if (greets) CenterGreeting();
  for (KW_Control* control : greeting_) control->SetVisible(greets);
  CustomListUI::ShowNoData(show && !greets);
}

void HomePageUI::CenterGreeting() {
  const KW_Control& page = context().anchor->control();
  const int top = tile_->top() - page.top();
  // What is left below the top of the tiles once the greeting has its height; half of it goes
  // above. On a page of 800 with tiles from 200 and a greeting of 100, 500 are left and it stands
  // from 450 to 550. The first control has to be the topmost and the last one the lowest.
  const int room = page.height() - top - (greeting_.back()->bottom() - greeting_.front()->top());
  const int offset = tile_->top() + room / 2 - greeting_.front()->top();
  for (KW_Control* control : greeting_) control->MoveBy(0, offset);
}

// --- What it does as a screen ---

std::optional<PageBars> HomePageUI::GetBars() { return PageBars{Text::Home}; }

void HomePageUI::OnVisibleChanged(bool visible) {
  // Before the base class has its turn, because the entries move the panel from which the tiles
  // take their place.
  if (visible) ShowEntries();
  CustomListUI::OnVisibleChanged(visible);
  if (!visible) return;
  ShowDailyRewards();
}

bool HomePageUI::OnEvent(const UIEvent& event) {
  const std::string* const text = event.Data<std::string>();
  if (text && MainFrameUI::IsPage(*this)) {
    // A link that the search screen doesn't take goes on to the base class, whereas a scanned code
    // counts as handled in any case.
    if (event.id == UIEventId::kDeepLinkOpened && GetMenuScreen<SearchChannelUI>().OpenLink(*text))
      return true;
    if (event.id == UIEventId::kQrCodeScanned) {
      GetMenuScreen<SearchChannelUI>().OpenCode(*text);
      return true;
    }
  }
  return CustomListUI::OnEvent(event);
}

void HomePageUI::ShowDailyRewards() {
  const DailyRewards rewards = GetGameCenter()->TakeDailyRewards();
  // One kind of reward is enough for a notice: 0 coins and 2 rods are told, 0 and 0 are not.
  if (rewards.coins <= 0 && rewards.rods <= 0) return;
  ShowNotice(GetText(Text::DailyReward, rewards.coins, rewards.rods));
}

}  // namespace quorli
