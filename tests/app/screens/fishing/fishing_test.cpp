/*
 * Plays fishing turns against a scripted server and checks what hangs on the hook, what is said
 * and which prize is offered. Game steps the screen at a chosen seed and frame time to follow
 * whole turns, while FishingTest works it on a stage with clicks, swipes and keys to cover pools,
 * purchases and coins. In both, StartButton begins a turn, the drawPrize answer decides it, and
 * the button's return marks the end. Other tests step the fish schools alone and render a pool in
 * windows of different shapes.
 */
#include "texts/fishing.h"

#include <gmock/gmock.h>

#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/core/effects/main_area.h"
#include "app/core/refusal_text.h"
#include "app/screens/fishing/fishing_ui.h"
#include "app/screens/fishing/pool_scene.h"
#include "kit/base/random.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/render_device.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/support/event_recorder.h"
#include "tools/viewer/sample_market.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using State = PoolScene::State;

constexpr char kPond[] = R"({"id":"p1","seq":1,"status":1,"name":"pond","scene_name":"unknown"})";
constexpr char kBay[] = R"({"id":"p2","seq":2,"status":1,"name":"bay","text":"hello",
    "scene_name":"background_bay","fish_name":"fish_02","music_name":"sound/bay.mp3"})";
constexpr char kClosed[] = R"({"id":"p3","seq":3,"status":0,"name":"closed"})";
// The value is the price in coins: the question before a purchase names 60, and a prize that was
// too dear comes back once the user has 60.
constexpr char kCoffee[] = R"("rods":2,"item":{"id":"9","name":"a<b","type":0,"value":60})";

// Gives a bare "list" member without outer braces, the same form as the other answers here. A
// comma precedes every pool except the first.
std::string PoolList(std::initializer_list<const char*> pools) {
  std::string list;
  for (const char* pool : pools) list += (list.empty() ? "" : ",") + std::string(pool);
  return R"("list":[)" + list + "]";
}

// The real screen, scenes and assets, without a window or a GL context.
class Game {
 public:
  Game(uint32_t seed, float step) : step_(step) {
    // Seeding comes before the screen is created, so that two games with the same seed and step
    // run alike; the test of a reset relies on that.
    SeedRandom(seed);
    recorder_.manager().Resize(640, 960);
    store_.signIn(AuthType::kMember, "me@example.com", "secret12");
    server.Answer("signIn", R"("uid":"1000000001","otp":"otp1","key":"key1")");
    screen = &recorder_.manager().Create<FishingUI>();
    EXPECT_TRUE(screen->Open());
    server.Answer("getPoolList", PoolList({kPond, kBay}));
    Step();
    // Moves on from the pond to the bay, whose fish_02 is the fish that the expected stories name.
    Click("RightButton");
  }

  void Click(const char* button) { screen->Require(button)->OnClick(); }
  // Asks for the list anew and answers at once, so pools can be moved or removed in the middle of
  // a turn.
  void ChangePools(const std::string& list) {
    getPoolList(store_, false);
    server.Answer("getPoolList", list);
  }
  // Runs whole steps and may overshoot by part of one: 0.25 seconds at a step of 0.1 takes three
  // steps.
  void Wait(float seconds) {
    for (; seconds > 0; seconds -= step_) Step();
  }
  // Returns the seconds that it took.
  float PlayUntil(const std::function<bool()>& is_so) {
    float seconds = 0;
    // The limit of 600 seconds of game time turns a turn that never ends into a failed expectation
    // instead of an endless loop.
    for (; !is_so() && seconds < 600; seconds += step_) Step();
    EXPECT_TRUE(is_so());
    return seconds;
  }
  float PlayUntil(State wanted) {
    return PlayUntil([&] { return scene().state() == wanted; });
  }
  float PlayToEnd() {
    return PlayUntil([&] { return screen->Require("StartButton")->visible(); });
  }

  PoolScene& scene() const { return *screen->CurrentScene(); }
  float hook_height() const { return scene().hook()->GetWorldMatrix().translation().y; }

  // What hung on the hook, what was said, and the prize that is shown.
  std::vector<std::string> TakeStory() {
    // One more step picks up what the last one set off. The dialog is then hidden and the story
    // emptied, so the next turn cannot report the same prize again.
    Step();
    UI* const dialog = recorder_.manager().FindUI("FishingResultUI");
    if (dialog && dialog->IsVisible()) {
      story_.push_back("prize");
      dialog->SetVisible(false);
    }
    return std::exchange(story_, {});
  }

  ScriptedServer server;
  FishingUI* screen = nullptr;

 private:
  void Step() {
    recorder_.manager().Update(step_);
    for (const UIEvent& event : recorder_.Take()) {
      if (event.id == UIEventId::kNoticeRequested) story_.push_back(*event.Data<std::string>());
    }
    // The hook is looked at after each step, but a name is noted only the first time. A fish that
    // hangs there for hundreds of steps is one entry, and entries stand in order of appearance.
    for (const RefPtr<PxObject>& object : scene().hook()->members()) {
      if (std::ranges::count(story_, object->name) == 0) story_.push_back(object->name);
    }
  }

  const float step_;
  std::vector<std::string> story_;
  Assets assets_;
  // Members are destroyed in reverse order, so this runs after the store and the recorder with its
  // screens are gone, but while assets_ still exists. Moving cleanup_ would change that.
  struct Cleanup {
    ~Cleanup() {
      ShutdownEffects();
      BitmapCache::Get().Purge();
    }
  } cleanup_;
  EventRecorder recorder_;
  GameCenter store_{GameCenter::Host{
      .connection = server, .protect = [](std::string_view text) { return std::string(text); }}};
};

TEST(FishingTurnTest, EveryTurnEndsAsTheServerHasDrawnIt) {
  const auto win = [](Game& game) { game.server.Answer("drawPrize", kCoffee); };
  const auto won = [] { return std::vector<std::string>{"fish_02", "fx_hook", "prize"}; };
  const struct {
    const char* name;
    std::function<void(Game&)> play;
    // Called at the comparison, so the texts are looked up while a Game and its Assets exist, not
    // when the table is built.
    std::function<std::vector<std::string>()> story;
  } kCases[] = {
      {"a prize", win, won},
      {"a miss", [](Game& game) { game.server.Answer("drawPrize", R"("rods":2)"); },
       [] { return std::vector<std::string>{"fshoes_01", GetText(Text::CaughtOldBoot)}; }},
      {"no rods", [](Game& game) { game.server.Answer("drawPrize", R"("state":3)"); },
       [] { return std::vector<std::string>{GetText(Text::NoRodsLeft)}; }},
      {"a late failure",
       [](Game& game) {
         game.Wait(40);
         game.server.Fail("drawPrize");
       },
       [] { return std::vector<std::string>{ExplainFailure({}, Text::CastFailed)}; }},
      {"an answer long after a fish could have bitten",
       [&](Game& game) {
         game.Wait(40);
         // Without an answer nobody knows whether there is a catch, so the hook must still be
         // waiting after 40 seconds.
         EXPECT_EQ(game.scene().state(), State::kWaiting);
         win(game);
       },
       won},
      {"the pool moves in the list",
       [&](Game& game) {
         win(game);
         game.ChangePools(PoolList({kBay}));
       },
       won},
      {"the pool closes before the answer",
       [&](Game& game) {
         // The list now lacks the bay, where the hook is out. The catch can no longer be shown
         // there, but the prize that arrives afterwards must still be offered.
         game.ChangePools(PoolList({kPond}));
         game.Wait(1);
         win(game);
       },
       [] { return std::vector<std::string>{"prize"}; }},
      {"the pool closes while the fish is reeled in",
       [&](Game& game) {
         win(game);
         game.PlayUntil(State::kReel);
         // Here the answer was in before the bay left the list, so the turn tells its full story,
         // fish included.
         game.ChangePools(PoolList({kPond}));
       },
       won},
  };
  // The steps stand for 10, 25 and 60 frames a second; the outcome may depend on neither frame
  // rate nor seed.
  for (const auto& [seed, step] : {std::pair{1, 0.1f}, {2, 0.04f}, {3, 1.f / 60}}) {
    for (const auto& [name, play, story] : kCases) {
      SCOPED_TRACE(name + (", seed " + std::to_string(seed)));
      Game game(seed, step);
      game.Click("StartButton");
      // The second click falls into the running turn and must not spend another rod: one draw is
      // waiting, not two.
      game.Click("StartButton");
      EXPECT_EQ(std::ranges::count(game.server.waiting(), "drawPrize"), 1);
      play(game);
      game.PlayToEnd();
      EXPECT_EQ(game.TakeStory(), story());

      // Nothing of it is left over for the next turn.
      game.Click("StartButton");
      // An answer without an item is a miss, so a fish or prize in this story could only stem from
      // the turn before.
      game.server.Answer("drawPrize");
      game.PlayToEnd();
      EXPECT_THAT(game.TakeStory(), ElementsAre("fshoes_01", GetText(Text::CaughtOldBoot)));
    }
  }
}

TEST(FishingTurnTest, TheHookSinksIntoTheWaterAndComesBack) {
  constexpr float kSurface = 11;  // in units above the middle of the window
  Game game(4, 1.f / 60);
  const float rest = game.hook_height();
  game.Click("StartButton");
  game.server.Answer("drawPrize", kCoffee);
  game.PlayUntil(State::kWaiting);
  const float depth = game.hook_height();
  EXPECT_LT(depth, kSurface);
  // The prize is known since the cast, yet the hook has to stay down for more than three seconds.
  // Its height may sway by up to 3 units meanwhile.
  EXPECT_GT(game.PlayUntil(State::kReel), 3);
  EXPECT_NEAR(game.hook_height(), depth, 3);
  game.PlayToEnd();
  EXPECT_GT(rest, kSurface);
  // The narrow tolerance makes sure that the hook returns to its start and does not creep from
  // turn to turn.
  EXPECT_NEAR(game.hook_height(), rest, 0.01);
}

TEST(FishingTurnTest, AResetStopsACatchThatIsOnItsWay) {
  // Once to learn when the catch arrives.
  float seconds = 0;
  const auto cast = [](Game& game) {
    game.Click("StartButton");
    game.server.Answer("drawPrize", kCoffee);
  };
  {
    Game game(5, 0.05f);
    cast(game);
    seconds = game.PlayUntil(State::kReel);
  }
  Game game(5, 0.05f);
  cast(game);
  // Same seed and step as the first game, so the catch is due at the same moment; 0.3 seconds are
  // six steps of 0.05 before it.
  game.Wait(seconds - 0.3f);
  game.scene().Reset();
  // No new answer follows this cast, so a bite within the next 20 seconds could come only from the
  // catch that was stopped.
  game.scene().Cast();
  game.Wait(20);
  EXPECT_EQ(game.scene().state(), State::kWaiting);
  EXPECT_THAT(game.TakeStory(), IsEmpty());
}

TEST(FishSchoolTest, FishSwimAcrossThePoolWithoutHidingEachOther) {
  for (const auto& [seed, step] : {std::pair{1, 0.1f}, {2, 0.04f}, {3, 1.f / 60}}) {
    SeedRandom(seed);
    std::vector<FishSchool> pool{{900, 533}, {900, 533}};
    for (int i = 0; i < 15; ++i) {
      // The comparison serves as index 0 or 1: i = 0, 3, 6, 9 and 12 put five fish into the second
      // school, the other ten go into the first.
      pool[i % 3 == 0].fish.emplace_back(RandomUnit() * 75, RandomUnit() * 66, nullptr);
    }
    std::vector<SchoolFish> all;
    int seen = 0;
    int half_covered = 0;
    int at_an_edge = 0;
    int steep = 0;
    for (float seconds = 0; seconds < 120; seconds += step) {
      all.clear();
      for (FishSchool& school : pool) {
        // A school is given the whole pool, as its fish have to keep clear of those in the other
        // school too.
        school.Step(step, pool);
        all.insert(all.end(), school.fish.begin(), school.fish.end());
      }
      for (const SchoolFish& fish : all) {
        ++seen;
        at_an_edge += fish.position.y < 5 || fish.position.y > pool[0].height - 5;
        // Steep means rising or sinking faster than moving sideways, that is, at more than 45
        // degrees.
        steep += std::abs(fish.velocity.y) > std::abs(fish.velocity.x);
        half_covered += std::ranges::any_of(all, [&](const SchoolFish& other) {
          const Vector3 offset = other.position - fish.position;
          // The addresses are compared because a fish would otherwise cover itself, its offset
          // being zero.
          return &other != &fish && std::abs(offset.x) < 45 && std::abs(offset.y) < 28;
        });
      }
    }
    SCOPED_TRACE(seed);
    // The limits are shares of all sightings, since crossings cannot be ruled out. At a step of
    // 0.1, 120 seconds give about 1200 rounds of 15 fish, or 18000 sightings, so up to about 900
    // may be half covered and 1800 steep.
    EXPECT_LT(half_covered, seen / 20);
    EXPECT_LT(at_an_edge, seen / 20);
    EXPECT_LT(steep, seen / 10);
  }
}

class FishingTest : public ScreenTest {
 protected:
  FishingTest() {
    SignIn();
    store_.user.coins = 500;
    screen_ = &Open<FishingUI>();
    Answer("getPoolList", PoolList({kPond, kBay, kClosed}));
    Answer("getUserData");
  }

  std::string Caption(const char* label) { return screen_->Require<KW_Label>(label)->caption(); }
  // Plays the turn without drawing it.
  void Win(const std::string& answer) {
    Do("click=StartButton");
    Answer("drawPrize", answer);
    // Gives up after 6000 updates of 0.1 seconds, ten minutes of game time. Nothing is reported
    // here; the checks that follow in the test would fail.
    for (int i = 0; i < 6000 && !screen_->Require("StartButton")->visible(); ++i) {
      stage_.manager().Update(0.1f);
    }
    stage_.Wait(0.1f);
  }

  FishingUI* screen_;
};

TEST_F(FishingTest, ArrowsAndSwipesChooseAmongTheOpenPools) {
  const auto swipe = [&](int pixels) {
    Do("hover=320,700");
    Do("drag=" + std::to_string(pixels) + ",0");
    return Caption("DotLabel");
  };
  // One digit for each open pool, with 1 for the pool in view. There are two digits for three
  // pools because the one with status 0 is left out.
  EXPECT_EQ(Caption("DotLabel"), "10");
  EXPECT_FALSE(screen_->Require("LeftButton")->visible());
  // A drag to the right goes towards earlier pools, and the first has none before it.
  EXPECT_EQ(swipe(200), "10");
  // The two drags mark the threshold: 127 pixels fall short and 128 turn to the next pool.
  EXPECT_EQ(swipe(-127), "10");
  EXPECT_EQ(swipe(-128), "01");
  EXPECT_EQ(screen_->GetBars()->title.text, "bay");
  EXPECT_FALSE(screen_->Require("RightButton")->visible());
  Do("click=LeftButton");
  Do("click=StartButton");
  EXPECT_EQ(swipe(-200), "10") << "not during a turn";
}

TEST_F(FishingTest, GoodsAreBoughtOnlyAfterTheQuestion) {
  Win(kCoffee);
  EXPECT_EQ(Caption("RodLabel"), "x2");
  Do("see=a<b");
  Do("key=escape");
  EXPECT_FALSE(server_.Find("removeItem")) << "it can be caught again";
  Win(kCoffee);
  // Throwing the catch away needs no question, unlike buying it: the request is out at once and no
  // message is shown.
  Do("click=NoButton");
  EXPECT_EQ(ReadMessage(), "");
  EXPECT_EQ(*server_.Find("removeItem")->GetParam("item_sn"), "9");
  Answer("removeItem");

  Win(kCoffee);
  Do("click=YesButton");
  EXPECT_FALSE(server_.Find("buyItem"));
  // Declining leads back to the card and not out of it, so the purchase can be started once more.
  Do("click=否");
  EXPECT_FALSE(server_.Find("buyItem"));
  Do("click=YesButton");  // the card is there again
  EXPECT_EQ(ReadMessage(), GetText(Text::AskRedeemPrize, 60, "a<b"));
  Answer("buyItem", R"("coins":440)");
  EXPECT_EQ(Caption("CoinLabel"), "x440");
}

// The button beside it throws the catch away.
TEST_F(FishingTest, WhoDecidesAgainstAPurchaseIsBackOnItsButton) {
  Win(kCoffee);
  Do("key=tab");
  // The second round has no tab of its own, so enter brings up the question again only if the
  // focus is back on YesButton.
  for (int i = 0; i < 2; ++i) {
    Do("key=enter");
    Do("see=否");
    Do("key=escape");
    stage_.Wait(0.1f);
  }
  EXPECT_EQ(stage_.manager().desktop().focus(),
            stage_.manager().FindUI("FishingResultUI")->project().Find("YesButton"));
}

TEST_F(FishingTest, APrizeThatWasTooDearIsOfferedAgainOnceThereAreCoins) {
  Win(kCoffee);
  Do("click=YesButton");
  // Called for its effect: buyItem is sent only once the question has been agreed to, and the next
  // line answers that request.
  ReadMessage();
  Answer("buyItem", R"("state":5)");
  // The prize has to be out of sight here, so stage_.Do is asked for its result. It stays away
  // with 20 coins too and returns at exactly 60, its price.
  EXPECT_FALSE(stage_.Do("see=a<b"));
  Answer("getUserData", R"("user":{"uid":"1000000001","coins":20,"rods":2})");
  EXPECT_EQ(Caption("CoinLabel"), "x20");
  EXPECT_FALSE(stage_.Do("see=a<b"));
  store_.user.coins = 60;
  stage_.Wait(0.1f);
  Do("see=a<b");
}

TEST_F(FishingTest, RodsThatWereUsedUpElsewhereAreCountedAgain) {
  Do("click=StartButton");
  Answer("drawPrize", R"("state":3)");
  // The refused draw makes the screen ask for the user's data again, and the label follows that
  // answer.
  Answer("getUserData", R"("user":{"uid":"1000000001","coins":20,"rods":0})");
  EXPECT_EQ(Caption("RodLabel"), "x0");
}

TEST_F(FishingTest, AStockIsBoughtInTheChosenQuantity) {
  SampleMarket market;
  market.Push("1003");
  Win(R"("item":{"name":"x","type":1,"sub_type":"1003"})");
  Do("click=YesButton");
  Do("click=PlusButton");
  Do("click=YesButton");
  const HTTPRequest* const purchase = server_.Find("buyItem");
  ASSERT_TRUE(purchase);
  EXPECT_EQ(*purchase->GetParam("sub_type"), "1003");
  EXPECT_EQ(*purchase->GetParam("quantity"), "2");

  Answer("buyItem", R"("state":6)");
  // After this refusal the offer rests until the market pushes a new price, so the click sends
  // nothing. Once the price has changed, the quantity of 2 chosen earlier still holds.
  Do("click=YesButton");
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("buyItem"))) << "at the old price";
  market.Push("1003", 30);
  stage_.Wait(0.1f);
  Do("click=YesButton");
  ASSERT_THAT(server_.waiting(), testing::Contains("buyItem")) << "offered again, at the new price";
  EXPECT_EQ(*server_.Find("buyItem")->GetParam("quantity"), "2");
}

TEST_F(FishingTest, LeavingFreesThePoolsAndLosesNoPrize) {
  Do("click=StartButton");
  EXPECT_TRUE(TextureCache::Current()->Find("pool_water"));
  screen_->SetVisible(false);
  EXPECT_FALSE(TextureCache::Current()->Find("pool_water"));

  // The turn outlives the hidden screen: StartButton stays away while the draw is open. When the
  // answer comes, the prize is shown at once and the new scene stays idle instead of playing the
  // catch.
  screen_->SetVisible(true);
  EXPECT_FALSE(screen_->Require("StartButton")->visible());
  Answer("drawPrize", kCoffee);
  EXPECT_TRUE(screen_->Require("StartButton")->visible());
  EXPECT_EQ(screen_->CurrentScene()->state(), State::kIdle);
  Do("see=a<b");
}

TEST(FishingLookTest, TheSceneCoversAWindowOfAnyShape) {
  const Assets assets;
  for (const Size window : {Size{640, 960}, {480, 960}, {750, 1334}, {1200, 500}}) {
    Stage stage(window);
    PoolScene scene(MakeRef<Pool>(), stage.manager());
    const Rect panel = Rect::At(0, 0, window.width, window.height);
    scene.Build(panel);
    RenderDevice& device = *GetRenderDevice();
    // A spot that the scene leaves uncovered keeps this black, and its 0 in the third channel
    // counts as dark, being below 40.
    device.Clear(0xFF000000);
    device.Begin2D();
    scene.Render(panel);
    device.End2D();
    const PixelBuffer pixels = stage.ReadPixels();
    int dark = 0;  // nothing in the pond is as dark as that
    for (int y = 0; y < pixels.height; ++y) {
      for (int x = 0; x < pixels.width; ++x) dark += pixels.Row(y)[x * pixels.channels + 2] < 40;
    }
    EXPECT_EQ(dark, 0) << window.width;
  }
}

}  // namespace
}  // namespace quorli
