#include "platform/linux/web/web_view_dialog_imp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <memory>
#include <thread>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "platform/app_notification.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/http/trusted_certificates.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/file_dialog_user.h"
#include "tests/platform/linux/test_certificate.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// A page hears what is pressed then, whatever was pressed before.
void Pause() { SkipTimeForTest(2000); }

// A link as large as the page.
std::string Link(const std::string& target) {
  return "<a style='position:fixed;inset:0' " + target + ">x</a>";
}

std::string GetLabel(GtkWidget* label) { return gtk_label_get_text(GTK_LABEL(label)); }

class WebViewDialogTest : public testing::Test {
 protected:
  WebViewDialogTest() { dialog_.SetInsets({0, 100, 0, 700}); }

  bool WaitForVisit(const std::string& path, int count = 1) {
    return session_.WaitUntil([=, this] { return site_.CountVisits(path) >= count; });
  }
  void Click(int x, int y) {
    const Rect client = session_.form().GetClientRect();
    const std::string place =
        std::to_string(client.left + x) + " " + std::to_string(client.top + y);
    EXPECT_EQ(std::system(("xdotool mousemove " + place + " click 1").c_str()), 0);
  }
  // Until the page reacts, since nobody says when it is ready for a click.
  bool ClickUntil(int x, int y, const std::function<bool()>& is_so) {
    int frames = 0;
    return session_.WaitUntil([&] {
      if (is_so()) return true;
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
        y = y < 700 ? y + 30 : 200;
      }
      return is_so();
    });
  }

  bool Shows(const std::array<int, 3>& color) {
    const Rect client = session_.form().GetClientRect();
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
  EXPECT_EQ(site_.CountVisits("/paid"), 0);
}

TEST_F(WebViewDialogTest, TheProgramGoesOnUntilAPageCanBeShown) {
  dialog_.OpenUrl(site_.Address("/first"));
  dialog_.OpenUrl(site_.Address("/second"));
  EXPECT_FALSE(GtkHost::HasWindow());
  EXPECT_TRUE(WaitForVisit("/second"));
  EXPECT_TRUE(GtkHost::HasWindow());
  dialog_.Close();
  dialog_.OpenUrl(site_.Address("/third"));
  dialog_.Close();
  dialog_.OpenUrl(site_.Address("/fourth"));
  EXPECT_TRUE(WaitForVisit("/fourth"));
  EXPECT_EQ(site_.CountVisits("/first") + site_.CountVisits("/third"), 0);
}

TEST_F(WebViewDialogTest, NewWindowsOpenInPlaceAndBackLeadsBack) {
  site_.Add("/first", Link("target=_blank href=/second"));
  site_.Add("/second", "second");
  dialog_.OpenUrl(site_.Address("/first"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/second") == 1; }));
  EXPECT_TRUE(ClickUntil(30, 140, [&] { return !GtkHost::HasWindow(); }));
}

TEST_F(WebViewDialogTest, NoPageKeepsWhoeverGoesBackTwice) {
  const std::string keeps[] = {"setInterval(() => stop(), 1)", "while (true);",
                               "setInterval(() => { stop(); location.hash += 1 }, 10)"};
  for (const std::string& keep : keeps) {
    site_.Add("/first", Link("href=/page") + "<title>first</title>");
    site_.Add("/page",
              "<title>page</title>x<script>setTimeout(() => {" + keep + "}, 500)</script>");
    dialog_.OpenUrl(site_.Address("/first"));
    EXPECT_TRUE(ClickUntil(300, 500, [] { return GetShownTitle().ends_with("page"); })) << keep;
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 100; });
    Click(30, 140);
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 100; });
    // On a busy machine it may be too slow to keep anybody.
    if (GetShownTitle().ends_with("page")) Click(30, 140);
    EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().ends_with("first"); })) << keep;
    dialog_.Close();
  }
}

TEST_F(WebViewDialogTest, TheFirstKeyIsForThePage) {
  site_.Add("/page",
            "<body style='background: red'><button onfocus='fetch(`/reached`)'>x</button>");
  dialog_.SetInsets({});
  const auto press_once_seen = [this](const std::string& key) {
    dialog_.OpenUrl(site_.Address("/page"));
    EXPECT_TRUE(session_.WaitUntil([this] { return Shows({255, 0, 0}); }));
    Pause();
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
  server.set_keep_alive_max_count(1);
  std::atomic<int> visits = 0;
  server.Get("/pay", [&](const httplib::Request&, httplib::Response&) { ++visits; });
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
  const std::string address = WebSite().Address("/pay");
  bool has_failed = false;
  SetDebugLogSink([&](std::string_view) { has_failed = true; });
  dialog_.OpenUrl(address);
  EXPECT_TRUE(session_.WaitUntil([&] { return has_failed; }));
  SetDebugLogSink(nullptr);
  const std::string host = address.substr(7, address.rfind('/') - 7);
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle().starts_with(host); }));

  httplib::Server server;
  std::atomic<bool> is_reached = false;
  server.Get("/pay", [&](const httplib::Request&, httplib::Response&) { is_reached = true; });
  const size_t port = address.rfind(':') + 1;
  ASSERT_TRUE(server.bind_to_port("127.0.0.1", std::stoi(address.substr(port))));
  std::thread thread([&] { server.listen_after_bind(); });
  EXPECT_TRUE(TryAgainUntil([&] { return is_reached.load(); }));
  server.stop();
  thread.join();
}

// Its script never pauses, so WebKit can't ask it anything, and the program stands still meanwhile.
TEST_F(WebViewDialogTest, APageThatFillsTheMemoryIsEnded) {
  site_.Add("/page", R"(<script>
    fetch('/busy').then(() => {
      for (const all = [];;) all.push(new Uint8Array(5e7).fill(1));
    });
  </script>)");
  std::atomic<int> ends = 0;  // as the log has them: first what is done, then what WebKit says
  SetDebugLogSink([&](std::string_view line) { ends += line.find("ended") != line.npos; });
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/busy"));
  for (int i = 0; i < 600 && ends == 0; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  EXPECT_EQ(ends, 1);
  EXPECT_TRUE(session_.WaitUntil([&] { return ends == 2; }));
  SetDebugLogSink(nullptr);
}

// WebKit reads here what a page sends it, however long that takes.
TEST_F(WebViewDialogTest, APageThatHoldsUpTheProgramIsEnded) {
  site_.Add("/page", "page");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/page"));
  const auto work = +[](gpointer) -> gboolean {
    constexpr time_t kSeconds = 3;
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    const time_t end = time.tv_sec + kSeconds;
    while (time.tv_sec < end) clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return G_SOURCE_REMOVE;
  };
  g_idle_add(work, nullptr);
  EXPECT_TRUE(TryAgainUntil([this] { return site_.CountVisits("/page") == 2; }));
}

TEST_F(WebViewDialogTest, APageWithCookiesWithoutEndIsEnded) {
  site_.Add("/page", R"(<script>
    let n = 0;
    setInterval(() => {
      for (let i = 0; i < 200; ++i) {
        document.cookie = 'a=' + 'x'.repeat(3900) + ';path=/' + ++n + ';max-age=30000000';
      }
    }, 50);
  </script>)");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/page"));
  EXPECT_TRUE(TryAgainUntil([this] { return site_.CountVisits("/page") == 2; }));
}

TEST_F(WebViewDialogTest, AskingForAPrinterStopsNobody) {
  site_.Add("/page", "<script>window.print(); location = '/printed';</script>");
  site_.Add("/printed", "printed");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/printed"));
}

// Writes down what pages offer for saving.
class OfferedFiles : public AppNotification {
 public:
  explicit OfferedFiles(std::vector<std::string>& offers) : offers_(offers) {}

  bool DownloadToFile(const std::string& address, const std::string&) override {
    offers_.push_back(address);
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
  site_.Add("/lesson.zip", "PK", "application/zip");
  site_.server().Get("/notes.txt", [](const httplib::Request&, httplib::Response& response) {
    response.set_header("Content-Disposition", "attachment");
    response.set_content("notes", "text/plain");
  });
  site_.Add("/page", Link("download href=/data"));
  site_.Add("/data", "data", "text/plain");
  dialog_.OpenUrl(site_.Address("/lesson.zip"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 1; }));
  dialog_.OpenUrl(site_.Address("/notes.txt"));
  EXPECT_TRUE(session_.WaitUntil([&] { return offers.size() == 2; }));
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return offers.size() == 3; }));
  EXPECT_THAT(offers, testing::ElementsAre(site_.Address("/lesson.zip"),
                                           site_.Address("/notes.txt"), site_.Address("/data")));
  RemoveServices();
}

TEST_F(WebViewDialogTest, APageOffersOneFileForEachClick) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  site_.Add("/page",
            "<a id=file download href=/file></a><script>setInterval(() => {"
            " document.getElementById('file').click(); fetch('/try'); }, 50)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/try", 10));
  EXPECT_EQ(offers.size(), 1u);
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return offers.size() == 2; }));
  RemoveServices();
}

TEST_F(WebViewDialogTest, NoPageKeepsItsUser) {
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  std::string lines;
  for (int i = 0; i < 100; ++i) lines += "&#8233;";
  site_.Add("/page", "<title>a" + lines +
                         "b</title><script>onbeforeunload = () => 'stay';"
                         " setInterval(() => { alert(1); fetch('/said'); }, 50)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  const std::string title = site_.Address("").substr(7) + " · a b";
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == title; })) << GetShownTitle();
  const int right = session_.form().GetClientRect().width();
  const Point close{right / 2, 507};
  EXPECT_TRUE(ClickUntil(close.x, close.y, [&] { return site_.CountVisits("/said") == 1; }));
  // The second alert brings a button below the bar.
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 100; });
  Click(right / 2, 205);
  EXPECT_TRUE(ClickUntil(close.x, close.y, [&] { return site_.CountVisits("/said") > 1; }));
  EXPECT_TRUE(WaitForVisit("/said", 10));
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(right - 30, 140, [&] { return GetShownTitle() != title; }));
}

void FindLabels(GtkWidget* widget, gpointer labels) {
  if (GTK_IS_LABEL(widget)) static_cast<std::vector<GtkWidget*>*>(labels)->push_back(widget);
  if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), FindLabels, labels);
}

TEST_F(WebViewDialogTest, OnlyItsHostStandsAboveWhatAPageSays) {
  for (const std::string call : {"alert", "confirm", "prompt"}) {
    site_.Add("/" + call,
              "<script>history.replaceState(0, '', '/' + '_'.repeat(300) + 'https://bank.example');"
              " onload = () => " +
                  call + "('your password')</script>");
    dialog_.OpenUrl(site_.Address("/" + call));
    std::vector<GtkWidget*> labels;
    const auto is_said = [&] {
      labels.clear();
      if (GtkWidget* const window = GetShownWindow()) FindLabels(window, &labels);
      return std::ranges::count(labels, "your password", GetLabel) > 0;
    };
    ASSERT_TRUE(session_.WaitUntil(is_said)) << call;
    const Rect client = session_.form().GetClientRect();
    const auto is_dimmed = [&] { return ReadScreen(client.left + 9, client.top + 600)[0] < 200; };
    EXPECT_TRUE(session_.WaitUntil(is_dimmed)) << call;
    const auto words = std::ranges::find(labels, "your password", GetLabel);
    EXPECT_EQ(GetLabel(*std::prev(words)), site_.Address("").substr(7)) << call;
    for (GtkWidget* const label : labels)
      EXPECT_EQ(GetLabel(label).find("bank"), std::string::npos);
    dialog_.Close();
  }
}

// It would reach over the host above the page.
TEST_F(WebViewDialogTest, APageGivesThePointerNoPicture) {
  site_.Add(
      "/page",
      "<body style=\"height:100vh;cursor:url('data:image/png;base64,"
      "iVBORw0KGgoAAAANSUhEUgAAACgAAAAoCAYAAACM/rhtAAAANUlEQVR42u3OsQ0AAAjAoP7/tF5h4sDATlPzWYKC"
      "goKCgoKCgoKCgoKCgoKCgoKCgoKCgjcWDOJ0NcjP1GcAAAAASUVORK5CYII=') 9 9,wait\">");
  dialog_.OpenUrl(site_.Address("/page"));
  GdkDevice* const pointer =
      gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default()));
  EXPECT_TRUE(ClickUntil(300, 500, [&] {
    GdkWindow* const window = gdk_device_get_window_at_position(pointer, nullptr, nullptr);
    GdkCursor* const cursor = window ? gdk_window_get_cursor(window) : nullptr;
    return cursor && gdk_cursor_get_cursor_type(cursor) == GDK_LEFT_PTR;
  }));
}

TEST_F(WebViewDialogTest, NoPageKeepsThePointer) {
  site_.Add("/page",
            "<body style='height:100vh'><script>onclick = () => document.body.requestPointerLock();"
            " document.onpointerlockerror = () => fetch('/refused');"
            " document.onpointerlockchange = () => fetch('/taken')</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(
      300, 500, [&] { return site_.CountVisits("/refused") + site_.CountVisits("/taken") > 0; }));
  EXPECT_EQ(site_.CountVisits("/taken"), 0);
}

// WebKit ends the program when a page is closed that goes on asking for one.
TEST_F(WebViewDialogTest, NoPageAsksForAMicrophone) {
  site_.Add("/page", "<script>fetch(navigator.mediaDevices ? '/asks' : '/cannot')</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/cannot"));
}

TEST_F(WebViewDialogTest, NoPageWorksOnOnceItIsClosed) {
  site_.Add("/page",
            "<script>fetch(navigator.serviceWorker || window.SharedWorker ? '/works' : '/cannot')"
            "</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/cannot"));
}

// It may be the page on which one pays.
TEST_F(WebViewDialogTest, QuickPressesStayWithTheirHost) {
  const std::string elsewhere = site_.AddressElsewhere("/next");
  site_.Add("/page", "<body style='height:100vh'><script>onmousedown = () => { location = '" +
                         elsewhere + "' }</script>");
  site_.Add("/next",
            "<body style='height:100vh'>x<script>onmousedown = () => fetch('/pressed')</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  int frames = 0;
  const auto press_for_a_while = [&] {
    if (++frames % 10 == 0) Click(300, 500);
    return frames == 300;
  };
  ASSERT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/next") > 0; }));
  SetClockForTest(ClockMilliseconds());  // however slow the computer is
  EXPECT_TRUE(session_.WaitUntil(press_for_a_while));
  ReleaseClockForTest();
  EXPECT_EQ(site_.CountVisits("/pressed"), 0);
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/pressed") > 0; }));
}

TEST_F(WebViewDialogTest, APageGetsTheFileThatIsChosenWhileItIsShown) {
  const TemporaryFolder folder;
  FileDialogUser user;
  site_.Add("/page",
            "<input type=file style='position:fixed;inset:0;width:100%;height:100%'"
            " onchange='fetch(`/` + files[0].name)'>");
  dialog_.SetInsets({});
  dialog_.OpenUrl(site_.Address("/page"));
  const int below_dialog = session_.form().GetClientRect().height() - 50;
  EXPECT_TRUE(ClickUntil(300, below_dialog, FileDialogUser::SeesDialog));
  Click(300, below_dialog);
  int64_t time = ClockMilliseconds();
  for (int i = 0; i < 5; ++i) {  // in a steady beat; GTK has marked a file
    SetClockForTest(time += 900);
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 40; });
    EXPECT_EQ(std::system("xdotool key Return"), 0);
  }
  ReleaseClockForTest();
  EXPECT_TRUE(FileDialogUser::SeesDialog());
  user.Choose(folder.Write("mine", "mine"));
  EXPECT_TRUE(WaitForVisit("/mine"));

  EXPECT_TRUE(ClickUntil(300, below_dialog, FileDialogUser::SeesDialog));
  dialog_.OpenUrl(site_.Address("/next"));
  EXPECT_TRUE(session_.WaitUntil([] { return !FileDialogUser::SeesDialog(); }));
}

// Nothing shows for a while, so they press again and again.
TEST_F(WebViewDialogTest, ImpatientPeopleSeeThePageBeforeTheyPressThere) {
  site_.server().Get("/pay", [](const httplib::Request&, httplib::Response& response) {
    std::this_thread::sleep_for(std::chrono::seconds(1));
    response.set_content(
        "<body style='height:100vh;background:blue'>x<script>onmousedown = () => fetch('/pressed')"
        "</script>",
        "text/html");
  });
  dialog_.OpenUrl(site_.Address("/pay"));
  int64_t time = ClockMilliseconds();
  int frames = 0, presses = 0;
  bool is_seen = false;
  EXPECT_TRUE(session_.WaitUntil([&] {
    is_seen |= Shows({0, 0, 255});
    if (++frames % 40 == 0) {
      SetClockForTest(time += 700);
      Click(300, 500);
      presses += is_seen;
    }
    return presses == 6;
  }));
  ReleaseClockForTest();
  EXPECT_EQ(site_.CountVisits("/pressed"), 0);
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/pressed") > 0; }));
}

// Its picture would be as large as the page likes, and the window for it end the program.
TEST_F(WebViewDialogTest, NothingIsDraggedOutOfAPage) {
  site_.Add("/page",
            "<body style='margin:0'><iframe src=/wide style='border:0;height:300px;"
            "width:34000px'></iframe>");
  site_.Add("/wide",
            "<div id=all style='font-size:200px'>text<p style='position:absolute;left:33950px;"
            "top:200px'>x</div><script>getSelection().selectAllChildren(all);"
            "addEventListener('dragstart', () => fetch('/dragged'));"
            "addEventListener('click', () => fetch('/clicked'))</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  int frames = 0;
  EXPECT_TRUE(session_.WaitUntil([&] {
    constexpr char kDrag[] =
        "xdotool mousedown 1 mousemove_relative 9 9 sleep 0.1 mousemove_relative 9 9 sleep 0.1 "
        "mousemove_relative 9 9 sleep 0.1 mouseup 1";
    if (++frames % 100 == 0) {
      Pause();
      const Rect client = session_.form().GetClientRect();
      EXPECT_EQ(std::system(("xdotool mousemove " + std::to_string(client.left + 200) + " " +
                             std::to_string(client.top + 300))
                                .c_str()),
                0);
      EXPECT_EQ(std::system(kDrag), 0);
    }
    return site_.CountVisits("/dragged") > 0;
  }));
  EXPECT_TRUE(ClickUntil(200, 300, [&] { return site_.CountVisits("/clicked") > 0; }))
      << "the page goes on";
}

TEST_F(WebViewDialogTest, OptionsOfAFieldAreListedInThePage) {
  site_.Add("/page",
            "<select style='position:fixed;left:0;top:300px;width:100%;height:60px'"
            " onmousedown='fetch(`/pressed`)' onchange='fetch(`/` + "
            "value)'><option>0<option>1<option>2<option>3</select>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/pressed") > 0; }));
  int frames = 0;
  EXPECT_TRUE(session_.WaitUntil([&] {
    if (++frames % 70 == 0) EXPECT_EQ(std::system("xdotool key Down Return"), 0);
    return site_.CountVisits("/1") > 0;
  }));
}

// A new page gets another height.
TEST_F(WebViewDialogTest, APageThatIsLoadedAgainWhenItsSizeChangesComesToRest) {
  site_.Add("/page",
            "<body style='background:red'>x<script>onresize = () => location.reload()</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(session_.WaitUntil([this] { return Shows({255, 0, 0}); }));
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 200; });
  EXPECT_LE(site_.CountVisits("/page"), 2);
}

// Otherwise they would be seen below the host of another.
TEST_F(WebViewDialogTest, TheOptionsOfAFieldGoWithTheirPage) {
  std::string options;
  for (int i = 0; i < 50; ++i) options += "<option>x";
  site_.Add("/page",
            "<select style='position:fixed;left:0;top:100px;width:100%;height:60px'"
            " onmousedown='setTimeout(() => location = `/next`, 500)'>" +
                options + "</select>");
  site_.Add("/next", "<body style='background:#f00'>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 300, [&] { return site_.CountVisits("/next") > 0; }));
  EXPECT_TRUE(session_.WaitUntil([&] { return Shows({255, 0, 0}); }));
}

// The program itself would have to measure and draw all that.
TEST_F(WebViewDialogTest, NoPageAsksForMoreThanCanBeShown) {
  site_.Add("/page",
            "<select id=field style='position:fixed;inset:0;width:200000px;height:100vh'></select>"
            "<script>field.innerHTML = ('<option>' + 'x'.repeat(100000)).repeat(100);"
            " onload = () => { alert('x'.repeat(3e6)); fetch('/said'); }</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/said"));
  const std::string title = GetShownTitle();
  Click(300, 500);
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 100; });
  const int right = session_.form().GetClientRect().width();
  EXPECT_TRUE(ClickUntil(right - 30, 140, [&] { return GetShownTitle() != title; }));
}

TEST_F(WebViewDialogTest, NoPageListsOptionsByItself) {
  site_.Add("/page",
            "<select id=field style='position:fixed;inset:0;width:100%;height:100vh'><option>1"
            "</select><script>setInterval(() => { field.dispatchEvent(new MouseEvent('mousedown',"
            " {button: 0, view: window})); fetch('/tried'); }, 50)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/tried", 10));
  const std::string title = GetShownTitle();
  Click(session_.form().GetClientRect().width() - 30, 140);
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() != title; }));
}

// They would be listed in a window of their own, over the program's bar.
TEST_F(WebViewDialogTest, APageSuggestsNothing) {
  site_.Add("/page",
            "<input list=words style='position:fixed;inset:0' oninput='fetch(`/typed`)'>"
            "<datalist id=words><option>a1<option>a2</datalist>"
            "<script>onclick = () => fetch('/clicked')</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/clicked") > 0; }));
  EXPECT_EQ(std::system("xdotool type a"), 0);
  EXPECT_TRUE(WaitForVisit("/typed"));
  int frames = 0;
  session_.WaitUntil([&] {
    GList* const windows = gtk_window_list_toplevels();
    const auto is_popup = +[](gconstpointer window, gconstpointer) -> int {
      GtkWidget* const widget = GTK_WIDGET(const_cast<gpointer>(window));
      const bool is_one = gtk_window_get_window_type(GTK_WINDOW(widget)) == GTK_WINDOW_POPUP;
      return is_one && gtk_widget_get_visible(widget) ? 0 : 1;
    };
    EXPECT_EQ(g_list_find_custom(windows, nullptr, is_popup), nullptr);
    g_list_free(windows);
    return ++frames == 60;
  });
}

// Its user would be asked for a password by the system, in the page's words.
TEST_F(WebViewDialogTest, NoPageAsksForPasswordsOutsideOfItself) {
  site_.server().Get("/page", [](const httplib::Request&, httplib::Response& response) {
    response.status = 401;
    response.set_header("WWW-Authenticate", "Basic realm=\"Quorli\"");
    response.set_content("<script>fetch('/shown')</script>", "text/html");
  });
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/shown"));
}

TEST_F(WebViewDialogTest, NoPagePassesForAnotherPlace) {
  const std::string elsewhere = site_.AddressElsewhere("/never");  // which never sends the page
  site_.server().Get("/never", [&](const httplib::Request&, httplib::Response&) {
    std::this_thread::sleep_for(std::chrono::seconds(1));
  });
  site_.Add("/page", "<title>Quorli 會員登入</title><script>onload = () => { location = '" +
                         elsewhere + "'; }</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  const std::string host = site_.Address("").substr(7);
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == host + " · Quorli 會員登入"; }))
      << GetShownTitle();
  EXPECT_TRUE(WaitForVisit("/never"));
  EXPECT_EQ(GetShownTitle(), host + " · Quorli 會員登入");
  dialog_.SetTitle("講義");
  EXPECT_EQ(GetShownTitle(), host + " · 講義");
}

// The system's opener, which writes down what it is to open.
class FakeOpener {
 public:
  explicit FakeOpener(int exit_code = 0) {
    const std::string script =
        folder_.Write("xdg-open", "#!/bin/sh\necho \"$#\" \"$1\" >> " + (folder_ / "opened") +
                                      "\nexit " + std::to_string(exit_code) + "\n");
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    setenv("PATH", (folder_.path() + ":" + path_).c_str(), 1);
  }
  ~FakeOpener() { setenv("PATH", path_.c_str(), 1); }
  std::string GetOpened() const { return folder_.Read("opened"); }

 private:
  TemporaryFolder folder_;
  const std::string path_ = getenv("PATH");
};

// It comes while the program is busy with the new window that the page before has opened.
TEST_F(WebViewDialogTest, APageThatOvertakesAnotherIsCalledByItsOwnHost) {
  const std::string elsewhere = site_.AddressElsewhere("/bank");
  site_.Add("/first",
            "<div style='position:fixed;inset:0' onclick='go()'>x</div><script>"
            "const busy = end => { while (performance.now() < end); };"
            "function go() { location = '/fake'; for (let i = 0; i < 9; ++i) setTimeout(() => {"
            "busy(performance.now() + 60); if (i == 3) open('" +
                elsewhere + "'); }, 1 + i) }</script>");
  site_.Add("/fake", "<title>fake</title><script>stop(); setInterval(stop, 1)</script>");
  site_.Add("/bank", "<title>bank</title>");
  dialog_.OpenUrl(site_.Address("/first"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/fake") > 0; }));
  session_.WaitUntil([frames = 0]() mutable { return ++frames == 300; });
  EXPECT_THAT(GetShownTitle(),
              testing::AnyOf(site_.Address("").substr(7) + " · fake",
                             elsewhere.substr(7, elsewhere.size() - 12) + " · bank"));
}

// It keeps WebKit busy until somebody has pressed the back button.
TEST_F(WebViewDialogTest, APageThatComesWhileOneGoesBackIsCalledByItsOwnHost) {
  const std::string host = "localhost" + site_.Address("").substr(16);
  site_.Add("/bank", Link("href='http://" + host + "/busy'"));
  site_.Add("/busy",
            "x<script>onpagehide = () => { navigator.sendBeacon('/leaving');"
            " const end = Date.now() + 2000; while (Date.now() < end); };"
            " onload = () => setTimeout(() => { location = '/fake' }, 500)</script>");
  site_.Add("/fake", "<title>fake</title>x<script>stop(); setInterval(stop, 1)</script>");
  site_.server().Post("/leaving", [](const httplib::Request&, httplib::Response&) {});
  dialog_.OpenUrl(site_.Address("/bank"));
  EXPECT_TRUE(ClickUntil(300, 500, [&] { return site_.CountVisits("/busy") > 0; }));
  EXPECT_TRUE(WaitForVisit("/leaving"));
  Click(30, 140);
  EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().ends_with("fake"); }));
  EXPECT_EQ(GetShownTitle(), host + " · fake");
}

// WebKit doesn't load it again.
TEST_F(WebViewDialogTest, APageThatIsGoneBackToIsCalledByItsOwnHost) {
  site_.Add("/first",
            "<title>first</title><script>onpageshow = event => { if (event.persisted)"
            " document.title = 'kept' }</script>" +
                Link("href=" + site_.AddressElsewhere("/second")));
  site_.Add("/second", "<title>second</title>x");
  dialog_.OpenUrl(site_.Address("/first"));
  EXPECT_TRUE(ClickUntil(300, 500, [] { return GetShownTitle().ends_with("second"); }));
  Click(30, 140);
  EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().ends_with("kept"); }));
  EXPECT_EQ(GetShownTitle(), site_.Address("").substr(7) + " · kept");
}

TEST_F(WebViewDialogTest, APageThatAnotherHasMadeIsCalledByItsHost) {
  site_.Add("/page",
            "<script>location = URL.createObjectURL(new Blob(['<title>www.bank.example</title>'], "
            "{type: 'text/html'}))</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  const std::string title = site_.Address("").substr(7) + " · …";  // an address could pass for it
  EXPECT_TRUE(session_.WaitUntil([&] { return GetShownTitle() == title; })) << GetShownTitle();
}

TEST_F(WebViewDialogTest, NoFrameShowsItsOwnPageBelowTheHostOfAnother) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  site_.Add("/page",
            "<title>News</title><body style='background: blue'>"
            "<iframe sandbox='allow-scripts allow-top-navigation' src='http://localhost" +
                site_.Address("/frame").substr(16) + "'></iframe>");
  site_.Add("/frame",
            "<script>const page = new Blob(['<body style=\"background: red\">x'], {type: "
            "'text/html'}); setTimeout(() => { top.location = URL.createObjectURL(page);"
            " setTimeout(() => { new Image().src = '/tried' }, 500) }, 500)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/tried"));
  EXPECT_TRUE(session_.WaitUntil([this] { return Shows({0, 0, 255}); }));
  RemoveServices();
}

// As files from a storage often are.
TEST_F(WebViewDialogTest, PagesWithoutScriptsAreShown) {
  site_.server().Get("/page", [&](const httplib::Request&, httplib::Response& response) {
    response.set_header("Content-Security-Policy", "sandbox");
    response.set_content("<body style='background: red'>x", "text/html");
  });
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(session_.WaitUntil([this] { return Shows({255, 0, 0}); }));
}

TEST_F(WebViewDialogTest, NoPageIsSeenBelowTheNextHost) {
  const std::string elsewhere = site_.AddressElsewhere("/bank");
  site_.Add(
      "/page",
      "<body style='background: red'>Call us<script>fetch('/seen').then(() => { location = '" +
          elsewhere + "' })</script>");
  std::string content;
  site_.server().Get("/bank", [&](const httplib::Request&, httplib::Response& response) {
    response.set_content(
        "<link rel=stylesheet href=/late.css><body style='background: blue'>" + content,
        "text/html");
  });
  std::atomic<bool> is_seen, may_paint;
  const auto answer_once = [&](const char* path, std::atomic<bool>& is_so) {
    site_.server().Get(path, [&](const httplib::Request&, httplib::Response& response) {
      is_so.wait(false);
      response.set_header("Cache-Control", "no-store");
    });
  };
  const auto set = [](std::atomic<bool>& is_so) {
    is_so = true;
    is_so.notify_all();
  };
  answer_once("/seen", is_seen);
  answer_once("/late.css", may_paint);
  for (const char* each : {"Bank", "<iframe hidden></iframe>"}) {
    content = each;
    is_seen = may_paint = false;
    dialog_.OpenUrl(site_.Address("/page"));
    EXPECT_TRUE(session_.WaitUntil([&] { return Shows({255, 0, 0}); })) << content;
    set(is_seen);
    EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().starts_with("localhost"); }));
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 50; });
    EXPECT_TRUE(Shows({255, 255, 255})) << content;
    set(may_paint);
    EXPECT_TRUE(session_.WaitUntil([&] { return Shows({0, 0, 255}); })) << content;
  }
}

// Its last picture takes WebKit seconds.
TEST_F(WebViewDialogTest, NoSlowPictureIsSeenBelowTheNextHost) {
  const auto add_slow = [this](int delay, const std::string& next) {
    return site_.Add(
        "/" + std::to_string(delay),
        "<style>@keyframes move { to { transform: translateX(200px) } } p { position: fixed;"
        " inset: 0; background: red; filter: blur(40px); animation: move 1s infinite }</style>"
        "<body style='background: red'>x<script>setTimeout(() => {"
        " document.body.innerHTML = '<p></p>'.repeat(150);"
        " setTimeout(() => { location = '" +
            next + "' }, 300) }, " + std::to_string(delay) + ")</script>");
  };
  site_.server().Get("/bank", [](const httplib::Request& request, httplib::Response& response) {
    response.set_header("Content-Security-Policy", request.get_param_value("policy"));
    response.set_content("<body style='background: blue'>Bank", "text/html");
  });
  const std::string bank = site_.AddressElsewhere("/bank"), no_scripts = "?policy=sandbox";
  const std::string kPages[] = {add_slow(500, bank), add_slow(501, bank + no_scripts),
                                add_slow(0, bank + no_scripts)};
  for (const std::string& page : kPages) {
    dialog_.OpenUrl(page);
    EXPECT_TRUE(session_.WaitUntil([] { return GetShownTitle().starts_with("localhost"); }));
    session_.WaitUntil([frames = 0]() mutable { return ++frames == 20; });
    bool is_old_seen = false;
    EXPECT_TRUE(session_.WaitUntil([&] {
      is_old_seen |= Shows({255, 0, 0});
      return Shows({0, 0, 255});
    }));
    EXPECT_FALSE(is_old_seen) << page;
    dialog_.Close();
  }
}

TEST_F(WebViewDialogTest, OnlyWebAddressesAndMailsLeaveTheProgram) {
  const FakeOpener opener;
  for (const char* address : {"file:///etc/passwd", "/bin/sh", "javascript:alert(1)", ""}) {
    EXPECT_FALSE(dialog_.OpenUrl(address)) << address;
    EXPECT_FALSE(dialog_.OpenUrl(address, true)) << address;
  }
  EXPECT_TRUE(dialog_.OpenUrl("https://quorli.example/?a='b';$(c)", true));
  EXPECT_TRUE(session_.WaitUntil([&] { return !opener.GetOpened().empty(); }));

  site_.Add("/page",
            Link("href='mailto:help@quorli.example?attach=/etc/passwd&Subject=%E5%97%A8'"));
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(
      ClickUntil(300, 500, [&] { return opener.GetOpened().find("mail") != std::string::npos; }));
  EXPECT_THAT(opener.GetOpened(),
              testing::StartsWith("1 https://quorli.example/?a='b';$(c)\n"
                                  "1 mailto:help@quorli.example?subject=%E5%97%A8&body=\n"));
}

TEST_F(WebViewDialogTest, WhatNothingOpensCanBeSavedUnlessItIsAPage) {
  std::vector<std::string> offers;
  AppNotification::Install(std::make_unique<OfferedFiles>(offers));
  EventRecorder events;
  const FakeOpener opener(3);
  for (const char* name : {"", "/join.html", "/a.odt"}) {
    EXPECT_TRUE(dialog_.OpenUrl(std::string("https://quorli.example") + name, true));
    EXPECT_TRUE(session_.WaitUntil([&] {
      return std::ranges::count(events.Take(), UIEventId::kNoticeRequested, &UIEvent::id) == 1;
    }));
  }
  EXPECT_THAT(offers, testing::ElementsAre("https://quorli.example/a.odt"));
  RemoveServices();
}

TEST_F(WebViewDialogTest, APageFillsNoLogByItself) {
  std::string log;
  SetDebugLogSink([&](std::string_view line) { log += line; });
  site_.Add("/page",
            "<iframe src=foo:bar></iframe><script>setTimeout(() => fetch('/done'), 500)</script>");
  dialog_.OpenUrl(site_.Address("/page"));
  EXPECT_TRUE(WaitForVisit("/done"));
  SetDebugLogSink(nullptr);
  EXPECT_EQ(log.find("foo:"), log.npos) << log;
}

}  // namespace
}  // namespace quorli
