#pragma once

#include <array>
#include <functional>
#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/schedule.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/screen/form_sections.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class AboutUI;
class DiscountUI;
class ExAppLoginUI;
class ProductPreset;

// "每月 199 元", or the same for what is paid once.
std::string FormatPrice(int32_t price, bool is_paid_once);

// Sells a subscription or a ticket, and leads through the payment page. It ends with kOk only when
// the server has confirmed that the user has it.
//
//   purchase_->SetChannel(channel);
//   ShowDialog(*purchase_, [this] { ... });
class PurchaseUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "PurchaseUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // One who is about to join may be allowed to apply instead of paying: `apply` is for them.
  void SetChannel(RefPtr<Channel> channel, std::function<void()> apply = {});
  void SetSchedule(RefPtr<Schedule> schedule);
  // Only shows the price: such products are sold by a hosting program.
  void SetProduct(const ProductPreset& product, RefPtr<Channel> channel);
  void Finish(DialogResult result);

 private:
  enum class Mode { kChannel, kSchedule, kProduct };
  using Perks = std::array<int32_t, 3>;

  void SetOffer(Mode mode, const std::string& title, const std::string& price);
  Perks GetPerks() const;
  void ShowOffers();
  void ShowExAppOffer();
  void ShowDocument(ScreenText title, const std::string& file);
  void ProveOtherAccount();

  void AskForCode(const std::string& code);
  void Buy(const std::string& discount_code, bool with_class);
  void OnOrdered(const Reply& reply);
  std::string DescribeFailure(const Reply& reply) const;
  void OnPaymentFinished(int64_t status, bool is_result_shown);
  void ShowPending(bool is_known);
  void LookForPayment();
  void FetchOwned(ReplyHandler handler);
  bool IsOwned() const;
  void FinishOwned(ScreenText paid);
  void TellAndFinish(ScreenText message, DialogResult result);

  Mode mode_ = Mode::kChannel;
  RefPtr<Channel> channel_;
  RefPtr<Schedule> schedule_;
  std::function<void()> apply_;
  bool is_ordering_ = false;
  bool is_paying_ = false;
  bool is_looking_ = false;  // for what was paid, until the server has told
  float seconds_to_next_order_ = 0;
  float seconds_to_next_look_ = 0;
  FormSections sections_;
  LazyScreen<AboutUI> document_{*this};
  LazyScreen<ExAppLoginUI> other_account_{*this};
  LazyScreen<DiscountUI> discount_{*this};
};

}  // namespace quorli
