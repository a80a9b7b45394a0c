#include "app/screens/gifs/gif_list_ui.h"

#include <algorithm>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/animated_image.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"
#include "texts/gifs.h"

namespace quorli {
namespace {

constexpr int kColumns = 3;
constexpr size_t kMostCells = 24;
constexpr float kSlideSpeed = 4;
constexpr float kPatience = 8;  // seconds

}  // namespace

void GIFListUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("SearchEdit");
  search_ = Require<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { OnSearchChanged(); };
  search_->on_key_down = [this](KeyCode key) {
    if (key != KeyCode::kDown || cells_.empty()) return false;
    return grid_->SetFocus(), OnKey(key);
  };
  ClearOnClick("ClearButton", *search_);
  OnClick("BackButton", [this] { Back(); });
  OnClick("BasePanel", [this] { SlideAway(DialogResult::kCancel); });
  BindGrid();
  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    Back();
    return true;
  });
  Handle(UIEventId::kTypingStarted, [this](const UIEvent&) {
    search_->SetFocus();
    return true;
  });
  Listen(UIEventId::kImageDownloaded, [this] { FetchImages(); });
}

void GIFListUI::BindGrid() {
  first_cell_ = Require("ItemPanel");
  name_label_ = Require<KW_Label>("ItemLabel");
  bar_ = Require<KW_Scrollbar>("ScrollBar");
  grid_ = Require("GridPanel");
  grid_->on_after_draw = [this] { DrawCells(); };
  grid_->SetFocusable(true);
  grid_->on_key_down = [this](KeyCode key) { return OnKey(key); };
  grid_->on_mouse_down = [this](MouseButton, int x, int y) {
    pressed_ = FindCell({grid_->left() + x, grid_->top() + y});
    GetScrollCtrl().TouchDown(x, y);
    return true;
  };
  grid_->on_mouse_move = [this](int x, int y) {
    GetScrollCtrl().TouchMove(x, y);
    if (GetScrollCtrl().travelled() > TapSlop()) pressed_.reset();
    return GetScrollCtrl().IsPressed();
  };
  grid_->on_mouse_up = [this](MouseButton, int x, int y) {
    GetScrollCtrl().TouchUp(x, y);
    const std::optional<size_t> pressed = std::exchange(pressed_, std::nullopt);
    const bool is_tap = GetScrollCtrl().travelled() <= TapSlop() && !IsSliding();
    if (is_tap && pressed && pressed == FindCell({grid_->left() + x, grid_->top() + y})) {
      Pick(cells_[*pressed]);
    }
  };
}

void GIFListUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  if (!visible) return ClearCells();
  GetGIFCenter()->CancelRequests();  // of an earlier visit
  requested_.reset();
  patience_.reset();
  if (!search_->SetText("")) OnSearchChanged();
  Slide(SlideDirection::kInFromBottom, kSlideSpeed);
}

void GIFListUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  FitScrollRange();
}

void GIFListUI::Update(float seconds) {
  SendRequest();
  if (patience_ && (*patience_ -= seconds) <= 0) {
    patience_.reset();
    GetGIFCenter()->CancelRequests();
  }
  const auto is_moving = [](const Cell& cell) {
    return cell.animation && cell.animation->IsMoving();
  };
  if (std::ranges::any_of(cells_, is_moving)) AppRequestMotion();
  CustomUI::Update(seconds);
}

// --- Searching ---

std::string GIFListUI::GetWords() const { return std::string(TrimBlanks(search_->text())); }

// Results stay while the user types on, so that the grid doesn't flicker.
void GIFListUI::OnSearchChanged() {
  Require("ClearButton")->SetVisible(!search_->text().empty());
  if (requested_ == GetWords()) return;
  requested_.reset();
  if (GetWords().empty()) {
    ShowCells();
  } else if (!cells_.empty() && !cells_.front().name.empty()) {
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
  if (!call) return;
  requested_ = words;
  patience_ = kPatience;
  Await(call, [this, words](const Reply& reply) {
    if (requested_ != words) return;
    patience_.reset();
    if (reply.ok()) {
      ShowCells();
    } else if (!words.empty()) {
      ClearCells();
    }
    SetStatus(reply.ok() ? Text::NoGifsFound : Text::GifsUnavailable);
  });
}

void GIFListUI::ShowCells() {
  std::vector<Cell> cells;
  if (GetWords().empty()) {
    for (const auto& category : GetGIFCenter()->categories) {
      if (!category->searchterm.empty()) cells.push_back({category, category->searchterm});
    }
  } else {
    for (const auto& item : GetGIFCenter()->items) cells.push_back({item, ""});
  }
  if (cells.size() > kMostCells) cells.resize(kMostCells);
  const auto get_url = [](const Cell& cell) { return cell.image->image_url; };
  if (std::ranges::equal(cells, cells_, {}, get_url, get_url) && !cells.empty() &&
      cells.front().name == cells_.front().name) {
    return;  // the service has only confirmed the cache
  }
  ClearCells();
  cells_ = std::move(cells);
  FitScrollRange();
  FetchImages();
}

void GIFListUI::ClearCells() {
  for (Cell& cell : cells_) cell.image->ReleaseBitmap();
  cells_.clear();
  pressed_.reset();
  selected_.reset();
  FitScrollRange();
}

// The sentence is shown in place of the cells, while there are none.
void GIFListUI::SetStatus(ScreenText text) {
  Require<KW_Label>("StatusLabel")->SetCaption(cells_.empty() ? text.text : "");
}

// One download at a time; the next follows when it has ended.
void GIFListUI::FetchImages() {
  for (Cell& cell : cells_) {
    if (cell.image->Fetch()) return;
    if (cell.image->bitmap && !cell.name.empty() && !cell.animation) {
      cell.animation = LoadAnimatedImage(cell.image->GetCachePath());
    }
  }
}

// --- The grid ---

// Squares that fill the width between the margins, with half a margin between them. A name stands
// below its picture.
Rect GIFListUI::GetCellRect(size_t index) const {
  const int margin = first_cell_->left() - grid_->left();
  const int gap = margin / 2;
  const int side = (grid_->width() - 2 * margin - (kColumns - 1) * gap) / kColumns;
  const int height = side + (cells_[index].name.empty() ? 0 : name_label_->height());
  const int column = static_cast<int>(index % kColumns), row = static_cast<int>(index / kColumns);
  return Rect::At(first_cell_->left() + column * (side + gap),
                  first_cell_->top() + row * (height + gap) - bar_->value(), side, height);
}

std::optional<size_t> GIFListUI::FindCell(Point point) const {
  for (size_t i = 0; i < cells_.size(); ++i) {
    if (GetCellRect(i).Contains(point)) return i;
  }
  return std::nullopt;
}

void GIFListUI::FitScrollRange() {
  const int margin = first_cell_->left() - grid_->left();
  const int bottom = cells_.empty() ? 0 : GetCellRect(cells_.size() - 1).bottom + bar_->value();
  bar_->SetRange(0, cells_.empty() ? 0 : std::max(bottom + margin - grid_->bottom(), 0));
  bar_->SetValue(std::clamp(bar_->value(), 0, bar_->max()));
  GetScrollCtrl().Attach(bar_);
}

void GIFListUI::Pick(const Cell& cell) {
  if (!cell.name.empty()) {
    search_->SetText(std::string(cell.name));
    search_->SetCaret(search_->text().size());
  } else if (cell.image->bitmap) {
    picked_file_ = cell.image->GetCachePath();
    SlideAway(DialogResult::kOk);
  }
}

// The arrows select a picture, and Enter picks it.
bool GIFListUI::OnKey(KeyCode key) {
  if (key == KeyCode::kEnter && selected_) return Pick(cells_[*selected_]), true;
  const int step = key == KeyCode::kLeft    ? -1
                   : key == KeyCode::kRight ? 1
                   : key == KeyCode::kUp    ? -kColumns
                   : key == KeyCode::kDown  ? kColumns
                                            : 0;
  if (step == 0 || cells_.empty()) return false;
  const int next = selected_ ? static_cast<int>(*selected_) + step : 0;
  selected_ = std::clamp(next, 0, static_cast<int>(cells_.size()) - 1);
  const Rect place = GetCellRect(*selected_);
  const int above = grid_->top() - place.top;
  const int below = place.bottom - grid_->bottom();
  bar_->SetValue(bar_->value() + (above > 0 ? -above : std::max(below, 0)));
  return true;
}

void GIFListUI::Back() {
  if (!search_->SetText("")) SlideAway(DialogResult::kCancel);
}

void GIFListUI::SlideAway(DialogResult result) {
  if (IsSliding()) return;
  FinishWith(result);
  Slide(SlideDirection::kOutToBottom, kSlideSpeed);
}

void GIFListUI::DrawCells() {
  for (size_t i = 0; i < cells_.size(); ++i) {
    const Cell& cell = cells_[i];
    const Rect place = GetCellRect(i);
    if (place.Intersect(grid_->bounds()).IsEmpty()) continue;
    Bitmap* frame = cell.animation ? cell.animation->GetFrame(GetMotionTime()) : nullptr;
    if (!frame) frame = cell.image->bitmap;
    const bool is_selected = i == selected_ && grid_->focused();
    const float light = i == pressed_ || is_selected ? 0.5f : 1;
    const Rect picture = Rect::At(place.left, place.top, place.width(), place.width());
    DrawRoundImage(picture, 0, frame, frame ? Color{light, light, light, 1} : look::kSunk,
                   kSmallCorner);
    if (cell.name.empty()) continue;
    name_label_->SetBounds({place.left, picture.bottom, place.right, place.bottom});
    name_label_->SetCaption(cell.name);
    name_label_->Draw();
  }
}

}  // namespace quorli
