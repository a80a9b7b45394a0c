// Subscriptions to channels, and purchases in another company's shop.

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/item.h"
#include "app/backend/records/schedule.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getSubscribeList(bool only_when_due) {
  if (only_when_due && subscriptions.IsFresh()) return {};
  return Fill(subscriptions, {"getSubscribeList", kMember, kSubscribeListAnswered}, {},
              [this](Answer& answer) {
                subscriptions.MergeFromNode(answer.node, "list", /*keep=*/false);
                SortLatestFirst(subscriptions, &Subscription::start_time);
              });
}

CallHandle GameCenter::addSubscription(Channel& channel, const std::string& discount_code,
                                       bool use_combo) {
  if (FindChannelSubscription(&channel)) return {};
  ApiParams params{{"channel_sn", channel.id}};
  if (channel.IsCreatedByUser()) params.emplace_back("entry_limit", channel.entry_limit);
  params.insert(params.end(),
                {ApiParam::IfAny("discount_code", discount_code), {"use_combo", use_combo}});
  return Ask({"addSubscription", kMember | kBusy, kAddSubscriptionAnswered, std::string()}, params,
             [this](Answer& answer) {
               const DocNode* node = answer.node.Find("subscription");
               if (!node) return;
               const bool costs = subscriptions.Take(*node)->cost > 0;
               if (costs) answer.data = GetPaymentUrl(answer.node);
             });
}

// Where the user pays.
std::string GameCenter::GetPaymentUrl(const DocNode& answer) const {
  std::string url;
  answer.ReadField("url", url);
  host_.connection.RewriteUrl(&url);
  return url;
}

CallHandle GameCenter::add3rdPartySubscription(Channel& channel, const std::string& account,
                                               const std::string& password) {
  if (FindChannelSubscription(&channel)) return {};
  return Ask({"add3rdPartySubscription", kMember | kBusy, kAdd3rdPartySubscriptionAnswered},
             {{"channel_sn", channel.id}, {"account", account}, {"passwd", password}},
             [this](Answer& answer) { TakeOpenSubscription(answer.node); });
}

CallHandle GameCenter::recoverSubscription(Channel& channel) {
  if (FindChannelSubscription(&channel)) return {};
  return Ask({"recoverSubscription", kMember | kBusy, kRecoverSubscriptionAnswered},
             {{"channel_sn", channel.id}},
             [this](Answer& answer) { TakeOpenSubscription(answer.node); });
}

// One that is paid already, and so opens its channel.
void GameCenter::TakeOpenSubscription(const DocNode& answer) {
  if (const DocNode* node = answer.Find("subscription")) subscriptions.Take(*node);
}

CallHandle GameCenter::cancelSubscription(const std::string& subscription_id,
                                          const std::string& reason) {
  return Ask({"cancelSubscription", kMember | kBusy, kCancelSubscriptionAnswered},
             {{"subscriptionId", subscription_id},
              {"content", reason},
              {"model", host_.device_model},
              {"currentVersion", QUORLI_VERSION},
              {"os", host_.system_version}});
}

CallHandle GameCenter::getSubscribeSummaryList(const std::string& channel_id,
                                               const std::vector<int32_t>& types,
                                               SummaryGroup group, const std::tm& start,
                                               const std::tm& end) {
  if (types.empty()) return {};
  int32_t type_bits = 0;
  for (const int32_t type : types) type_bits |= 1 << (type & 31);
  return Ask({"getSubscribeSummaryList", kMember | kBusy, kSubscribeSummaryListAnswered},
             {{"channel_sn", channel_id},
              {"types", type_bits},
              {"group_type", group},
              // Days, which are the server's, whatever the user's zone.
              {"start_time", WriteDateTime(start)},
              {"end_time", WriteDateTime(end)}},
             [=, this](Answer& answer) {
               summary = MakeRef<SubscribeSummaryReport>();
               summary->channel_sn = channel_id;
               summary->types = type_bits;
               summary->group_type = group;
               answer.node.ReadField("cur_members", summary->cur_members);
               answer.node.ReadField("cur_subscribers", summary->cur_subscribers);
               for (const DocNode& node : answer.node.children()) {
                 if (node.name() != "list") continue;
                 SubscribeSummaryLine line;
                 line.ReadNode(node);
                 line.group_type = group;
                 summary->lines.push_back(line);
               }
               answer.data = summary;
             });
}

CallHandle GameCenter::getIAPList() {
  return Ask({"getIAPList", kMember | kBusy, kIapListAnswered}, {}, [this](Answer& answer) {
    iap_products.MergeFromNode(answer.node, "list", /*keep=*/true);
  });
}

IAPRecord* GameCenter::FindIAPRecord(int32_t product_id, const std::string& receipt) {
  const auto found = std::ranges::find_if(iap_records, [&](const IAPRecord& record) {
    return record.product_id == product_id && record.receipt == receipt;
  });
  return found == iap_records.end() ? nullptr : &*found;
}

CallHandle GameCenter::addIAPRecord(int32_t product_id, const std::string& receipt) {
  if (receipt.empty()) return {};
  const IAPRecord* record = FindIAPRecord(product_id, receipt);
  if (record && record->verified) return CallHandle::Done();
  if (!record) {
    IAPRecord bought;
    bought.product_id = product_id;
    bought.receipt = receipt;
    iap_records.push_back(bought);
    SaveState();
  }
  const CallHandle call =
      Ask({"addIAPRecord", kMembersOnly | kSession | kSignature | kBusy | kAnyState},
          {{"product_id", product_id}, {"vender", 1}, kChecksum, {"receipt", receipt}},
          [=, this](Answer& answer) { OnReceiptAnswered(product_id, receipt, answer); });
  if (!call) return {};
  call.Then([](const Reply& reply) {
    const bool has_failed = !reply.ok() && reply.state != Answer::kSessionOver;
    if (has_failed) PostEvent(kAddIapRecordAnswered, 0, GetText(Text::PurchaseFailed));
  });
  return call;
}

void GameCenter::OnReceiptAnswered(int32_t product_id, const std::string& receipt,
                                   const Answer& answer) {
  if (answer.Succeeded()) {
    if (IAPRecord* record = FindIAPRecord(product_id, receipt)) record->verified = true;
    const std::string text = DescribePurchase(answer.node);
    if (!text.empty()) PostEvent(kAddIapRecordAnswered, 0, text);
    getUserData("");
  } else if (answer.state != 0 && answer.state != Answer::kSessionOver) {
    // The user has paid: only a receipt that the server doesn't want is forgotten.
    std::erase_if(iap_records, [&](const IAPRecord& record) {
      return record.product_id == product_id && record.receipt == receipt;
    });
  }
}

std::string GameCenter::DescribePurchase(const DocNode& answer) const {
  std::string product_id;
  int32_t before = 0;
  int32_t after = 0;
  answer.ReadField("product_id", product_id);
  answer.ReadField("before_coins", before);
  answer.ReadField("after_coins", after);
  const RefPtr<IAP_Product> product = iap_products.FindById(product_id);
  if (!product) return "";
  if (product->product_type == IAP_Product::kGoods) return GetText(Text::PurchaseDone);
  const bool brings_coins = product->product_type == IAP_Product::kCoins && after > before;
  return brings_coins ? GetText(Text::CoinsBought, after - before, before, after) : "";
}

}  // namespace quorli
