/*
 * Opens the screen of blocked users against the shared sample store, once with twelve people and
 * once with nobody, and returns both openers in a table by name.
 */
#include "app/screens/profile/black_list_ui.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

void OpenBlackList(UIManager& manager) {
  // The store outlives a single sample, so people blocked by an earlier one are removed first.
  GetSampleStore().blocked_users.Clear();
  for (const char* name : {"林子涵", "每天早上六點準時分享投資心得的阿明老師和他的助理",
                           "Christopher Featherstonehaugh", "小魚", "陳冠廷", "王小明", "張雅婷",
                           "Ming", "黃柏翰", "吳怡君", "劉家豪", "蔡佩珊"}) {
    const auto user = MakeRef<UserDataLite>();
    // The name doubles as the uid, so names in this list must differ for the uids to differ.
    user->uid = user->name = name;
    GetSampleStore().blocked_users.Add(user);
  }
  manager.Create<BlackListUI>().Open();
}

void OpenEmptyBlackList(UIManager& manager) {
  GetSampleStore().blocked_users.Clear();
  auto& list = manager.Create<BlackListUI>();
  list.Open();
  list.RefreshItems();
}

}  // namespace

Samples GetPayeeSamples() {
  return {
      {"blacklistui", OpenBlackList},
      {"blacklistui_empty", OpenEmptyBlackList},
  };
}

}  // namespace quorli
