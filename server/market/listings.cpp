/*
 * Holds the fixed table of the market's listings and finds them by code. Both functions hand out
 * static data, which stays valid as long as the program runs.
 */
#include "server/market/listings.h"

#include <algorithm>

namespace quorli {
namespace {

// The code seeds the noise behind the prices, so a changed code gives a listing another price
// history. A topic is what makes a row an index.
constexpr Listing kListings[] = {
    {"1001", "禾曜電子", "電子零組件", 72, 0.013, 130'000},
    {"1001A", "禾曜電子甲特", "電子零組件", 11, 0.009, 60'000},
    {"1002", "青嶼航運", "航運", 31, 0.013, 210'000},
    {"1003", "暖穗食品", "食品", 66, 0.006, 70'000},
    {"1004", "澄湖光學", "光電", 1350, 0.011, 65'000},
    {"1005", "晴巒能源", "綠能", 118, 0.012, 90'000},
    {"1006", "松風紙業", "造紙", 8.2, 0.008, 110'000},
    {"1007", "星渚半導體", "半導體", 390, 0.012, 160'000},
    {"1008", "小滿生技", "生技醫療", 84, 0.013, 75'000},
    {"1009", "雲岬網路", "資訊服務", 240, 0.011, 68'000},
    {"1010", "厚土建設", "建材營造", 24, 0.007, 85'000},
    {"1011", "燈塔嶼金控", "金融", 36, 0.005, 240'000},
    {"1012", "慢遊觀光", "觀光", 43, 0.010, 62'000},
    {"001002", "群島五十", "指數型基金", 220, 0.009, 120'000},
    {"IDX1", "群島指數", "", 12'600, 0.007, 5'200'000, "/topic/index.1"},
    {"IDX101", "新芽指數", "", 310, 0.009, 900'000, "/topic/index.101"},
};

}  // namespace

std::span<const Listing> GetListings() { return kListings; }

const Listing* FindListing(std::string_view code) {
  // Codes must match exactly: "1001" and "1001A" are two listings.
  const auto found = std::ranges::find(kListings, code, &Listing::code);
  return found == std::end(kListings) ? nullptr : found;
}

}  // namespace quorli
