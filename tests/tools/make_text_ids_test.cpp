/*
 * Runs the make_text_ids program on small tables of texts and checks the header of constants it
 * writes, or the message and exit code when a row is wrong. MakeTextIds writes the table, runs the
 * tool and collects its errors; the tests read the rest from the same folder.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

constexpr char kHeader[] = "id\ttype\tName\tText\n";

struct Result {
  int exit_code;
  std::string errors;
};

Result MakeTextIds(const TemporaryFolder& folder, const std::string& table) {
  const std::string command = std::string(MAKE_TEXT_IDS) + " " + folder.Write("string.txt", table) +
                              " " + (folder / "text_ids.h") + " 2>" + (folder / "errors");
  const int status = std::system(command.c_str());
  return {WEXITSTATUS(status), folder.Read("errors")};
}

TEST(MakeTextIdsTest, MakesAConstantForEachText) {
  const TemporaryFolder folder;
  // The rows come as 12 and 3, but the constants are expected in the order of their ids, No2
  // before Send.
  const std::string table =
      std::string(kHeader) + "12\t104\tSend\t50%% of %1:02d\n3\t104\tNo2\tNo\n";
  EXPECT_EQ(MakeTextIds(folder, table).exit_code, 0);
  EXPECT_NE(folder.Read("text_ids.h").find("int32_t No2 = 3;\ninline constexpr int32_t Send = 12;"),
            std::string::npos);

  // A new wording must not make the build compile every screen again.
  const auto time = std::filesystem::last_write_time(folder / "text_ids.h");
  // The texts differ and the rows have changed places, yet ids and names are the same, so the
  // header must not be written again.
  EXPECT_EQ(
      MakeTextIds(folder, std::string(kHeader) + "3\t104\tNo2\tx\n12\t104\tSend\ty\n").exit_code,
      0);
  EXPECT_EQ(std::filesystem::last_write_time(folder / "text_ids.h"), time);
}

TEST(MakeTextIdsTest, NamesTheLineOfEverySlip) {
  const struct {
    const char* rows;
    const char* error;
  } kCases[] = {
      {"1\t104\tOne\ta\n1\t104\tTwo\tb\n", ":3: error: id 1 is already One"},
      {"1\t104\tOne\ta\n2\t104\tOne\tb\n", ":3: error: the name One is already taken"},
      {"1\t104\tOne\n", ":2: error: a row has four fields"},
      {"1\t104\tOne\ta\tb\n", ":2: error: a row has four fields"},
      {"1x\t104\tOne\ta\n", ":2: error: the id"},
      {"1\t107\tOne\ta\n", ":2: error: the type"},
      {"1\t104\tone\ta\n", ":2: error: \"one\""},
      {"1\t104\tOne\t\n", ":2: error: the text is empty"},
      {"1\t104\tOne\t100% sure\n", ":2: error: a percent sign"},
      {"1\t104\tOne\ta", ":2: error: the last line"},
  };
  const TemporaryFolder folder;
  for (const auto& [rows, error] : kCases) {
    const Result result = MakeTextIds(folder, std::string(kHeader) + rows);
    EXPECT_EQ(result.exit_code, 1) << rows;
    EXPECT_NE(result.errors.find("string.txt" + std::string(error)), std::string::npos)
        << result.errors;
  }
  // An empty table lacks even the header row, and is an error too.
  EXPECT_EQ(MakeTextIds(folder, "").exit_code, 1);
}

}  // namespace
}  // namespace quorli
