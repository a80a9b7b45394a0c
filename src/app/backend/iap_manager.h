#pragma once

#include <string>

#include "app/backend/records/item.h"

namespace quorli {

// The shop of another company, where people buy coins and goods with money. A system that has one
// derives from this class and says what happens there; each system has its own. Main thread.
class IAP_Manager {
 public:
  IAP_Manager();
  virtual ~IAP_Manager();
  IAP_Manager(const IAP_Manager&) = delete;
  IAP_Manager& operator=(const IAP_Manager&) = delete;

  // Asks the shop for what it says of the store's products. False when it can't be asked.
  virtual bool RequestProducts() = 0;
  // False when the purchase can't begin, which the user has been told.
  virtual bool Buy(const std::string& product_id) = 0;

 protected:
  // The shop's notices, which the screens hear. A price or a receipt goes into the product first.
  void OnProductReady(IAP_Product& product);
  void OnPurchaseStarted(IAP_Product& product);
  void OnPurchased(IAP_Product& product);
  void OnPurchaseFailed(IAP_Product& product);
  void OnPurchaseCancelled(IAP_Product& product);
  void OnPurchaseRestored(IAP_Product& product);
};

// The program's shop; null before the program has made it.
IAP_Manager* GetIAPManager();

// The first product that a shop knows by that id; null when there is none.
RefPtr<IAP_Product> FindIAPProductByApplePid(const std::string& pid);
RefPtr<IAP_Product> FindIAPProductByGooglePid(const std::string& pid);

// The desktop has no such shop: Buy tells the user so.
class IAP_ManagerImp final : public IAP_Manager {
 public:
  bool RequestProducts() override { return false; }
  bool Buy(const std::string& product_id) override;
};

}  // namespace quorli
