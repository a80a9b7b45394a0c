#include "platform/registry_key.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/user_folders.h"
#include "tests/platform/home.h"

namespace quorli {
namespace {

namespace fs = std::filesystem;

TEST(UserFoldersTest, AreClosedToOthersAndNeverBehindALink) {
  const std::string home = Home().path();
  EXPECT_EQ(GetWritablePath(), home + "/.local/state/quorle");
  EXPECT_EQ(GetSettingsPath(), home + "/.config/quorli");
  for (const std::string& folder : {GetWritablePath(), GetSettingsPath()}) {
    EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all) << folder;
  }
}

TEST(UserFoldersTest, SettingsKeepWhatTheUserWrote) {
  const std::string file = ".config/quorli/settings.ini";
  Home().Write(file,
               "# mine\r\n[server]\napi_server = https://example.org/?a=b \nwidth=1\nwidth=2");
  RegistryKey settings;
  EXPECT_EQ(settings.ReadText("api_server"), "https://example.org/?a=b");
  EXPECT_EQ(settings.ReadInt("api_server"), std::nullopt);
  EXPECT_EQ(settings.ReadText("# mine"), std::nullopt);

  EXPECT_TRUE(settings.WriteInt("width", 640));
  EXPECT_TRUE(settings.WriteText("name", "阿明"));
  EXPECT_FALSE(settings.WriteText("name", "a\nwidth=1"));
  EXPECT_EQ(Home().Read(file),
            "# mine\r\n[server]\napi_server = https://example.org/?a=b \nwidth=640\nname=阿明\n");
  EXPECT_EQ(settings.ReadInt("width"), 640);

  setenv("QUORLI_WIDTH", "320", 1);
  EXPECT_EQ(settings.ReadInt("width"), 320);
  EXPECT_TRUE(settings.WriteInt("width", 320));
  unsetenv("QUORLI_WIDTH");
  EXPECT_EQ(settings.ReadInt("width"), 640);
}

TEST(UserFoldersTest, TheComputersSettingsHoldWhereTheUserHasNone) {
  const std::string computer = Home().path() + "/computer";
  setenv("XDG_CONFIG_DIRS", ("relative:/nowhere:" + computer).c_str(), 1);
  Home().Write("computer/quorli/settings.ini", "gif_server=a\nupdate_url=b");
  Home().Write(".config/quorli/settings.ini", "gif_server=mine");
  RegistryKey settings;
  EXPECT_EQ(settings.ReadText("gif_server"), "mine");
  EXPECT_EQ(settings.ReadText("update_url"), "b");
  EXPECT_EQ(settings.ReadOwnText("update_url"), std::nullopt);
  EXPECT_TRUE(settings.WriteText("update_url", "c"));
  EXPECT_EQ(settings.ReadText("update_url"), "c");
  EXPECT_EQ(Home().Read("computer/quorli/settings.ini"), "gif_server=a\nupdate_url=b");
  unsetenv("XDG_CONFIG_DIRS");
}

}  // namespace
}  // namespace quorli
