/*
 * Opens the fishing screen with three pools, plays out a cast that wins or misses, and shows the
 * result dialog alone. OpenPools sets up the user, opens the screen and answers the call for the
 * pool list; Cast builds on it and waits for a scene before it presses the button.
 */
#include "app/screens/fishing/fishing_result_ui.h"
#include "app/screens/fishing/fishing_ui.h"
#include "kit/base/random.h"
#include "kit/ui/control.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

constexpr char kPools[] = R"("list":[
    {"id":"p1","seq":1,"status":1,"name":"新手池塘","text":"選一個好位置，慢慢等。"},
    {"id":"p2","seq":2,"status":1,"name":"夕陽海灣","text":"傍晚的風很舒服。",
     "scene_name":"background_bay","fish_name":"fish_02"},
    {"id":"p3","seq":3,"status":1,"name":"月光湖","scene_name":"background_lake","fish_name":"fish_03",
     "text":"小聲一點，魚快睡著了。今天晚上的月亮這麼圓，釣不到也沒關係。"}])";

FishingUI& OpenPools(UIManager& manager) {
  GetSampleStore().user.coins = 120;
  GetSampleStore().user.rods = 3;
  // A fixed seed makes the random parts come out the same on each run.
  SeedRandom(1);
  auto& screen = manager.Create<FishingUI>();
  screen.Open();
  AnswerSampleCall("getPoolList", kPools);
  return screen;
}

// The cast begins with the first frame in which there is a pool.
void Cast(UIManager& manager, const std::string& answer) {
  FishingUI& screen = OpenPools(manager);
  // The answer is captured by value because the callback runs in later frames, after Cast has
  // returned.
  screen.EachFrame([&screen, answer, has_cast = false](float) mutable {
    // While there is no scene the test stops early and has_cast stays false. The first frame with
    // a scene sets it to true and goes on, since exchange returns the old value; later frames
    // return here.
    if (!screen.CurrentScene() || std::exchange(has_cast, true)) return;
    screen.Require("StartButton")->OnClick();
    AnswerSampleCall("drawPrize", answer);
  });
}

void ShowStockPrize(UIManager& manager) {
  const auto prize = MakeRef<Item>();
  prize->type = ItemType::kStock;
  prize->name = "暖穗食品";
  prize->sub_type = "1003";
  auto& dialog = manager.Create<FishingResultUI>();
  dialog.Open();
  dialog.SetPrize(prize);
}

const SampleRegistration kSamples({
    {"fishingui", OpenPools},
    {"fishing_prize",
     [](UIManager& m) {
       // One rod of the three is spent, so the answer says 2. The miss sends the same count
       // without an item.
       Cast(m, R"("rods":2,"item":{"name":"手繪明信片","value":30,"image":"img/welcome.png"})");
     }},
    {"fishing_miss", [](UIManager& m) { Cast(m, R"("rods":2)"); }},
    {"fishingresultui", ShowStockPrize},
});

}  // namespace
}  // namespace quorli
