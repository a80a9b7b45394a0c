/*
 * Plays films, sounds and web pages in the dialog on a desktop session and judges it from outside:
 * by the color in the middle of the screen, by what an Ear hears, and by the events that the
 * screens get. Play and PlayMedia open the window, Show brings back the last film, and the window
 * goes through Close, through the window manager or because the source fails. Nearly everything
 * happens later than the call that asks for it, so the tests wait through the session, with
 * conditions that are checked again and again.
 */
#include "platform/linux/media/video_play_dialog_imp.h"

#include <gmock/gmock.h>

#include <thread>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/http/private_network.h"
#include "platform/linux/media/media_pipeline.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/test_media.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class VideoPlayDialogTest : public testing::Test {
 protected:
  // A picture and a tone, for so many tenths of a second.
  std::string MakeFilm(const std::string& pattern = "solid-color foreground-color=0xffff0000",
                       int tenths = 10) {
    // The path is the same for each call, so a second film in one test overwrites the first.
    const std::string path = folder_ / "film.webm";
    const std::string length = " num-buffers=" + std::to_string(tenths);
    const std::string pictures = "videotestsrc pattern=" + pattern + length;
    // 800 samples at a rate of 8000 last a tenth of a second, as does one picture at 10 a second.
    // The same number of buffers therefore gives both tracks the same length.
    const std::string sound = "audiotestsrc samplesperbuffer=800" + length;
    // The muxer waits for data from both tracks. The queues let one run ahead meanwhile, without
    // which the two could block each other.
    EXPECT_TRUE(
        RunGStreamer(pictures + " ! video/x-raw,width=320,height=240,framerate=10/1 ! " +
                     "vp8enc target-bitrate=4000000 ! queue ! film. " + sound +
                     " ! audio/x-raw,rate=8000 ! vorbisenc ! queue ! film. webmmux name=film ! " +
                     "filesink location=" + path));
    return path;
  }

  // What the screen shows at the middle of the main window.
  bool IsRedInTheMiddle() {
    const Rect client = session_.form().GetClientRect();
    const auto [red, green, blue] =
        ReadScreen(client.left + client.width() / 2, client.top + client.height() / 2);
    return red > 200 && green < 50 && blue < 50;
  }

  // As the window manager does for the user.
  static void AskToClose() {
    GList* const windows = gtk_window_list_toplevels();
    for (GList* window = windows; window; window = window->next) {
      if (gtk_widget_get_visible(GTK_WIDGET(window->data))) {
        // This only asks: the window closes later, from the main loop, so the caller has to wait
        // for it.
        gtk_window_close(GTK_WINDOW(window->data));
      }
    }
    // Frees the list alone, since the windows belong to GTK.
    g_list_free(windows);
  }

  // Whether the window was opened, for each time that the screens heard of it.
  std::vector<bool> TakeChanges() {
    std::vector<bool> changes;
    // Taking empties the recorder, so events of other kinds are lost to later checks.
    for (const UIEvent& event : events_.Take()) {
      if (event.id == UIEventId::kPlayerWindowChanged) changes.push_back(event.value != 0);
    }
    return changes;
  }

  const Ear ear_;
  DesktopSession& session_ = DesktopSession::Get();
  TemporaryFolder folder_;
  EventRecorder events_;
  // Declared last and so destroyed first, while the folder and the recorder it may still need
  // exist.
  VideoPlayDialogImp dialog_;
};

TEST_F(VideoPlayDialogTest, ShowsAFilmOverTheMainWindowAgainAndAgain) {
  const std::string film = MakeFilm();
  dialog_.Show();
  // Without a film so far, Show opens nothing and tells nobody.
  EXPECT_THAT(TakeChanges(), ElementsAre());

  dialog_.Play(film);
  EXPECT_TRUE(session_.WaitUntil([this] { return IsRedInTheMiddle(); }));
  // The last picture stays, and the film begins anew when it is shown again.
  EXPECT_TRUE(session_.WaitUntil([this] {
    // The film lasts 1000 ms, so more than 1500 can be heard only if it runs a second time. Show
    // is called at each check from then on, also while the film runs again.
    if (ear_.GetHeardMilliseconds() >= 1000) dialog_.Show();
    return ear_.GetHeardMilliseconds() > 1500;
  }));
  dialog_.Play(film, VideoPlayDialog::Kind::kLive);
  EXPECT_TRUE(session_.WaitUntil([this] { return IsRedInTheMiddle(); }));
  // One entry for each Play. Showing a window that is already open adds none.
  EXPECT_THAT(TakeChanges(), ElementsAre(true, true));
}

TEST_F(VideoPlayDialogTest, AFilmPausesAndGoesOn) {
  dialog_.Play(folder_.Write("sound.wav", MakeSound(3000)));
  EXPECT_TRUE(session_.WaitUntil([this] { return ear_.GetHeardMilliseconds() >= 300; }));
  EXPECT_TRUE(dialog_.TogglePlaying());
  // Serves as a pause: the condition counts its own checks and holds at the fiftieth. Sound that
  // was already on its way can run out before the count is read.
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 50; });
  const int heard = ear_.GetHeardMilliseconds();
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 100; });
  // A further hundred checks bring no new sound, so the film stands still and isn't merely silent
  // for a moment.
  EXPECT_EQ(ear_.GetHeardMilliseconds(), heard);
  EXPECT_TRUE(dialog_.TogglePlaying());
  EXPECT_TRUE(session_.WaitUntil([&] { return ear_.GetHeardMilliseconds() > heard + 300; }));
}

TEST_F(VideoPlayDialogTest, ShowsThePageOfWhatIsNoFilm) {
  WebSite site;
  LetOthersUse(site.Address("/"));
  const std::string page = site.Add("/player", "<body style='background: red'>");
  const std::string address = "https://films.example/watch?v=1";
  // Turns the address of the film into the page to be shown, and gives an empty text for any other
  // address.
  dialog_.SetPageResolver([&](const std::string& asked) { return asked == address ? page : ""; });
  dialog_.PlayMedia(address);
  EXPECT_TRUE(session_.WaitUntil([this] { return IsRedInTheMiddle(); }));
  // The dialog keeps the address it was asked for, not the page that the resolver put in its
  // place.
  EXPECT_EQ(dialog_.GetUrl(), address);
  // The sound lasts a minute, so the red goes because the page makes way and not because something
  // has ended.
  dialog_.Play(folder_.Write("sound.wav", MakeSound(60'000)));
  EXPECT_TRUE(session_.WaitUntil([this] { return !IsRedInTheMiddle(); }));
}

TEST_F(VideoPlayDialogTest, NamesTheHostWhereAFilmLeadsAway) {
  WebSite site;
  LetOthersUse(site.Address("/"));
  // Takes the port from the site's address, as in ":8080", and puts another name before it. The
  // same server answers, but to the browser it is a different host.
  const std::string host = "localhost" + site.Address("").substr(site.Address("").rfind(':'));
  const std::string page = site.Add("/player", "<script>location='http://" + host + "/x'</script>");
  site.Add("/x", "<title>elsewhere</title>");
  dialog_.SetPageResolver([&](const std::string&) { return page; });
  dialog_.PlayMedia("https://films.example/watch?v=1");
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == host + " · elsewhere"; }));
}

TEST_F(VideoPlayDialogTest, APageMayBeAFilmItself) {
  WebSite site;
  LetOthersUse(site.Address("/"));
  // The resolver's answer is served as video/webm and not as HTML, so the red has to come from the
  // film itself.
  const std::string page = site.Add("/film", *ReadWholeFile(MakeFilm()), "video/webm");
  dialog_.SetPageResolver([&](const std::string&) { return page; });
  dialog_.PlayMedia("https://films.example/watch?v=1");
  EXPECT_TRUE(session_.WaitUntil([this] { return IsRedInTheMiddle(); }));
}

TEST_F(VideoPlayDialogTest, PlaysSoundsToo) {
  dialog_.Play(folder_.Write("sound.wav", MakeSound(300)));
  // 300 ms are the whole sound, so it has to be heard to its end.
  EXPECT_TRUE(session_.WaitUntil([this] { return ear_.GetHeardMilliseconds() >= 300; }));
  EXPECT_THAT(TakeChanges(), ElementsAre(true));
}

TEST_F(VideoPlayDialogTest, TellsTheScreensWhoeverClosesIt) {
  const std::string film = MakeFilm();
  dialog_.Play(film);
  dialog_.Close();
  // The second call finds no window, and the list below holds only one false.
  dialog_.Close();
  EXPECT_FALSE(GtkHost::HasWindow());
  EXPECT_THAT(TakeChanges(), ElementsAre(true, false));
  // The film is remembered after closing, which is what lets the following Show open it again.
  EXPECT_EQ(dialog_.GetUrl(), film);

  dialog_.Show();
  AskToClose();
  EXPECT_TRUE(session_.WaitUntil([] { return !GtkHost::HasWindow(); }));
  // The screens hear the same when the window manager closes the window as when the program does.
  EXPECT_THAT(TakeChanges(), ElementsAre(true, false));
}

TEST_F(VideoPlayDialogTest, ClosesForWhatIsNoFilmOrLeadsToOneOfThisMachine) {
  WebSite site;
  LetOthersUse(site.Address("/"));
  const std::string film = MakeFilm();
  // The entry leads to a film that exists and can be played, so only its being a local file stands
  // in the way.
  const std::string playlist = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nfile://" + film;
  const std::string address = site.Add("/part", playlist + "\n#EXT-X-ENDLIST\n");
  // Without the end mark a player takes the list for a running broadcast and would go on asking
  // for more.
  const std::string live_address = site.Add("/live", playlist + "\n");
  const std::pair<std::string, VideoPlayDialog::Kind> cases[] = {
      {folder_.Write("film.mp4", "This is no film at all."), VideoPlayDialog::Kind::kRecorded},
      {address, VideoPlayDialog::Kind::kRecorded},
      {live_address, VideoPlayDialog::Kind::kLive},
  };
  for (const auto& [source, kind] : cases) {
    dialog_.Play(source, kind);
    // The window opens before anything is known about the source, and closes once it has failed.
    EXPECT_TRUE(GtkHost::HasWindow());
    EXPECT_TRUE(session_.WaitUntil([] { return !GtkHost::HasWindow(); })) << source;
    const std::vector<UIEvent> events = events_.Take();
    // In this order: opened, closed, and then the notice that says why.
    ASSERT_EQ(events.size(), 3u);
    EXPECT_EQ(events[1].id, UIEventId::kPlayerWindowChanged);
    EXPECT_EQ(events[1].value, 0);
    EXPECT_EQ(events[2].id, UIEventId::kNoticeRequested);
  }
}

TEST_F(VideoPlayDialogTest, AFilmThatCannotBeReachedPlaysOnceItCan) {
  // The site lives only for this statement. Its address is left over, with a port at which nothing
  // listens any more.
  const std::string address = WebSite().Address("/film");
  LetOthersUse(address);
  bool has_failed = false;
  // The window stays open while the dialog tries again, so a line in the debug log is the only
  // sign that a try has failed.
  SetDebugLogSink([&](std::string_view) { has_failed = true; });
  dialog_.Play(address);
  EXPECT_TRUE(session_.WaitUntil([&] { return has_failed; }));
  SetDebugLogSink(nullptr);

  const std::string film = *ReadWholeFile(MakeFilm());
  httplib::Server server;
  server.Get("/film", [&](const httplib::Request&, httplib::Response& response) {
    response.set_content(film, "video/webm");
  });
  server.set_keep_alive_max_count(1);
  const size_t port = address.rfind(':') + 1;
  // The same port as before, so that the address the dialog is still trying begins to answer.
  ASSERT_TRUE(server.bind_to_port("127.0.0.1", std::stoi(address.substr(port))));
  std::thread thread([&] { server.listen_after_bind(); });
  EXPECT_TRUE(session_.WaitUntil([this] { return IsRedInTheMiddle(); }));
  // A single entry shows that the window stayed open from the first failure until the film came.
  EXPECT_THAT(TakeChanges(), ElementsAre(true));
  server.stop();
  thread.join();
}

// Ten at once, since one stands still only on a busy machine.
TEST_F(VideoPlayDialogTest, FilmsPlayWhenTheyAreMovedAsSoonAsPossible) {
  const std::string path = MakeFilm();
  std::vector<std::unique_ptr<MediaPipeline>> films(10);
  for (auto& film : films) {
    film =
        MediaPipeline::Create(path, {.video_sink = gst_element_factory_make("fakesink", nullptr)});
    film->SetPlaying(true);
  }
  EXPECT_TRUE(session_.WaitUntil([&] {
    for (const auto& film : films) {
      // Asks again as long as a film stands at 0, so the first call comes while it is still being
      // opened. A film that has moved is left alone, or it would be set back each time.
      if (film->GetPosition() == 0) film->Seek(500);
    }
    // Beyond 600 and not just at 500, so that each film has also played on from where it was
    // moved.
    return std::ranges::all_of(films, [](const auto& film) { return film->GetPosition() > 600; });
  }));
}

TEST_F(VideoPlayDialogTest, AFilmThatBreaksOffAtItsBeginningIsAskedForAgain) {
  // Four seconds of noise, which compresses badly and so gives a large file, of which a quarter is
  // still much.
  const std::string film = *ReadWholeFile(MakeFilm("snow", 40));
  // Atomic because the server's thread reads and counts while the test waits in its own.
  std::atomic<bool> has_failed = false;
  std::atomic<int> new_tries = 0;
  WebSite site;  // its thread uses all of these
  LetOthersUse(site.Address("/"));
  site.server().Get("/film", [&](const httplib::Request& request, httplib::Response& response) {
    // Counts only requests that come after a failure and ask for the film from its start. One with
    // a Range header would go on where the last broke off.
    new_tries += has_failed && !request.has_header("Range");
    const auto send_a_quarter = [&](size_t offset, size_t, httplib::DataSink& sink) {
      const size_t end = film.size() / 4;
      // After the quarter this returns false, which ends the answer although the full size was
      // announced.
      return offset < end && sink.write(&film[offset], end - offset);
    };
    response.set_content_provider(film.size(), "video/webm", send_a_quarter);
  });
  SetDebugLogSink([&](std::string_view) { has_failed = true; });
  dialog_.Play(site.Address("/film"));
  EXPECT_TRUE(session_.WaitUntil([&] { return new_tries > 1; }));
  // The sink refers to a local variable, so it has to go before the test returns.
  SetDebugLogSink(nullptr);
}

TEST_F(VideoPlayDialogTest, ClosesForAFilmThatDoesNotBegin) {
  WebSite site;
  LetOthersUse(site.Address("/"));
  dialog_.Play(site.Add("/film",
                        "#EXTM3U\n#EXT-X-TARGETDURATION:9999\n#EXTINF:9999,\nfile:///film.ts\n"
                        "#EXT-X-ENDLIST\n"));
  // Puts the clock a minute ahead instead of waiting that long for a film that doesn't begin.
  SetClockForTest(ClockMilliseconds() + 60'000);
  EXPECT_TRUE(session_.WaitUntil([] { return !GtkHost::HasWindow(); }));
  // The clock is shared with the tests that follow, so it is given back before the last check.
  ReleaseClockForTest();
  EXPECT_EQ(events_.Take().back().id, UIEventId::kNoticeRequested);
}

}  // namespace
}  // namespace quorli
