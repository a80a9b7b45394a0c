/*
 * Shows the coin products as a list and starts a purchase when an item's right button is clicked.
 * The answer with the product list makes the IAP manager request those products, and the items are
 * built from the game center's iap_products. While a purchase runs, its start and end events are
 * passed on as kBusyChanged with 1 and 0.
 */
#include "app/screens/shop/iap_list_ui.h"

#include "app/backend/calls/purchase_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/iap_manager.h"
#include "app/core/markup_links.h"
#include "texts/home.h"
#include "texts/shop.h"

namespace quorli {

ProductItem::ProductItem(const IAP_Product& product) : id(product.id) {
  // The text is markup with tags of its own, so a "<" or "&" in a product's name must be escaped
  // or it would be read as markup.
  text = EscapeHtml(product.name) + "<br><font size=17 color=#5f6676>" +
         EscapeHtml(product.description) + "</font>";
  right_text = product.price_text;
  button = ItemButton::kWorks;
}

void IAPListUI::BindControls(ContextObjects& context) {
  using enum UIEventId;
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_items", Text::NoProducts);
  AddMark("CoinPanel", [](const ProductItem&) { return true; });
  SetSource([] { return getIAPList(*GetGameCenter()); });
  Follow({kIapListAnswered, kProductReady});
  Listen(kIapListAnswered, [] { GetIAPManager()->RequestProducts(); });
  Listen(kAddIapRecordAnswered, [this](const UIEvent& event) {
    // An event that carries no string shows no message.
    if (const auto* const text = event.Data<std::string>()) Tell(*text);
  });
  Listen(kPurchaseStarted, [this] { manager().PostEvent(kBusyChanged, 1); });
  // The user may have gone back while the shop was busy.
  for (const UIEventId end : {kPurchaseCompleted, kPurchaseFailed, kPurchaseCancelled}) {
    Listen(end, [this] { manager().PostEvent(kBusyChanged, 0); }, Hearing::kAlsoHidden);
  }
}

std::optional<PageBars> IAPListUI::GetBars() { return PageBars{Text::Store}; }

void IAPListUI::FillItems() {
  for (const RefPtr<IAP_Product>& product : GetGameCenter()->iap_products) {
    if (product->product_type == IAP_Product::kCoins) AddItem(*product);
  }
}

void IAPListUI::OnItemClick(ProductItem& item, int part) {
  if (part == kRightButton) GetIAPManager()->Buy(item.id);
}

}  // namespace quorli
