// What the user owns, wins and buys with coins.

#include "app/backend/calls/item_calls.h"

#include "app/backend/calls/notification_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

// All screens that show coins or rods hear of it.
void TakeWealth(GameCenter& store, const DocNode& answer) {
  const bool has_coins = answer.ReadField("coins", store.user.coins);
  const bool has_rods = answer.ReadField("rods", store.user.rods);
  if (has_coins || has_rods) PostServiceEvent(kUserDataChanged);
}

void FollowRedemption(GameCenter& store, const RedeemResult& result) {
  constexpr int kAlreadyRedeemed = 3;
  if (result.state == Answer::kDone) {
    store.user.coins += result.coins;
    store.user.rods += result.rods;
    PostServiceEvent(kUserDataChanged);
    if (!result.items.empty()) store.items.MakeDue();
  } else if (result.state != kAlreadyRedeemed) {
    return;
  }
  for (const RefPtr<Notification>& notification : store.notifications.Snapshot()) {
    if (notification->redeem_code == result.code) {
      setNotificationStatus(store, notification.get(), NotificationStatus::kRemoved);
    }
  }
}

}  // namespace

CallHandle getItemList(GameCenter& store, bool only_when_due) {
  if (only_when_due && store.items.IsFresh()) return {};
  return store.Fill(store.items, {"getItemList", kMember, kItemListAnswered}, {},
                    [&store](Answer& answer) {
                      store.items.MergeFromNode(answer.node, "list", /*keep=*/false);
                      SortLatestFirst(store.items, &Item::create_time);
                    });
}

CallHandle readItems(GameCenter& store, ItemType type, const std::string& item_id) {
  return store.Ask({"readItems", kMember | kOnce, kReadItemsAnswered},
                   {{"type", type}, {"item_sn", item_id}}, [=, &store](Answer&) {
                     store.items.MarkChanged();
                     for (const RefPtr<Item>& item : store.items) {
                       const bool is_meant = item_id.empty() || item->id == item_id;
                       if (item->type == type && is_meant) item->is_read = true;
                     }
                   });
}

CallHandle sellItem(GameCenter& store, const Item& item, int32_t quantity, float price) {
  if (quantity < 1) return {};
  return store.Ask({"sellItem", kMember | kChange, kSellItemAnswered, store.user.coins},
                   {{"item_sn", item.id},
                    {"quantity", quantity},
                    ApiParam::Price("ref_price", price > 0 ? price : item.value, /*decimals=*/2)},
                   [&store](Answer& answer) {
                     // Other programs of the user's may have earned or spent some meanwhile.
                     int32_t former_coins = store.user.coins;
                     answer.node.ReadField("former_coins", former_coins);
                     answer.data = former_coins;
                     TakeWealth(store, answer.node);
                     const DocNode* node = answer.node.Find("item");
                     if (!node) return;
                     store.items.MarkChanged();
                     Item sold;
                     sold.ReadNode(*node);
                     if (sold.quantity == 0) {
                       store.items.RemoveById(sold.id);
                     } else if (const RefPtr<Item> known = store.items.FindById(sold.id)) {
                       known->ReadNode(*node);
                     }
                   });
}

CallHandle buyItem(GameCenter& store, const Item& item) {
  return store.Ask({"buyItem", kMember | kChange, kBuyItemAnswered},
                   {{"type", item.type},
                    {"sub_type", item.sub_type},
                    {"quantity", item.quantity},
                    ApiParam::Price("price", item.value),
                    {"ref_name", item.name},
                    {"ref_unit", item.unit},
                    {"ref_image", item.image_path}},
                   [&store](Answer& answer) {
                     TakeWealth(store, answer.node);
                     store.items.MarkChanged();
                     store.items.MergeFromNode(answer.node, "item", /*keep=*/true);
                   });
}

CallHandle removeItem(GameCenter& store, const Item& item) {
  return store.Ask({"removeItem", kMember | kChange, kRemoveItemAnswered}, {{"item_sn", item.id}},
                   [&store](Answer& answer) { store.items.RemoveById(answer.Sent("item_sn")); });
}

CallHandle getPoolList(GameCenter& store, bool only_when_due) {
  if (only_when_due && store.pools.IsFresh()) return {};
  return store.Fill(store.pools, {"getPoolList", kMembersOnly, kPoolListAnswered}, {},
                    [&store](Answer& answer) {
                      store.pools.MergeFromNode(answer.node, "list", /*keep=*/false);
                      store.pools.Sort([](const Pool& a, const Pool& b) { return a.seq < b.seq; });
                    });
}

// No spinner: the cast is played meanwhile. Each call has a key of its own, since casting again
// draws another prize.
CallHandle drawPrize(GameCenter& store, const Pool& pool) {
  return store.Ask({"drawPrize", kMember | kOnce | kAwaited, kDrawPrizeAnswered, {}, MakeCallKey()},
                   {{"pool_sn", pool.id}}, [&store](Answer& answer) {
                     if (const DocNode* node = answer.node.Find("item")) {
                       const auto prize = MakeRef<Item>();
                       prize->ReadNode(*node);
                       answer.data = prize;
                     }
                     TakeWealth(store, answer.node);
                   });
}

CallHandle redeemCode(GameCenter& store, const std::string& code, bool redeem) {
  if (code.empty()) return {};
  return store.Ask(
      {"redeemCode", kMember | kAnyState | (redeem ? kChange : kBusy), kRedeemCodeAnswered},
      {{"code", code}, {"redeem", redeem}}, [=, &store](Answer& answer) {
        RedeemResult result;
        if (const DocNode* event = answer.node.Find("event")) result.ReadNode(*event);
        result.code = code;
        result.state = answer.state;
        if (redeem) FollowRedemption(store, result);
        answer.data = result;
      });
}

CallHandle buyOneTimeUseEmoji(GameCenter& store, int32_t emoji_id, bool test,
                              const std::string& room_id) {
  return store.Ask({"buyOneTimeUseEmoji", kSigned | kAnyState | (test ? kPlain : kChange),
                    kBuyOneTimeUseEmojiAnswered, 0},
                   {{"emoji_id", emoji_id}, {"test", test}, ApiParam::IfAny("session_sn", room_id)},
                   [&store](Answer& answer) {
                     answer.node.ReadField("price", store.one_time_emoji_price);
                     answer.node.ReadField("coins", store.user.coins);
                     int32_t bought = 0;
                     answer.node.ReadField("emoji_id", bought);
                     answer.data = bought;
                   });
}

CallHandle buyNimbraMedia(GameCenter& store, int32_t coins, const std::string& media_id) {
  return store.Ask({"buyNimbraMedia", kMember | kChange, kBuyNimbraMediaAnswered},
                   {{"media_id", media_id}, {"coins", coins}}, [=, &store](Answer& answer) {
                     TakeWealth(store, answer.node);
                     const RefPtr<NimbraMedia> bought = store.media.FindById(media_id);
                     if (bought) bought->is_unlock = true;
                   });
}

CallHandle getItemDeliveryList(GameCenter& store) {
  return store.Fill(store.item_deliveries,
                    {"getItemDeliveryList", kMember, kItemDeliveryListAnswered}, {},
                    [&store](Answer& answer) {
                      store.item_deliveries.MergeFromNode(answer.node, "list", /*keep=*/false);
                    });
}

CallHandle setItemDelivery(GameCenter& store, const ItemDelivery& delivery) {
  return store.Ask({"setItemDelivery", kMember | kChange, kSetItemDeliveryAnswered},
                   {{"item_id", delivery.item_id},
                    {"recipient", delivery.recipient},
                    {"phone", delivery.phone},
                    {"city", delivery.city},
                    {"district", delivery.district},
                    {"address", delivery.address},
                    {"note", delivery.note}},
                   [&store](Answer& answer) {
                     store.item_deliveries.MergeFromNode(answer.node, "info", /*keep=*/true);
                   });
}

}  // namespace quorli
