/*
 * Opens the payee form in three states: without a payee, with a filled one for reading, and with
 * the same data in edit mode. OpenForm does the shared work and returns the form, so that a sample
 * can change it afterwards.
 */
#include "app/screens/payee/payee_form_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

PayeeFormUI& OpenForm(UIManager& manager, RefPtr<Payee> payee) {
  LoadZipCodePresets();
  auto& form = MakeScreen<PayeeFormUI>(manager);
  form.SetPayee(std::move(payee));
  form.SetActive(true);
  return form;
}

RefPtr<Payee> MakePayee() {
  // Besides making the payee, this changes the store's user. As an argument to OpenForm it runs
  // before the form is created, so the address is already in the store by then.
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
    {"payeeformui", [](UIManager& manager) { OpenForm(manager, nullptr); }},
    {"payeeformui_read", [](UIManager& manager) { OpenForm(manager, MakePayee()); }},
    {"payeeformui_edit",
     [](UIManager& manager) { OpenForm(manager, MakePayee()).SetEditMode(true); }},
});

}  // namespace
}  // namespace quorli
