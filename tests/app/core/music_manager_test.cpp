/*
 * Plays little files through a fake output and follows what sounds in a global map. A fake track
 * enters itself there when it is made and takes itself out when it is destroyed, so the map
 * mirrors the live tracks. The one test is a single sequence: its expectations build on the
 * volumes left by the steps before.
 */
#include "app/core/music_manager.h"

#include <gmock/gmock.h>

#include <map>

#include "kit/base/files/file_system.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::Pair;

// What is heard, with its volume.
std::map<std::string, double> g_heard;

class TestOutput final : public MusicOutput {
 public:
  std::unique_ptr<MusicTrack> Open(std::string_view bytes, bool) override {
    // A saved file holds its own name, so the map's keys tell which file was opened.
    return bytes == "damaged" ? nullptr : std::make_unique<Track>(std::string(bytes));
  }

 private:
  class Track final : public MusicTrack {
   public:
    explicit Track(std::string name) : name_(std::move(name)) { g_heard[name_] = 1; }
    ~Track() override { g_heard.erase(name_); }
    void SetVolume(double volume) override { g_heard[name_] = volume; }

   private:
    const std::string name_;
  };
};

TEST(MusicManagerTest, OnePieceFadesIntoTheNext) {
  MusicOutput::Install(std::make_unique<TestOutput>());
  const TemporaryFolder folder;
  for (const char* name : {"lake", "sea", "damaged"}) {
    ASSERT_TRUE(SaveFileAtomically(folder / name, name));
  }
  CMusicManager music;
  EXPECT_EQ(GetMusicManager(), &music);
  EXPECT_TRUE(music.Play(folder / "lake", 0, /*loop=*/true));
  EXPECT_THAT(g_heard, ElementsAre(Pair("lake", 1)));

  EXPECT_TRUE(music.Play(folder / "sea", 1, /*loop=*/true));
  music.Update(0);
  EXPECT_THAT(g_heard, ElementsAre(Pair("lake", 1), Pair("sea", 0)));
  music.Update(0.25f);
  // A quarter of the one-second fade: 1 - 0.25 and 0 + 0.25.
  EXPECT_THAT(g_heard, ElementsAre(Pair("lake", 0.75), Pair("sea", 0.25)));
  // Neither the piece that is already coming in nor two failures disturb the running fade.
  EXPECT_TRUE(music.Play(folder / "sea", 1, /*loop=*/true));
  EXPECT_FALSE(music.Play(folder / "missing", 1, /*loop=*/true));
  EXPECT_FALSE(music.Play(folder / "damaged", 1, /*loop=*/true));
  music.Update(1);
  EXPECT_THAT(g_heard, ElementsAre(Pair("sea", 1)));

  music.Stop(2);
  music.Update(1);
  // One second of a two-second fade leaves half.
  EXPECT_THAT(g_heard, ElementsAre(Pair("sea", 0.5)));
  EXPECT_TRUE(music.Play(folder / "lake", 0, /*loop=*/false));
  EXPECT_THAT(g_heard, ElementsAre(Pair("lake", 1)));
  music.Stop(0);
  EXPECT_THAT(g_heard, ElementsAre());
  RemoveServices();
}

}  // namespace
}  // namespace quorli
