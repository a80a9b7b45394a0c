/*
 * Drives the real GTK file dialogs through a simulated user and checks what reaches the program. A
 * choice is examined by a worker and arrives as an event with a list of files, so the tests wait
 * for it while the session's loop runs. Saving goes the other way, from a picture to a place the
 * user names. Several tests alter files between steps to learn when their content is read.
 */
#include "platform/linux/desktop/image_file_dialog_imp.h"

#include <gtest/gtest.h>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "kit/graphics/image_file.h"
#include "platform/linux/desktop/gtk_host.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/file_dialog_user.h"
#include "tests/platform/linux/test_media.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

class ImageFileDialogTest : public testing::Test {
 protected:
  ImageFileDialogTest() {
    workers_.Start(1);
    service_.SetWorkers(workers_);
    EXPECT_TRUE(SaveImageFile(picture_, PixelBuffer(2, 2, 3)));
  }
  // The worker is stopped before the queue is emptied, so nothing can be posted afterwards that
  // refers to the members.
  ~ImageFileDialogTest() override {
    workers_.Stop();
    DropMainThreadWork();
  }

  // Other events taken on the way are dropped, so a test that also needs a notice has to gather
  // both itself.
  std::vector<PickedFile> WaitForFiles() {
    std::vector<PickedFile> files;
    EXPECT_TRUE(session_.WaitUntil([&] {
      for (const UIEvent& event : events_.Take()) {
        if (event.id == UIEventId::kFilesPicked) files = *event.Data<std::vector<PickedFile>>();
      }
      return !files.empty();
    }));
    return files;
  }

  DesktopSession& session_ = DesktopSession::Get();
  FileDialogUser user_;
  EventRecorder events_;
  TemporaryFolder folder_;
  TaskScheduler workers_;
  ImageFileDialogImp service_;
  const std::string picture_ = folder_ / "picture.png";
};

TEST_F(ImageFileDialogTest, PicksPicturesAndVideosWithTheirPreviews) {
  // The second file holds Matroska under the name of an MP4, so its ending alone would let it
  // through. Only two of the three chosen files may arrive.
  const std::string video = folder_ / "video.mp4", other = folder_ / "matroska.mp4";
  for (const std::string& end :
       {"mp4mux ! filesink location=" + video, "matroskamux ! filesink location=" + other}) {
    ASSERT_TRUE(RunGStreamer(
        "videotestsrc num-buffers=10 ! video/x-raw,width=64,height=48 ! avenc_mpeg4 ! " + end));
  }
  service_.SetAllowSeveral(true);
  service_.SetIncludeVideos(true);
  service_.PickMedia();
  // A second request while the dialog is open must not open another; after one choice no dialog
  // may be left.
  service_.PickMedia();
  user_.ChooseAll({picture_, video, other});
  EXPECT_FALSE(user_.SeesDialog());
  std::vector<PickedFile> files = WaitForFiles();
  ASSERT_EQ(files.size(), 2u);
  // The order of arrival isn't relied on, so the picture is moved to the front.
  if (files[0].kind == PickedFile::Kind::kVideo) std::swap(files[0], files[1]);
  // A picture is its own preview; a video comes with a separate image, here of the video's size,
  // 64 by 48.
  EXPECT_EQ(files[0].second_path, files[0].path);
  EXPECT_EQ(files[1].path, video);
  EXPECT_EQ(ReadImageInfo(files[1].second_path).value_or(ImageInfo()).size, (Size{64, 48}));
}

TEST_F(ImageFileDialogTest, BeginsInTheFolderOfTheLastChoice) {
  service_.PickMedia();
  user_.Choose(picture_);
  // The first choice must be finished before the next dialog can begin in its folder.
  WaitForFiles();
  service_.PickMedia();
  EXPECT_TRUE(session_.WaitUntil([&] { return user_.GetFolder() == folder_.path(); }));
}

// GTK has marked the first file already, and suggests a name for saving.
TEST_F(ImageFileDialogTest, WhatIsPressedQuicklyChoosesNothing) {
  const auto press_quickly = [this] {
    // Stopping the clock makes the presses fall at the moment of opening. On a slow computer
    // enough real time might pass for them to count.
    SetClockForTest(ClockMilliseconds());  // however slow the computer is
    user_.PressQuickly();
    ReleaseClockForTest();
    ASSERT_TRUE(user_.SeesDialog());
  };
  // This first round only makes the next dialog begin in the picture's folder, where there is a
  // file for GTK to mark.
  service_.PickMedia();
  user_.Choose(picture_);
  WaitForFiles();
  service_.PickMedia();
  press_quickly();
  user_.Choose(picture_);
  WaitForFiles();

  EXPECT_TRUE(service_.SaveImage(picture_));
  press_quickly();
  user_.SaveAs(folder_.path(), "copy.png");
  EXPECT_TRUE(session_.WaitUntil([&] { return !folder_.Read("copy.png").empty(); }));
}

TEST_F(ImageFileDialogTest, SavesThePictureAsItWasWhenAsked) {
  const std::string before = folder_.Read("picture.png");
  EXPECT_FALSE(service_.SaveImage(folder_ / "missing.png"));
  // The failure is told by a single event, which is taken here so that the wait below can't
  // mistake it for the later one.
  EXPECT_EQ(events_.Take().size(), 1u);
  EXPECT_TRUE(service_.SaveImage(picture_));
  // The source changes while the dialog is still open. The saved copy must have the old content,
  // so it has to be read when SaveImage is called.
  folder_.Write("picture.png", "the next picture");
  user_.SaveAs(folder_.path(), "copy.png");
  EXPECT_TRUE(session_.WaitUntil([&] { return !events_.Take().empty(); })) << "the user is told";
  EXPECT_EQ(folder_.Read("copy.png"), before);
}

// GTK's own question would run a loop of its own, and no more frames would come.
TEST_F(ImageFileDialogTest, ReplacesAFileOnlyWhenAskedAndStopsNothingMeanwhile) {
  folder_.Write("mine.png", "mine");
  EXPECT_TRUE(service_.SaveImage(picture_));
  user_.SaveAs(folder_.path(), "mine.png");
  // Declining returns the user to the dialog and leaves the file alone; another name or another
  // try is still possible.
  user_.AnswerQuestion(false);
  EXPECT_TRUE(user_.SeesDialog());
  EXPECT_EQ(folder_.Read("mine.png"), "mine");
  user_.SaveAs(folder_.path(), "mine.png");
  user_.AnswerQuestion(true);
  EXPECT_FALSE(user_.SeesDialog());
  EXPECT_TRUE(
      session_.WaitUntil([&] { return folder_.Read("mine.png") == folder_.Read("picture.png"); }));
}

TEST_F(ImageFileDialogTest, FramesGoOnWhileTheDialogReportsAnError) {
  int frames = 0;
  // The frame function pumps GTK itself and ends after the third call. Three frames must come
  // while the error about the missing folder is shown.
  GtkHost::SetFrame([&] {
    GtkHost::Pump();
    return ++frames < 3;
  });
  service_.PickAnyFile();
  user_.Type("/no such folder/file");
  EXPECT_TRUE(session_.WaitUntil([&] { return frames >= 3; }));
  // The function refers to the local counter, so it is taken away before the test ends.
  GtkHost::SetFrame(nullptr);
  EXPECT_TRUE(user_.SeesDialog());
}

TEST_F(ImageFileDialogTest, OfSeveralPicturesTheDamagedOneIsNamedAndLeftOut) {
  // The texts are needed because the notice is compared by its wording, which begins with the name
  // of the damaged file.
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  const std::string whole = folder_.Read("picture.png");
  // Half the file keeps its beginning, so it still starts like a PNG.
  const std::string damaged = folder_.Write("damaged.png", whole.substr(0, whole.size() / 2));
  service_.SetAllowSeveral(true);
  service_.PickMedia();
  user_.ChooseAll({damaged, picture_});
  std::string notice;
  std::vector<PickedFile> files;
  // Notice and files are gathered in one loop, since Take hands out each event once and either
  // could be lost to a separate wait.
  EXPECT_TRUE(session_.WaitUntil([&] {
    for (const UIEvent& event : events_.Take()) {
      if (event.id == UIEventId::kNoticeRequested) notice = *event.Data<std::string>();
      if (event.id == UIEventId::kFilesPicked) files = *event.Data<std::vector<PickedFile>>();
    }
    return !files.empty();
  }));
  EXPECT_EQ(notice.find("「damaged.png」"), 0u) << notice;
  ASSERT_EQ(files.size(), 1u);
  // Overwriting the original must not change what was picked, so the picture has to be handed over
  // as a copy.
  folder_.Write("picture.png", "the next screenshot");
  EXPECT_EQ(ReadWholeFile(files[0].path), whole);
}

TEST_F(ImageFileDialogTest, AnyFileHasNoPicture) {
  const std::string file = folder_.Write("講義.pdf", "pdf");
  service_.PickAnyFile();
  user_.Choose(file);
  const std::vector<PickedFile> files = WaitForFiles();
  EXPECT_EQ(files[0].kind, PickedFile::Kind::kAnyFile);
  EXPECT_EQ(files[0].path, file);
  // The empty second path says that there is no preview; the file itself is passed on by its own
  // path.
  EXPECT_EQ(files[0].second_path, "");
}

}  // namespace
}  // namespace quorli
