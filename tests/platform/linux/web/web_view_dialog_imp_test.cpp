/*
 * Uses the web view dialog as a person would: a server in the test supplies the pages, and xdotool
 * moves the mouse and presses keys. What happened is read from the server's visits, the pixels on
 * the screen, the shown title and whether a window exists. Pages often report by fetching a path
 * of their own. Opening a page only starts it, so tests run the session with WaitUntil until a
 * condition holds. Presses count only some time after a page has appeared, and the helpers
 * therefore move the clock on before they click.
 */
#include "platform/linux/web/web_view_dialog_imp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <memory>
#include <thread>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "platform/app_notification.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/http/trusted_certificates.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/file_dialog_user.h"
#include "tests/platform/linux/test_certificate.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// A page hears what is pressed then, whatever was pressed before.
void Pause() { SkipTimeForTest(2000); }

// A link as large as the page.
std::string Link(const std::string& target) {
  // The argument is put among the attributes as it stands, so it can carry href, download and
  // target together.
  return "<a style='position:fixed;inset:0' " + target + ">x</a>";
}

class WebViewDialogTest : public testing::Test {
 protected:
  // The places of clicks below depend on these insets: the dialog's own buttons are pressed at y
  // 140, the page mostly at y 500.
  WebViewDialogTest() { dialog_.SetInsets({0, 100, 0, 700}); }

  bool WaitForVisit(const std::string& path, int count = 1) {
    // The count is a lower limit, so further visits do no harm.
    return session_.WaitUntil([=, this] { return site_.CountVisits(path) >= count; });
  }
  void Click(int x, int y) {
    // Places are counted from the form's corner, but xdotool wants them from the screen's. With
    // the form at 100, 30, a click at 300, 500 goes to 400, 530.
    const Rect client = session_.form().GetClientRect();
    const std::string place =
        std::to_string(client.left + x) + " " + std::to_string(client.top + y);
    EXPECT_EQ(std::system(("xdotool mousemove " + place + " click 1").c_str()), 0);
  }
  // Until the page reacts, since nobody says when it is ready for a click.
  bool ClickUntil(int x, int y, const std::function<bool()>& is_so) {
    int frames = 0;
    return session_.WaitUntil([&] {
      // Asked before each click, so that no further one is sent once the condition holds.
      if (is_so()) return true;
      // The first click comes at the 100th call, and each later one leaves as long for the page to
      // react.
      if (++frames % 100 == 0) {
        Pause();
        Click(x, y);
      }
      return false;
    });
  }

  // Presses what stands in the middle of the page, from above to below.
  bool TryAgainUntil(const std::function<bool()>& is_so) {
    int y = 200, frames = 0;
    return session_.WaitUntil([&] {
      if (++frames % 100 == 0) {
        Pause();
        Click(session_.form().GetClientRect().width() / 2, y);
        // The button's height isn't known, so the clicks go down in steps of 30 from 200 to 710
        // and then begin again.
        y = y < 700 ? y + 30 : 200;
      }
      return is_so();
    });
  }

  bool Shows(const std::array<int, 3>& color) {
    const Rect client = session_.form().GetClientRect();
    // A single pixel stands for the page, and it must match exactly, so pages are filled with one
    // plain color.
    return ReadScreen((client.left + client.right) / 2, (client.top + client.bottom) / 2) == color;
  }

  DesktopSession& session_ = DesktopSession::Get();
  WebSite site_;
  WebViewDialogImp dialog_;
};

TEST_F(WebViewDialogTest, RefusedAddressIsNeverAskedForAndMayCloseThePage) {
  site_.server().Get("/pay", [](const httplib::Request&, httplib::Response& response) {
    response.set_redirect("/paid?status=1");
  });
  std::string refused;
  // The filter is asked about the target of a redirect too, not just about the address that was
  // opened. It closes the dialog while it is still being asked, which the dialog has to bear.
  dialog_.SetNavigationFilter([&](const std::string& address) {
    if (address.find("/paid") == std::string::npos) return true;
    refused = address;
    dialog_.Close();
    return false;
  });
  EXPECT_TRUE(dialog_.OpenUrl(site_.Address("/pay")));
  EXPECT_TRUE(session_.WaitUntil([&] { return !refused.empty(); }));
  EXPECT_EQ(refused, site_.Address("/paid?status=1"));
  EXPECT_FALSE(GtkHost::HasWindow());
  // It was refused before a request went out.
  EXPECT_EQ(site_.CountVisits("/paid"), 0);
}

TEST_F(WebViewDialogTest, TheProgramGoesOnUntilAPageCanBeShown) {
  dialog_.OpenUrl(site_.Address("/first"));
  // Replaces the first page before that was asked for.
  dialog_.OpenUrl(site_.Address("/second"));
  EXPECT_FALSE(GtkHost::HasWindow());
  EXPECT_TRUE(WaitForVisit("/second"));
  EXPECT_TRUE(GtkHost::HasWindow());
  dialog_.Close();
  dialog_.OpenUrl(site_.Address("/third"));
  // Closing also gives up a page that has no window yet.
  dialog_.Close();
  dialog_.OpenUrl(site_.Address("/fourth"));
  EXPECT_TRUE(WaitForVisit("/fourth"));
  EXPECT_EQ(site_.CountVisits("/first") + site_.CountVisits("/third"), 0);
}

TEST_F(WebViewDialogTest, NewWindowsOpenInPlaceAndBackLeadsBack) {
  // The form posts into a new window. That the value of the button arrives shows that method and
  // content are kept when it opens in place.
  site_.Add("/first",
            "<form method=post target=_blank action=/second><button name=pay value=1"
            " style='position:fixed;inset:0'>x</button></form>");
  // Set on a thread of the server and read on this one.
  std::atomic<bool> is_sent = false;
  site_.server().Post("/second", [&](const httplib::Request& request, httplib::Response&) {
    is_sent = request.get_param_value("pay") == "1";
  });
  dialog_.OpenUrl(site_.Address("/first"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return is_sent.load(); }));
  // Back is pressed as often as it takes, until no window is left.
  EXPECT_TRUE(ClickUntil(30, 140, [&] { return !GtkHost::HasWindow(); }));
}

TEST_F(WebViewDialogTest, TheFirstKeyIsForThePage) {
  // Red tells that the page has been painted, and the visit to /reached that its button got the
  // focus.
  site_.Add("/page",
            "<body style='background: red'><button onfocus='fetch(`/reached`)'>x</button>");
  dialog_.SetInsets({});
  const auto press_once_seen = [this](const std::string& key) {
    dialog_.OpenUrl(site_.Address("/page"));
    EXPECT_TRUE(session_.WaitUntil([this] { return Shows({255, 0, 0}); }));
    dialog_.CloseUnreached();  // it isn't
    Pause();
    // The key is sent only once, so the test fails if the first one goes elsewhere.
    EXPECT_EQ(std::system(("xdotool key " + key).c_str()), 0);
  };
  press_once_seen("Tab");
  EXPECT_TRUE(WaitForVisit("/reached"));
  dialog_.Close();
  press_once_seen("Escape");
  EXPECT_TRUE(session_.WaitUntil([] { return !GtkHost::HasWindow(); }));
}

TEST_F(WebViewDialogTest, PagesTrustTheCertificatesOfTheProgram) {
  const TemporaryFolder folder;
  const TestCertificate certificate;
  certificate.Save(folder / "ca.pem");
  httplib::SSLServer server(certificate.certificate(), certificate.key());
  // Ends each connection after one answer, so that stop needn't wait for one that is kept open.
  server.set_keep_alive_max_count(1);
  std::atomic<int> visits = 0;
  server.Get("/pay", [&](const httplib::Request&, httplib::Response&) { ++visits; });
  // Bound here and not on the thread, because the port is needed for the address below.
  const int port = server.bind_to_any_port("127.0.0.1");
  std::thread thread([&] { server.listen_after_bind(); });

  TrustCertificates(folder / "ca.pem");
  dialog_.OpenUrl("https://127.0.0.1:" + std::to_string(port) + "/pay");
  EXPECT_TRUE(session_.WaitUntil([&] { return visits > 0; }));
  dialog_.Close();
  server.stop();
  thread.join();
}

TEST_F(WebViewDialogTest, APageThatCannotBeReachedOffersToTryAgain) {
  // The site is a temporary that is gone at the end of this line. What remains is an address where
  // nobody listens.
  const std::string address = WebSite().Address("/pay");
  // 7 is the length of the scheme with its slashes, and the last slash begins the path. Host and
  // port are left.
  const std::string host = address.substr(7, address.rfind('/') - 7);
  const auto fail_to_open = [&](const std::string& first) {
    bool has_failed = false;
    // A failure shows as a line in the debug log. The sink refers to a local variable, so it has
    // to be taken away before this function returns.
    SetDebugLogSink([&](std::string_view) { has_failed = true; });
    dialog_.OpenUrl(first);
    EXPECT_TRUE(session_.WaitUntil([&] { return has_failed; }));
    SetDebugLogSink(nullptr);
    EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle().starts_with(host); }));
  };
  httplib::Server server;
  std::atomic<int> visits = 0;
  server.Get("/pay", [&](const httplib::Request&, httplib::Response&) { ++visits; });
  server.set_keep_alive_max_count(1);

  fail_to_open(address);
  const size_t port = address.rfind(':') + 1;
  // Only now does someone listen at the address that has just failed.
  ASSERT_TRUE(server.bind_to_port("127.0.0.1", std::stoi(address.substr(port))));
  std::thread thread([&] { server.listen_after_bind(); });
  // A page that was merely asked for is tried again without a press.
  EXPECT_TRUE(session_.WaitUntil([&] { return visits == 1; })) << "by itself";
  server.stop();
  thread.join();

  // What was sent from a page may have been done.
  fail_to_open(site_.Add("/form", "<form method=post action='" + address +
                                      "'></form><script>document.forms[0].submit()</script>"));
  ASSERT_TRUE(server.bind_to_port("127.0.0.1", std::stoi(address.substr(port))));
  thread = std::thread([&] { server.listen_after_bind(); });
  const int64_t start = ClockMilliseconds();
  // Leaves 7 seconds for a second try that must not come by itself, since this page was reached by
  // sending a form.
  session_.WaitUntil([&] { return ClockMilliseconds() - start > 7000; });
  EXPECT_EQ(visits, 1);
  EXPECT_TRUE(TryAgainUntil([&] { return visits == 2; }));
  server.stop();
  thread.join();

  fail_to_open(address);
  // Here the page is unreached, so the same call that left a shown page alone above closes the
  // window. It is repeated until the dialog knows of the failure.
  EXPECT_TRUE(session_.WaitUntil([this] {
    dialog_.CloseUnreached();
    return !GtkHost::HasWindow();
  }));
}

TEST_F(WebViewDialogTest, AskingForAPrinterStopsNobody) {
  // The script goes on to /printed only if print returns.
  site_.Add("/page", "<script>window.print(); location = '/printed';</script>");
  site_.Add("/printed", "printed");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/printed"));
}

TEST_F(WebViewDialogTest, APdfIsShownWithoutButtonsThatDoNothing) {
  // A single page of 300 by 300, filled with red, so that one pixel tells whether it is shown.
  site_.Add("/plan.pdf",
            "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
            "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
            "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 4 0 R>>endobj\n"
            "4 0 obj<</Length 27>>stream\n1 0 0 rg 0 0 300 300 re f \nendstream endobj\n"
            "trailer<</Root 1 0 R>>\n%%EOF",
            "application/pdf");
  dialog_.OpenUrl(site_.Address("/plan.pdf"));
  EXPECT_TRUE(session_.WaitUntil([this] { return Shows({255, 0, 0}); }));
  // Where the viewer has them, left of its menu.
  const Rect client = session_.form().GetClientRect();
  const int y = client.top + 191;
  // The first pixel sets the color, and the 90 columns from 130 to 41 left of the edge must all
  // have it. A button in this row would break the run.
  const std::array<int, 3> empty = ReadScreen(client.right - 130, y);
  for (int x = client.right - 130; x < client.right - 40; ++x) {
    ASSERT_EQ(ReadScreen(x, y), empty) << client.right - x;
  }
}

// Writes down what pages offer for saving.
class OfferedFiles : public AppNotification {
 public:
  // Keeps only a reference, so the list must outlive the service. Tests declare it first and
  // remove the services before it goes.
  explicit OfferedFiles(std::vector<std::string>& offers) : offers_(offers) {}

  bool DownloadToFile(const std::string& address, const std::string& name) override {
    // Without a name the line ends with the space.
    offers_.push_back(address + " " + name);
    return true;
  }
  std::string GetPlatformName() const override { return ""; }
  std::string GetSystemVersion() const override { return ""; }
  std::string GetDeviceId() const override { return ""; }
  bool ScheduleNotification(int, const std::string&, const std::tm&) override { return false; }
  bool CancelNotification(int) override { return false; }
  void SetNotificationWishes(bool, bool) override {}
  bool ShareText(const std::string&, const std::string&) override { return false; }
  bool SelfUpdate() override { return false; }

 private:
  std::vector<std::string>& offers_;
};

TEST_F(WebViewDialogTest, FilesAreOfferedAndNeverSavedUnasked) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  // Three ways to a file: a type that isn't shown, a header that asks for saving, and a link with
  // a download attribute.
  site_.Add("/lesson.zip", "PK", "application/zip");
  site_.server().Get("/notes.txt", [](const httplib::Request&, httplib::Response& response) {
    response.set_header("Content-Disposition", "attachment");
    response.set_content("notes", "text/plain");
  });
  site_.Add("/page", Link("download=report.pdf href=/data"));
  site_.Add("/data", "data", "text/plain");
  dialog_.OpenUrl(site_.Address("/lesson.zip"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 1; }));
  dialog_.OpenUrl(site_.Address("/notes.txt"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 2; }));
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return offers.size() == 3; }));
  // The link's own name wins over the address: /data is offered as report.pdf.
  EXPECT_THAT(offers, testing::ElementsAre(site_.Address("/lesson.zip") + " lesson.zip",
                                           site_.Address("/notes.txt") + " notes.txt",
                                           site_.Address("/data") + " report.pdf"));
  RemoveServices();
}

TEST_F(WebViewDialogTest, AFileLeavesNoWindowUnlessAPageIsThere) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  site_.Add("/lesson.zip", "PK", "application/zip");
  site_.Add("/page", Link("target=_blank href=/lesson.zip"));
  dialog_.OpenUrl(site_.Address("/lesson.zip"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 1; }));
  // The file was opened directly, so there is no page that a window could show.
  EXPECT_FALSE(GtkHost::HasWindow());

  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return offers.size() == 2; }));
  EXPECT_TRUE(GtkHost::HasWindow());
  // With a page open, the same address leaves the window and its page there.
  dialog_.OpenUrl(site_.Address("/lesson.zip"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 3; }));
  EXPECT_TRUE(GtkHost::HasWindow());
  RemoveServices();
}

TEST_F(WebViewDialogTest, APageOffersOneFileForEachClick) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  // The script presses the link every 50 milliseconds and reports each attempt, without anyone
  // touching the page.
  site_.Add("/page",
            "<a id=file download href=/file></a><script>setInterval(() => {"
            " document.getElementById('file').click(); fetch('/try'); }, 50)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/try", 10));
  // At least ten attempts have been made by now, but only the first got through.
  EXPECT_EQ(offers.size(), 1u);
  // One real click allows one more file, which the script's next attempt then uses.
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return offers.size() == 2; }));
  RemoveServices();
}

TEST_F(WebViewDialogTest, APageThatGoesOnAskingCanBeClosed) {
  // The page objects to being left and keeps opening alerts. Neither may hold up the dialog's
  // close button.
  site_.Add("/page",
            "<script>onbeforeunload = () => 'stay';"
            " setInterval(() => { fetch('/asks'); alert(1) }, 50)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/asks"));
  const int right = session_.form().GetClientRect().width();
  EXPECT_TRUE(ClickUntil(right - 30, 140, [] { return !GtkHost::HasWindow(); }));
}

// WebKit ends the program when a page is closed that goes on asking for one.
TEST_F(WebViewDialogTest, NoPageAsksForAMicrophone) {
  // The page reports either way, so a missing visit to /cannot isn't mistaken for a page that
  // didn't run.
  site_.Add("/page", "<script>fetch(navigator.mediaDevices ? '/asks' : '/cannot')</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/cannot"));
}

TEST_F(WebViewDialogTest, APageGetsTheFileThatIsChosenWhileItIsShown) {
  const TemporaryFolder folder;
  FileDialogUser user;
  site_.Add("/page",
            "<input type=file style='position:fixed;inset:0;width:100%;height:100%'"
            " onchange='fetch(`/` + files[0].name)'>");
  dialog_.SetInsets({});
  dialog_.OpenUrl(site_.Address("/page"));
  // Near the lower edge, where the file dialog doesn't cover the page and clicks still reach it.
  const int below_dialog = session_.form().GetClientRect().height() - 50;
  EXPECT_TRUE(ClickUntil(300, below_dialog, FileDialogUser::SeesDialog));
  // One more click on the page while the dialog is open must not spoil the choice.
  Click(300, below_dialog);
  user.Choose(folder.Write("mine", "mine"));
  EXPECT_TRUE(WaitForVisit("/mine"));

  EXPECT_TRUE(ClickUntil(300, below_dialog, FileDialogUser::SeesDialog));
  // Another page takes the place of the one that asked, and its file dialog has to go with it.
  dialog_.OpenUrl(site_.Address("/next"));
  EXPECT_TRUE(session_.WaitUntil([] { return !FileDialogUser::SeesDialog(); }));
}

// Nothing shows for a while, so they press again and again.
TEST_F(WebViewDialogTest, ImpatientPeopleAreHeardOnceTheyHaveSeenThePage) {
  std::atomic<bool> may_come = false;
  site_.server().Get("/pay", [&](const httplib::Request&, httplib::Response& response) {
    // Holds the answer back on the server's thread while the value is false. If it is already
    // true, this returns at once.
    may_come.wait(false);
    response.set_content(
        "<title>pay</title><body style='height:100vh'>x<script>onmousedown = () => "
        "fetch('/pressed')</script>",
        "text/html");
  });
  int64_t time = ClockMilliseconds();
  // From here on the clock stands still unless the test moves it, so no time passes between the
  // page's appearance and the presses.
  SetClockForTest(time);
  const auto press = [this] {
    Click(300, 500);
    // 40 frames give the click time to arrive before the next one or the check.
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 40; });
  };
  dialog_.OpenUrl(site_.Address("/pay"));
  EXPECT_TRUE(WaitForVisit("/pay"));
  for (int i = 0; i < 3; ++i) press();
  may_come = true;
  may_come.notify_all();
  EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().ends_with("pay"); }));
  // The page is shown now, but by the clock it has only just appeared, so these presses don't
  // reach it either.
  for (int i = 0; i < 3; ++i) press();
  EXPECT_EQ(site_.CountVisits("/pressed"), 0);
  // The same press is heard once the clock has moved on by the time people need to notice a page.
  SetClockForTest(time += kMillisecondsToNotice);
  press();
  EXPECT_TRUE(WaitForVisit("/pressed"));
  ReleaseClockForTest();
}

TEST_F(WebViewDialogTest, OptionsOfAFieldAreListedInThePage) {
  // An option without a value has its text as value, so choosing the second one fetches /1.
  site_.Add("/page",
            "<select style='position:fixed;left:0;top:300px;width:100%;height:60px'"
            " onmousedown='fetch(`/pressed`)' onchange='fetch(`/` + "
            "value)'><option>0<option>1<option>2<option>3</select>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/pressed") > 0; }));
  int frames = 0;
  EXPECT_TRUE(session_.WaitUntil([&] {
    // Down goes from 0 to 1 and Return chooses it. The keys are repeated because nothing tells
    // when the list is open.
    if (++frames % 70 == 0) EXPECT_EQ(std::system("xdotool key Down Return"), 0);
    return site_.CountVisits("/1") > 0;
  }));
}

TEST_F(WebViewDialogTest, APageMayAskForAPassword) {
  site_.server().Get("/page", [](const httplib::Request& request, httplib::Response& response) {
    if (request.get_header_value("Authorization") == "Basic bWU6c2VjcmV0") {  // me:secret
      return response.set_content("<script>fetch('/entered')</script>", "text/html");
    }
    // A request without the right name and password gets this challenge, which makes the dialog
    // ask for them.
    response.status = 401;
    response.set_header("WWW-Authenticate", "Basic realm=\"Class\"");
  });
  dialog_.OpenUrl(site_.Address("/page"));
  int frames = 0;
  EXPECT_TRUE(session_.WaitUntil([&] {
    // Nothing tells when the fields are ready, so both are typed again every 100 frames until the
    // page lets them in.
    if (++frames % 100 == 0) {
      EXPECT_EQ(std::system("xdotool type me && xdotool key Tab"), 0);
      EXPECT_EQ(std::system("xdotool type secret && xdotool key Return"), 0);
    }
    return site_.CountVisits("/entered") > 0;
  }));
}

TEST_F(WebViewDialogTest, ARequiredFieldIsNotSentEmpty) {
  // The button begins 100 pixels down and leaves the field above it free.
  site_.Add("/page",
            "<form action=/sent><input name=name required autofocus oninvalid='fetch(`/asked`)'>"
            "<button style='position:fixed;inset:100px 0 0'>x</button></form>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/asked") > 0; }));
  // Goes into the field without a click on it, so the refused sending must have left the focus
  // there.
  EXPECT_EQ(std::system("xdotool type me"), 0);
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/sent") > 0; }));
}

TEST_F(WebViewDialogTest, ThePageIsCalledByItsHost) {
  site_.Add("/page", "<title>講義</title>");
  dialog_.OpenUrl(site_.Address("/page"));
  // Cuts off the scheme, 7 characters, and leaves the host with its port.
  const std::string host = site_.Address("").substr(7);
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == host + " · 講義"; }));
  dialog_.SetTitle("第一課");
  // The new title shows at once, but the host stays in front of it.
  EXPECT_EQ(GetShownTitle(), host + " · 第一課");
}

// The system's opener, which writes down what it is to open.
class FakeOpener {
 public:
  // The script writes how many arguments it got and then the first, so a line that begins with 1
  // shows that the address came in one piece.
  explicit FakeOpener(int exit_code = 0) {
    const std::string script =
        folder_.Write("xdg-open", "#!/bin/sh\necho \"$#\" \"$1\" >> " + (folder_ / "opened") +
                                      "\nexit " + std::to_string(exit_code) + "\n");
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    // The folder goes in front of the old path, so this script is found before the system's own.
    setenv("PATH", (folder_.path() + ":" + path_).c_str(), 1);
  }
  ~FakeOpener() { setenv("PATH", path_.c_str(), 1); }
  std::string GetOpened() const { return folder_.Read("opened"); }

 private:
  TemporaryFolder folder_;
  const std::string path_ = getenv("PATH");
};

// WebKit doesn't load it again.
TEST_F(WebViewDialogTest, APageThatIsGoneBackToIsCalledByItsOwnHost) {
  // persisted is true only when the page comes back from memory. It then calls itself "kept",
  // which tells this case from a new load.
  site_.Add("/first",
            "<title>first</title><script>onpageshow = event => { if (event.persisted)"
            " document.title = 'kept' }</script>" +
                Link("href=" + site_.AddressElsewhere("/second")));
  site_.Add("/second", "<title>second</title>x");
  dialog_.OpenUrl(site_.Address("/first"));
  EXPECT_TRUE(ClickUntil(300, 500, [] { return GetShownTitle().ends_with("second"); }));
  Click(30, 140);
  EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().ends_with("kept"); }));
  // The host has to change back along with the title.
  EXPECT_EQ(GetShownTitle(), site_.Address("").substr(7) + " · kept");
}

TEST_F(WebViewDialogTest, APageThatAnotherHasMadeIsCalledByItsHost) {
  // The address of a blob has no host in the usual place, so the title must take that of the page
  // that made it.
  site_.Add("/page",
            "<script>location = URL.createObjectURL(new Blob(['<title>made</title>'], "
            "{type: 'text/html'}))</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  const std::string title = site_.Address("").substr(7) + " · made";
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == title; })) << GetShownTitle();
}

TEST_F(WebViewDialogTest, OnlyWebAddressesAndMailsLeaveTheProgram) {
  const FakeOpener opener;
  for (const char* address : {"file:///etc/passwd", "/bin/sh", "javascript:alert(1)", ""}) {
    // Refused in the dialog as well as for the system's opener, which the second argument asks
    // for.
    EXPECT_FALSE(dialog_.OpenUrl(address)) << address;
    EXPECT_FALSE(dialog_.OpenUrl(address, true)) << address;
  }
  // Quotes, a semicolon and $( ) would mean something to a shell. They must reach the opener
  // unchanged.
  EXPECT_TRUE(dialog_.OpenUrl("https://quorli.example/?a='b';$(c)", true));
  EXPECT_TRUE(session_.WaitUntil([&] { return !opener.GetOpened().empty(); }));

  site_.Add("/page",
            Link("href='mailto:help@quorli.example?attach=/etc/passwd&Subject=%E5%97%A8'"));
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(
      ClickUntil(300, 500, [&] { return opener.GetOpened().find("mail") != std::string::npos; }));
  // Of the mail's fields the subject is kept, still encoded, the attachment is dropped and an
  // empty body is added. Only the beginning is compared, since the link may be clicked more than
  // once.
  EXPECT_THAT(opener.GetOpened(),
              testing::StartsWith("1 https://quorli.example/?a='b';$(c)\n"
                                  "1 mailto:help@quorli.example?subject=%E5%97%A8&body=\n"));
}

TEST_F(WebViewDialogTest, WhatNothingOpensCanBeSavedUnlessItIsAPage) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  EventRecorder events;
  // An exit code other than 0 stands for an address that nothing opens.
  const FakeOpener opener(3);
  for (const char* name : {"", "/join.html", "/a.odt"}) {
    EXPECT_TRUE(dialog_.OpenUrl(std::string("https://quorli.example") + name, true));
    EXPECT_TRUE(session_.WaitUntil([&] {
      // Take hands over the events since the last call, so each round waits for a notice of its
      // own.
      return std::ranges::count(events.Take(), UIEventId::kNoticeRequested, &UIEvent::id) == 1;
    }));
  }
  // Only the document is offered. The bare host and the .html address count as pages. The name is
  // empty, hence the space at the end.
  EXPECT_THAT(offers, testing::ElementsAre("https://quorli.example/a.odt "));
  RemoveServices();
}

}  // namespace
}  // namespace quorli
