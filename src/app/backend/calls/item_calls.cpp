// What the user owns, wins and buys with coins.

#include "app/backend/game_center.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getItemList(bool only_when_due) {
  if (only_when_due && items.IsFresh()) return {};
  return Fill(items, {"getItemList", kMember, kItemListAnswered}, {}, [this](Answer& answer) {
    items.MergeFromNode(answer.node, "list", /*keep=*/false);
    SortLatestFirst(items, &Item::create_time);
  });
}

CallHandle GameCenter::readItems(ItemType type, const std::string& item_id) {
  return Ask({"readItems", kMember, kReadItemsAnswered}, {{"type", type}, {"item_sn", item_id}},
             [=, this](Answer&) {
               items.MarkChanged();
               for (const RefPtr<Item>& item : items) {
                 const bool is_meant = item_id.empty() || item->id == item_id;
                 if (item->type == type && is_meant) item->is_read = true;
               }
             });
}

CallHandle GameCenter::sellItem(const Item& item, int32_t quantity, float price) {
  if (quantity < 1) return {};
  const auto count = [this, id = item.id] {
    const RefPtr<Item> known = items.FindById(id);
    return known ? known->quantity : 0;
  };
  const auto find = [=, left = count() - quantity] { return count() == left ? "sold" : ""; };
  return attempts_.Make(
      "", {"sale " + item.id, [this] { return getItemList(/*only_when_due=*/false); }, find},
      [=, this](const std::string& sold) {
        if (!sold.empty()) return getUserData("");  // the coins
        return Ask({"sellItem", kMember | kBusy, kSellItemAnswered, user.coins},
                   {{"item_sn", item.id},
                    {"quantity", quantity},
                    {"ref_price", price > 0 ? price : item.value, /*decimals=*/2}},
                   [this](Answer& answer) {
                     answer.data = user.coins;
                     TakeWealth(answer.node);
                     const DocNode* node = answer.node.Find("item");
                     if (!node) return;
                     items.MarkChanged();
                     Item sold;
                     sold.ReadNode(*node);
                     if (sold.quantity == 0) {
                       items.RemoveById(sold.id);
                     } else if (const RefPtr<Item> known = items.FindById(sold.id)) {
                       known->ReadNode(*node);
                     }
                   });
      });
}

CallHandle GameCenter::buyItem(const Item& item) {
  const auto is_same = [type = item.type, name = item.name](const Item& other) {
    return other.type == type && other.name == name;
  };
  return attempts_.Make(
      "",
      {"purchase of " + item.name, [this] { return getItemList(/*only_when_due=*/false); },
       FindNew(items, is_same)},
      [=, this](const std::string& bought) {
        if (!bought.empty()) return getUserData("");  // the coins
        return Ask({"buyItem", kMember | kBusy, kBuyItemAnswered},
                   {{"type", item.type},
                    {"sub_type", item.sub_type},
                    {"quantity", item.quantity},
                    {"price", item.value},
                    {"ref_name", item.name},
                    {"ref_unit", item.unit},
                    {"ref_image", item.image_path}},
                   [this](Answer& answer) {
                     answer.node.ReadField("coins", user.coins);
                     items.MarkChanged();
                     items.MergeFromNode(answer.node, "item", /*keep=*/true);
                   });
      });
}

CallHandle GameCenter::removeItem(const Item& item) {
  return Ask({"removeItem", kMember | kBusy, kRemoveItemAnswered}, {{"item_sn", item.id}},
             [this](Answer& answer) { items.RemoveById(answer.Sent("item_sn")); });
}

// All screens that show coins or rods hear of it.
void GameCenter::TakeWealth(const DocNode& answer) {
  const bool has_coins = answer.ReadField("coins", user.coins);
  const bool has_rods = answer.ReadField("rods", user.rods);
  if (has_coins || has_rods) PostEvent(kUserDataChanged);
}

CallHandle GameCenter::getPoolList(bool only_when_due) {
  if (only_when_due && pools.IsFresh()) return {};
  return Fill(pools, {"getPoolList", kMembersOnly, kPoolListAnswered}, {}, [this](Answer& answer) {
    pools.MergeFromNode(answer.node, "list", /*keep=*/false);
    pools.Sort([](const Pool& a, const Pool& b) { return a.seq < b.seq; });
  });
}

// Without the spinner: the cast is played meanwhile.
CallHandle GameCenter::drawPrize(const Pool& pool) {
  return Ask({"drawPrize", kMember, kDrawPrizeAnswered}, {{"pool_sn", pool.id}},
             [this](Answer& answer) {
               if (const DocNode* node = answer.node.Find("item")) {
                 const auto prize = MakeRef<Item>();
                 prize->ReadNode(*node);
                 answer.data = prize;
               }
               TakeWealth(answer.node);
             });
}

CallHandle GameCenter::redeemCode(const std::string& code, bool redeem) {
  if (code.empty()) return {};
  return Ask({"redeemCode", kMember | kBusy | kAnyState, kRedeemCodeAnswered},
             {{"code", code}, {"redeem", redeem}}, [=, this](Answer& answer) {
               RedeemResult result;
               if (const DocNode* event = answer.node.Find("event")) result.ReadNode(*event);
               result.code = code;
               result.state = answer.state;
               if (redeem) FollowRedemption(result);
               answer.data = result;
             });
}

void GameCenter::FollowRedemption(const RedeemResult& result) {
  constexpr int kAlreadyRedeemed = 3;
  if (result.state == Answer::kDone) {
    user.coins += result.coins;
    user.rods += result.rods;
    PostEvent(kUserDataChanged);
    if (!result.items.empty()) items.MakeDue();
  } else if (result.state != kAlreadyRedeemed) {
    return;
  }
  for (const RefPtr<Notification>& notification : notifications.Snapshot()) {
    if (notification->redeem_code == result.code) {
      setNotificationStatus(notification.get(), NotificationStatus::kRemoved);
    }
  }
}

CallHandle GameCenter::buyOneTimeUseEmoji(int32_t emoji_id, bool test) {
  const auto ask = [=, this] {
    return Ask({"buyOneTimeUseEmoji", kSigned | kAnyState | (test ? kPlain : kBusy),
                kBuyOneTimeUseEmojiAnswered, 0},
               {{"emoji_id", emoji_id}, {"test", test}}, [this](Answer& answer) {
                 answer.node.ReadField("price", one_time_emoji_price);
                 answer.node.ReadField("coins", user.coins);
                 int32_t bought = 0;
                 answer.node.ReadField("emoji_id", bought);
                 answer.data = bought;
               });
  };
  if (test) return ask();
  const auto find = [this, coins = user.coins] {
    const int32_t paid = coins - user.coins;
    return paid > 0 && paid == one_time_emoji_price ? "bought" : "";
  };
  return attempts_.Make(
      "", {"emoji", [this] { return getUserData(""); }, find},
      [=](const std::string& bought) { return bought.empty() ? ask() : CallHandle::Done(); });
}

CallHandle GameCenter::buyNimbraMedia(int32_t coins, const std::string& media_id) {
  const auto find = [=, this] {
    const RefPtr<NimbraMedia> known = media.FindById(media_id);
    return known && known->is_unlock ? media_id : "";
  };
  const auto fetch = [this] {
    return queryMultiMediaList(media.subject, 1, static_cast<int32_t>(media.size()));
  };
  return attempts_.Make("", {"media " + media_id, fetch, find}, [=, this](const std::string& id) {
    if (!id.empty()) return CallHandle::Done();
    return Ask({"buyNimbraMedia", kMember | kBusy, kBuyNimbraMediaAnswered},
               {{"media_id", media_id}, {"coins", coins}}, [=, this](Answer&) {
                 const RefPtr<NimbraMedia> bought = media.FindById(media_id);
                 if (bought) bought->is_unlock = true;
               });
  });
}

CallHandle GameCenter::getItemDeliveryList() {
  return Fill(item_deliveries, {"getItemDeliveryList", kMember, kItemDeliveryListAnswered}, {},
              [this](Answer& answer) {
                item_deliveries.MergeFromNode(answer.node, "list", /*keep=*/false);
              });
}

CallHandle GameCenter::setItemDelivery(const ItemDelivery& delivery) {
  return Ask({"setItemDelivery", kMember | kBusy, kSetItemDeliveryAnswered},
             {{"item_id", delivery.item_id},
              {"recipient", delivery.recipient},
              {"phone", delivery.phone},
              {"city", delivery.city},
              {"district", delivery.district},
              {"address", delivery.address},
              {"note", delivery.note}},
             [this](Answer& answer) {
               item_deliveries.MergeFromNode(answer.node, "info", /*keep=*/true);
             });
}

}  // namespace quorli
