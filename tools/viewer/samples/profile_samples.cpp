/*
 * Opens the settings, profile, member card and block list screens on sample people. User data and
 * blocked users go into the shared store before the screen that shows them is created.
 * OpenSettings and OpenProfile return their screens, which lets the card sample hang its dialog on
 * the settings and the edit sample switch the profile into edit mode.
 */
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/members/profile_lite_ui.h"
#include "app/screens/profile/black_list_ui.h"
#include "app/screens/profile/profile_ui.h"
#include "app/screens/profile/setting_ui.h"
#include "tools/viewer/sample_screens.h"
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
  auto& profile = MakeScreen<ProfileUI>(manager);
  // ShowUser takes no argument, so the store's user has to be filled in before this.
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

void OpenBlackList(UIManager& manager) {
  // Drops whatever the store already holds, so that it contains just the twelve names below.
  GetSampleStore().blocked_users.Clear();
  for (const char* name : {"林子涵", "每天早上六點準時分享投資心得的阿明老師和他的助理",
                           "Christopher Featherstonehaugh", "小魚", "陳冠廷", "王小明", "張雅婷",
                           "Ming", "黃柏翰", "吳怡君", "劉家豪", "蔡佩珊"}) {
    const auto user = MakeRef<UserDataLite>();
    // The name serves as the uid too, which keeps uids distinct as long as no name repeats.
    user->uid = user->name = name;
    GetSampleStore().blocked_users.Add(user);
  }
  manager.Create<BlackListUI>().Open();
}

void OpenEmptyBlackList(UIManager& manager) {
  GetSampleStore().blocked_users.Clear();
  auto& list = manager.Create<BlackListUI>();
  list.Open();
  // No body is passed, so the reply brings no users for the cleared list.
  AnswerSampleCall("getBlockedUserList");
}

const SampleRegistration kSamples({
    {"blacklistui", OpenBlackList},
    {"blacklistui_empty", OpenEmptyBlackList},
    {"settingui", [](UIManager& manager) { OpenSettings(manager); }},
    {"profileui", [](UIManager& manager) { OpenProfile(manager); }},
    {"profileui_edit", [](UIManager& manager) { OpenProfile(manager).SetEditMode(true); }},
    {"profileliteui", OpenCard},
});

}  // namespace
}  // namespace quorli
