/*
 * Tests downloads and the self-update against local servers, with a real file dialog that is
 * operated as a user would. The service hands its requests to an HTTP connection that runs on one
 * worker, and results come back as recorded events while the session waits. The update tests add a
 * fresh key pair and point the service to it through environment variables. The last test covers
 * the choice of a file name without a dialog or network.
 */
#include "platform/linux/desktop/app_notification_imp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "messenger/buddy_chat.h"
#include "platform/linux/http/download_name.h"
#include "platform/linux/http/http_connection_imp.h"
#include "platform/service.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/file_dialog_user.h"
#include "tests/platform/linux/raw_server.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class AppNotificationTest : public testing::Test {
 protected:
  AppNotificationTest() {
    const FileDirectoryScope texts(TextTableFile());
    EXPECT_TRUE(LoadStringPresets());
    workers_.Start(1);
    connection_.SetScheduler(workers_);
    service_.SetConnection(connection_);
  }
  // The worker stops first, since it could otherwise still post to the main thread after the queue
  // was emptied. Both steps happen before the members that such work may refer to are destroyed.
  ~AppNotificationTest() override {
    workers_.Stop();
    DropMainThreadWork();
  }

  // Take removes what it returns, so the notices are gathered across rounds and all other events
  // are lost to the caller. When the wait runs out, the result is shorter than count, and the
  // caller's comparison fails.
  std::vector<std::string> WaitForNotices(size_t count) {
    std::vector<std::string> notices;
    session_.WaitUntil([&] {
      for (const UIEvent& event : events_.Take()) {
        if (event.id == UIEventId::kNoticeRequested) notices.push_back(*event.Data<std::string>());
      }
      return notices.size() >= count;
    });
    return notices;
  }

  // Members are destroyed from the bottom up: the service goes before the scheduler and connection
  // it uses, and the web site outlives them all.
  DesktopSession& session_ = DesktopSession::Get();
  EventRecorder events_;
  TemporaryFolder folder_;
  WebSite site_;
  HTTPConnectionImp connection_;
  TaskScheduler workers_;
  AppNotificationImp service_;
};

TEST_F(AppNotificationTest, KnowsTheComputerWithoutTellingItsId) {
  EXPECT_THAT(service_.GetDeviceId(),
              testing::MatchesRegex("[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}"));
  // A second object must give the same id, so it can't be made up anew for each one.
  EXPECT_EQ(service_.GetDeviceId(), AppNotificationImp().GetDeviceId());
  EXPECT_THAT(service_.GetSystemVersion(), testing::MatchesRegex("[0-9]+\\.[0-9]+"));
}

TEST_F(AppNotificationTest, DownloadsWhereTheUserWantsIt) {
  FileDialogUser user;
  // An address that isn't from the web is refused at once; the dialog answered below belongs to
  // the second call.
  EXPECT_FALSE(service_.DownloadToFile("file:///etc/passwd", "a"));
  EXPECT_TRUE(service_.DownloadToFile(site_.Add("/lesson", "content"), "lesson.txt"));
  user.SaveAs(folder_.path(), "lesson.txt");
  EXPECT_TRUE(session_.WaitUntil([this] { return folder_.Read("lesson.txt") == "content"; }));
}

TEST_F(AppNotificationTest, ADownloadThatBreaksOffBeginsAgain) {
  const RawServer cut("HTTP/1.1 200 OK\r\nContent-Length: 40\r\n\r\nhalf");
  site_.server().Get("/lesson", [&](const httplib::Request&, httplib::Response& response) {
    // The first visit gets only "cont" of the 7 bytes promised, and the false result makes the
    // server drop the connection. Later visits get the whole content.
    const bool breaks_off = site_.CountVisits("/lesson") == 1;
    response.set_content_provider(7, "text/plain", [=](size_t, size_t, httplib::DataSink& sink) {
      return sink.write("content", breaks_off ? 4 : 7) && !breaks_off;
    });
  });
  const auto download = [this](const std::string& address, const std::string& name) {
    EXPECT_TRUE(service_.DownloadToFile(address, ""));
    FileDialogUser().SaveAs(folder_.path(), name);
  };
  // This server promises 40 bytes and sends 4, so the download can't complete and the user hears
  // first that it waits.
  download(cut.address(), "never.txt");
  EXPECT_THAT(WaitForNotices(1), ElementsAre(GetText(Text::DownloadWaits)));
  // The leap in time uses up the patience with the first download. The second begins after it, so
  // it may still wait, try again and succeed: one notice of failure, one of waiting, one of
  // success, in no fixed order between the two downloads.
  SkipTimeForTest(600'000);
  download(site_.Address("/lesson"), "lesson.txt");
  EXPECT_THAT(WaitForNotices(3),
              UnorderedElementsAre("never.txt\n" + GetText(Text::FileNotFetched),
                                   GetText(Text::DownloadWaits), GetText(Text::FileSaved)));
  EXPECT_EQ(folder_.Read("lesson.txt"), "content");
}

TEST_F(AppNotificationTest, TellsWhyADownloadHasFailed) {
  const std::string place = folder_ / "place";
  site_.server().Get("/unplugged", [&](const httplib::Request&, httplib::Response& response) {
    // The folder vanishes after the user has chosen it and before the content is sent, so fetching
    // works and saving is what fails.
    std::filesystem::remove_all(place);
    response.set_content("content", "text/plain");
  });
  const struct {
    std::string address;
    int32_t notice;
  } kCases[] = {
      {site_.Address("/missing"), Text::FileNotGiven},
      {site_.Address("/unplugged"), Text::FileNotSaved},
  };
  for (const auto& c : kCases) {
    // The folder may remain from the case before; create_directory then just returns false.
    std::filesystem::create_directory(place);
    EXPECT_TRUE(service_.DownloadToFile(c.address, ""));
    FileDialogUser().SaveAs(place, "lesson.txt");
    EXPECT_THAT(WaitForNotices(1), ElementsAre("lesson.txt\n" + GetText(c.notice))) << c.address;
    EXPECT_FALSE(std::filesystem::exists(place + "/lesson.txt"));
  }
}

class SelfUpdateTest : public AppNotificationTest {
 protected:
  // The base class has already made the folder and the site, and installer_ is initialised before
  // this body runs, so all can be used here. The key pair is new for each test.
  SelfUpdateTest() {
    EXPECT_EQ(std::system(("cd " + folder_.path() +
                           " && openssl ecparam -genkey -name prime256v1 -noout -out private.pem"
                           " && openssl ec -in private.pem -pubout -out public.pem 2>&1 >/dev/null")
                              .c_str()),
              0);
    setenv("QUORLI_UPDATE_URL", site_.Address("/installer").c_str(), 1);
    setenv("QUORLI_UPDATE_KEY", (folder_ / "public.pem").c_str(), 1);
    site_.Add("/installer", installer_);
  }
  ~SelfUpdateTest() override {
    unsetenv("QUORLI_UPDATE_URL");
    unsetenv("QUORLI_UPDATE_KEY");
  }

  // Signs with the private key made in the constructor, by way of two files in the folder. Each
  // call overwrites them, so the signature is returned as content and not as a path.
  std::string Sign(const std::string& content) {
    folder_.Write("signed", content);
    EXPECT_EQ(std::system(("cd " + folder_.path() +
                           " && openssl dgst -sha256 -sign private.pem -out signature signed")
                              .c_str()),
              0);
    return folder_.Read("signature");
  }
  bool HasRun() const { return std::filesystem::exists(folder_ / "installed"); }

  // The installer leaves its mark.
  const std::string script_ = "#!/bin/sh\ntouch " + (folder_ / "installed") + "\n";
  // Built from script_, which must therefore stay declared above it. The build is one higher than
  // the running client's, which makes this installer a newer one.
  const std::string installer_ = script_ + "# build " + std::to_string(kClientBuild + 1) + "\n";
};

TEST_F(SelfUpdateTest, StartsWhatTheMakerHasSigned) {
  site_.Add("/installer.sig", Sign(installer_));
  EXPECT_TRUE(service_.SelfUpdate());
  // The first update is still under way, so a second is turned down.
  EXPECT_FALSE(service_.SelfUpdate());
  EXPECT_TRUE(session_.WaitUntil([this] { return HasRun(); }));
  std::vector<int64_t> busy;
  for (const UIEvent& event : events_.Take()) {
    // A notice of failure would also be caught here, because nothing but busy changes is allowed.
    EXPECT_EQ(event.id, UIEventId::kBusyChanged);
    busy.push_back(event.value);
  }
  EXPECT_THAT(busy, ElementsAre(1, 0, 1, 0));
}

TEST_F(SelfUpdateTest, RefusesEverythingElse) {
  // The result of SelfUpdate is ignored, as a refusal may only be known after fetching; the notice
  // is what counts.
  const auto fails = [this] {
    service_.SelfUpdate();
    return !WaitForNotices(1).empty();
  };
  EXPECT_TRUE(fails()) << "no signature";
  // The key is right but the signed text has one more space than the installer served, so the
  // signature doesn't match.
  site_.Add("/installer.sig", Sign(installer_ + " "));
  EXPECT_TRUE(fails()) << "a changed byte";
  // These are signed correctly, so only the build line can cause the refusal: none, a low one, or
  // two of them. The lengths 0, 15 and 25 give each its own path.
  for (const std::string build : {"", "# build 199881\n", "# build 199882\n# build 7\n"}) {
    const std::string path = "/old" + std::to_string(build.size());
    setenv("QUORLI_UPDATE_URL", site_.Add(path, script_ + build).c_str(), 1);
    site_.Add(path + ".sig", Sign(script_ + build));
    EXPECT_TRUE(fails()) << "an older one: " << build;
  }
  setenv("QUORLI_UPDATE_URL", site_.Address("/installer").c_str(), 1);
  setenv("QUORLI_UPDATE_KEY", (folder_ / "missing.pem").c_str(), 1);
  EXPECT_TRUE(fails()) << "no key";
  EXPECT_FALSE(HasRun());
}

TEST(DownloadNameTest, IsAPlainFileName) {
  // Folders, leading dots, control characters and marks that turn the writing direction are
  // removed. If nothing is left, the name comes from the address, decoded and without its query,
  // whose slash would otherwise yield "c". The long name shrinks from 209 bytes to 200: 140
  // letters and 20 characters of three bytes, none of them split.
  const struct {
    std::string suggested;
    std::string name;
  } kCases[] = {
      {"講義.pdf", "講義.pdf"},
      {"../../.bashrc", "bashrc"},
      {"C:\\Windows\\a\r\n.txt", "a.txt"},
      {"invoice_\u202Efdp.\u2066desktop", "invoice_fdp.desktop"},
      {"...", "last part.zip"},
      {"", "last part.zip"},
      {"folder/", "last part.zip"},
      {std::string(100, 'a') + std::string(40, 'b') +
           "一二三四五六七八九十一二三四五六七八九十一二三",
       std::string(100, 'a') + std::string(40, 'b') + "一二三四五六七八九十一二三四五六七八九十"},
  };
  for (const auto& c : kCases) {
    EXPECT_EQ(GetDownloadName("https://quorli.example/a/last%20part.zip?b=/c", c.suggested),
              c.name);
  }
  // Neither the suggestion nor the address holds a name, so the fixed one is used.
  EXPECT_EQ(GetDownloadName("https://quorli.example/", "."), "download");
}

}  // namespace
}  // namespace quorli
