#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "server/call.h"

namespace quorli {

// Who has paid for what. Only the functions of this folder change that.

// Refuses what the work's asker couldn't use, or needn't buy. "id" is that of a channel or class.
void RequireOffer(Work& work, const std::string& id);

// What somebody orders at once: a subscription, a ticket, or both.
struct Order {
  std::string channel = {};
  int64_t channel_price = 0;
  std::string schedule = {};
  int64_t schedule_price = 0;
};
struct Purchase {
  std::string subscription = {};
  std::string ticket = {};
  std::string page = {};  // where it is paid; empty when it costs nothing, and is theirs at once
};
// In the name of the work's asker, for whom it takes the place of earlier orders.
Purchase PlaceOrder(Work& work, const Order& order);

// Makes the payment's buyer the work's asker. Returns whether the order could be made again now.
bool ReopenPayment(Work& work, const std::string& token);
// Whether the payment was for a class that has become free: its buyer has a place there.
bool HasBecomeFree(Work& work, const std::string& token);
// Completes or cancels a payment. Returns the status that the payment page ends with.
int FinishPayment(Work& work, const std::string& token, bool is_paid);

// What somebody has bought in another app opens here. It opens each channel or class once, for one
// person: its days never begin anew.
struct OtherPurchase {
  std::string app;
  std::string account;
  std::string product;
};
std::string OpenChannelWith(Work& work, const OtherPurchase& purchase, const std::string& channel);
std::string OpenClassWith(Work& work, const OtherPurchase& purchase, const std::string& schedule);

// Subscriptions that renew themselves go on while nobody looks. Before one is shown, this adds the
// months that have begun since. "id" is that of a person or channel.
void AddBegunMonths(Work& work, const std::string& id);
// Returns false when the asker has no such subscription.
bool CancelSubscription(Work& work, const std::string& subscription);
// Ends the renewal of a subscription, if there is one, and says why. What was paid for stays usable
// until its time is over.
void EndRenewal(Work& work, const std::string& channel, const std::string& uid,
                const std::string& reason);
// Somebody is no longer in a channel: orders that aren't paid and the renewal of a subscription
// end. Whoever was removed has no places in its free classes until they are let in again: these
// tickets of 0 are as if unpaid.
void EndOrders(Work& work, const std::string& channel, const std::string& uid);
void RestorePlaces(Work& work, const std::string& channel, const std::string& uid);

// What a community costs from now on. Whoever has paid keeps what they have.
void SetPrice(Work& work, const std::string& channel, int64_t price, PayType pay_type);
// A class has become free: its open orders become places, or end when another app sells it.
void GiveOrderedPlaces(Work& work, const std::string& schedule);
// A class is about to become a recording, for which the days of its tickets begin now.
void StartTicketDays(Work& work, const std::string& schedule);

}  // namespace quorli
