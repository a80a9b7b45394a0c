#pragma once

#include <cstdint>

namespace quorli {

// The number of a text that takes this many arguments. The build makes a constant in namespace Text
// for each row of assets/texts/strings/<feature>.txt, in the header "texts/<feature>.h".
template <int kArguments>
struct TextId {
  // A text without arguments can be passed around as its number.
  constexpr operator int32_t() const
    requires(kArguments == 0)
  {
    return number;
  }

  int32_t number;
};

}  // namespace quorli
