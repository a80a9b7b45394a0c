#include "app/core/screen/lazy_screen.h"
#include "app/screens/profile/profile_lite_ui.h"
#include "app/screens/profile/profile_ui.h"
#include "app/screens/profile/setting_ui.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

SettingUI& OpenSettings(UIManager& manager) {
  GetSampleStore();
  auto& settings = manager.Create<SettingUI>();
  settings.Open();
  return settings;
}

ProfileUI& OpenProfile(UIManager& manager) {
  UserData& user = GetSampleStore().user;
  user.name = "Christopher Featherstonehaugh 每天早上六點準時分享投資心得";
  user.gender = Gender::kMale;
  user.email = "christopher.featherstonehaugh@mail.example.com";
  user.city = "台北市";
  user.district = "信義區";
  user.address = "信義路五段七號八十九樓之一（管理室代收，請先打電話）";
  auto& profile = manager.Create<ProfileUI>();
  profile.Open(/*activate=*/false);
  profile.ShowUser();
  profile.SetActive(true);
  return profile;
}

void OpenCard(UIManager& manager) {
  auto& card = MakeChild<ProfileLiteUI>(OpenSettings(manager));
  const auto member = MakeRef<Subscriber>();
  member->name = "每天早上六點準時分享投資心得的阿明老師";
  member->email = "christopher.featherstonehaugh@mail.example.com";
  card.SetUser(*member, /*is_owner=*/true);
  card.ShowModal();
}

const SampleRegistration kSamples({
    {"settingui", [](UIManager& manager) { OpenSettings(manager); }},
    {"profileui", [](UIManager& manager) { OpenProfile(manager); }},
    {"profileui_edit", [](UIManager& manager) { OpenProfile(manager).SetEditMode(true); }},
    {"profileliteui", OpenCard},
});

}  // namespace
}  // namespace quorli
