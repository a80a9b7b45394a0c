// Subscriptions to channels, and purchases in another company's shop.

#include "app/backend/calls/purchase_calls.h"

#include <algorithm>

#include "app/backend/calls/account_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/item.h"
#include "app/backend/records/schedule.h"
#include "kit/base/text_table.h"
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

// One that is paid already, and so opens its channel.
void TakeOpenSubscription(GameCenter& store, const DocNode& answer) {
  if (const DocNode* node = answer.Find("subscription")) store.subscriptions.Take(*node);
}

// Both product and receipt have to match, and null means that there is no such record. The pointer
// leads into `iap_records`, so use it before records are added or removed.
IAPRecord* FindIAPRecord(GameCenter& store, int32_t product_id, const std::string& receipt) {
  const auto found = std::ranges::find_if(store.iap_records, [&](const IAPRecord& record) {
    return record.product_id == product_id && record.receipt == receipt;
  });
  return found == store.iap_records.end() ? nullptr : &*found;
}

// An empty text means that there is nothing to tell, and OnReceiptAnswered then posts no event.
// That holds for an unknown product and for coins that didn't increase.
std::string DescribePurchase(const GameCenter& store, const DocNode& answer) {
  std::string product_id;
  int32_t before = 0;
  int32_t after = 0;
  answer.ReadField("product_id", product_id);
  answer.ReadField("before_coins", before);
  answer.ReadField("after_coins", after);
  const RefPtr<IAP_Product> product = store.iap_products.FindById(product_id);
  if (!product) return "";
  if (product->product_type == IAP_Product::kGoods) return GetText(Text::PurchaseDone);
  // From 100 to 600 coins, the text gets 500, 100 and 600.
  const bool brings_coins = product->product_type == IAP_Product::kCoins && after > before;
  return brings_coins ? GetText(Text::CoinsBought, after - before, before, after) : "";
}

// Handles refusals as well as successes. A record that the server took stays, marked as verified,
// which keeps addIAPRecord from sending it again. State 0 and an ended session leave it
// unverified, so a later call with the same receipt tries anew.
void OnReceiptAnswered(GameCenter& store, int32_t product_id, const std::string& receipt,
                       const Answer& answer) {
  if (answer.Succeeded()) {
    if (IAPRecord* record = FindIAPRecord(store, product_id, receipt)) record->verified = true;
    const std::string text = DescribePurchase(store, answer.node);
    if (!text.empty()) PostServiceEvent(kAddIapRecordAnswered, 0, text);
    getUserData(store, "");
  } else if (answer.state != 0 && answer.state != Answer::kSessionOver) {
    // The user has paid: only a receipt that the server doesn't want is forgotten.
    std::erase_if(store.iap_records, [&](const IAPRecord& record) {
      return record.product_id == product_id && record.receipt == receipt;
    });
  }
}

}  // namespace

CallHandle getSubscribeList(GameCenter& store, bool only_when_due) {
  // The empty handle tells the caller that no request went out.
  if (only_when_due && store.subscriptions.IsFresh()) return {};
  return store.Fill(store.subscriptions, {"getSubscribeList", kMember, kSubscribeListAnswered}, {},
                    [&store](Answer& answer) {
                      // The answer counts as the whole list, so subscriptions that it lacks are
                      // dropped. Sorting has to follow the merge, which may bring in new ones.
                      store.subscriptions.MergeFromNode(answer.node, "list", /*keep=*/false);
                      SortLatestFirst(store.subscriptions, &Subscription::start_time);
                    });
}

CallHandle addSubscription(GameCenter& store, Channel& channel, const std::string& discount_code,
                           bool use_combo) {
  // A channel that has a subscription already gets an empty handle and no request. The next two
  // calls keep the same rule.
  if (store.FindChannelSubscription(&channel)) return {};
  ApiParams params{{"channel_sn", channel.id}};
  if (channel.IsCreatedByUser()) params.emplace_back("entry_limit", channel.entry_limit);
  params.insert(params.end(),
                {ApiParam::IfAny("discount_code", discount_code), {"use_combo", use_combo}});
  return store.Ask({"addSubscription", kMember | kChange, kAddSubscriptionAnswered, std::string()},
                   params, [&store](Answer& answer) {
                     const DocNode* node = answer.node.Find("subscription");
                     if (!node) return;
                     // Take gives back the stored record, and the cost is read from there. Only a
                     // cost above 0 puts a payment URL into `answer.data`, so a free subscription
                     // sends the user nowhere.
                     const bool costs = store.subscriptions.Take(*node)->cost > 0;
                     if (costs) answer.data = store.GetPaymentUrl(answer.node);
                   });
}

CallHandle add3rdPartySubscription(GameCenter& store, Channel& channel, const std::string& account,
                                   const std::string& password) {
  if (store.FindChannelSubscription(&channel)) return {};
  return store.Ask({"add3rdPartySubscription", kMember | kChange, kAdd3rdPartySubscriptionAnswered},
                   {{"channel_sn", channel.id}, {"account", account}, {"passwd", password}},
                   [&store](Answer& answer) { TakeOpenSubscription(store, answer.node); });
}

CallHandle recoverSubscription(GameCenter& store, Channel& channel) {
  if (store.FindChannelSubscription(&channel)) return {};
  return store.Ask({"recoverSubscription", kMember | kChange, kRecoverSubscriptionAnswered},
                   {{"channel_sn", channel.id}},
                   [&store](Answer& answer) { TakeOpenSubscription(store, answer.node); });
}

CallHandle cancelSubscription(GameCenter& store, const std::string& subscription_id,
                              const std::string& reason) {
  // No handler is passed, so this call doesn't update `subscriptions` itself; getSubscribeList is
  // there to fetch them again.
  return store.Ask({"cancelSubscription", kMember | kChange, kCancelSubscriptionAnswered},
                   {{"subscriptionId", subscription_id},
                    {"content", reason},
                    {"model", store.host().device_model},
                    {"currentVersion", QUORLI_VERSION},
                    {"os", store.host().system_version}});
}

CallHandle getSubscribeSummaryList(GameCenter& store, const std::string& channel_id,
                                   const std::vector<int32_t>& types, SummaryGroup group,
                                   const std::tm& start, const std::tm& end) {
  if (types.empty()) return {};
  int32_t type_bits = 0;
  // One bit for each type: 0, 2 and 3 give 1 + 4 + 8 = 13. The mask keeps the shift within 0 to
  // 31, since a wider one would be undefined for a 32-bit number. It also makes 33 share the bit
  // of 1.
  for (const int32_t type : types) type_bits |= 1 << (type & 31);
  return store.Ask({"getSubscribeSummaryList", kMember | kBusy, kSubscribeSummaryListAnswered},
                   {{"channel_sn", channel_id},
                    {"types", type_bits},
                    {"group_type", group},
                    // Days, which are the server's, whatever the user's zone.
                    {"start_time", WriteDateTime(start)},
                    {"end_time", WriteDateTime(end)}},
                   [=, &store](Answer& answer) {
                     // A new report for each answer, so that one a caller still holds from an
                     // earlier answer doesn't change under it. `answer.data` gets this same
                     // object.
                     store.summary = MakeRef<SubscribeSummaryReport>();
                     store.summary->channel_sn = channel_id;
                     store.summary->types = type_bits;
                     store.summary->group_type = group;
                     answer.node.ReadField("cur_members", store.summary->cur_members);
                     answer.node.ReadField("cur_subscribers", store.summary->cur_subscribers);
                     for (const DocNode& node : answer.node.children()) {
                       if (node.name() != "list") continue;
                       SubscribeSummaryLine line;
                       line.ReadNode(node);
                       // Set after ReadNode, so the group that was asked for holds whatever the
                       // node says.
                       line.group_type = group;
                       store.summary->lines.push_back(line);
                     }
                     answer.data = store.summary;
                   });
}

CallHandle getIAPList(GameCenter& store) {
  return store.Ask({"getIAPList", kMember | kBusy, kIapListAnswered}, {}, [&store](Answer& answer) {
    // Known products stay even if the answer lacks them. DescribePurchase looks them up by id, and
    // has no text for one it can't find.
    store.iap_products.MergeFromNode(answer.node, "list", /*keep=*/true);
  });
}

CallHandle addIAPRecord(GameCenter& store, int32_t product_id, const std::string& receipt) {
  if (receipt.empty()) return {};
  // A verified receipt counts as done at once, unlike an empty one, which gives an empty handle. A
  // record that is there but unverified is sent again without being added twice.
  const IAPRecord* record = FindIAPRecord(store, product_id, receipt);
  if (record && record->verified) return CallHandle::Done();
  if (!record) {
    IAPRecord bought;
    bought.product_id = product_id;
    bought.receipt = receipt;
    // Stored and saved before the request, so that the receipt is on record even if no answer
    // comes. `record` isn't used after this point, as adding may move the records.
    store.iap_records.push_back(bought);
    store.SaveState();
  }
  const CallHandle call = store.Ask(
      {"addIAPRecord", kMembersOnly | kSession | kSignature | kChange | kAnyState},
      {{"product_id", product_id}, {"vender", 1}, kChecksum, {"receipt", receipt}},
      [=, &store](Answer& answer) { OnReceiptAnswered(store, product_id, receipt, answer); });
  if (!call) return {};
  call.Then([](const Reply& reply) {
    // This also covers failures after which the receipt is kept for another try. A session that is
    // over brings no message here.
    const bool has_failed = !reply.ok() && reply.state != Answer::kSessionOver;
    if (has_failed) PostServiceEvent(kAddIapRecordAnswered, 0, GetText(Text::PurchaseFailed));
  });
  return call;
}

}  // namespace quorli
