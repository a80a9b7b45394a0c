/*
 * Lays out stickers in a grid on pages beside each other, under a strip of category tabs, and
 * previews or sends the one that is tapped. Open places the tabs and chooses a category,
 * SelectCategory fills cells_ from it, and the tap and draw callbacks work from those two lists.
 * The selection changes only through Select, which also starts a fresh animation and calls
 * on_selected. Update carries on the work that takes time: the animation, the loading of pictures
 * and the dots.
 */
#include "app/screens/stickers/sticker_panel.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

enum Usage { kRecentStickers = 1, kAnimations = 2 };
constexpr float kTabDistance = 1.2f;  // in tabs
constexpr float kCellSize = 0.9f;     // of its place

std::vector<EmojiPreset*> GetStickers(const EmojiCategoryPreset& category) {
  if (category.usage != kRecentStickers) return GetEmojisInCategory(category.id());
  std::vector<EmojiPreset*> stickers;
  for (const int32_t id : GetGameCenter()->recent_emojis) {
    // The recent ones are kept as ids, and an id without a preset is left out.
    if (EmojiPreset* const sticker = EmojiPresets().Find(id)) stickers.push_back(sticker);
  }
  return stickers;
}

std::vector<Rect> GetPlaces(const auto& entries) {
  std::vector<Rect> places;
  for (const auto& entry : entries) places.push_back(entry.place);
  return places;
}

}  // namespace

// The callbacks hold this, so the panel has to stay where it was made for as long as they can be
// called.
StickerPanel::StickerPanel(CustomUI& screen)
    : pages_(screen, *screen.Require("EmojiListPanel")),
      tabs_strip_(screen, *screen.Require("EmojiPagePanel")),
      dots_(*screen.Require<KW_Label>("DotLabel")) {
  pages_.on_tap = [this](Point point) {
    const auto cell = std::ranges::find_if(
        cells_, [&](const Cell& other) { return other.place.Contains(point); });
    if (cell == cells_.end()) return;
    // preview_ is filled only by BindPreview, so it is empty in a layout that has no place for a
    // preview.
    if (preview_.empty() || cell->sticker == selected_) return on_sent(*cell->sticker);
    Select(cell->sticker);
  };
  tabs_strip_.on_tap = [this](Point point) {
    const auto tab =
        std::ranges::find_if(tabs_, [&](const Tab& other) { return other.place.Contains(point); });
    if (tab == tabs_.end() || tab->category == category_) return;
    // The GIF tab has no cells of its own, and category_ stays as it was. PlaceTabs leaves this
    // tab out while on_gif_tab is empty.
    tab->category->usage == kAnimations ? on_gif_tab() : SelectCategory(*tab->category);
  };
  pages_.panel().on_after_draw = [this] { DrawPages(); };
  tabs_strip_.panel().on_after_draw = [this] { DrawTabs(); };
  if (screen.project().Find("SelectPanel")) BindPreview(screen);
}

void StickerPanel::BindPreview(CustomUI& screen) {
  KW_Control& picture = *screen.Require("SelectPanel");
  KW_Control& close = *screen.Require("SelectCloseButton");
  preview_ = {screen.Require("SelectBgPanel"), &picture, &close};
  picture.on_click = [this] { SendSelected(); };
  picture.on_after_draw = [this, &picture] {
    if (!selected_) return;
    // Null while the animation isn't loaded or when the picture is still; the sticker's plain
    // bitmap is drawn then.
    Bitmap* const frame = animation_.GetFrame();
    DrawBitmapInRect(picture.bounds(), frame ? frame : selected_->bitmap, nullptr, 1, Fit::kInside);
  };
  close.on_click = [this] { Select(nullptr); };
}

// --- Categories ---

void StickerPanel::Open() {
  PlaceTabs();
  // The last category is kept if it still has a tab, otherwise the first one that isn't for GIFs
  // is taken. It is laid out again even when it is the same, because the cells depend on the
  // panel's size.
  auto tab = std::ranges::find(tabs_, category_, &Tab::category);
  if (tab == tabs_.end()) {
    tab = std::ranges::find_if(tabs_, [](auto& tab) { return tab.category->usage != kAnimations; });
  }
  if (tab != tabs_.end()) SelectCategory(*tab->category);
}

void StickerPanel::Close() {
  Select(nullptr);
  ReleaseFailedEmojiDownloads();
}

void StickerPanel::PlaceTabs() {
  tabs_.clear();
  const int side = tabs_strip_.panel().height();
  // Works from the number of tabs placed so far: with a side of 50 they stand at 0, 60 and 120.
  // After the third it gives 180, which is the width of the content with its last gap.
  const auto get_left = [&] { return static_cast<int>(tabs_.size() * side * kTabDistance); };
  for (EmojiCategoryPreset* category : GetEmojiCategories()) {
    const bool is_empty =
        category->usage == kAnimations ? !on_gif_tab : GetStickers(*category).empty();
    if (!is_empty) tabs_.push_back({Rect::At(get_left(), 0, side, side), category});
  }
  tabs_strip_.SetContentWidth(get_left());
  tabs_strip_.SetCells(GetPlaces(tabs_));
}

// Row by row, and page by page.
void StickerPanel::SelectCategory(const EmojiCategoryPreset& category) {
  Select(nullptr);
  category_ = &category;
  cells_.clear();
  // At least one, as a preset with zero columns or rows would lead to a division by zero below.
  const int columns = std::max(category.columns_per_page, 1);
  const int rows = std::max(category.rows_per_page, 1);
  const int width = pages_.panel().width() / columns;
  const int height = pages_.panel().height() / rows;
  for (EmojiPreset* sticker : GetStickers(category)) {
    const auto number = static_cast<int>(cells_.size());
    // With 4 columns and 2 rows, sticker 9 gets column 9 % 4 + 9 / 8 * 4 = 5 and row 9 / 4 % 2 =
    // 0: the second place in the top row of the second page.
    const int column = number % columns + number / (columns * rows) * columns;
    const int row = number / columns % rows;
    cells_.push_back({Rect::At(column * width, row * height, static_cast<int>(width * kCellSize),
                               static_cast<int>(height * kCellSize)),
                      sticker});
  }
  const int page = pages_.panel().width();
  // Rounded up: 9 stickers at 8 to a page make (9 + 7) / 8 = 2 pages.
  const int pages = (static_cast<int>(cells_.size()) + columns * rows - 1) / (columns * rows);
  pages_.SetOffset(0);
  pages_.SetContentWidth(pages * page);
  pages_.SetWheelStep(page);
  pages_.SetCells(GetPlaces(cells_));
}

// Searches the tabs that Open has placed. A path without a preset leaves the sticker null, which
// matches no tab. If the tab is there but the sticker isn't among its cells, the first page stays
// and the result is still true.
bool StickerPanel::Show(std::string_view image_path) {
  const EmojiPreset* const sticker = EmojiPresets().FindByKey(image_path);
  const auto tab = std::ranges::find_if(tabs_, [&](const Tab& other) {
    return sticker && other.category->id() == sticker->category;
  });
  if (tab == tabs_.end()) return false;
  SelectCategory(*tab->category);
  const auto cell = std::ranges::find(cells_, sticker, &Cell::sticker);
  const int page = pages_.panel().width();
  // The division drops the rest, which leaves the start of the page: a cell at 400 on pages of 320
  // gives 320.
  if (cell != cells_.end()) pages_.SetOffset(cell->place.left / page * page);
  return true;
}

// --- Stickers ---

void StickerPanel::Select(const EmojiPreset* sticker) {
  selected_ = sticker;
  // A new one each time, because Advance loads a file only when it holds no image and would go on
  // playing the previous sticker.
  animation_ = PictureAnimation(PictureAnimation::kForever);
  for (KW_Control* control : preview_) control->SetVisible(sticker != nullptr);
  if (on_selected) on_selected();
}

void StickerPanel::SendSelected() {
  if (selected_) on_sent(*selected_);
}

void StickerPanel::Update() {
  // The bitmap has to be there first, since Advance takes the file's path from it.
  if (selected_ && selected_->bitmap) animation_.Advance(*selected_->bitmap);
  LoadPictures();
  UpdateDots();
}

// A call ends at the first LoadBitmap that returns true, which leaves the rest to later Updates.
// The tabs come before the stickers.
void StickerPanel::LoadPictures() {
  for (const Tab& tab : tabs_) {
    if (tab.category->LoadBitmap()) return;
  }
  for (const Cell& cell : cells_) {
    if (cell.sticker->LoadBitmap()) return;
  }
}

// --- Drawing ---

void StickerPanel::DrawTabs() const {
  const KW_Control& panel = tabs_strip_.panel();
  for (const Tab& tab : tabs_) {
    const Rect place = tabs_strip_.ToWindow(tab.place);
    if (tab.category == category_) FillRoundRect(place, 0, look::kSoft, kCardCorner);
    DrawBitmapInRect(place.Inset(place.width() / 8), tab.category->bitmap, nullptr, panel.opacity(),
                     Fit::kInside);
  }
  tabs_strip_.DrawChosen();
}

void StickerPanel::DrawPages() const {
  const KW_Control& panel = pages_.panel();
  for (const Cell& cell : cells_) {
    const Rect place = pages_.ToWindow(cell.place);
    // Cells on pages that are scrolled out of the panel are passed over.
    if (place.right <= panel.left() || place.left >= panel.right()) continue;
    if (cell.sticker == selected_) FillRoundRect(place, 0, look::kSoft, kCardCorner);
    DrawBitmapInRect(place, cell.sticker->bitmap, nullptr, panel.opacity(), Fit::kInside);
  }
  pages_.DrawChosen();
}

// One for each page, the present one filled.
void StickerPanel::UpdateDots() const {
  const int page = std::max(pages_.panel().width(), 1);
  const int count = pages_.max_offset() / page + 1;
  // Half a page is added so that the dot changes midway: with pages of 320, an offset of 150 gives
  // 0 and one of 170 gives 1. The page is at least 1 so that a panel without width can't cause a
  // division by zero.
  const int current = (pages_.offset() + page / 2) / page;
  std::string dots;
  for (int i = 0; i < count; ++i) dots += i == current ? "●" : "○";
  dots_.SetCaption(count > 1 ? dots : "");
}

}  // namespace quorli
