/*
 * Asks the server about channel subscriptions and shop purchases, and keeps what the answers bring
 * in the GameCenter passed in. A call that has nothing to ask, such as subscribing to a channel
 * twice, returns an empty CallHandle. Products should be fetched before a receipt is sent, since
 * the message about a purchase is made from the known ones.
 */
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Subscriptions to channels.
CallHandle getSubscribeList(GameCenter& store, bool only_when_due);
CallHandle addSubscription(GameCenter& store, Channel& channel, const std::string& discount_code,
                           bool use_combo);
CallHandle add3rdPartySubscription(GameCenter& store, Channel& channel, const std::string& account,
                                   const std::string& password);
CallHandle recoverSubscription(GameCenter& store, Channel& channel);
CallHandle cancelSubscription(GameCenter& store, const std::string& subscription_id,
                              const std::string& reason);
CallHandle getSubscribeSummaryList(GameCenter& store, const std::string& channel_id,
                                   const std::vector<int32_t>& types, SummaryGroup group,
                                   const std::tm& start, const std::tm& end);

// Purchases in another company's shop. A receipt is kept until the server has taken it.
CallHandle getIAPList(GameCenter& store);
CallHandle addIAPRecord(GameCenter& store, int32_t product_id, const std::string& receipt);

}  // namespace quorli
