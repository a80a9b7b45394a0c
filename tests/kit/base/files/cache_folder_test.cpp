/*
 * Fills a folder up to its size limit and checks which file CacheFolder deletes when one more is
 * saved. The order follows access times, which the test sets by hand and MarkUsed renews.
 */
#include "kit/base/files/cache_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

TEST(CacheFolderTest, WhatWasUsedLongestAgoGivesWay) {
  const TemporaryFolder folder;
  const std::string content(100, 'x');
  for (const char* name : {"a", "b", "c"}) {
    // Used at another time than it was written, a day apart.
    const std::string path = folder.Write(name, content);
    // The first entry is the access time: day 1 for a, day 2 for b, day 3 for c. The second, the
    // modification time, is 0 for all three, so it can't decide the order.
    const timespec times[] = {{.tv_sec = (*name - 'a' + 1) * 86400, .tv_nsec = 0}, {}};
    ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), times, 0), 0);
  }
  // Room for four files of 100 bytes: d brings the total to 400, e to 500, and then one has to go.
  CacheFolder cache(folder / "", 450);
  // Without this a would be the oldest. Now b is.
  CacheFolder::MarkUsed(folder / "a");
  struct stat status;
  ASSERT_EQ(stat((folder / "a").c_str(), &status), 0);
  // Marking a file as used must not make it look rewritten.
  EXPECT_EQ(status.st_mtim.tv_sec, 0);
  EXPECT_TRUE(cache.Save("d", content));
  EXPECT_TRUE(std::filesystem::exists(folder / "b"));
  EXPECT_TRUE(cache.Save("e", content));
  EXPECT_FALSE(std::filesystem::exists(folder / "b"));
  for (const char* name : {"a", "c", "d", "e"}) {
    EXPECT_TRUE(std::filesystem::exists(folder / name)) << name;
  }
}

}  // namespace
}  // namespace quorli
