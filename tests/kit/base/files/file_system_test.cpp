/*
 * Exercises files on the real disk: opening, reading and seeking with File, the current folder,
 * path arithmetic, atomic saving and reading several streams as one. Relative names are resolved
 * against a folder that the file system object keeps for itself, and the process's own working
 * directory stays untouched. FileDirectoryScope changes that folder for one thread until the scope
 * ends. Two fixtures put shared state back: one the current folder, the other the debug log sink.
 */
#include "kit/base/files/file_system.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <thread>

#include "kit/base/debug_log.h"
#include "kit/base/files/stream_chain.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::HasSubstr;
namespace fs = std::filesystem;

TEST(FileTest, ReadsWhatWasWritten) {
  const TemporaryFolder folder;
  File out(folder / "a.txt", "wb");
  EXPECT_TRUE(out.WriteAll("first\r\n\nlast"));
  EXPECT_TRUE(out.Close());

  File in(folder / "a.txt", "rb");
  // 5 characters and \r\n, an empty line's \n, then 4 characters: 5 + 2 + 1 + 4 = 12.
  EXPECT_EQ(in.Size(), 12);
  EXPECT_EQ(in.GetLine(), "first");
  EXPECT_EQ(in.GetLine(), "");
  EXPECT_FALSE(in.Eof());
  EXPECT_EQ(in.GetLine(), "last");
  // The last line has no line end, so reading it reaches the end of the file. Only the next call
  // returns nullopt, which tells the end from the empty line above.
  EXPECT_TRUE(in.Eof());
  EXPECT_EQ(in.GetLine(), std::nullopt);

  EXPECT_TRUE(in.Seek(-4, SeekOrigin::kEnd));
  EXPECT_EQ(in.GetChar(), 'l');
  // The position is 9 here. -10 would lead to -1 and 4 to 13, one beyond the size, and the two
  // extremes would overflow if they were simply added.
  for (const int64_t outside : {int64_t{-10}, int64_t{4}, INT64_MAX, INT64_MIN}) {
    EXPECT_FALSE(in.Seek(outside, SeekOrigin::kCurrent)) << outside;
  }
  // The refused seeks must not have moved the position.
  EXPECT_EQ(in.ReadRest(), "ast");
}

TEST(FileTest, FoldersAndMissingFilesDoNotOpen) {
  const TemporaryFolder folder;
  EXPECT_FALSE(File(folder.path(), "rb"));
  EXPECT_FALSE(File(folder / "missing", "rb"));
  EXPECT_FALSE(File("", "rb"));
  EXPECT_EQ(ReadWholeFile(folder / "missing"), std::nullopt);
}

TEST(FileTest, NobodyWaitsForAPipe) {
  const TemporaryFolder folder;
  // Opening a pipe for reading normally blocks until somebody opens it for writing. Nobody does
  // here, so a File that waited would hang the test.
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  EXPECT_FALSE(File(folder / "pipe", "rb"));
}

TEST(FileTest, ReportsADiskThatIsFull) {
  File file("/dev/full", "wb");
  // The result isn't checked because the bytes may still sit in a buffer. The device reports the
  // lack of space when they are flushed, at the latest in Close.
  file.WriteAll("lost");
  EXPECT_FALSE(file.Close());
}

class CurrentFolderTest : public testing::Test {
 protected:
  CurrentFolderTest() {
    folder_.Write("ui/main.xml", "main");
    folder_.Write("ui/icons/ok.png", "ok");
    GetFileSystem().ChangeDirectory(folder_.path());
  }
  // The body runs before the members are destroyed, so the current folder has moved away by the
  // time the temporary one is deleted.
  ~CurrentFolderTest() override { GetFileSystem().ChangeDirectory(process_folder_); }

  const std::string process_folder_ = fs::current_path();
  const TemporaryFolder folder_;
};

TEST_F(CurrentFolderTest, RelativeNamesFollowItAndTheProcessStays) {
  EXPECT_EQ(GetWorkingDirectory(), folder_.path() + '/');
  // Both kinds of separators work, even mixed in one name.
  EXPECT_EQ(ReadWholeFile("ui\\icons/ok.png"), "ok");
  EXPECT_TRUE(GetFileSystem().ChangeDirectory("ui/icons/.."));
  EXPECT_EQ(GetWorkingDirectory(), folder_ / "ui/");
  // A failed change keeps the folder that was current, which the next line relies on.
  EXPECT_FALSE(GetFileSystem().ChangeDirectory("nowhere"));
  EXPECT_EQ(ReadWholeFile("main.xml"), "main");
  EXPECT_EQ(fs::current_path(), process_folder_);
}

TEST_F(CurrentFolderTest, ScopesNestAndEndWhereTheyBegan) {
  {
    const FileDirectoryScope outer("ui/main.xml");
    EXPECT_EQ(ReadWholeFile(outer.file_name()), "main");
    {
      // The inner name is resolved from the folder the outer scope has entered, so this is
      // ui/icons/ok.png.
      const FileDirectoryScope inner("icons/ok.png");
      EXPECT_EQ(ReadWholeFile(inner.file_name()), "ok");
    }
    EXPECT_EQ(ReadWholeFile("main.xml"), "main");
  }
  EXPECT_EQ(GetWorkingDirectory(), folder_.path() + '/');
  // Popping with no scope open must do nothing.
  PopDirectory();
  EXPECT_EQ(GetWorkingDirectory(), folder_.path() + '/');
}

TEST_F(CurrentFolderTest, AScopeLeavesOtherThreadsAlone) {
  const FileDirectoryScope scope("ui/icons/ok.png");
  // The new thread starts in the folder set with ChangeDirectory, not in the scope of the thread
  // that made it, and its own scope has no effect outside it.
  std::thread([] {
    EXPECT_EQ(ReadWholeFile("ui/main.xml"), "main");
    const FileDirectoryScope own("ui/main.xml");
    EXPECT_EQ(ReadWholeFile("main.xml"), "main");
  }).join();
  EXPECT_EQ(ReadWholeFile("ok.png"), "ok");
}

TEST_F(CurrentFolderTest, AMissingFolderDoesNotLeadToAnotherFile) {
  // This file has the same name as the missing one. A scope that stayed in the current folder when
  // its own doesn't exist would read it by mistake.
  folder_.Write("main.xml", "another");
  const FileDirectoryScope scope("nowhere/main.xml");
  EXPECT_EQ(ReadWholeFile(scope.file_name()), std::nullopt);
}

// The spelling is kept, capitals included. An absolute path loses the part up to the current
// folder.
TEST_F(CurrentFolderTest, StoresNamesRelativeToIt) {
  EXPECT_EQ(MakeWorkingRelativePath("Pic.PNG"), "Pic.PNG");
  EXPECT_EQ(MakeWorkingRelativePath("UI/Pic.PNG"), "UI/Pic.PNG");
  EXPECT_EQ(MakeWorkingRelativePath(folder_ / "UI/Pic.PNG"), "UI/Pic.PNG");
}

// Whichever separator comes last counts, so "a\\b/c" splits at the slash. The separator belongs to
// neither part, except that the root keeps its "/", as it would otherwise look like no directory.
TEST(PathTest, SplitsAtTheLastSeparator) {
  const struct {
    std::string_view path, directory, file;
  } cases[] = {{"a/b\\c.txt", "a/b", "c.txt"}, {"a\\b/c", "a\\b", "c"},
               {"c.txt", "", "c.txt"},         {"dir/", "dir", ""},
               {"/c.txt", "/", "c.txt"},       {"", "", ""}};
  for (const auto& [path, directory, file] : cases) {
    const PathParts parts = SplitPath(path);
    EXPECT_EQ(parts.directory, directory) << path;
    EXPECT_EQ(parts.file, file) << path;
  }
}

// Results end with a slash, or are empty when both folders are the same. Names are compared whole,
// so /games isn't inside /game. Capitals don't matter in paths with a drive letter but do in the
// others: c:/Game and c:\\Game are the same folder, /Game and /game are not.
TEST(PathTest, MakesDirectoriesRelative) {
  const struct {
    std::string_view directory, base, relative;
  } cases[] = {
      {"c:/game/data/", "c:/game/", "data/"},
      {"c:/game/", "c:/game/sub/deep/", "../../"},
      {"c:/Game/Data/ui", "c:\\Game\\Sub\\", "../Data/ui/"},
      {"/Game", "/game", "../Game/"},
      {"/games", "/game", "../games/"},
      {"/game", "/games", "../game/"},
      {"/game//ui", "/game", "ui/"},
      {"a", "b", "../a/"},
      {"a/b", "", "a/b/"},
      {"a/b", "a/b", ""},
  };
  for (const auto& [directory, base, relative] : cases) {
    EXPECT_EQ(MakeRelativePath(directory, base), relative) << directory << " from " << base;
  }
}

class SaveFileTest : public testing::Test {
 protected:
  SaveFileTest() {
    SetDebugLogSink([this](std::string_view line) { log_ += line; });
  }
  ~SaveFileTest() override { SetDebugLogSink(nullptr); }

  // Counts the entries directly in the folder, links and subfolders included, so that a leftover
  // temporary file shows.
  size_t CountFiles() const {
    return std::distance(fs::directory_iterator(folder_.path()), fs::directory_iterator());
  }

  const TemporaryFolder folder_;
  std::string log_;
};

TEST_F(SaveFileTest, ReplacesTheFileAndKeepsItsRightsAndLinks) {
  const std::string target = folder_.Write("state.xml", "old");
  // Group write access is what a common umask of 022 takes from new files, so it would be lost if
  // the rights weren't carried over to the replacement.
  fs::permissions(target, fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_write);
  const fs::perms rights = fs::status(target).permissions();
  fs::create_symlink(target, folder_ / "link.xml");

  // Saving through the link has to replace the file it points to. Replacing the link itself would
  // leave state.xml with its old content.
  EXPECT_TRUE(SaveFileAtomically(folder_ / "link.xml", "new"));
  EXPECT_EQ(folder_.Read("state.xml"), "new");
  EXPECT_EQ(fs::status(target).permissions(), rights);
  EXPECT_TRUE(fs::is_symlink(folder_ / "link.xml"));

  EXPECT_TRUE(SaveFileAtomically(folder_ / "empty", ""));
  EXPECT_EQ(fs::file_size(folder_ / "empty"), 0u);
  // state.xml, link.xml and empty, with no temporary file beside them.
  EXPECT_EQ(CountFiles(), 3u);
  EXPECT_EQ(log_, "");
}

TEST_F(SaveFileTest, AFailedWriteKeepsTheOldFile) {
  const std::string target = folder_.Write("state.xml", "old");
  // Beyond this size every write fails, as on a full disk.
  rlimit limit = {};
  getrlimit(RLIMIT_FSIZE, &limit);
  // Just the soft limit is lowered. A lowered hard limit couldn't be raised again without
  // privileges.
  const rlimit small = {1000, limit.rlim_max};
  // Exceeding the limit raises SIGXFSZ, which ends the process by default. When it is ignored, the
  // write fails with EFBIG, the "File too large" in the log.
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool saved = SaveFileAtomically(target, std::string(5000, 'x'));
  // The limit holds for the whole process, so it is lifted before the checks, whose output may go
  // to a file as well.
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, old_handler);

  EXPECT_FALSE(saved);
  EXPECT_EQ(folder_.Read("state.xml"), "old");
  EXPECT_EQ(CountFiles(), 1u);
  EXPECT_THAT(log_, HasSubstr("Can't save " + target + ": File too large"));
}

// Two ways to fail: the target is a folder with something in it, and the folder for the target
// doesn't exist. The single entry counted at the end is the folder itself.
TEST_F(SaveFileTest, ReportsATargetThatCannotBeReplaced) {
  folder_.Write("folder/file", "kept");
  EXPECT_FALSE(SaveFileAtomically(folder_ / "folder", "new"));
  EXPECT_FALSE(SaveFileAtomically(folder_ / "nowhere/state.xml", "new"));
  EXPECT_EQ(folder_.Read("folder/file"), "kept");
  EXPECT_EQ(CountFiles(), 1u);
  EXPECT_THAT(log_, HasSubstr("Is a directory"));
}

TEST(StreamChainTest, ReadsAcrossItsStreamsInPiecesOfAnySize) {
  const TemporaryFolder folder;
  for (const int piece : {1, 2, 3, 100}) {
    StreamChain chain;
    chain.AddText("ab");
    // An empty stream in the middle must not be taken for the end, as Read returning 0 is what
    // ends the loop below.
    chain.AddText("");
    EXPECT_TRUE(chain.AddFile(folder.Write("middle", "cdef")));
    EXPECT_FALSE(chain.AddFile(folder / "missing"));
    chain.AddText("g");
    // 2 + 0 + 4 + 1. The file that is missing adds nothing.
    EXPECT_EQ(chain.size(), 7);
    std::string all;
    char buffer[100];
    while (const int64_t count = chain.Read(buffer, piece)) all.append(buffer, count);
    EXPECT_EQ(all, "abcdefg") << piece;
    EXPECT_TRUE(chain.IsEnd());
  }
}

}  // namespace
}  // namespace quorli
