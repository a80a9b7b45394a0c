/*
 * Checks that FoldForSearch makes width, case, variant characters and outer blanks irrelevant to a
 * comparison.
 */
#include "kit/base/search_text.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

TEST(SearchText, IsFoundHoweverItIsTyped) {
  for (const auto& [typed, compared] : {std::pair("　ＡＢｚ～！　臺北Ｑ ", "abz~! 台北q"),
                                        {"Café，薑餅😀", "café,薑餅😀"},
                                        {" 　\n", ""}}) {
    EXPECT_EQ(FoldForSearch(typed), compared);
  }
  // Two of a letter's three bytes are malformed UTF-8, which comes back unchanged.
  const std::string_view cut_off = std::string_view("ａ").substr(0, 2);
  EXPECT_EQ(FoldForSearch(cut_off), cut_off);
}

}  // namespace
}  // namespace quorli
