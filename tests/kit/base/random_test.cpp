/*
 * Checks that a seed fixes the sequence RandomInt gives, that another seed gives a different one,
 * and that the numbers spread evenly from 0 to kRandomMax.
 */
#include "kit/base/random.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace quorli {
namespace {

std::vector<int> Numbers(uint32_t seed) {
  SeedRandom(seed);
  std::vector<int> numbers(200000);
  std::generate(numbers.begin(), numbers.end(), RandomInt);
  return numbers;
}

TEST(Random, ASeedGivesItsOwnNumbersOverTheWholeRange) {
  const std::vector<int> numbers = Numbers(5);
  EXPECT_EQ(numbers, Numbers(5));
  EXPECT_NE(numbers, Numbers(6));

  std::vector<int> tenths(10);
  for (const int number : numbers) {
    ASSERT_TRUE(number >= 0 && number <= kRandomMax);
    // Dividing by kRandomMax + 1 keeps the largest number in tenth 9.
    ++tenths[number * 10 / (kRandomMax + 1)];
  }
  for (const int count : tenths) EXPECT_NEAR(count, 20000, 1000);
}

}  // namespace
}  // namespace quorli
