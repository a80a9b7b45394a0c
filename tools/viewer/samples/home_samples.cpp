/*
 * Fills the shared sample store with channels and opens the home page, the main frame or the main
 * menu on top of them. Channels go into the store before a screen is created. The newcomer variant
 * adds none and answers the searchChannels call after opening, and the menu sample first runs the
 * frame sample.
 */
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/home/home_page_ui.h"
#include "app/screens/home/main_menu_ui.h"
#include "app/screens/screen_routes.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

void AddChannel(const char* name, const char* picture, int wallpaper) {
  GameCenter& store = GetSampleStore();
  const auto channel = MakeRef<Channel>();
  // The id is the list size before the add, so an empty store yields "0" to "4".
  channel->id = std::to_string(store.channels.size());
  channel->name = name;
  channel->bitmap = BitmapCache::Get().Find("img/" + std::string(picture) + ".png");
  channel->wallpaper = wallpaper;
  channel->grant_status = GrantStatus::kMember;
  store.channels.Add(channel);
}

void AddChannels() {
  LoadWallpaperPresets();
  AddChannel("存股小島", "community_island", 0);
  AddChannel("每天早上六點一起讀財報、喝咖啡、聊聊世界大事的朋友們", "community_wave", 1);
  AddChannel("英文口說練習室", "community", 2);
  AddChannel("週末咖啡桌遊團", "community_coffee", 3);
  AddChannel("日文一起背單字", "community_wave", 99);
}

void OpenHome(UIManager& manager) {
  AddChannels();
  manager.Create<HomePageUI>().Open();
}

void OpenNewcomersHome(UIManager& manager) {
  GetSampleStore();
  manager.Create<HomePageUI>().Open();
  AnswerSampleCall("searchChannels");
}

void OpenFrame(UIManager& manager) {
  AddChannels();
  MainFrameUI::SetRoutes(MakeScreenRoutes());
  MainFrameUI::Enter();
}

void OpenMainMenu(UIManager& manager) {
  OpenFrame(manager);
  // The menu becomes a child of the selected page, so the frame has to be entered first.
  MakeChild<MainMenuUI>(MainFrameUI::GetSelectedPage()).ShowModal();
}

const SampleRegistration kSamples({
    {"homepageui", OpenHome},
    {"homepageui_new", OpenNewcomersHome},
    {"mainframeui", OpenFrame},
    {"mainmenuui", OpenMainMenu},
});

}  // namespace
}  // namespace quorli
