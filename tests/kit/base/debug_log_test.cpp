/*
 * Checks that DebugLog passes a line uncut and without its time to the sink, and writes it to
 * stderr with the time in front.
 */
#include "kit/base/debug_log.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace quorli {
namespace {

TEST(DebugLog, HandsWholeLinesToTheSink) {
  std::vector<std::string> lines;
  SetDebugLogSink([&lines](std::string_view line) { lines.emplace_back(line); });
  const std::string long_text(5000, 'x');
  testing::internal::CaptureStderr();
  DebugLog("%s: %d", "錯誤", 7);
  DebugLog("%s", long_text.c_str());
  // The sink refers to the local lines, so it has to go before they do. The next line reaches
  // stderr alone.
  SetDebugLogSink(nullptr);
  DebugLog("after");
  const std::string output = testing::internal::GetCapturedStderr();
  EXPECT_THAT(lines, testing::ElementsAre("錯誤: 7", long_text));
  EXPECT_THAT(output, testing::MatchesRegex("[0-9:.]+ 錯誤: 7\n[0-9:.]+ x+\n[0-9:.]+ after\n"));
}

}  // namespace
}  // namespace quorli
