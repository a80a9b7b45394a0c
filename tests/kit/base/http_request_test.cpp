/*
 * Checks how HTTPRequest collects parameters and files before anything is sent. Both lists keep
 * their order, and adding a name again replaces its first entry unless append is set.
 */
#include "kit/base/http_request.h"

#include <gtest/gtest.h>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

TEST(HTTPRequestTest, KeepsParametersInOrder) {
  HTTPRequest request("http://localhost");
  request.SetParam("uid", "1");
  request.SetParam("tag", "a");
  request.SetParam("tag", "b", /*append=*/true);
  request.SetParam("uid", "2");
  // Without append, the first tag changes from a to c in its place, and the b behind it stays.
  request.SetParam("tag", "c");

  std::string all;
  for (const auto& [name, value] : request.params()) all += name + "=" + value + " ";
  EXPECT_EQ(all, "uid=2 tag=c tag=b ");
  EXPECT_EQ(*request.GetParam("tag"), "c");
  EXPECT_EQ(request.GetParam("none"), nullptr);
}

TEST(HTTPRequestTest, TakesOnlyFilesThatOpen) {
  const TemporaryFolder folder;
  const std::string cat = folder.Write("cat.png", "12345");
  const std::string hen = folder.Write("hen.png", "123");
  HTTPRequest request("http://localhost");
  EXPECT_TRUE(request.AddFile("image", cat));
  EXPECT_TRUE(request.AddFile("image", cat, /*append=*/true));
  // Replaces the first of the two cats. The missing file that follows is refused and leaves both
  // entries as they were.
  EXPECT_TRUE(request.AddFile("image", hen));
  EXPECT_FALSE(request.AddFile("image", folder / "missing.png"));
  ASSERT_EQ(request.files().size(), 2u);
  EXPECT_EQ(request.files()[0].path, hen);
  EXPECT_EQ(request.files()[0].size, 3);
  EXPECT_EQ(request.files()[1].size, 5);
}

}  // namespace
}  // namespace quorli
