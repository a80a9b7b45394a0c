/*
 * Checks how single values are written as text and read back. Writing appends to one string, while
 * reading takes a value off the front and returns the rest, so that calls can be nested to read a
 * sequence. The cases pin down what happens to both the value and the rest when the input is
 * empty, out of range or no number, and float output is compared with that of printf.
 */
#include "kit/base/value_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <random>

namespace quorli {
namespace {

enum class Fruit { kApple, kPear };

TEST(ValueText, ValuesOfOneTextAreSeparatedByABlank) {
  std::string text;
  // A blank goes in only between values: the finished text has none at either end.
  AppendValue(text, -5);
  AppendValue(text, 4294967295u);
  AppendValue(text, true);
  AppendValue(text, 0.1f);
  AppendValue(text, Vector2<float>{1.5f, -2});
  AppendValue(text, Fruit::kPear);
  EXPECT_EQ(text, "-5 4294967295 1 0.1 1.5 -2 1");

  int32_t number = 0;
  uint32_t natural = 0;
  bool flag = false;
  float fraction = 0;
  Vector2<float> vector;
  Fruit fruit = Fruit::kApple;
  std::string_view rest = ReadValue(text, number);
  EXPECT_EQ(rest, " 4294967295 1 0.1 1.5 -2 1");
  // The innermost call runs first, so values are read in the order they were written. The text
  // carries no types, and a changed order would misread it.
  rest = ReadValue(ReadValue(ReadValue(rest, natural), flag), fraction);
  EXPECT_EQ(ReadValue(ReadValue(rest, vector), fruit), "");
  EXPECT_EQ(number, -5);
  EXPECT_EQ(natural, 4294967295u);
  EXPECT_TRUE(flag);
  EXPECT_EQ(fraction, 0.1f);
  EXPECT_EQ(vector, (Vector2<float>{1.5f, -2}));
  EXPECT_EQ(fruit, Fruit::kPear);
}

TEST(ValueText, FloatsAreWrittenLikePrintfWritesThem) {
  std::mt19937 random(1);
  // Many of these lie where %g changes its form: below 1e-4 and from 1e6 it uses an exponent.
  // Rounding to six digits can cross that border, as 999999.5 becomes 1e+06.
  std::vector<float> values = {
      0,       -0.0f,    0.5f,   100,  1 / 3.0f, 1234567, 1e-5f, 1e6f,   1e-4f,    999999, 999999.5,
      1000000, -1000000, 123456, 0.1f, 16777216, -42,     3e38f, 1e-45f, 99999.95, -2.5f,  1e5f};
  for (int i = 0; i < 20000; ++i) {
    // Raw bits reach tiny and huge exponents alike; infinities and NaN are dropped below. The
    // fixed seed repeats the same values on each run.
    const uint32_t bits = random();
    float value;
    std::memcpy(&value, &bits, sizeof(value));
    if (std::isfinite(value)) values.push_back(value);
    // Adds everyday numbers with up to two decimals, between -21474.83 and 21474.83.
    values.push_back(static_cast<int32_t>(bits) / 1000 / 100.0f);
  }
  for (const float value : values) {
    char expected[32];
    std::snprintf(expected, sizeof(expected), "%g", value);
    ASSERT_EQ(ValueText(value), expected);
  }
}

// The value starts as 77, so a value left alone can be told from one set to 0.
template <typename T>
void ExpectRead(std::string_view text, T expected, std::string_view expected_rest, T before = 77) {
  T value = before;
  EXPECT_EQ(ReadValue(text, value), expected_rest) << text;
  EXPECT_EQ(value, expected) << text;
}

TEST(ValueText, ReadsTheLongestNumberAtTheStart) {
  // Blank text keeps the old value. Text that starts with no number gives 0 and uses up all the
  // rest.
  ExpectRead<int32_t>("", 77, "");
  ExpectRead<int32_t>(" \t\r\n", 77, "");
  ExpectRead<int32_t>("\n +12px", 12, "px");
  ExpectRead<int32_t>("12.5", 12, ".5");
  ExpectRead<int32_t>("px", 0, "");
  ExpectRead<int32_t>("+-3", 0, "");
  ExpectRead<int32_t>("- 3", 0, "");
  // Too large a number is clamped, yet all its digits are consumed.
  ExpectRead<int32_t>("3000000000 1", std::numeric_limits<int32_t>::max(), " 1");
  ExpectRead<int32_t>("-3000000000", std::numeric_limits<int32_t>::min(), "");
  ExpectRead<int64_t>("-3000000000", -3000000000, "");
  ExpectRead<uint32_t>("4294967295", 4294967295u, "");
  ExpectRead<uint32_t>("-1", 0, "");

  ExpectRead<float>("", 77, "");
  ExpectRead<float>("1e+06 2", 1e6f, " 2");
  ExpectRead<float>("-.5em", -.5f, "em");
  ExpectRead<float>("7.", 7, "");
  ExpectRead<float>("1,5", 1, ",5");
  ExpectRead<double>("1715000000.25", 1715000000.25, "");
}

TEST(ValueText, NeverReadsWhatIsNoFiniteNumber) {
  for (const char* text :
       {"inf", "-inf", "nan", "infinity", "1e999", "-1e999", "1e-999", ".", "-"}) {
    // Unlike whole numbers, 1e999 isn't clamped to the largest value but becomes 0.
    ExpectRead<float>(text, 0, "");
    ExpectRead<double>(text, 0, "");
  }
}

TEST(ValueText, FlagsAreNumbers) {
  const struct {
    std::string_view text;
    bool before, flag;
    std::string_view rest;
  } kCases[] = {
      {"1 0", false, true, " 0"}, {"0 1", true, false, " 1"}, {"7 1", false, true, ""},
      {"-1", false, true, ""},    {"true", true, false, ""},  {"", true, true, ""},
      {" ", false, false, ""},
  };
  for (const auto& test : kCases) ExpectRead<bool>(test.text, test.flag, test.rest, test.before);
}

TEST(ValueText, EmptyTextsLeaveADateAlone) {
  std::tm date = {};
  EXPECT_EQ(ReadValue("2024/05/06 07:08:09 5", date), " 5");
  EXPECT_EQ(ReadValue(" ", date), "");
  // The blank text read just before has changed nothing, and writing drops the leading zeros.
  EXPECT_EQ(ValueText(date), "2024/5/6 7:8:9");
}

}  // namespace
}  // namespace quorli
