/*
 * Binds text keys to the members of items, deliveries, fishing pools, redeemed codes and shop
 * purchases, one constexpr tuple for each record type. Most keys equal the member's name, but a
 * few differ, so the literal counts and not the name. A member without an entry has no key here
 * and keeps what other code gives it.
 */
#pragma once

#include <tuple>

#include "app/backend/records/item.h"
#include "app/backend/records/record_fields.h"

namespace quorli {

// Item::AfterRead looks up the key "init_value" by its own literal. If the key changed only here,
// a 0 that was sent would count as absent there and be replaced by value.
template <>
inline constexpr auto kFields<Item> = std::tuple{
    Field{"id", &Item::id, kSaved},
    Field{"name", &Item::name, kSaved},
    Field{"type", &Item::type, kSaved},
    Field{"sub_type", &Item::sub_type, kSaved},
    Field{"init_value", &Item::init_value, kSaved},
    Field{"value", &Item::value, kSaved},
    Field{"quantity", &Item::quantity, kSaved},
    Field{"unit", &Item::unit, kSaved},
    Field{"create_time", &Item::create_time, kSaved},
    Field{"expired_time", &Item::expired_time, kSaved},
    Field{"redeem_code", &Item::redeem_code, kSaved},
    Field{"redeem_desc", &Item::redeem_desc, kSaved},
    Field{"is_read", &Item::is_read, kSaved},
    OwnPicture{"image", kSaved},
};

// The identity is item_id, so a delivery is known by its item and has no id of its own.
template <>
inline constexpr auto kFields<ItemDelivery> = std::tuple{
    Field{"item_id", &ItemDelivery::item_id, kSaved},
    Field{"recipient", &ItemDelivery::recipient, kSaved},
    Field{"phone", &ItemDelivery::phone, kSaved},
    Field{"city", &ItemDelivery::city, kSaved},
    Field{"district", &ItemDelivery::district, kSaved},
    Field{"address", &ItemDelivery::address, kSaved},
    Field{"note", &ItemDelivery::note, kSaved},
    Field{"status", &ItemDelivery::status, kSaved},
};

// value is a whole number here, but a float in Item.
template <>
inline constexpr auto kFields<PoolPrize> = std::tuple{
    Field{"id", &PoolPrize::id, kSaved},
    Field{"name", &PoolPrize::name, kSaved},
    OwnPicture{"image", kSaved},
    Field{"sub_type", &PoolPrize::sub_type, kSaved},
    Field{"type", &PoolPrize::type, kSaved},
    Field{"value", &PoolPrize::value, kSaved},
};

// prizes holds records too, whose entries come from the table of PoolPrize above.
template <>
inline constexpr auto kFields<Pool> = std::tuple{
    Field{"id", &Pool::id, kSaved},
    Field{"seq", &Pool::seq, kSaved},
    Field{"strategy", &Pool::strategy, kSaved},
    Field{"name", &Pool::name, kSaved},
    Field{"text", &Pool::text, kSaved},
    Field{"scene_name", &Pool::scene_name, kSaved},
    Field{"fish_name", &Pool::fish_name, kSaved},
    Field{"music_name", &Pool::music_name, kSaved},
    Field{"start_time", &Pool::start_time, kSaved},
    Field{"end_time", &Pool::end_time, kSaved},
    Field{"status", &Pool::status, kSaved},
    Field{"prizes", &Pool::prizes, kSaved},
};

// state has no entry, and items is filled from the key "item_list".
template <>
inline constexpr auto kFields<RedeemResult> = std::tuple{
    Field{"code", &RedeemResult::code},
    Field{"coins", &RedeemResult::coins},
    Field{"rods", &RedeemResult::rods},
    Field{"exchange_start_time", &RedeemResult::exchange_start_time},
    Field{"exchange_end_time", &RedeemResult::exchange_end_time},
    Field{"item_list", &RedeemResult::items},
};

// The id stands under "app_id". What the shop says, from price_text to owned, has no entry; of
// these, AfterRead resets only ready.
template <>
inline constexpr auto kFields<IAP_Product> = std::tuple{
    Field{"app_id", &IAP_Product::id},
    Field{"product_type", &IAP_Product::product_type},
    Field{"product_amount", &IAP_Product::product_amount},
    Field{"apple_pid", &IAP_Product::apple_pid},
    Field{"google_pid", &IAP_Product::google_pid},
    Field{"name", &IAP_Product::name},
    Field{"description", &IAP_Product::description},
    Field{"icon_name", &IAP_Product::icon_name},
    Field{"pay_price", &IAP_Product::pay_price},
};

// product_id is a number while IAP_Product::id is text, so matching the two needs a conversion.
template <>
inline constexpr auto kFields<IAPRecord> = std::tuple{
    Field{"product_id", &IAPRecord::product_id, kSaved},
    Field{"receipt", &IAPRecord::receipt, kSaved},
    Field{"verified", &IAPRecord::verified, kSaved},
};

}  // namespace quorli
