#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kit/base/value_text.h"

namespace quorli {

// Reads a price or a count from the stock service. Whatever is no such figure reads as 0, so that
// charts never compute with infinities.
template <typename T>
T ReadFigure(std::string_view text) {
  T figure = 0;
  ReadValue(text, figure);
  if constexpr (std::is_floating_point_v<T>) {
    constexpr T kLargest = std::is_same_v<T, float> ? 1e9 : 1e18;
    if (!(std::abs(figure) < kLargest)) return 0;
  }
  return figure;
}

// A price that couldn't be read is 0, and would pull a chart's scale down to it.
inline bool ArePrices(std::initializer_list<float> figures) {
  return std::ranges::min(figures) > 0;
}

// The non-empty pieces of a comma-separated text, which must outlive the list.
class SeparatedFloatList {
 public:
  explicit SeparatedFloatList(std::string_view text) {
    pieces_.reserve(10);
    while (!text.empty()) {
      const std::string_view piece = text.substr(0, text.find(','));
      if (!piece.empty()) pieces_.push_back(piece);
      text.remove_prefix(piece.size() + (piece.size() < text.size()));
    }
  }

  size_t size() const { return pieces_.size(); }
  float operator[](size_t index) const { return ReadFigure<float>(pieces_[index]); }
  int32_t GetInteger(size_t index) const { return ReadFigure<int32_t>(pieces_[index]); }
  std::string_view GetPiece(size_t index) const { return pieces_[index]; }

 private:
  std::vector<std::string_view> pieces_;
};

}  // namespace quorli
