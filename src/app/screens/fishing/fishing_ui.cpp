/*
 * Runs the fishing page: the user picks a pool, casts and is offered the prize. A turn starts in
 * OnStartClick, which asks the server for the draw while the scene plays the cast; OnDrawAnswered
 * records the result, and Update calls FinishTurn once the scene is done. From there a prize goes
 * through Offer, Redeem and Buy, which can lead back to each other when the user declines a price
 * or a purchase fails. scenes_ owns the scenes and turn_ only points to one, so whatever drops a
 * scene must clear that pointer first.
 */
#include "app/screens/fishing/fishing_ui.h"

#include <algorithm>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/core/control_group.h"
#include "app/core/music_manager.h"
#include "app/core/redraw.h"
#include "app/core/refusal_text.h"
#include "app/screens/fishing/fishing_result_ui.h"
#include "app/screens/fishing/pool_scene.h"
#include "app/screens/items/item_frame_ui.h"
#include "app/screens/stock/buy_stock_ui.h"
#include "app/stock/stock_center.h"
#include "app/stock/stock_preset.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/common.h"
#include "texts/fishing.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

// The codes of refused draws and purchases that the page treats specially.
enum class DrawPrizeRefusal { kNoRods = 3 };
enum class BuyItemRefusal { kTooFewCoins = 5, kPriceMoved = 6 };

constexpr Color kSky{3 / 255.f, 172 / 255.f, 237 / 255.f, 1};
constexpr int kHiddenDuringTurn = 2;  // a group of the layout
// In seconds. After a frame of half a second the scene moves on by 0.1 only, instead of jumping.
constexpr float kLongestStep = 0.1f;
constexpr float kHeadHeight = 0.25f;  // of the window's, where the angler's hat ends
constexpr float kMusicFadeSeconds = 1;
constexpr char kDefaultMusic[] = "sound/pool.mp3";

// Download and texture both take a while, and the prize should appear with its picture.
void PreloadPicture(Item& prize) {
  prize.LoadImage();
  if (prize.bitmap) prize.bitmap->GetTexture();
}

bool HasCoinsFor(const Item& prize) {
  return GetGameCenter()->user.coins >= prize.value * static_cast<float>(prize.quantity);
}

}  // namespace

// Defined where PoolScene is a complete type, which destroying scenes_ requires.
FishingUI::FishingUI() = default;
FishingUI::~FishingUI() = default;

void FishingUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  bg_panel_ = Require("BgPanel");
  bg_panel_->canvas().color = kSky;
  bg_panel_->on_after_draw = [this] { DrawScene(); };
  bg_panel_->on_mouse_down = [this](MouseButton, int x, int) {
    swipe_start_ = x;
    return true;
  };
  bg_panel_->on_mouse_move = [this](int x, int) {
    if (bg_panel_->pressed()) OnPanelMove(x);
    return false;
  };
  talk_.emplace(*Require<KW_HTMLViewer>("ChatHTML"));
  OnClick("StartButton", [this] { OnStartClick(); });
  OnClick("GiftButton", [this] { ShowItems(nullptr); });
  OnClick("LeftButton", [this] { PreviousPool(); });
  OnClick("RightButton", [this] { NextPool(); });

  Listen(UIEventId::kPoolListAnswered, [this] { RebuildScenes(); });
  Listen(UIEventId::kUserDataChanged, [this] { UpdateCounters(); });
  Listen(UIEventId::kHookHit, [this] {
    if (turn_ && turn_->scene) turn_->scene->OnHookHit();
  });
  WhenLeft([this] { ClearScenes(); });
}

std::optional<PageBars> FishingUI::GetBars() {
  const PoolScene* const scene = CurrentScene();
  if (!scene) return PageBars{Text::Fishing};
  PageBars bars{scene->pool()->name};
  if (!turn_) {
    // Offered only between turns, so this button can't lead away from the page while a cast is
    // running.
    bars.buttons = {
        {OptionButton::kAction, [this, pool = scene->pool()] { ShowItems(pool); }, Text::Prizes}};
  }
  return bars;
}

void FishingUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  if (!visible) {
    if (CMusicManager* const music = GetMusicManager()) music->Stop(kMusicFadeSeconds);
    return;
  }
  swipe_start_.reset();
  talk_->Restart();
  UpdateCounters();
  // The pools already known are shown at once; the answer to getPoolList rebuilds the scenes
  // again.
  RebuildScenes();
  getPoolList(*GetGameCenter(), /*only_when_due=*/false);
  getUserData(*GetGameCenter(), "");  // coins and rods may have been spent on another computer
}

void FishingUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  for (const auto& scene : scenes_) scene->Build(GetSceneRect());
}

void FishingUI::OnClose() {
  CustomUI::OnClose();
  ClearScenes();
}

void FishingUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (!IsVisible()) return;
  if (PoolScene* const scene = CurrentScene()) {
    AppRequestRedraw();
    const float step = std::min(seconds, kLongestStep);
    scene->Update(step);
    talk_->Update(step, scene->pool()->text);
  }
  // Repeated each frame, because the texture can only be made once the bitmap is there.
  if (turn_ && turn_->prize) PreloadPicture(*turn_->prize);
  // The rod is spent, so the prize is shown also when its pool has closed meanwhile.
  if (turn_ &&
      (turn_->scene ? turn_->scene->state() == PoolScene::State::kDone : turn_->is_drawn)) {
    FinishTurn();
  }
  // The exchange empties unpaid_prize_, so the prize is offered once and not on each frame.
  if (unpaid_prize_ && !turn_ && HasCoinsFor(*unpaid_prize_))
    Offer(std::exchange(unpaid_prize_, nullptr));
}

// --- Scenes ---

PoolScene* FishingUI::CurrentScene() const {
  return scenes_.empty() ? nullptr : scenes_[current_].get();
}

void FishingUI::RebuildScenes() {
  const PoolScene* const shown = CurrentScene();
  std::vector<std::unique_ptr<PoolScene>> scenes;
  for (const RefPtr<Pool>& pool : GetGameCenter()->pools) {
    if (pool->status == 0) continue;
    std::unique_ptr<PoolScene> scene = TakeScene(pool);
    scene->Build(GetSceneRect());
    // The shown pool may have another index now, if pools before it opened or closed.
    if (scene.get() == shown) current_ = static_cast<int>(scenes.size());
    scenes.push_back(std::move(scene));
  }
  // TakeScene leaves a null behind for each scene it takes, so those still in scenes_ are the ones
  // whose pools are gone. A turn in one of them goes on without a scene.
  for (const auto& closed : scenes_) {
    if (turn_ && turn_->scene == closed.get()) turn_->scene = nullptr;
  }
  scenes_ = std::move(scenes);
  // When the shown pool has closed, current_ may lie past the end.
  current_ = ClampIndex(current_);
  PlayPoolMusic();
  UpdateHeader();
}

std::unique_ptr<PoolScene> FishingUI::TakeScene(const RefPtr<Pool>& pool) {
  for (auto& scene : scenes_) {
    if (scene && scene->pool() == pool) return std::move(scene);
  }
  return std::make_unique<PoolScene>(pool, manager());
}

void FishingUI::ClearScenes() {
  // The turn itself stays, as its answer may still bring a prize.
  if (turn_) turn_->scene = nullptr;
  if (scenes_.empty()) return;
  scenes_.clear();
  // This comes after clear(), because the scenes may use the assets until then.
  PoolScene::ReleaseUnusedAssets();
}

// Where the panel rests, even while it slides.
Rect FishingUI::GetSceneRect() const {
  const int bottom = manager().GetScreenSize().height;
  return {0, bottom - bg_panel_->height(), bg_panel_->width(), bottom};
}

void FishingUI::DrawScene() {
  PoolScene* const scene = CurrentScene();
  if (!scene) return;
  Canvas().SetClipRect(bg_panel_->bounds());
  scene->Render(bg_panel_->bounds());
  const auto head = static_cast<int>(kHeadHeight * manager().GetScreenSize().height);
  talk_->Draw(Require("CoinLabel")->bottom(), head);
}

// --- Choosing a pool ---

int FishingUI::ClampIndex(int index) const {
  // With no scenes the upper limit is -1, and the outer max makes it 0. The cast comes before the
  // subtraction, which would otherwise wrap around for a size of 0.
  return std::max(std::min(index, static_cast<int>(scenes_.size()) - 1), 0);
}

void FishingUI::ShowPool(int index) {
  if (turn_ || ClampIndex(index) == current_) return;
  current_ = ClampIndex(index);
  talk_->Restart();
  PlayPoolMusic();
  UpdateHeader();
}

// A fifth of the panel's width is a swipe.
void FishingUI::OnPanelMove(int x) {
  // With a panel 500 wide, 100 pixels are enough, as 5 * 100 isn't less than 500.
  if (!swipe_start_ || 5 * std::abs(x - *swipe_start_) < bg_panel_->width()) return;
  const bool is_to_the_right = x > *swipe_start_;
  // One press changes the pool at most once, however far the pointer goes on.
  swipe_start_.reset();
  is_to_the_right ? PreviousPool() : NextPool();
}

void FishingUI::PlayPoolMusic() const {
  CMusicManager* const music = GetMusicManager();
  const PoolScene* const scene = CurrentScene();
  if (!music || !scene) return;
  // The server's name may lead only to the program's own sounds.
  const std::string& name = scene->pool()->music_name;
  const bool is_own = !name.empty() && name[0] != '/' && name.find("..") == name.npos;
  if (!is_own || !music->Play(name, kMusicFadeSeconds, /*loop=*/true)) {
    music->Play(kDefaultMusic, kMusicFadeSeconds, /*loop=*/true);
  }
}

void FishingUI::UpdateHeader() {
  std::string dots(scenes_.size(), '0');
  // With three pools and the second one shown, the caption is "010".
  if (!dots.empty()) dots[current_] = '1';
  Require<KW_Label>("DotLabel")->SetCaption(dots);
  UpdateControls();
}

void FishingUI::UpdateCounters() {
  const UserData& user = GetGameCenter()->user;
  Require<KW_Label>("CoinLabel")->SetCaption("x" + std::to_string(user.coins));
  Require<KW_Label>("RodLabel")->SetCaption("x" + std::to_string(user.rods));
}

void FishingUI::UpdateControls() {
  // The group comes first, or it could show the arrows again that the next lines hide at either
  // end.
  ControlGroup(project(), kHiddenDuringTurn).SetVisible(!turn_);
  if (ClampIndex(current_ - 1) == current_) Require("LeftButton")->Hide();
  if (ClampIndex(current_ + 1) == current_) Require("RightButton")->Hide();
  Require("StartButton")->SetEnabled(!scenes_.empty());
  UpdateBars();
}

void FishingUI::ShowItems(RefPtr<Pool> pool) {
  item_frame_->SetTarget(std::move(pool));
  SlideOutTo(*item_frame_);
}

// --- A turn ---

void FishingUI::OnStartClick() {
  PoolScene* const scene = CurrentScene();
  if (turn_ || !scene || !scene->is_built()) return;
  const CallHandle call = drawPrize(*GetGameCenter(), *scene->pool());
  // Without a call no turn begins, since no answer would come to end it.
  if (!call) return;
  // The answer may arrive after the page is gone, so screen is checked before the page is touched.
  call.Then([this, screen = UIRef(this)](const Reply& reply) {
    if (screen) OnDrawAnswered(reply);
  });
  // A new cast gives up the prize that waited for coins.
  unpaid_prize_ = nullptr;
  turn_ = Turn{scene};
  scene->Cast();
  UpdateControls();
}

void FishingUI::OnDrawAnswered(const Reply& reply) {
  if (!reply.ok()) {
    const bool has_no_rods = reply.Is(DrawPrizeRefusal::kNoRods);
    // It may have cost a rod, or they were used up elsewhere.
    if (!reply.answered() || has_no_rods) getUserData(*GetGameCenter(), "");
    if (IsVisible()) {
      ShowNotice(has_no_rods ? GetText(Text::NoRodsLeft) : ExplainFailure(reply, Text::CastFailed));
    }
    return EndTurn();
  }
  turn_->is_drawn = true;
  // An accepted draw without an item leaves the prize null, and FinishTurn then reports the old
  // boot.
  if (const auto* const prize = reply.Data<RefPtr<Item>>()) turn_->prize = *prize;
  if (turn_->scene) turn_->scene->SetPrize(turn_->prize.IsSet());
  UpdateCounters();
}

void FishingUI::FinishTurn() {
  // Copied first, because EndTurn destroys the turn.
  const RefPtr<Item> prize = turn_->prize;
  // A new catch mustn't go under the key of the last one; Buy keeps using the key while the same
  // catch is tried again.
  purchase_key_.clear();
  EndTurn();
  if (!prize) return ShowNotice(Text::CaughtOldBoot);
  Offer(prize);
}

// Whoever then finds the price too high is shown it again.
void FishingUI::Offer(const RefPtr<Item>& prize) {
  if (!IsVisible()) return;
  result_dialog_->SetPrize(prize);
  ShowDialog(*result_dialog_, [this, prize](DialogResult result) {
    if (result == DialogResult::kYes) Redeem(prize);
    // Whoever only closes the card catches it again with the next cast.
    if (result == DialogResult::kNo) removeItem(*GetGameCenter(), *prize);
  });
}

void FishingUI::EndTurn() {
  if (turn_ && turn_->scene) turn_->scene->Reset();
  turn_.reset();
  UpdateControls();
}

void FishingUI::Redeem(const RefPtr<Item>& prize, int32_t shares) {
  if (prize->type == ItemType::kGoods) {
    prize->quantity = 1;
    // The limit keeps the value within int32_t: 3e9 becomes 2000000000, whereas casting a float
    // beyond the range is undefined.
    const auto price = static_cast<int32_t>(std::clamp(prize->value, 0.f, 2e9f));
    ConfirmLoss(GetText(Text::AskRedeemPrize, price, prize->name),
                [this, prize](DialogResult result) {
                  result == DialogResult::kYes ? Buy(prize) : Offer(prize);
                });
  } else if (prize->type == ItemType::kStock) {
    buy_stock_->SetStock(prize->sub_type, shares);
    ShowDialog(*buy_stock_, [this, prize](DialogResult result) {
      if (result != DialogResult::kYes && result != DialogResult::kOk) return Offer(prize);
      // Buy sends the item itself, so the number and price chosen in the dialog are written into
      // it first.
      prize->name = GetStockName(prize->sub_type).value_or(prize->name);
      prize->quantity = buy_stock_->quantity();
      prize->value = buy_stock_->price();
      Buy(prize);
    });
  }
}

void FishingUI::Buy(const RefPtr<Item>& prize) {
  GameCenter& store = *GetGameCenter();
  const CallHandle purchase = store.AskOnce(purchase_key_, [&] { return buyItem(store, *prize); });
  Await(purchase, [this, prize](const Reply& reply) {
    UpdateCounters();
    if (reply.Is(BuyItemRefusal::kPriceMoved)) {
      GetStockCenter()->RenewQuote(prize->sub_type);
      ShowNotice(Text::SharePriceMoved);
      return Redeem(prize, prize->quantity);  // the catch isn't lost
    }
    // Update offers the prize again once the coins suffice. It is set aside only after the count,
    // as an outdated number of coins could bring it back at once.
    if (reply.Is(BuyItemRefusal::kTooFewCoins)) {
      ShowNotice(Text::TooFewCoinsForPrize);
      // The coins may have been spent elsewhere, so they are counted first.
      return Await(getUserData(*GetGameCenter(), ""),
                   [this, prize](const Reply&) { unpaid_prize_ = prize; });
    }
    ShowNotice(DescribeOutcome(reply, Text::PrizeRedeemed, Text::PrizeNotRedeemed));
    // Without an answer nobody knows whether the purchase went through, so the user can try again
    // with purchase_key_ not cleared here.
    if (!reply.answered()) Redeem(prize, prize->quantity);
  });
}

}  // namespace quorli
