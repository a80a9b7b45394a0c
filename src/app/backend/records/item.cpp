/*
 * Instantiates the record code for items, pools and purchases.
 */
#include "app/backend/records/item.h"

#include "app/backend/records/item_fields.h"
#include "app/backend/records/record_io.h"

namespace quorli {

template class Record<Item, ImageData>;
template class Record<ItemDelivery>;
template class Record<PoolPrize, ImageData>;
template class Record<Pool>;
template class Record<RedeemResult>;
template class Record<IAP_Product>;
template class Record<IAPRecord, PlainValue>;

// Without the key, a value of 12.5 also becomes init_value; a 0 that was sent stays 0.
void Item::AfterRead(const DocNode& node) {
  if (init_value == 0 && !node.Find("init_value")) init_value = value;
}

}  // namespace quorli
