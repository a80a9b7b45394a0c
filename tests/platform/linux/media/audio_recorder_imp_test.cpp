/*
 * Records through AudioRecorderImp with SDL's dummy driver in place of a real microphone. The
 * tests check that a finished recording keeps its own file with a plausible length, that an
 * unfinished one leaves no file, and that a missing microphone leads to a notice. The driver is
 * chosen through an environment variable, which has to be set before a recorder starts.
 */
#include "platform/linux/media/audio_recorder_imp.h"

#include <gmock/gmock.h>
#include <stdlib.h>

#include <filesystem>

#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "platform/linux/media/media_pipeline.h"
#include "tests/platform/linux/test_media.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

class AudioRecorderTest : public testing::Test {
 protected:
  // A microphone that hears nothing.
  AudioRecorderTest() {
    setenv("SDL_AUDIODRIVER", "dummy", true);
    // folder_ is a member and so exists before this body runs. What is written below this path
    // stays out of the user's own folders.
    setenv("XDG_STATE_HOME", folder_.path().c_str(), true);
  }

  void Record(AudioRecorder& recorder, int milliseconds) {
    // A failed assertion leaves only this function, so the caller goes on. After success the
    // recording still runs, and the caller has to stop or drop it.
    ASSERT_TRUE(recorder.Start());
    EXPECT_TRUE(recorder.IsRecording());
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  }

  // Again if a busy machine has given the microphone no turn.
  void RecordSound(AudioRecorder& recorder, int milliseconds) {
    // Each attempt is a whole new recording, so the path has to be read after this has returned.
    EXPECT_TRUE(events_.WaitUntil([&] {
      Record(recorder, milliseconds);
      recorder.Stop();
      return recorder.GetLength() > 0;
    }));
  }

  TemporaryFolder folder_;
  EventRecorder events_;
};

TEST_F(AudioRecorderTest, EachRecordingIsASoundOfItsOwn) {
  AudioRecorderImp recorder;
  RecordSound(recorder, 300);
  EXPECT_FALSE(recorder.IsRecording());
  const std::string first = recorder.GetFilePath();

  RecordSound(recorder, 1000);
  EXPECT_NE(recorder.GetFilePath(), first);
  EXPECT_TRUE(std::filesystem::exists(first));
  EXPECT_THAT(events_.Take(), testing::IsEmpty());

  const auto pipeline = MediaPipeline::Create(recorder.GetFilePath(), {});
  pipeline->SetPlaying(true);
  // The duration is known only some time after the pipeline has begun to play, hence the wait
  // before the comparison.
  EXPECT_TRUE(events_.WaitUntil([&] { return pipeline->GetDuration() > 0; }));
  EXPECT_NEAR(pipeline->GetDuration(), recorder.GetLength(), 100);
}

TEST_F(AudioRecorderTest, DropsWhatRunsAtTheEnd) {
  std::string path;
  {
    AudioRecorderImp recorder;
    Record(recorder, 1);
    // Read while the recorder lives, since the path is needed after its destructor has run. Stop
    // isn't called, so the recording is still open then.
    path = recorder.GetFilePath();
    EXPECT_TRUE(std::filesystem::exists(path));
  }
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(AudioRecorderTest, SaysWhenThereIsNoMicrophone) {
  // Replaces the driver set by the fixture with a name that SDL doesn't know, so that opening the
  // microphone fails.
  setenv("SDL_AUDIODRIVER", "none of these", true);
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  AudioRecorderImp recorder;
  EXPECT_FALSE(recorder.Start());
  EXPECT_FALSE(recorder.IsRecording());
  const std::vector<UIEvent> events = events_.Take();
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(*events[0].Data<std::string>(), GetText(Text::NoMicrophone));
}

}  // namespace
}  // namespace quorli
