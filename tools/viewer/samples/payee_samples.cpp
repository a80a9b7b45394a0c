#include "app/screens/profile/black_list_ui.h"
#include "app/screens/profile/payee_form_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

void OpenBlackList(UIManager& manager) {
  GetSampleStore().blocked_users.Clear();
  for (const char* name : {"林子涵", "每天早上六點準時分享投資心得的阿明老師和他的助理",
                           "Christopher Featherstonehaugh", "小魚", "陳冠廷", "王小明", "張雅婷",
                           "Ming", "黃柏翰", "吳怡君", "劉家豪", "蔡佩珊"}) {
    const auto user = MakeRef<UserDataLite>();
    user->uid = user->name = name;
    GetSampleStore().blocked_users.Add(user);
  }
  manager.Create<BlackListUI>().Open();
}

void OpenEmptyBlackList(UIManager& manager) {
  GetSampleStore().blocked_users.Clear();
  auto& list = manager.Create<BlackListUI>();
  list.Open();
  AnswerSampleCall("getBlockedUserList");
}

PayeeFormUI& OpenForm(UIManager& manager, RefPtr<Payee> payee) {
  LoadZipCodePresets();
  GetSampleStore();
  auto& form = manager.Create<PayeeFormUI>();
  form.Open(/*activate=*/false);
  form.SetPayee(std::move(payee));
  form.SetActive(true);
  return form;
}

RefPtr<Payee> MakePayee() {
  UserData& user = GetSampleStore().user;
  user.city = "台北市";
  user.district = "信義區";
  user.zipcode = "110";
  user.address = "信義路五段七號八十九樓之一（管理室代收，請先打電話）";
  user.email = "ting@example.com";
  auto payee = MakeRef<Payee>();
  payee->account_type = PayeeType::kCompany;
  payee->company_title = "台灣第一好朋友社群經營管理顧問股份有限公司";
  payee->tax_id = "04595257";
  payee->bank_name = "台灣銀行";
  payee->branch_name = "信義分行";
  payee->bank_account = "台灣第一好朋友社群經營管理顧問股份有限公司";
  payee->account_number = "004123456789";
  payee->contact = "許庭瑜";
  payee->status = 1;
  payee->id_image.bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_desk.png");
  payee->account_image.bitmap = BitmapCache::Get().Find("img/community_coffee.png");
  return payee;
}

const SampleRegistration kSamples({
    {"blacklistui", OpenBlackList},
    {"blacklistui_empty", OpenEmptyBlackList},
    {"payeeformui", [](UIManager& manager) { OpenForm(manager, nullptr); }},
    {"payeeformui_read", [](UIManager& manager) { OpenForm(manager, MakePayee()); }},
    {"payeeformui_edit",
     [](UIManager& manager) { OpenForm(manager, MakePayee()).SetEditMode(true); }},
});

}  // namespace
}  // namespace quorli
