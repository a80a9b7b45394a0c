#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace quorli {

// A stock or an index of the local market. All of them are invented.
struct Listing {
  bool is_index() const { return !topic.empty(); }

  std::string_view code;
  std::string_view name;
  std::string_view industry;
  double price;                 // the level around which it moves over the years
  double volatility;            // at most 0.013, which keeps each day within the limits
  int32_t volume;               // lots of an ordinary day
  std::string_view topic = {};  // an index's destination on the feed
};

std::span<const Listing> GetListings();
// Returns null for an unknown code.
const Listing* FindListing(std::string_view code);

}  // namespace quorli
