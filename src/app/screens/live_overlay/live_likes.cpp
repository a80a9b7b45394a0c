/*
 * Lets the viewer pick an emoji from a list, buys it if it costs coins, and draws likes as a burst
 * of particles above the button. The owner sets on_like, on_notice and find_room before a choice
 * can be made, and calls SetUp once the controls have their sizes. PlaceCells fills cells_ when
 * the list opens, and both drawing and hit testing use those places. Choosing only reports the
 * like through on_like; the burst starts when PlayLikeEffect is called.
 */
#include "app/screens/live_overlay/live_likes.h"

#include <algorithm>

#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/effects/px_prt_system_ex.h"
#include "app/core/redraw.h"
#include "app/core/refusal_text.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"
#include "texts/live_overlay.h"

namespace quorli {
namespace {

constexpr int32_t kFree = 0;
constexpr int32_t kOneTime = -1;

enum class BuyRefusal { kTooFewCoins = 5 };

}  // namespace

LiveLikes::LiveLikes(CustomUI& screen)
    : screen_(screen),
      button_(*screen.Require("EmojiPanel")),
      list_(*screen.Require("LikeListPanel")),
      heading_(*screen.Require<KW_Label>("CostLabel")),
      particles_(MakeRef<PxPrtSystemEx>()) {
  button_.on_click = [this] { ToggleEmojiList(); };
  list_.on_after_draw = [this] { DrawEmojiList(); };
  list_.on_mouse_down = [this](MouseButton, int x, int y) {
    pressed_ = FindEmojiAt({x, y});
    return true;
  };
  list_.on_mouse_up = [this](MouseButton, int x, int y) {
    // Counts only if press and release meet the same emoji. Any release closes the list.
    if (pressed_ && pressed_ == FindEmojiAt({x, y})) Choose(*pressed_);
    HideList();
  };
  screen.Require("BgPanel")->on_after_draw = [this] { DrawLikeEffect(); };
  screen.EachFrame([this](float seconds) { particles_->Update(seconds); });
  screen.Handle<Point>(UIEventId::kPointerPressed, [this](Point point) {
    // True marks the press as handled, so outside an open list it does no more than close it.
    if (!list_.visible() || list_.bounds().Contains(point)) return false;
    HideList();
    return true;
  });
}

LiveLikes::~LiveLikes() = default;

void LiveLikes::SetUp() {
  // Must be taken before PlaceCells first resizes the list; afterwards the height would be that of
  // the whole grid.
  cell_size_ = list_.height();
  const Vector2<float> size{static_cast<float>(button_.width()),
                            static_cast<float>(button_.height())};
  PxPrtSystemEx& burst = *particles_;
  burst.life_span = 2;
  burst.emit_dir = {0, -1, 0};
  burst.cone_angle = 10;
  // Half the panel's height, over a life span of 2, covers the whole of it: 800 gives 400, and 400
  // * 2 = 800.
  burst.speed = static_cast<float>(screen_.Require("BgPanel")->height()) / 2;
  burst.size_start = size;
  burst.size_end = {size.x / 2, size.y / 2};
  burst.size_var = {size.x / 10, size.y / 10};
  burst.SetMaxParticles(200);
  buyOneTimeUseEmoji(*GetGameCenter(), 0, /*test=*/true);  // brings the price
}

// --- The list ---

void LiveLikes::HideList() { list_.Hide(); }

void LiveLikes::ToggleEmojiList() {
  if (!list_.visible()) PlaceCells();
  list_.SetVisible(!list_.visible());
}

// The list opens above the button and ends at its left edge. What has no room is left out.
void LiveLikes::PlaceCells() {
  const Size surface = screen_.manager().GetScreenSize();
  const int margin = cell_size_ / 10;
  // At least 1, since it divides below. With cells of 120, a portrait width of 1080 has room for 9
  // but gets 7; a landscape width of 1920 has room for 16 but gets 10.
  const int columns =
      std::clamp(surface.width / cell_size_, 1, surface.width < surface.height ? 7 : 10);
  cells_.clear();
  // Stays 0 unless a gift is placed, which tells DrawEmojiList to leave out the price heading.
  price_top_ = 0;
  int bottom = 0;
  for (const int32_t category : {kFree, kOneTime}) {
    const std::vector<EmojiPreset*> emojis = GetEmojisInCategory(category);
    const int first_row = bottom + margin + heading_.height();
    for (int i = 0; i < std::ssize(emojis); ++i) {
      // The division comes first and drops the remainder: with 7 columns, emoji 9 lands in column
      // 2 of row 1, counted from 0.
      const Rect cell = Rect::At(i % columns * cell_size_, first_row + i / columns * cell_size_,
                                 cell_size_, cell_size_);
      // The first row of a category is kept however small the surface is. The break ends this
      // category only.
      if (i >= columns && cell.top + 2 * button_.height() > surface.height) break;
      if (category == kOneTime) price_top_ = first_row - heading_.height();
      emojis[i]->LoadBitmap(/*may_download=*/false);
      cells_.push_back({cell.Inset(margin), emojis[i]});
      bottom = cell.bottom;
    }
  }
  const int width = columns * cell_size_;
  // With the button at 900 and a width of 840 the list starts at 60; with the button at 500 it
  // would start at -340, so it takes the margin instead.
  list_.SetBounds(Rect::At(std::max(button_.left() - width, margin),
                           button_.top() - bottom - margin, width, bottom + margin));
}

// Takes a point measured from the list's corner, as the cells are. The gaps that the inset leaves
// between cells give null.
EmojiPreset* LiveLikes::FindEmojiAt(Point point) const {
  const auto cell =
      std::ranges::find_if(cells_, [&](const EmojiCell& c) { return c.place.Contains(point); });
  return cell == cells_.end() ? nullptr : cell->emoji;
}

void LiveLikes::Choose(const EmojiPreset& emoji) {
  if (emoji.category != kOneTime) return on_like(emoji.id());
  GameCenter& store = *GetGameCenter();
  // A gift is reported as a like only after the purchase went through; a refusal leads to a notice
  // alone. The id is copied for the reply, which comes later.
  screen_.Await(buyOneTimeUseEmoji(store, emoji.id(), /*test=*/false, find_room()),
                [this, &store, id = emoji.id()](const Reply& reply) {
                  if (reply.Is(BuyRefusal::kTooFewCoins)) {
                    return on_notice(GetText(Text::TooFewCoinsForGift));
                  }
                  if (!reply.ok()) return on_notice(ExplainFailure(reply, Text::NotBought));
                  on_like(id);
                  on_notice(GetText(Text::GiftSent, store.one_time_emoji_price, store.user.coins));
                });
}

void LiveLikes::DrawEmojiList() {
  DrawRoundRectPolygon(list_.bounds(), look::kEdge, look::kCard, kCardCorner);
  for (const EmojiCell& cell : cells_) {
    DrawBitmapInRect(cell.place.MovedBy(list_.left(), list_.top()), cell.emoji->bitmap, nullptr,
                     list_.opacity(), Fit::kFill);
  }
  const auto draw_heading = [this](const std::string& text, int top) {
    heading_.SetCaption(text);
    // One label serves both headings. Subtracting its own left and top cancels where the layout
    // put it, so it lands at the place asked for in the list.
    DrawMovedBy(heading_, list_.left() + cell_size_ / 5 - heading_.left(),
                list_.top() + top - heading_.top());
  };
  draw_heading(GetText(Text::FreeLikes), cell_size_ / 10);
  if (price_top_ > 0)
    draw_heading(GetText(Text::GiftsCost, GetGameCenter()->one_time_emoji_price), price_top_);
}

// --- The burst ---

void LiveLikes::PlayLikeEffect(int32_t emoji_id) {
  EmojiPreset* const emoji = EmojiPresets().Find(emoji_id);
  if (!emoji) return;
  emoji->LoadBitmap(/*may_download=*/false);
  particles_->current_picture = emoji;
  particles_->emit_rate = 10;
  // At a rate of 10, a gift sends out about 30 particles and a free like about 10.
  particles_->emit_time = emoji->category == kOneTime ? 3 : 1;
}

void LiveLikes::DrawLikeEffect() {
  for (const Particle& particle : particles_->particles()) {
    const EmojiPreset* const emoji =
        particle.IsAlive() ? particles_->GetPicture(particle) : nullptr;
    if (!emoji) continue;
    const auto width = static_cast<int>(particle.size.x);
    // Positions are offsets from the button: a particle 40 wide over a button 100 wide starts 30
    // from its left edge, one button height above it.
    const int left =
        button_.left() + (button_.width() - width) / 2 + static_cast<int>(particle.position.x);
    const int top = button_.top() - button_.height() + static_cast<int>(particle.position.y);
    DrawBitmapInRect(Rect::At(left, top, width, static_cast<int>(particle.size.y)), emoji->bitmap,
                     nullptr, particle.alpha, Fit::kInside);
    // Asked for only when a particle was drawn, so these requests end with the burst.
    AppRequestMotion();
  }
}

}  // namespace quorli
