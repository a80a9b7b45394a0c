/*
 * Passes texts and pictures between the clipboard class and other programs, played by xclip or by
 * GTK calls in this process. The clipboard's content stays with the program that offers it, so
 * whoever pastes needs an answer from a running owner. That is why the tests keep the session's
 * loop going while another program reads, and stop the other program with signals to see how the
 * class waits.
 */
#include "platform/linux/desktop/clipboard_imp.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <future>

#include "kit/graphics/image_file.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/support/event_recorder.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// The bytes run 0, 14, 28 up to 238 for the 18 of a 3 by 2 picture with three channels. All fit in
// a byte and no two are equal, so a swapped row or channel is noticed.
PixelBuffer MakePicture() {
  PixelBuffer picture(3, 2, 3);
  for (size_t i = 0; i < picture.bytes.size(); ++i) picture.bytes[i] = 14 * i;
  return picture;
}

class ClipboardTest : public testing::Test {
 protected:
  // What another program gets when somebody pastes there.
  std::string PasteElsewhere(const std::string& content_type) {
    // xclip asks this process for the content, and only the running main loop can answer. Reading
    // the pipe on this thread would leave both waiting for each other, so a second thread reads
    // while WaitUntil polls for the result.
    auto output = std::async(std::launch::async, [&] {
      FILE* const pipe =
          popen(("xclip -selection clipboard -o -t " + content_type + " 2>&1").c_str(), "r");
      std::string bytes;
      for (int byte; (byte = fgetc(pipe)) != EOF;) bytes += static_cast<char>(byte);
      pclose(pipe);
      return bytes;
    });
    EXPECT_TRUE(session_.WaitUntil(
        [&] { return output.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    return output.get();
  }
  void CopyElsewhere(const std::string& content_type, const std::string& file) {
    const std::string command = "xclip -selection clipboard -t " + content_type + " -i " + file;
    EXPECT_EQ(std::system((command + " >/dev/null 2>&1").c_str()), 0);
  }

  // By a program that can be stopped.
  static pid_t OfferElsewhere(const std::string& file, const char* content_type = "UTF8_STRING") {
    // With -quiet xclip stays in the foreground, so the returned process is the owner itself and
    // signals reach it. The caller must kill it and wait for it.
    const pid_t program = fork();
    if (program != 0) return program;
    execlp("xclip", "xclip", "-quiet", "-selection", "clipboard", "-t", content_type, "-i",
           file.c_str(), nullptr);
    // Reached only if xclip can't be started; _exit keeps the child from running the exit handlers
    // of the test process.
    _exit(127);
  }

  std::string PastePicture() {
    // The optional tells an answer with an empty path, meaning no readable picture, from no answer
    // yet.
    std::optional<std::string> file;
    clipboard_.GetBitmap([&](const auto& picture) { file = picture.file; });
    EXPECT_TRUE(session_.WaitUntil([&] { return file.has_value(); }));
    return file.value_or("");
  }

  DesktopSession& session_ = DesktopSession::Get();
  TemporaryFolder folder_;
  ClipboardImp clipboard_;
};

TEST_F(ClipboardTest, ExchangesTextsWithOtherPrograms) {
  const std::string text = "你好\nQuorli 🐟";
  EXPECT_TRUE(clipboard_.SetText(text));
  EXPECT_EQ(clipboard_.GetText(), text);
  EXPECT_FALSE(clipboard_.HasBitmap());
  EXPECT_EQ(PasteElsewhere("UTF8_STRING"), text);

  CopyElsewhere("UTF8_STRING", folder_.Write("text", "別的程式"));
  // The change of owner reaches this process as an event, so the old text may be seen for a
  // moment.
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.GetText() == "別的程式"; }));
}

TEST_F(ClipboardTest, ExchangesPicturesWithOtherPrograms) {
  const PixelBuffer picture = MakePicture();
  const std::string file = folder_ / "picture.png";
  ASSERT_TRUE(SaveImageFile(file, picture));
  EXPECT_TRUE(clipboard_.SetBitmap(file));
  EXPECT_EQ(clipboard_.GetText(), std::nullopt);
  const std::string pasted = folder_.Write("pasted", PasteElsewhere("image/png"));
  EXPECT_EQ(LoadImageFile(pasted).value_or(PixelBuffer()).bytes, picture.bytes);
  EXPECT_TRUE(clipboard_.HasBitmap());
  // A picture set by this class comes back as the same file, without being encoded again.
  EXPECT_EQ(PastePicture(), file) << "as small as it was";

  CopyElsewhere("image/png", file);
  // The same picture is on the clipboard before and after, so a path other than our own is the
  // sign that the other program has taken over.
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.HasBitmap() && PastePicture() != file; }));
  const std::string first = PastePicture();
  EXPECT_EQ(LoadImageFile(first).value_or(PixelBuffer()).bytes, picture.bytes);
  // Each paste gets a file of its own, so a later one can't overwrite a picture still in use.
  EXPECT_NE(PastePicture(), first);

  // A picture was there before as well, so the loop below watches the list of offered formats to
  // learn when the new owner has taken over.
  CopyElsewhere("image/jpeg", folder_.Write("broken", "no picture"));
  while (PasteElsewhere("TARGETS").find("image/jpeg") == std::string::npos) continue;
  // Whether there is a picture depends on the format offered; that its content is broken shows
  // only on pasting.
  EXPECT_TRUE(clipboard_.HasBitmap());
  EXPECT_EQ(PastePicture(), "");
}

TEST_F(ClipboardTest, TakesEachFormatOrSaysThatItCant) {
  ASSERT_TRUE(SaveImageFile(folder_ / "picture.webp", MakePicture()));
  CopyElsewhere("image/webp", folder_ / "picture.webp");
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.HasBitmap(); }));
  EXPECT_TRUE(LoadImageFile(PastePicture()));
  // Removes the WebP picture, so that the next wait can end only when the AVIF offer arrives.
  clipboard_.SetText("");
  CopyElsewhere("image/avif", folder_ / "picture.webp");
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.HasBitmap(); }));
  bool is_unreadable = false;
  clipboard_.GetBitmap([&](const auto& picture) { is_unreadable = picture.is_unreadable; });
  // There is no wait before this, so the callback must have run before GetBitmap returned.
  EXPECT_TRUE(is_unreadable);
}

TEST_F(ClipboardTest, GoesOnWhileAPictureIsHandedOver) {
  const std::string file = folder_ / "picture.png";
  ASSERT_TRUE(SaveImageFile(file, MakePicture()));
  clipboard_.SetText("");
  const pid_t other = OfferElsewhere(file, "image/png");
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.HasBitmap(); }));
  // The owner is stopped only after its offer was seen: the picture is known to exist but can't be
  // delivered until SIGCONT.
  kill(other, SIGSTOP);
  std::optional<std::string> pasted;
  clipboard_.GetBitmap([&](const auto& picture) { pasted = picture.file; });
  EXPECT_FALSE(pasted) << "the program would stand still";
  kill(other, SIGCONT);
  EXPECT_TRUE(session_.WaitUntil([&] { return pasted.has_value(); }));
  EXPECT_TRUE(LoadImageFile(pasted.value_or("")));
  kill(other, SIGKILL);
  waitpid(other, nullptr, 0);
}

// Spreadsheets offer both.
TEST_F(ClipboardTest, PrefersTheTextToAPictureOfIt) {
  // The last numbers, 0 and 1, are what GTK passes to give as its type when somebody asks for that
  // format.
  GtkTargetEntry types[] = {{const_cast<char*>("UTF8_STRING"), 0, 0},
                            {const_cast<char*>("image/png"), 0, 1}};
  // The plus turns the lambda into the plain function pointer that GTK's C interface takes.
  const auto give = +[](GtkClipboard*, GtkSelectionData* data, guint type, gpointer picture) {
    const std::string content = type == 0 ? "3.14" : *static_cast<std::string*>(picture);
    gtk_selection_data_set(data, gtk_selection_data_get_target(data), 8,
                           reinterpret_cast<const guchar*>(content.data()),
                           static_cast<int>(content.size()));
  };
  const auto forget = +[](GtkClipboard*, gpointer) {};
  ASSERT_TRUE(SaveImageFile(folder_ / "picture.png", MakePicture()));
  std::string picture = folder_.Read("picture.png");
  clipboard_.SetText("");  // starts GTK
  GtkClipboard* const clipboard = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
  gtk_clipboard_set_with_data(clipboard, types, 2, give, forget, &picture);
  EXPECT_FALSE(clipboard_.HasBitmap());
  EXPECT_EQ(clipboard_.GetText(), "3.14");
  // The offer points to the local picture string, so it has to be withdrawn before the test ends.
  gtk_clipboard_clear(clipboard);
}

TEST_F(ClipboardTest, KeepsWhatItHasWhenAPictureCantBeRead) {
  clipboard_.SetText("text");
  // The file has to be checked before the clipboard is claimed, or the text would be lost.
  EXPECT_FALSE(clipboard_.SetBitmap(folder_ / "missing.png"));
  EXPECT_EQ(clipboard_.GetText(), "text");
}

TEST_F(ClipboardTest, WaitsForABusyProgramButNotForever) {
  const std::string file = folder_.Write("text", "seen once");
  pid_t other = OfferElsewhere(file);
  EXPECT_TRUE(session_.WaitUntil([&] { return clipboard_.GetText() == "seen once"; }));
  kill(other, SIGSTOP);
  EventRecorder events;
  // The owner still holds the clipboard but can't answer, so GetText has to give up and tell the
  // user.
  EXPECT_EQ(clipboard_.GetText(), std::nullopt);
  EXPECT_GT(std::ranges::count(events.TakeIds(), UIEventId::kNoticeRequested), 0);
  const auto wake = +[](gpointer other) -> gboolean {
    kill(*static_cast<pid_t*>(other), SIGCONT);
    return G_SOURCE_REMOVE;
  };
  // An idle callback runs only while the main loop turns. The owner is therefore woken from within
  // GetText, which shows that its waiting keeps the loop alive.
  g_idle_add(wake, &other);
  EXPECT_EQ(clipboard_.GetText(), "seen once");
  kill(other, SIGKILL);
  waitpid(other, nullptr, 0);
}

}  // namespace
}  // namespace quorli
