/*
 * Plays sounds from files and from servers on this machine, and judges the player by the events it
 * sends. A sound is over once the player's path is empty; kAudioEnded then means that it reached
 * its end, kAudioStopped that it failed or gave way to another. A server that the player may reach
 * has its address passed to LetOthersUse before anything is played from it. Playing goes on in the
 * background, so the tests wait through the recorder before they take the events.
 */
#include "platform/linux/media/audio_player_imp.h"

#include <gmock/gmock.h>
#include <httplib.h>

#include <thread>

#include "kit/base/digest.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "platform/linux/http/private_network.h"
#include "platform/linux/http/trusted_certificates.h"
#include "tests/platform/linux/raw_server.h"
#include "tests/platform/linux/test_certificate.h"
#include "tests/platform/linux/test_media.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::Pair;

class AudioPlayerTest : public testing::Test {
 protected:
  using Events = std::vector<std::pair<UIEventId, std::string>>;

  // Reads a string from each event, a source or the text of a notice, so it suits only tests whose
  // events all carry one.
  Events TakeEvents() {
    Events events;
    for (const UIEvent& event : recorder_.Take()) {
      events.emplace_back(event.id, *event.Data<std::string>());
    }
    return events;
  }
  // The path is emptied after an end as well as after a failure, so this wait returns in both
  // cases and the events have to tell which it was.
  bool WaitUntilIdle() {
    return recorder_.WaitUntil([this] { return player_.GetFilePath().empty(); });
  }

  TemporaryFolder folder_;
  EventRecorder recorder_;
  AudioPlayerImp player_;
};

TEST_F(AudioPlayerTest, ASoundGivesWayToTheNextWhichPlaysToItsEnd) {
  // A minute long, so that it can't end by itself before the second takes its place and send
  // kAudioEnded instead of kAudioStopped.
  const std::string first = folder_.Write("first.wav", MakeSound(60'000));
  // In an address, # would begin a fragment and ? a query, so this file is found only if its name
  // is escaped on the way to the player.
  const std::string second = folder_.Write("第二 #2?.wav", MakeSound(300));
  EXPECT_TRUE(player_.PlayFile(first));
  EXPECT_EQ(player_.GetFilePath(), first);
  // Waits until the first sound really runs, so that the change comes in the middle of playing and
  // not while it is still being opened.
  EXPECT_TRUE(recorder_.WaitUntil([this] { return player_.GetPosition() > 0; }));
  EXPECT_TRUE(player_.PlayFile(second));
  EXPECT_TRUE(WaitUntilIdle());
  EXPECT_EQ(player_.GetPosition(), 0);
  EXPECT_THAT(
      TakeEvents(),
      ElementsAre(Pair(UIEventId::kAudioStarted, first), Pair(UIEventId::kAudioStopped, first),
                  Pair(UIEventId::kAudioStarted, second), Pair(UIEventId::kAudioEnded, second)));
}

TEST_F(AudioPlayerTest, TellsWhatCanNotBePlayed) {
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  // A film without sound isn't shown either.
  const std::string film = folder_ / "film.webm";
  ASSERT_TRUE(
      RunGStreamer("videotestsrc num-buffers=3 ! vp8enc ! webmmux ! filesink location=" + film));
  // The last case has nothing to answer at its port, so the fetching fails and not the playing,
  // which gives another notice than the rest.
  const std::pair<std::string, int32_t> cases[] = {
      {folder_ / "missing.mp3", Text::CannotPlay},
      {folder_.Write("text.mp3", "This is no sound at all."), Text::CannotPlay},
      {film, Text::CannotPlay},
      {"test://audio", Text::CannotPlay},
      {"http://127.0.0.1:1/voice.mp3", Text::FileNotFetched}};
  for (const auto& [source, notice] : cases) {
    player_.PlayFile(source);
    EXPECT_TRUE(WaitUntilIdle()) << source;
    // Even a source that can't be played is announced as started first. The stop comes before the
    // notice.
    EXPECT_THAT(TakeEvents(), ElementsAre(Pair(UIEventId::kAudioStarted, source),
                                          Pair(UIEventId::kAudioStopped, source),
                                          Pair(UIEventId::kNoticeRequested, GetText(notice))));
  }
}

TEST_F(AudioPlayerTest, PlaysFromServersThatAreTrusted) {
  const TestCertificate certificate;
  httplib::SSLServer server(certificate.certificate(), certificate.key());
  // One request for each connection, so that no idle connection keeps the server's thread busy
  // when it is to be joined.
  server.set_keep_alive_max_count(1);
  server.Get("/voice.wav", [](const httplib::Request&, httplib::Response& response) {
    response.set_content(MakeSound(100), "audio/wav");
  });
  // The port is bound before the thread runs, so that its number is known for the addresses below.
  const int port = server.bind_to_any_port("127.0.0.1");
  LetOthersUse("https://127.0.0.1:" + std::to_string(port));
  std::thread thread([&] { server.listen_after_bind(); });
  const auto listen = [&] {
    player_.PlayFile("https://127.0.0.1:" + std::to_string(port) + "/voice.wav");
    EXPECT_TRUE(WaitUntilIdle());
    // The event at 0 is kAudioStarted and the one at 1 is the outcome. A failure adds a notice
    // after them, which is left out here.
    return TakeEvents()[1].first;
  };
  // The refusal has to be tried first, since the same address plays once its certificate is
  // trusted.
  EXPECT_EQ(listen(), UIEventId::kAudioStopped);
  certificate.Save(folder_ / "ca.pem");
  TrustCertificates(folder_ / "ca.pem");
  EXPECT_EQ(listen(), UIEventId::kAudioEnded);
  server.stop();
  thread.join();
}

TEST_F(AudioPlayerTest, ASoundStartsWhileItsDataTricklesIn) {
  // Stands before the site, whose thread reads from it for as long as the site lives.
  const std::string sound = MakeSound(60'000);
  WebSite site;
  LetOthersUse(site.Address("/"));
  site.server().Get("/voice.wav", [&](const httplib::Request&, httplib::Response& response) {
    response.set_content_provider(
        sound.size(), "audio/wav", [&](size_t offset, size_t length, httplib::DataSink& sink) {
          // At most 4500 bytes go out at a time, with a pause of 2 ms before each, so playing has
          // to begin with a part of the sound.
          std::this_thread::sleep_for(std::chrono::milliseconds(2));
          return sink.write(sound.data() + offset, std::min<size_t>(length, 4500));
        });
  });
  // Whether a start goes wrong depends on timing, so one round would prove little. Each new round
  // replaces the sound that still plays from the last.
  for (int i = 0; i < 20; ++i) {
    player_.PlayAddress(site.Address("/voice.wav"));
    // Without a break, so that it hears at once of what comes.
    while (player_.GetPosition() == 0) DrainMainThreadWork();
  }
}

// What others have sent may be a playlist.
TEST_F(AudioPlayerTest, APlaylistLeadsNowhereButToTheWebAndEnds) {
  const std::string sound = folder_ / "sound.ts";
  ASSERT_TRUE(
      RunGStreamer("audiotestsrc num-buffers=20 ! audioconvert ! avenc_aac ! mpegtsmux ! "
                   "filesink location=" +
                   sound));
  const std::string start = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n";
  const std::string end = "\n#EXT-X-ENDLIST\n";
  // Only site is passed to LetOthersUse. The other stays out of bounds, and the count of its
  // visits at the end shows that it wasn't even asked.
  WebSite site, closed;
  LetOthersUse(site.Address("/"));
  // Both hold the same playable sound, so the case that leads to the closed one can't fail merely
  // because nothing is there.
  for (WebSite* each : {&site, &closed}) {
    each->Add("/sound.ts", *ReadWholeFile(sound), "video/mp2t");
  }
  // Many servers can't send a part of a file.
  const RawServer simple_server("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + start +
                                "#EXTINF:1,\n" + site.Address("/sound.ts") + end);
  LetOthersUse(simple_server.address());
  std::string parts;
  for (int i = 0; i < 1000; ++i) parts += "#EXTINF:1,\nsound.ts\n";
  // The first call sends the head of the playlist and each later one a thousand more entries. The
  // provider never reports that it is done, so the player has to give up by itself.
  site.server().Get("/endless", [&](const httplib::Request&, httplib::Response& response) {
    response.set_chunked_content_provider("", [&](size_t offset, httplib::DataSink& sink) {
      const std::string& more = offset == 0 ? start : parts;
      return sink.write(more.data(), more.size());
    });
  });
  // The file exists and can be played, so this list fails only because an entry from the web
  // points to a local file.
  const std::string file_part = start + "#EXTINF:1,\nfile://" + sound + end;
  // The length is given because the tag holds zero bytes, at which a plain literal would end. It
  // puts other bytes ahead of #EXTM3U, so the list doesn't begin with its usual mark.
  const std::string tag("ID3\x03\0\0\0\0\0\x0a\0\0\0\0\0\0\0\0\0\0", 20);
  // The first two show that ordinary playlists play, with a relative and with a full address. Most
  // of the others try to reach the local file by different ways: as an entry, behind a tag,
  // through a nested list inside a data address, and as a key.
  const std::pair<std::string, UIEventId> cases[] = {
      {site.Add("/good", start + "#EXTINF:1,\nsound.ts" + end), UIEventId::kAudioEnded},
      {simple_server.address(), UIEventId::kAudioEnded},
      {site.Add("/part", file_part), UIEventId::kAudioStopped},
      {site.Add("/closed", start + "#EXTINF:1,\n" + closed.Address("/sound.ts") + end),
       UIEventId::kAudioStopped},
      {site.Add("/tagged", tag + file_part), UIEventId::kAudioStopped},
      {site.Add("/variant",
                "#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1000\n"
                "data:application/vnd.apple.mpegurl;base64," +
                    Base64Encode(file_part)),
       UIEventId::kAudioStopped},
      {site.Add("/key", start + "#EXT-X-KEY:METHOD=AES-128,URI=\"file://" + sound +
                            "\"\n#EXTINF:1,\nsound.ts" + end),
       UIEventId::kAudioStopped},
      {site.Address("/endless"), UIEventId::kAudioStopped},
  };
  for (const auto& [address, outcome] : cases) {
    EXPECT_TRUE(player_.PlayAddress(address));
    EXPECT_TRUE(WaitUntilIdle());
    EXPECT_EQ(TakeEvents()[1].first, outcome) << address;
  }
  EXPECT_EQ(closed.CountVisits("/sound.ts"), 0);
}

TEST_F(AudioPlayerTest, PlaysAtAnotherSpeed) {
  // Longer than the test would wait.
  const std::string sound = folder_.Write("sound.wav", MakeSound(100'000));
  // 100,000 ms at fifty times the speed take 2 seconds.
  player_.PlayFile(sound, 50.0);
  EXPECT_TRUE(WaitUntilIdle());
  EXPECT_EQ(TakeEvents().back().first, UIEventId::kAudioEnded);
}

TEST_F(AudioPlayerTest, AnAddressNeverOpensAFile) {
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  const std::string file = folder_.Write("private.wav", MakeSound(300));
  // A bare path, a file address, and a path that looks relative but climbs out of its folder to
  // the same file.
  for (const std::string& address : {file, "file://" + file, "img/../../../../../../.." + file}) {
    EXPECT_FALSE(player_.PlayAddress(address)) << address;
    // The notice stands alone, without kAudioStarted: the address is refused before it becomes the
    // current sound.
    EXPECT_THAT(TakeEvents(),
                ElementsAre(Pair(UIEventId::kNoticeRequested, GetText(Text::CannotPlay))));
  }
  // True means only that the address was accepted. That nothing answers there comes out later, so
  // the test waits for the player to finish.
  EXPECT_TRUE(player_.PlayAddress("http://127.0.0.1:1/voice.mp3"));
  EXPECT_TRUE(WaitUntilIdle());
}

}  // namespace
}  // namespace quorli
