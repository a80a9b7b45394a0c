/*
 * Checks three groups of small helpers: the tests for emails, phone numbers, passwords and numbers
 * with a check digit, the wording of dates, and the recognition of video links. The first group
 * needs no setup. The dates take their words from the shared string table, which a fixture fills
 * and empties again, and the links depend on a rewritten server address and an environment
 * variable.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "app/backend/date_text.h"
#include "app/backend/identity_checks.h"
#include "app/backend/video_link.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

TEST(IdentityChecksTest, Emails) {
  for (const char* good : {"a@b.co", "a+b.c-d_e@x-y.com.tw", "A1@b.c3.org",
                           "first.last+tag@example.com", "me@mail.my-company.com"}) {
    EXPECT_TRUE(IsValidEmail(good)) << good;
  }
  // Near misses, mostly with one fault: a last part of a single letter, with a digit or with a
  // dash, two dots in a row, a second @, a space, or a letter outside ASCII.
  for (const char* bad : {"", "a", "a@b", "@b.co", "a@.co", "a@b.c", "a@b.c1", "a..b@c.de",
                          "a@b.c.d-e", "a@b@c.de", "a b@c.de", "\xE8\xB2\x93@b.co"}) {
    EXPECT_FALSE(IsValidEmail(bad)) << bad;
  }
  // Without an @ this is refused like the short ones, but the check also has to get through its
  // whole length.
  EXPECT_FALSE(IsValidEmail(std::string(100'000, 'a')));
}

TEST(IdentityChecksTest, PhoneNumbers) {
  for (const char* good : {"0912345678", "0912-345-678", "(02) 2345-6789 #12", "+886 912345678"}) {
    EXPECT_TRUE(IsValidPhoneNumber(good)) << good;
  }
  // Counting characters is not enough: eight dashes hold no digit at all. Four digits are too few
  // and sixteen too many, while the marks among the good numbers do no harm.
  for (const char* bad : {"", "abc", "0912", "0912345678a", "0912345678091234", "--------"}) {
    EXPECT_FALSE(IsValidPhoneNumber(bad)) << bad;
  }
}

// A letter and a digit are both needed, and other characters are refused even when both are there,
// as in "a1!".
TEST(IdentityChecksTest, Passwords) {
  EXPECT_TRUE(IsValidPassword("a1"));
  for (const char* bad : {"", "abc", "123", "a1!", "a 1"})
    EXPECT_FALSE(IsValidPassword(bad)) << bad;
}

TEST(IdentityChecksTest, NumbersWithACheckDigit) {
  // A stands for 10, which gives 1 + 0 * 9. The digits 1 to 8 weigh 8 down to 1 and add 120, the
  // last digit adds 9: 130 divides by ten. With an 8 at the end it is 129.
  EXPECT_TRUE(IsValidNationalId("A123456789"));
  EXPECT_TRUE(IsValidNationalId("a123456789"));
  for (const char* bad : {"A123456788", "A12345678", "1123456789", "A12345678X", ""}) {
    EXPECT_FALSE(IsValidNationalId(bad)) << bad;
  }
  // A 7 in the seventh place allows for two.
  for (const char* good : {"04595257", "10458574", "10458575"}) {
    EXPECT_TRUE(IsValidBusinessTaxId(good)) << good;
  }
  for (const char* bad : {"10458573", "1234567", "123456755", "1234567a", ""}) {
    EXPECT_FALSE(IsValidBusinessTaxId(bad)) << bad;
  }
}

class DateTextTest : public testing::Test {
 protected:
  DateTextTest() {
    // The rows below follow this order of columns, with Name left empty. In front of :: the
    // compiler looks for types and namespaces only, so Text::JustNow is not taken for the function
    // Text of this class.
    StringPresets().ParseHeader("id\ttype\tName\tText");
    const std::pair<int32_t, std::string> texts[] = {{Text::JustNow, "now"},
                                                     {Text::OneMinuteAgo, "1m"},
                                                     {Text::MinutesAgo.number, "%dm"},
                                                     {Text::OneHourAgo, "1h"},
                                                     {Text::HoursAgo.number, "%dh"},
                                                     {Text::Today, "today"},
                                                     {Text::Yesterday, "yesterday"},
                                                     {Text::Tuesday, "Tue"},
                                                     {Text::March, "Mar"},
                                                     {Text::MorningTime.number, "am %d:%02d"},
                                                     {Text::AfternoonTime.number, "pm %d:%02d"}};
    for (const auto& [id, text] : texts) {
      StringPresets().ParseRow(std::to_string(id) + "\t104\t\t" + text);
    }
  }
  // The string table and the locale outlive the fixture, so other tests would find these words in
  // them.
  ~DateTextTest() override {
    StringPresets().Clear();
    SetChineseLocale(false);
  }

  static std::string Text(std::string_view date, int flags) {
    std::tm time{};
    ReadDateTime(date, &time);
    return FormatDateText(time, flags);
  }
};

TEST_F(DateTextTest, SaysHowLongAgo) {
  const std::tm now = LocalTimeNow();
  // Seconds since midnight. What lies further back belongs to yesterday: at 00:01:00 this is 60,
  // so 65 seconds ago is expected as "yesterday" and not as "1m". The seconds in the cases sit a
  // little above each step because the clock goes on before the text is made.
  const int today = now.tm_hour * 3600 + now.tm_min * 60 + now.tm_sec;
  const std::pair<int, const char*> kCases[] = {
      {5, "now"}, {65, "1m"}, {185, "3m"}, {3600 + 65, "1h"}, {7205, "2h"}};
  for (const auto& [seconds, text] : kCases) {
    const std::string expected = seconds <= today ? text : "yesterday";
    EXPECT_EQ(FormatDateText(AddSeconds(now, -seconds), kPlainDate), expected) << seconds;
  }
  EXPECT_EQ(FormatDateText(now, kWholeDays), "today");
  // Going back by today reaches midnight, and another hour reaches 23:00 of the day before.
  EXPECT_EQ(FormatDateText(AddSeconds(now, -today - 3600), kWithWeekday), "yesterday");
}

// The locale decides between "3/5" and "5 Mar". Hours follow the twelve-hour clock: 12 stays 12
// and is already afternoon, 20 becomes 8, and minutes get two digits.
TEST_F(DateTextTest, NamesEarlierDays) {
  SetChineseLocale(true);
  EXPECT_EQ(Text("2024/3/5 9:5:3", kPlainDate), "3/5");
  EXPECT_EQ(Text("2024/3/5 9:5:3", kWithWeekday | kWithTime), "3/5 (Tue) am 9:05");
  SetChineseLocale(false);
  EXPECT_EQ(Text("2024/3/5 12:5:3", kWholeDays | kWithTime), "5 Mar pm 12:05");
  EXPECT_EQ(Text("2024/3/5 20:5:3", kWholeDays | kWithTime), "5 Mar pm 8:05");
}

class VideoLinkTest : public StoreTest {};

// The watch address counts on the server of the API alone, so the same link elsewhere gives no id.
// An embed link works on another host too, and its last "/embed/" decides. The id ends before the
// next parameter or fragment.
TEST_F(VideoLinkTest, FindsTheVideoOfALink) {
  server_.SetRewrite(GetApiBaseUrl(), "http://server/api/");
  setenv("QUORLI_VIDEO_SHORT_LINK", "http://v.be/", 1);
  const std::pair<const char*, const char*> kCases[] = {
      {"http://server/watch?v=a-B_9&t=3", "a-B_9"},
      {"http://server/watch?x=1&v=abc#now", "abc"},
      {"http://elsewhere/embed/x/embed/abc?rel=0", "abc"},
      {"http://v.be/abc?t=3", "abc"},
      {"http://elsewhere/watch?v=abc", ""},
      {"", ""},
  };
  for (const auto& [link, id] : kCases) EXPECT_EQ(YoutubeVideoId(link), id) << link;
  EXPECT_EQ(GetVideoPage("http://v.be/abc?t=3"), "http://server/api/resources/video.html?id=abc");
  EXPECT_EQ(GetVideoPage("http://server/film.mp4"), "");
  // The environment belongs to the whole process, so the variable must not stay for later tests.
  unsetenv("QUORLI_VIDEO_SHORT_LINK");
  EXPECT_EQ(YoutubeThumbnailUrl("abc"), "http://server/vi/abc/hqdefault.jpg");
}

}  // namespace
}  // namespace quorli
