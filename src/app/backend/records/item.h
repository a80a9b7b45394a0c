#pragma once

#include <cstdint>
#include <ctime>
#include <string>

#include "app/backend/records/content.h"
#include "app/backend/records/record.h"

namespace quorli {

enum class ItemType : int32_t {
  kGoods = 0,  // a coupon or a prize
  kStock = 1,
};

// Something that the user owns.
class Item : public Record<Item, ImageData> {
 public:
  const std::string& identity() const { return id; }

  void AfterRead(const DocNode& node);

  std::string id;
  std::string name;
  ItemType type = ItemType::kGoods;
  std::string sub_type;  // of a stock, its code
  float init_value = 0;  // what a share has cost
  float value = 0;
  int32_t quantity = 1;
  std::string unit;
  std::tm create_time{};
  std::tm expired_time{};
  std::string redeem_code;
  std::string redeem_desc;
  bool is_read = false;
};

enum class DeliveryStatus : int32_t { kOpen = 0 };  // while it may still be changed

// Where an item is to be sent.
class ItemDelivery : public Record<ItemDelivery> {
 public:
  const std::string& identity() const { return item_id; }

  std::string item_id;
  std::string recipient;
  std::string phone;
  std::string city;
  std::string district;
  std::string address;
  std::string note;
  DeliveryStatus status = DeliveryStatus::kOpen;
};

// What can be caught in a fishing pool.
class PoolPrize : public Record<PoolPrize, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string name;
  std::string sub_type;
  ItemType type = ItemType::kGoods;
  int32_t value = 0;
};

class Pool : public Record<Pool> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  int32_t seq = 0;
  int32_t strategy = 0;
  std::string name;
  std::string text;
  std::string scene_name;
  std::string fish_name;
  std::string music_name;
  std::tm start_time{};
  std::tm end_time{};
  int32_t status = 0;  // 0 has no scene
  GCArray<PoolPrize> prizes;
};

// The rewards of a redeemed code. Its fields but for the state stand in the answer's "event".
class RedeemResult : public Record<RedeemResult> {
 public:
  std::string code;
  int32_t state = 0;
  int32_t coins = 0;
  int32_t rods = 0;
  std::string exchange_start_time;
  std::string exchange_end_time;
  GCArray<Item> items;
};

// What is sold in another company's shop.
class IAP_Product : public Record<IAP_Product> {
 public:
  static constexpr int32_t kCoins = 1;
  static constexpr int32_t kGoods = 2;

  const std::string& identity() const { return id; }

  // The shop has to be asked for it again.
  void AfterRead(const DocNode&) { ready = false; }

  std::string id;  // a small decimal number
  int32_t product_type = kCoins;
  int32_t product_amount = 0;
  std::string apple_pid;  // how the shops know it
  std::string google_pid;
  std::string name;
  std::string description;
  std::string icon_name;
  float pay_price = 0;

  // What the shop says.
  std::string price_text;
  std::string receipt;
  bool ready = false;
  bool purchasing = false;
  bool owned = false;
};

// A purchase in another company's shop, kept until the server has taken its receipt.
class IAPRecord : public Record<IAPRecord, PlainValue> {
 public:
  int32_t product_id = 0;
  std::string receipt;
  bool verified = false;
};

}  // namespace quorli
