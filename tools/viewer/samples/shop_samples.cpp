/*
 * Opens the purchase, subscription, coin shop, summary and item screens on sample goods. Most
 * entries go through the Sample template, which pairs a name with a function that prepares the
 * screen through ShowScreen. The coin shop and the summary have openers of their own, which also
 * answer a backend call afterwards. Some preparations hand records to the screen, others only fill
 * the shared store.
 */
#include "app/backend/iap_manager.h"
#include "app/backend/product_preset.h"
#include "app/screens/items/delivery_form_ui.h"
#include "app/screens/items/item_list_ui.h"
#include "app/screens/shop/discount_ui.h"
#include "app/screens/shop/ex_app_login_ui.h"
#include "app/screens/shop/iap_list_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "app/screens/shop/subscribe_list_ui.h"
#include "app/screens/shop/summary_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

constexpr int kDay = 86400;

RefPtr<Channel> MakeChannel() {
  // Each call makes a fresh channel that is not added to the store, so a sample can change its own
  // freely.
  const auto channel = MakeRef<Channel>();
  channel->id = "1";
  channel->name = "存股小島";
  channel->price = 199;
  channel->discount_schedule_id = "2";
  channel->combo_schedule_name = "財報直播課";
  channel->combo_schedule_price = 299;
  return channel;
}

void OpenEveryOffer(PurchaseUI& page) {
  const RefPtr<Channel> channel = MakeChannel();
  channel->is_public = false;
  channel->auth_bypass_pay = true;
  // Two products share app 1 and one belongs to app 2.
  for (const auto& [app, name] : {std::pair(1, "全套課程"), {1, "入門班"}, {2, "年度會員"}}) {
    const auto product = MakeRef<ExAppProduct>();
    product->app_id = app;
    product->sale_name = name;
    channel->exapp_products.Add(product);
  }
  page.SetChannel(channel, [] {});
}

void OpenTicketOffer(PurchaseUI& page) {
  const auto schedule = MakeRef<Schedule>();
  schedule->name = "看懂一根 K 線";
  schedule->price = 300;
  page.SetSchedule(schedule);
}

void OpenProductOffer(PurchaseUI& page) {
  GetSampleStore().hosted = true;
  ProductPreset product;
  product.name = "五百人的社群";
  product.pay_amount = 490;
  page.SetProduct(product, MakeChannel());
}

void AddSubscriptions(SubscribeListUI&) {
  using enum SubscriptionStatus;
  // The number is days until the end; the last row is still active though its end lies forty days
  // back.
  for (const auto& [name, status, days] : {std::tuple("存股小島", kActive, 24),
                                           {"慢車旅行筆記", kCancelled, 9},
                                           {"晨光英語角", kActive, -40}}) {
    const auto subscription = MakeRef<Subscription>();
    subscription->id = subscription->channel_name = name;
    subscription->bitmap = BitmapCache::Get().Find("img/community_island.png");
    subscription->end_time = AddSeconds(LocalTimeNow(), days * kDay);
    subscription->cost = 199;
    subscription->status = status;
    subscription->auto_renewal = true;
    GetSampleStore().subscriptions.Add(subscription);
  }
}

void OpenShop(UIManager& manager) {
  // Static, so it is built on the first opening and lives on after this function returns.
  static IAP_ManagerImp shop;
  ShowScreen<IAPListUI>(manager, [](IAPListUI&) {});
  AnswerSampleCall("getIAPList", R"("list":[
      {"app_id":1,"name":"100 枚金幣","description":"剛好換一杯咖啡。"},
      {"app_id":2,"name":"500 枚金幣","description":"多送的都是你的。"}])");
}

void OpenSummary(UIManager& manager) {
  ShowScreen<SummaryUI>(manager, [](SummaryUI& page) { page.SetChannel(MakeChannel()); });
  std::string lines;
  // Two entries per day, type 0 and then type 1, going back from yesterday: i = 0 and 1 are one
  // day ago, i = 14 and 15 eight days ago.
  for (int i = 0; i < 16; ++i) {
    const std::tm day = AddSeconds(LocalTimeNow(), -(i / 2 + 1) * kDay);
    // The text before the first space is taken as the date; without a space, find gives npos and
    // the whole text is kept.
    const std::string date = WriteDateTime(day);
    // A comma goes before each entry but the first. Type 0 amounts stay within 12 to 37 and type 1
    // amounts within 0 to 6: i = 2 gives 12 + 22 = 34, i = 3 gives 9 % 7 = 2.
    lines += std::string(i ? "," : "") + R"({"period":")" + date.substr(0, date.find(' ')) +
             R"(","type":)" + std::to_string(i % 2) + R"(,"amount":)" +
             std::to_string(i % 2 ? i * 3 % 7 : 12 + i * 11 % 26) + "}";
  }
  AnswerSampleCall("getSubscribeSummaryList",
                   R"("cur_members":1286,"cur_subscribers":342,"list":[)" + lines + "]");
}

RefPtr<Item> AddGoods(const std::string& name, const std::string& code) {
  const auto item = MakeRef<Item>();
  // The name doubles as the id, so two goods with the same name share one.
  item->id = item->name = name;
  item->unit = "份";
  item->redeem_code = code;
  // Goods without a code count as read and get no expiry time; goods with a code start unread and
  // expire after 90 days.
  item->is_read = code.empty();
  item->create_time = LocalTimeNow();
  if (!code.empty()) item->expired_time = AddSeconds(LocalTimeNow(), 90 * kDay);
  item->bitmap = BitmapCache::Get().Find("img/community_coffee.png");
  GetSampleStore().items.Add(item);
  return item;
}

// The screen type is named at each use, since it can't be deduced from a lambda. The prepare
// argument is a plain function pointer, so lambdas passed in must not capture.
template <typename Screen>
Samples::value_type Sample(const char* name, void (*prepare)(Screen&)) {
  return {name, [prepare](UIManager& manager) { ShowScreen<Screen>(manager, prepare); }};
}

const SampleRegistration kSamples({
    Sample<PurchaseUI>("purchaseui", [](PurchaseUI& page) { page.SetChannel(MakeChannel()); }),
    Sample<PurchaseUI>("purchaseui_all", OpenEveryOffer),
    Sample<PurchaseUI>("purchaseui_ticket", OpenTicketOffer),
    Sample<PurchaseUI>("purchaseui_product", OpenProductOffer),
    Sample<DiscountUI>("discountui", [](DiscountUI&) {}),
    Sample<ExAppLoginUI>("exapploginui", [](ExAppLoginUI& dialog) { dialog.SetApp(1); }),
    Sample<ExAppFBInfoUI>("exappfbinfoui", [](ExAppFBInfoUI& box) { box.SetTitle("財經小學堂"); }),
    Sample<SubscribeListUI>("subscribelistui", AddSubscriptions),
    {"iaplistui", OpenShop},
    {"summaryui", OpenSummary},
    Sample<ItemListUI>("itemlistui",
                       [](ItemListUI&) {
                         AddGoods("咖啡兌換券", "CAFE-2468");
                         AddGoods("掛耳咖啡禮盒", "");
                       }),
    Sample<DeliveryFormUI>("deliveryformui",
                           [](DeliveryFormUI& form) {
                             // Only this variant, whose goods have no code, loads the zip codes.
                             LoadZipCodePresets();
                             form.SetItem(AddGoods("掛耳咖啡禮盒", ""), nullptr);
                           }),
    Sample<DeliveryFormUI>("deliveryformui_code",
                           [](DeliveryFormUI& form) {
                             form.SetItem(AddGoods("咖啡兌換券", "CAFE-2468"), nullptr);
                           }),
});

}  // namespace
}  // namespace quorli
