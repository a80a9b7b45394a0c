#include "platform/protected_text.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kit/base/digest.h"
#include "platform/user_folders.h"
#include "tests/platform/home.h"

namespace quorli {
namespace {

namespace fs = std::filesystem;

TEST(ProtectedTextTest, OnlyTheWholeTextWithItsKeyIsRead) {
  Home();
  const std::string secret = "密碼 \0 password";
  const std::string hidden = ProtectText(secret);
  EXPECT_TRUE(hidden.starts_with("gcm1:"));
  EXPECT_NE(hidden, ProtectText(secret));
  EXPECT_EQ(UnprotectText(hidden), secret);
  EXPECT_EQ(UnprotectText(ProtectText("")), "");

  const std::string bytes = Base64Decode(hidden.substr(5));
  for (size_t i = 0; i < bytes.size(); ++i) {
    std::string changed = bytes;
    changed[i] ^= 1;
    EXPECT_EQ(UnprotectText("gcm1:" + Base64Encode(changed)), std::nullopt) << i;
  }
  for (const std::string text : {"", "gcm1:", "gcm1:AAAA", "an old plain text"}) {
    EXPECT_EQ(UnprotectText(text), std::nullopt) << text;
  }

  const std::string key = GetSettingsPath() + "/key";
  EXPECT_EQ(fs::status(key).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  fs::remove(key);
  EXPECT_EQ(UnprotectText(hidden), std::nullopt);
  EXPECT_EQ(UnprotectText(ProtectText(secret)), secret);
}

}  // namespace
}  // namespace quorli
