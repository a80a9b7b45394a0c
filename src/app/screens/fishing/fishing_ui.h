#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/backend/records/item.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/fishing/pool_talk.h"

namespace quorli {

class BuyStockUI;
class FishingResultUI;
class ItemFrameUI;
class PoolScene;

// The fishing game: a scene for each open pool, of which one is shown. The server draws the prize
// of a turn, and the scene plays it out.
class FishingUI final : public CustomUI {
 public:
  FishingUI();
  ~FishingUI() override;

  const char* GetClassName() const override { return "FishingUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void OnClose() override;
  void Update(float seconds) override;

  // Null without an open pool.
  PoolScene* CurrentScene() const;

 private:
  // It goes on when the user leaves: the rod is spent, so what the server has drawn is theirs.
  struct Turn {
    PoolScene* scene;  // null once its pool has closed, or the user has left
    bool is_drawn = false;
    RefPtr<Item> prize = nullptr;
  };

  void RebuildScenes();
  void ClearScenes();
  // Takes the pool's scene out of the list, or makes one.
  std::unique_ptr<PoolScene> TakeScene(const RefPtr<Pool>& pool);
  Rect GetSceneRect() const;
  void DrawScene();

  void PreviousPool() { ShowPool(current_ - 1); }
  void NextPool() { ShowPool(current_ + 1); }
  int ClampIndex(int index) const;
  void ShowPool(int index);
  void OnPanelMove(int x);
  void PlayPoolMusic() const;
  void UpdateHeader();
  void UpdateCounters();
  void UpdateControls();
  // The prizes of a pool, or for null what the user owns.
  void ShowItems(RefPtr<Pool> pool);

  void OnStartClick();
  void OnDrawAnswered(const Reply& reply);
  void FinishTurn();
  void Offer(const RefPtr<Item>& prize);
  void EndTurn();
  void Redeem(const RefPtr<Item>& prize, int32_t shares = 1);
  void Buy(const RefPtr<Item>& prize);

  KW_Control* bg_panel_ = nullptr;
  std::optional<PoolTalk> talk_;
  std::vector<std::unique_ptr<PoolScene>> scenes_;
  int current_ = 0;
  std::optional<int> swipe_start_;  // x
  std::optional<Turn> turn_;
  // The server keeps it until the next cast. It is offered again once there are coins for it.
  RefPtr<Item> unpaid_prize_;
  std::string purchase_key_;  // of the last catch
  LazyScreen<FishingResultUI> result_dialog_{*this};
  LazyScreen<BuyStockUI> buy_stock_{*this};
  LazyScreen<ItemFrameUI> item_frame_{*this};
};

}  // namespace quorli
