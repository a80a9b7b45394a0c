/*
 * Packs a small folder with the zip command, mounts the archive in place of the normal file system
 * and reads it through the same File and ReadWholeFile calls that serve real files. Reads look in
 * the archive first and then on the disk, while writes go to the disk. Mounting swaps the file
 * system for the whole process, so the fixture resets it after each test. Damaged archives are
 * made by changing bytes at known places in the zip format.
 */
#include "kit/base/files/zip_file_system.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

class ZipFileSystemTest : public testing::Test {
 protected:
  ZipFileSystemTest() {
    SetDebugLogSink([this](std::string_view line) { log_ += line; });
    // The text has to stay well over 30000 bytes even when compressed, because
    // ADamagedEntryGivesNothing changes a byte that far into it.
    for (int i = 0; i < 20000; ++i) long_text_ += std::to_string(i * i) + '\n';
    folder_.Write("assets/ui/main.xml", "<Main/>");
    folder_.Write("assets/img/long.txt", long_text_);
    folder_.Write("assets/img/empty.txt", "");
  }

  ~ZipFileSystemTest() override {
    // The file system goes back to normal before folder_ is destroyed and the archive with it.
    ResetFileSystem();
    SetDebugLogSink(nullptr);
  }

  // Runs the command beside the assets; it writes the archive a.zip. The assets are gone
  // afterwards.
  void Pack(const std::string& command = "zip -qr a.zip assets") {
    const std::string line = "cd " + folder_.path() + " && " + command;
    // A failed ASSERT in a helper leaves just the helper. The test goes on and then stops at its
    // own ASSERT on Mount.
    ASSERT_EQ(std::system(line.c_str()), 0) << command;
    // With the originals gone, what the tests read can come from nowhere but the archive.
    std::filesystem::remove_all(folder_ / "assets");
  }

  // The third argument is the real folder for which IsWritablePath later returns true.
  bool Mount() { return MountArchive(folder_ / "a.zip", "assets", folder_ / "state"); }

  const TemporaryFolder folder_;
  std::string long_text_;
  std::string log_;
};

// In a pipe zip can't go back to fill in the sizes, so they follow the data. The comment in the
// fourth case contains the signature of the end record, "PK\5\6", which a search from the end of
// the file meets before the real one.
TEST_F(ZipFileSystemTest, ReadsArchivesOfEveryMaking) {
  const struct {
    const char* making;
    const char* command;
  } cases[] = {
      {"deflated", "zip -qr a.zip assets"},
      {"stored", "zip -qr0 a.zip assets"},
      {"sizes only behind the data", "zip -qr - assets | cat > a.zip"},
      {"with a comment", "zip -qr a.zip assets && echo 'PK\5\6, a comment' | zip -qz a.zip"},
      {"without folders and dates", "zip -qrDX a.zip assets"},
      {"with bytes behind its end", "zip -qr a.zip assets && echo garbage >> a.zip"},
  };
  for (const auto& [making, command] : cases) {
    SCOPED_TRACE(making);
    // Pack deleted the assets, so each round writes them again.
    folder_.Write("assets/ui/main.xml", "<Main/>");
    folder_.Write("assets/img/long.txt", long_text_);
    folder_.Write("assets/img/empty.txt", "");
    // zip would otherwise add to the archive of the previous round instead of making a new one.
    std::filesystem::remove(folder_ / "a.zip");
    Pack(command);
    ASSERT_TRUE(Mount());
    EXPECT_EQ(ReadWholeFile("ui/main.xml"), "<Main/>");
    EXPECT_EQ(ReadWholeFile("img/long.txt"), long_text_);
    EXPECT_EQ(ReadWholeFile("img/empty.txt"), "");
    EXPECT_FALSE(File("img", "rb"));
    EXPECT_THAT(log_, IsEmpty());
  }
}

TEST_F(ZipFileSystemTest, LooksNamesUpFromTheCurrentFolder) {
  // Names asked for are put into small letters and those in the archive are not. MAIN.Xml
  // therefore finds main.xml, but this entry is out of reach under either spelling.
  folder_.Write("assets/ui/Logo.png", "capital");
  // Lies beside the mounted folder in the archive, and can still be reached with "..".
  folder_.Write("top.txt", "top");
  Pack("zip -qr a.zip assets top.txt");
  ASSERT_TRUE(Mount());
  EXPECT_EQ(GetWorkingDirectory(), "/assets/");

  // From here img/empty.txt is no longer found: names start at the current folder, with no second
  // try from the mounted one.
  const FileDirectoryScope scope("ui\\main.xml");
  EXPECT_EQ(GetWorkingDirectory(), "/assets/ui/");
  const struct {
    const char* path;
    std::optional<std::string> content;
  } cases[] = {
      {"main.xml", "<Main/>"},
      {"MAIN.Xml", "<Main/>"},
      {"./main.xml", "<Main/>"},
      {"..\\img/../UI/main.xml", "<Main/>"},
      {"/assets/ui/main.xml", "<Main/>"},
      {"../img/empty.txt", ""},
      {"../../top.txt", "top"},
      {"../../../../main.xml", "<Main/>"},
      {"img/empty.txt", std::nullopt},
      // Only small letters can be found.
      {"Logo.png", std::nullopt},
      {"logo.png", std::nullopt},
  };
  for (const auto& [path, content] : cases) EXPECT_EQ(ReadWholeFile(path), content) << path;
}

TEST_F(ZipFileSystemTest, RealFilesStandBehindTheArchive) {
  Pack();
  const std::string outside = folder_.Write("Outside/Pic.png", "pic");
  folder_.Write("Outside/ui/main.xml", "real");
  folder_.Write("state/saved.xml", "saved");
  const std::string before = GetFileSystem().GetDirectory();
  // Set before mounting, this stays the real folder in which relative names are looked up when the
  // archive doesn't have them.
  GetFileSystem().ChangeDirectory(folder_ / "Outside");
  ASSERT_TRUE(Mount());

  EXPECT_EQ(ReadWholeFile(outside), "pic");
  EXPECT_EQ(ReadWholeFile("Pic.png"), "pic");
  EXPECT_EQ(ReadWholeFile("ui/main.xml"), "<Main/>");
  EXPECT_TRUE(SaveFileAtomically("ui/main.xml", "changed"));
  // The archive still wins, so what was just saved under this name can't be read back through it.
  EXPECT_EQ(ReadWholeFile("ui/main.xml"), "<Main/>");
  EXPECT_EQ(folder_.Read("Outside/ui/main.xml"), "changed");
  // A mode that can write opens the real file, even for a name that is in the archive. The
  // temporary File is destroyed at the end of this statement, which puts the bytes on disk before
  // the next line reads them.
  EXPECT_TRUE(File("ui/main.xml", "r+b").WriteAll("CHANGED"));
  EXPECT_EQ(folder_.Read("Outside/ui/main.xml"), "CHANGED");
  {
    // Inside a real folder, relative names are read and written there.
    const FileDirectoryScope scope(folder_ / "state/saved.xml");
    EXPECT_EQ(ReadWholeFile(scope.file_name()), "saved");
    EXPECT_TRUE(SaveFileAtomically("new.xml", "new"));
    EXPECT_EQ(folder_.Read("state/new.xml"), "new");
  }
  EXPECT_TRUE(IsWritablePath(folder_ / "state/saved.xml"));
  // Begins with the same letters as the state folder, but is another folder.
  EXPECT_FALSE(IsWritablePath(folder_ / "stately/saved.xml"));
  EXPECT_FALSE(IsWritablePath("/assets/ui/main.xml"));

  // The reset comes first so that the next line reaches the normal file system, where the folder
  // was changed. Otherwise later tests would start in a deleted folder.
  ResetFileSystem();
  GetFileSystem().ChangeDirectory(before);
}

TEST_F(ZipFileSystemTest, EntriesBehaveLikeFiles) {
  Pack();
  ASSERT_TRUE(Mount());
  File file("ui/main.xml", "rb");
  EXPECT_FALSE(file.Eof());
  EXPECT_EQ(file.Size(), 7);
  // Two before the end of seven bytes is 5. Three further would be 8, beyond the end, so that seek
  // fails and the position stays 5.
  EXPECT_TRUE(file.Seek(-2, SeekOrigin::kEnd));
  EXPECT_FALSE(file.Seek(3, SeekOrigin::kCurrent));
  EXPECT_EQ(file.Tell(), 5);
  char buffer[10];
  EXPECT_EQ(file.Read(buffer, sizeof(buffer)), 2u);
  EXPECT_TRUE(file.Eof());
  EXPECT_EQ(file.GetChar(), -1);
  // Seeking also clears the end-of-file state.
  EXPECT_TRUE(file.Seek(1));
  EXPECT_EQ(file.GetLine(), "Main/>");
  EXPECT_FALSE(file.WriteAll("x"));
  EXPECT_TRUE(file.Close());
}

TEST_F(ZipFileSystemTest, ThreadsReadAtOnce) {
  Pack();
  ASSERT_TRUE(Mount());
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([this] {
      for (int round = 0; round < 20; ++round) {
        // The current folder is each thread's own, and several threads unpack the same entry at
        // once.
        const FileDirectoryScope scope("img/long.txt");
        EXPECT_EQ(ReadWholeFile("long.txt"), long_text_);
        EXPECT_EQ(ReadWholeFile("../ui/main.xml"), "<Main/>");
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST_F(ZipFileSystemTest, RefusesWhatIsNoSoundArchive) {
  Pack();
  const std::string sound = folder_.Read("a.zip");
  // The signature that starts an entry in the central directory. The directory follows the data of
  // all entries, so cutting here leaves the local headers intact.
  const size_t directory = sound.find("PK\1\2");
  // The name follows 46 bytes of fixed fields, so this is where the entry's header starts. In it,
  // the offsets used below are 20 for the compressed size, 24 for the real size, 28 for the length
  // of the name and 42 for the position of the local header.
  const size_t long_text = sound.find("assets/img/long.txt", directory) - 46;
  const auto patched = [&](size_t position, std::string_view bytes) {
    // The local headers must not help out.
    std::string archive = sound;
    archive[0] = 'X';
    return archive.replace(position, bytes.size(), bytes);
  };
  // Either way to the entries is enough.
  for (const std::string& archive : {sound.substr(0, directory), patched(0, "X")}) {
    folder_.Write("a.zip", archive);
    ASSERT_TRUE(Mount());
    EXPECT_EQ(ReadWholeFile("img/long.txt"), long_text_);
    ResetFileSystem();
  }

  // The end record takes the last 22 bytes: the number of entries is 12 before the end, the
  // position of the directory 6 before it. Numbers are little-endian, so the claimed content size
  // is 0x0FFFFFFF, about 268 million bytes, far more than deflate's ratio of roughly 1032 to 1
  // allows here. The patches contain no zero byte, as a string_view made from a literal would end
  // there.
  const struct {
    const char* what;
    std::string archive;
  } cases[] = {
      {"nothing", ""},
      {"text", "no archive at all, but some text"},
      {"cut within an entry", sound.substr(0, directory / 2)},
      {"cut within a header", sound.substr(0, 20)},
      {"entry beyond the end", patched(long_text + 42, "\xF0\xFF\xFF\x7F")},
      {"data longer than the archive", patched(long_text + 20, "\xFF\xFF\xFF\x7F")},
      {"content larger than its data can hold", patched(long_text + 24, "\xFF\xFF\xFF\x0F")},
      {"name longer than the directory", patched(long_text + 28, "\xFF\xFF")},
      {"more entries than there are", patched(sound.size() - 12, "\xFF\xFF")},
      {"directory beyond the end", patched(sound.size() - 6, "\xFF\xFF\xFF\x7F")},
  };
  for (const auto& [what, archive] : cases) {
    folder_.Write("a.zip", archive);
    log_.clear();
    EXPECT_FALSE(Mount()) << what;
    EXPECT_THAT(log_, EndsWith("a.zip is damaged, or no zip archive with files in it")) << what;
  }
  EXPECT_FALSE(MountArchive(folder_ / "missing.zip", "assets", ""));
  EXPECT_THAT(log_, HasSubstr("No such file"));
  // A failed mount leaves the normal file system in place.
  EXPECT_EQ(&GetFileSystem(), &GetStdioFileSystem());
}

TEST_F(ZipFileSystemTest, ADamagedEntryGivesNothing) {
  // In a stored entry a changed byte still reads without an error, so just the checksum can reveal
  // it. The encrypted entry can't be read at all and is reported in the same way.
  for (const char* command :
       {"zip -qr a.zip assets", "zip -qr0 a.zip assets", "zip -qr -P secret a.zip assets"}) {
    SCOPED_TRACE(command);
    folder_.Write("assets/img/long.txt", long_text_);
    folder_.Write("assets/ui/main.xml", "<Main/>");
    std::filesystem::remove(folder_ / "a.zip");
    Pack(command);
    std::string archive = folder_.Read("a.zip");
    // The name is found first in the local header, right before the data, so this flips one bit
    // inside the packed content.
    archive[archive.find("assets/img/long.txt") + 30000] ^= 1;
    folder_.Write("a.zip", archive);
    log_.clear();

    ASSERT_TRUE(Mount());
    EXPECT_EQ(ReadWholeFile("img/long.txt"), std::nullopt);
    EXPECT_THAT(log_, HasSubstr("/assets/img/long.txt is damaged"));
    // A File on such an entry behaves as if it were at its end, and delivers no part of the
    // damaged content.
    File file("img/long.txt", "rb");
    EXPECT_EQ(file.GetChar(), -1);
    EXPECT_TRUE(file.Eof());
  }
}

TEST_F(ZipFileSystemTest, LocatesTheBytesOfEntriesAndRealFiles) {
  // The entries must be stored: with compression, the bytes in the archive wouldn't equal the
  // content.
  Pack("zip -qr0 a.zip assets");
  ASSERT_TRUE(Mount());
  const std::pair<std::string, std::string> cases[] = {
      {"ui/main.xml", "<Main/>"}, {folder_.Write("state/real.txt", "real"), "real"}};
  for (const auto& [path, content] : cases) {
    const FileLocation location = LocateArchiveEntry(path).value();
    std::string bytes(location.size, '\0');
    // An entry starts somewhere inside the archive, so the offset matters as much as the
    // descriptor.
    EXPECT_EQ(pread(location.descriptor, bytes.data(), bytes.size(), location.offset),
              std::ssize(content));
    // The descriptor belongs to the caller, for entries and real files alike.
    close(location.descriptor);
    EXPECT_EQ(bytes, content);
  }
  EXPECT_FALSE(LocateArchiveEntry("ui/missing.xml"));
  EXPECT_TRUE(IsMissingFromArchive("Pictures/private.png"));
  EXPECT_FALSE(IsMissingFromArchive("ui/main.xml"));
}

}  // namespace
}  // namespace quorli
