#include <gtest/gtest.h>

#include <cstdlib>

// Days and hours in the tests are those of the people who use the program, wherever it is tested.
int main(int count, char** arguments) {
  setenv("TZ", "UTC-8", 1);
  testing::InitGoogleTest(&count, arguments);
  return RUN_ALL_TESTS();
}
