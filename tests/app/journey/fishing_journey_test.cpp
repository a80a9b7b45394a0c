/*
 * Plays one turn of fishing and checks that it costs a single rod. The visitor first looks through
 * pools and prizes, and the test confirms that the scene, fish and music of the store's pools can
 * be found. It then starts a turn and speeds up the wait for a bite.
 */
#include "app/backend/game_center.h"
#include "app/screens/fishing/fishing_ui.h"
#include "app/screens/fishing/pool_scene.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/object/template_library.h"
#include "tests/app/journey/journey_fixture.h"

namespace quorli {
namespace {

TEST_F(JourneyTest, ATurnAtThePoolCostsARod) {
  Companion program = StartAsReady([](Visitor& user) {
    GameCenter& store = *GetGameCenter();
    user.Click("釣魚");
    user.See("新手池塘");
    user.Click("RightButton");
    user.See("夕陽海灣");
    user.Click("獎品");
    user.See("青嶼航運");
    user.Press("escape");
    user.See("夕陽海灣");
    int32_t rods = 0;
    user.RunBetweenFrames([&] {
      rods = store.user.rods;
      for (const RefPtr<Pool>& pool : store.pools) {
        EXPECT_TRUE(FindTemplate(pool->scene_name) && FindTemplate(pool->fish_name)) << pool->name;
        EXPECT_TRUE(ReadWholeFile(pool->music_name)) << pool->name;
      }
    });
    user.Click("開始釣魚");
    user.WaitUntil([&] { return store.user.rods == rods - 1; });
    // The wait for a bite passes faster.
    user.WaitUntil([&] {
      auto& screen = static_cast<FishingUI&>(*GetUIManager()->FindUI("FishingUI"));
      // Adds up to 50 steps of 0.1, five seconds of play, per check, and stops once the scene
      // leaves kWaiting.
      for (int i = 0; i < 50 && screen.CurrentScene()->state() == PoolScene::State::kWaiting; ++i) {
        screen.Update(0.1f);
      }
      // The start button is back when the turn is over.
      return screen.Require("StartButton")->visible();
    });
  });
  EXPECT_TRUE(program.EndsWell());
}

}  // namespace
}  // namespace quorli
