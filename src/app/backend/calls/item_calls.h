#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// What the user owns and can win.
CallHandle getItemList(GameCenter& store, bool only_when_due);
// One, or all of the type for an empty id.
CallHandle readItems(GameCenter& store, ItemType type, const std::string& item_id);
// For the item's value when the price is 0.
CallHandle sellItem(GameCenter& store, const Item& item, int32_t quantity, float price);
CallHandle buyItem(GameCenter& store, const Item& item);
CallHandle removeItem(GameCenter& store, const Item& item);
CallHandle getPoolList(GameCenter& store, bool only_when_due);
CallHandle drawPrize(GameCenter& store, const Pool& pool);
// Only looks what the code would give unless `redeem` is set.
CallHandle redeemCode(GameCenter& store, const std::string& code, bool redeem);
// With `test`, only asks for the price. The room is where the others are to see it.
CallHandle buyOneTimeUseEmoji(GameCenter& store, int32_t emoji_id, bool test,
                              const std::string& room_id = "");
CallHandle buyNimbraMedia(GameCenter& store, int32_t coins, const std::string& media_id);
CallHandle getItemDeliveryList(GameCenter& store);
CallHandle setItemDelivery(GameCenter& store, const ItemDelivery& delivery);

}  // namespace quorli
