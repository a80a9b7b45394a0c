#pragma once

#include <cstdint>

namespace quorli {

// Milliseconds since some moment before the program's start; never goes back. All times of frames
// and animations come from here.
int64_t ClockMilliseconds();

// Seconds of the same clock, for measuring frames.
double ClockSeconds();

// Until somebody who is pressing or writing sees that something else is there now.
inline constexpr int64_t kMillisecondsToNotice = 500;

// Lets a test go on as if so much time had passed.
void SkipTimeForTest(int64_t milliseconds);

// Lets a test drive the clock by hand: it stands at this value until it is set again or released.
void SetClockForTest(int64_t milliseconds);
void ReleaseClockForTest();

}  // namespace quorli
