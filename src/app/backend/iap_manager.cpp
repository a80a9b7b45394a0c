/*
 * Turns what a system's shop reports into changes of a product's state and events for the screens.
 * The constructor makes the new object the one that GetIAPManager returns, and its destructor sets
 * that back to null. Each notice changes the product before it posts the event, so the screens
 * find the new state.
 */
#include "app/backend/iap_manager.h"

#include "app/backend/calls/purchase_calls.h"
#include "app/backend/game_center.h"
#include "kit/base/text_table.h"
#include "kit/base/value_text.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

IAP_Manager* g_iap_manager = nullptr;

int32_t GetNumber(const IAP_Product& product) {
  int32_t number = 0;
  ReadValue(product.id, number);
  return number;
}

void Tell(UIEventId what, const IAP_Product& product) {
  GetUIManager()->PostEvent(what, GetNumber(product));
}

// The field comes in as a member pointer, so that one search serves the ids of both shops.
RefPtr<IAP_Product> FindProduct(std::string IAP_Product::* field, const std::string& value) {
  for (const RefPtr<IAP_Product>& product : GetGameCenter()->iap_products) {
    if ((*product).*field == value) return product;
  }
  return nullptr;
}

}  // namespace

RefPtr<IAP_Product> FindIAPProductByApplePid(const std::string& pid) {
  return FindProduct(&IAP_Product::apple_pid, pid);
}

RefPtr<IAP_Product> FindIAPProductByGooglePid(const std::string& pid) {
  return FindProduct(&IAP_Product::google_pid, pid);
}

IAP_Manager* GetIAPManager() { return g_iap_manager; }

IAP_Manager::IAP_Manager() { g_iap_manager = this; }

IAP_Manager::~IAP_Manager() { g_iap_manager = nullptr; }

void IAP_Manager::OnProductReady(IAP_Product& product) {
  product.ready = true;
  Tell(UIEventId::kProductReady, product);
}

void IAP_Manager::OnPurchaseStarted(IAP_Product& product) {
  product.purchasing = true;
  Tell(UIEventId::kPurchaseStarted, product);
}

void IAP_Manager::OnPurchased(IAP_Product& product) {
  // The record goes out with the receipt, which must therefore be in the product before this
  // notice.
  addIAPRecord(*GetGameCenter(), GetNumber(product), product.receipt);
  product.purchasing = false;
  product.owned = true;
  Tell(UIEventId::kPurchaseCompleted, product);
}

void IAP_Manager::OnPurchaseFailed(IAP_Product& product) {
  product.purchasing = false;
  // Unlike a cancelled purchase, which leaves `owned` as it was, a failed one clears it.
  product.owned = false;
  Tell(UIEventId::kPurchaseFailed, product);
}

void IAP_Manager::OnPurchaseCancelled(IAP_Product& product) {
  product.purchasing = false;
  Tell(UIEventId::kPurchaseCancelled, product);
}

// No record is sent here, unlike after a new purchase.
void IAP_Manager::OnPurchaseRestored(IAP_Product& product) {
  product.purchasing = false;
  product.owned = true;
  Tell(UIEventId::kPurchaseRestored, product);
}

bool IAP_ManagerImp::Buy(const std::string& product_id) {
  GetUIManager()->SendEvent(
      {.id = UIEventId::kNoticeRequested, .data = GetText(Text::OnlySoldOnPhones)});
  return false;
}

}  // namespace quorli
