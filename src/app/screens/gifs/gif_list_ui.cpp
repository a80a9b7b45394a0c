/*
 * Fills a grid with categories or search results and hands back the file of the picture that is
 * tapped. A change of the search text only resets requested_; Update notices this and sends the
 * request, and the reply rebuilds the cells from the center's lists. Pictures are then fetched one
 * after another, each finished download starting the next. Closing goes through SlideAway, which
 * fixes the dialog's result before the sheet moves.
 */
#include "app/screens/gifs/gif_list_ui.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/list/item_list.h"
#include "app/core/list/item_painter.h"
#include "app/core/redraw.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/animated_image.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/gifs.h"

namespace quorli {
namespace {

constexpr int kColumns = 3;
constexpr size_t kMostCells = 24;
constexpr float kSlideSpeed = 4;
constexpr float kPatience = 8;  // seconds

}  // namespace

// A category has a name and a search result has none; the rest of the code tells the two apart by
// that alone.
struct GIFListUI::Cell : ListItem {
  Cell(RefPtr<TenorGIF_Center::ImageData> shown, std::string category)
      : image(std::move(shown)), name(std::move(category)) {}
  const RefCountable* GetRecord() const override { return image.get(); }

  const RefPtr<TenorGIF_Center::ImageData> image;
  const std::string name;  // of a category
  std::shared_ptr<AnimatedImage> animation;
};

// The cast holds because ShowCells, which makes nothing but Cells, is the only place that fills
// the list. The deduced return type requires this definition to stand above its uses.
auto GIFListUI::cells() const {
  return list_->items() | std::views::transform([](const RefPtr<ListItem>& item) -> Cell& {
           return static_cast<Cell&>(*item);
         });
}

GIFListUI::GIFListUI() = default;
GIFListUI::~GIFListUI() = default;

void GIFListUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("SearchEdit");
  search_ = Require<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { OnSearchChanged(); };
  ClearOnClick("ClearButton", *search_);
  OnClick("BackButton", [this] { Back(); });
  OnClick("BasePanel", [this] { SlideAway(DialogResult::kCancel); });
  BindGrid();
  list_->BindSearch(*search_, [] { return false; });
  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    Back();
    return true;
  });
  Listen(UIEventId::kImageDownloaded, [this] { FetchImages(); });
}

void GIFListUI::BindGrid() {
  first_picture_ = Require("ItemPanel");
  name_label_ = Require<KW_Label>("ItemLabel");
  list_ = std::make_unique<ItemList>(ItemList::Controls{.panel = Require("GridPanel"),
                                                        .item = first_picture_,
                                                        .text = nullptr,
                                                        .bar = Require<KW_Scrollbar>("ScrollBar")},
                                     GetScrollCtrl());
  list_->SetColumns(kColumns);
  list_->draw_item = [this](ListItem& item, const ItemPainter& painter) {
    DrawCell(static_cast<Cell&>(item), painter);
  };
  list_->on_tap = [this](ListItem& item, int) {
    // Pick stores the file before SlideAway looks whether the sheet is sliding, so a tap on the
    // way out could otherwise replace the file already chosen.
    if (!IsSliding()) Pick(static_cast<Cell&>(item));
  };
}

void GIFListUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  if (!visible) return ClearCells();
  GetGIFCenter()->CancelRequests();  // of an earlier visit
  // Has to come before the search text is handled: after a visit that ended on the categories it
  // would still equal the empty words, and OnSearchChanged would return without showing anything.
  requested_.reset();
  patience_.reset();
  // SetText returns false if the field was empty already. No change is reported then, so the
  // categories have to be asked for by hand.
  if (!search_->SetText("")) OnSearchChanged();
  Slide(SlideDirection::kInFromBottom, kSlideSpeed);
}

void GIFListUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  PlaceCells();
}

void GIFListUI::Update(float seconds) {
  list_->Update(seconds);
  SendRequest();
  // When patience runs out, requested_ stays set, so the same words aren't sent again on the next
  // frame. It takes a change of the words to ask anew.
  if (patience_ && (*patience_ -= seconds) <= 0) {
    patience_.reset();
    GetGIFCenter()->CancelRequests();
  }
  const auto is_moving = [](const Cell& cell) {
    return cell.animation && cell.animation->IsMoving();
  };
  if (std::ranges::any_of(cells(), is_moving)) AppRequestMotion();
  CustomUI::Update(seconds);
}

// --- Searching ---

std::string GIFListUI::GetWords() const { return std::string(TrimBlanks(search_->text())); }

// Results stay while the user types on, so that the grid doesn't flicker.
void GIFListUI::OnSearchChanged() {
  Require("ClearButton")->SetVisible(!search_->text().empty());
  // The words are trimmed, so a blank typed after "cat" starts no new search.
  if (requested_ == GetWords()) return;
  requested_.reset();
  // Categories known from before appear at once, ahead of the reply. In the other direction they
  // are removed as soon as there are words, while the results of an earlier search stay.
  if (GetWords().empty()) {
    ShowCells();
  } else if (!list_->items().empty() && !(*cells().begin()).name.empty()) {
    ClearCells();
  }
  SetStatus(Text::SearchingGifs);
}

// Each frame: a request that has to wait for the one before goes out with the newest words.
void GIFListUI::SendRequest() {
  if (requested_) return;
  const std::string words = GetWords();
  TenorGIF_Center& center = *GetGIFCenter();
  const CallHandle call =
      words.empty() ? center.RequestCategories() : center.Search(words, kMostCells);
  // Without a handle nothing has been sent; requested_ stays empty and the next frame tries again.
  if (!call) return;
  requested_ = words;
  patience_ = kPatience;
  Await(call, [this, words](const Reply& reply) {
    // The user may have typed on since, and this reply must not touch the grid or the patience of
    // a newer request.
    if (requested_ != words) return;
    patience_.reset();
    if (reply.ok()) {
      // A failed search empties the grid, whereas categories already on show survive a failure.
      // The status set below is seen only if no cells are left.
      ShowCells();
    } else if (!words.empty()) {
      ClearCells();
    }
    SetStatus(reply.ok() ? Text::NoGifsFound : Text::GifsUnavailable);
  });
}

void GIFListUI::ShowCells() {
  std::vector<RefPtr<ListItem>> shown;
  if (GetWords().empty()) {
    for (const auto& category : GetGIFCenter()->categories) {
      // Without a name the cell would pass for a search result.
      if (category->searchterm.empty()) continue;
      shown.push_back(MakeRef<Cell>(category, category->searchterm));
    }
  } else {
    for (const auto& item : GetGIFCenter()->items) shown.push_back(MakeRef<Cell>(item, ""));
  }
  if (shown.size() > kMostCells) shown.resize(kMostCells);
  // Equal addresses and names in the same order mean that the old cells can stay, with their
  // loaded pictures and animations.
  const auto identify = [](const RefPtr<ListItem>& item) {
    const Cell& cell = static_cast<const Cell&>(*item);
    return std::pair(cell.image->image_url, cell.name);
  };
  // The service may only have confirmed the cache.
  if (std::ranges::equal(shown, list_->items(), {}, identify, identify)) return;
  ClearCells();
  list_->items() = std::move(shown);
  PlaceCells();
  FetchImages();
}

void GIFListUI::ClearCells() {
  // The center's lists share the image data, so dropping the cells alone wouldn't free the
  // bitmaps.
  for (const Cell& cell : cells()) cell.image->ReleaseBitmap();
  list_->Clear();
  PlaceCells();
}

// The sentence is shown in place of the cells, while there are none.
void GIFListUI::SetStatus(ScreenText text) {
  Require<KW_Label>("StatusLabel")->SetCaption(list_->items().empty() ? text.text : "");
}

// One download at a time; the next follows when it has ended.
void GIFListUI::FetchImages() {
  for (Cell& cell : cells()) {
    // True ends the walk, as a download is then on its way. Each kImageDownloaded starts again at
    // the first cell and passes those that need nothing more.
    if (cell.image->Fetch()) return;
    // Only categories move in the grid; search results show their still bitmap.
    if (cell.image->bitmap && !cell.name.empty() && !cell.animation) {
      cell.animation = LoadAnimatedImage(cell.image->GetCachePath());
    }
  }
}

// --- The grid ---

// Squares share the width, with half a margin between them. A name stands below its picture.
void GIFListUI::PlaceCells() {
  const KW_Control& grid = *Require("GridPanel");
  const int left = first_picture_->left(), top = first_picture_->top();
  // The margin is counted once per column: two at the edges and two halves between. A grid of 630
  // with a margin of 10 gives (630 - 30) / 3 = 200. The picture's left edge isn't moved, so
  // repeated calls come to the same side.
  const int side = (grid.width() - kColumns * (left - grid.left())) / kColumns;
  first_picture_->SetBounds(Rect::At(left, top, side, side));
  name_label_->SetBounds(Rect::At(left, top + side, side, name_label_->height()));
  for (Cell& cell : cells()) cell.height = side + (cell.name.empty() ? 0 : name_label_->height());
  list_->Place();
}

void GIFListUI::Pick(const Cell& cell) {
  if (!cell.name.empty()) {
    // A copy, because the change of text clears the categories and destroys this cell together
    // with its name. Nothing after this line may use the cell.
    search_->SetText(std::string(cell.name));
    search_->SetCaret(search_->text().size());
  } else if (cell.image->bitmap) {
    picked_file_ = cell.image->GetCachePath();
    SlideAway(DialogResult::kOk);
  }
}

// Goes back in two stages: the first call empties the search field, which returns to the
// categories, and with an empty field the sheet closes.
void GIFListUI::Back() {
  if (!search_->SetText("")) SlideAway(DialogResult::kCancel);
}

void GIFListUI::SlideAway(DialogResult result) {
  // A second call during the slide can't change the result already given.
  if (IsSliding()) return;
  FinishWith(result);
  Slide(SlideDirection::kOutToBottom, kSlideSpeed);
}

void GIFListUI::DrawCell(const Cell& cell, const ItemPainter& painter) {
  // Falls back from the animation to the still bitmap, and from that to a plain sunk square. A
  // pressed cell is drawn at half brightness.
  Bitmap* frame = cell.animation ? cell.animation->GetFrame(GetMotionTime()) : nullptr;
  if (!frame) frame = cell.image->bitmap;
  const float light = painter.pressed_part() == kNoPart ? 1 : 0.5f;
  DrawRoundImage(painter.GetPlace(*first_picture_), 0, frame,
                 frame ? Color{light, light, light, 1} : look::kSunk, kSmallCorner);
  painter.DrawText(name_label_, cell.name);
}

}  // namespace quorli
