/*
 * Runs the make_texts program on the texts of two features, chat and quiz, with a small
 * look.style. It checks that each feature gets a header of its own while all texts are joined in
 * one string.txt, and that mistakes are named.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>

#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::HasSubstr;

// Returns the exit code.
int MakeTexts(const TemporaryFolder& folder, const std::string& chat, const std::string& quiz) {
  const std::string command = BuiltFile("make_texts") + " " + (folder / "") + " " +
                              folder.Write("look.style", "[colors]\nmuted = #5f6676\n") + " " +
                              folder.Write("chat.txt", chat) + " " +
                              folder.Write("quiz.txt", quiz) + " 2>" + (folder / "errors");
  const int status = std::system(command.c_str());
  return WEXITSTATUS(status);
}

TEST(MakeTextsTest, JoinsTheFeaturesAndCountsArguments) {
  const TemporaryFolder folder;
  // Score has no number before its tab, so the tool must choose one; the checks below leave out
  // which.
  const std::string quiz = "# Results\n\tScore\t{muted}%d of %d\n";
  ASSERT_EQ(MakeTexts(folder, "12\tSend\t%1:s has 50%% of %2:02d\n3\tNo2\tNo\n", quiz), 0);
  // Send counts two arguments, %1:s and %2:02d; the "%%" is a plain percent sign and counts for
  // nothing.
  EXPECT_THAT(folder.Read("chat.h"),
              HasSubstr("TextId<0> No2{3};\ninline constexpr TextId<2> Send{12};"));
  EXPECT_THAT(folder.Read("quiz.h"), HasSubstr("TextId<2> Score{"));
  EXPECT_THAT(folder.Read("string.txt"), HasSubstr("\n3\t104\tNo2\tNo\n"));
  EXPECT_THAT(folder.Read("string.txt"), HasSubstr("\t104\tScore\t#5f6676%d of %d\n"));

  // Neither a new wording nor another feature's new text makes the build compile a screen again.
  const auto time = std::filesystem::last_write_time(folder / "quiz.h");
  // Score still takes two arguments, so its type stays TextId<2>, and its number must not shift
  // because chat has other texts now.
  ASSERT_EQ(MakeTexts(folder, "\tNew\tx\n", "\tScore\t%d / %d\n"), 0);
  EXPECT_EQ(std::filesystem::last_write_time(folder / "quiz.h"), time);
}

TEST(MakeTextsTest, NamesTheLineOfEverySlip) {
  const struct {
    const char* row;
    const char* error;
  } kCases[] = {
      {"1\tTwo\tb\n", "1 is already One"},     {"\tOne\tb\n", "the name One is already taken"},
      {"2\tTwo\n", "a row has three fields"},  {"2\tTwo\ta\tb\n", "a row has three fields"},
      {"2x\tTwo\ta\n", "the number"},          {"2\ttwo\ta\n", "\"two\""},
      {"2\tTwo\t\n", "the text is empty"},     {"2\tTwo\t100% sure\n", "a percent sign"},
      {"2\tTwo\t{mutd}a\n", "look.style has"}, {"2\tTwo\t{muted\n", "look.style has"},
  };
  const TemporaryFolder folder;
  for (const auto& [row, error] : kCases) {
    EXPECT_EQ(MakeTexts(folder, "1\tOne\ta\n", row), 1) << row;
    EXPECT_THAT(folder.Read("errors"), HasSubstr("quiz.txt:1: error: " + std::string(error)));
  }
}

}  // namespace
}  // namespace quorli
