#include "app/core/links.h"

#include <cstdlib>

#include "app/backend/api_request.h"
#include "app/backend/records/content.h"
#include "platform/video_play_dialog.h"
#include "platform/web_view_dialog.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Where links went, in the place of windows that would show them.
std::vector<std::string> g_opened;
// Keeps the title set last. The fixture empties g_opened but not this, so compare it right after
// opening something.
std::string g_title;

// Returns true so that the dialogs below can pass it on as their own success.
bool WriteDown(const std::string& where, const std::string& address) {
  g_opened.push_back(where + " " + address);
  return true;
}

class TestBrowser final : public WebViewDialog {
 public:
  void Close() override { WriteDown("close", ""); }
  void SetTitle(const std::string& title) override { g_title = title; }
  void SetInsets(const Rect&) override {}

 private:
  bool ShowPage(const std::string& address) override { return WriteDown("window", address); }
  bool OpenBrowser(const std::string& address) override { return WriteDown("browser", address); }
};

class TestPlayer final : public VideoPlayDialog {
 public:
  void SetRect(const Rect&) override {}
  void SetDocked(bool) override {}
  void SetViewerCount(int) override {}

 private:
  bool OpenPlayer(const std::string& address, Kind) override { return WriteDown("film", address); }
  // Writes nothing down and reports failure, so a film passes these tests only by way of
  // OpenPlayer.
  bool OpenPage(const std::string&) override { return false; }
  void CloseWindow() override {}
  void RaiseWindow() override {}
};

// Hears how payments end.
class TestShop : public TestPage {
 public:
  bool OnEvent(const UIEvent& event) override {
    // Any change of the busy state is written as "done", whichever way it went.
    if (event.id == UIEventId::kBusyChanged) heard.push_back("done");
    if (event.id == UIEventId::kPaymentFinished) {
      // The event has to carry a bool, as the pointer is followed unchecked. A value of 0 with
      // true reads "0 shown", and 2 with false reads "2".
      heard.push_back(std::to_string(event.value) + (*event.Data<bool>() ? " shown" : ""));
    }
    return TestPage::OnEvent(event);
  }
  std::vector<std::string> heard;
};

class TestHome : public TestPage {
 public:
  bool OnEvent(const UIEvent& event) override {
    if (event.id == UIEventId::kDeepLinkOpened) opened.push_back(*event.Data<std::string>());
    return TestPage::OnEvent(event);
  }
  std::vector<std::string> opened;
};

class LinksTest : public ScreenTest {
 protected:
  LinksTest() {
    // The host has a capital here while the tests write "server", so they pass only if case makes
    // no difference in a host.
    server_.SetRewrite(GetApiBaseUrl(), "http://Server:8080/api/");
    WebViewDialog::Install(std::make_unique<TestBrowser>());
    VideoPlayDialog::Install(std::make_unique<TestPlayer>());
    // The list is global and would otherwise still hold what the test before has opened.
    g_opened.clear();
  }
  ~LinksTest() override {
    RemoveServices();
    // The environment belongs to the whole process, so a viewer left set would change where PDFs
    // open in later tests.
    unsetenv("QUORLI_DOCUMENT_VIEWER");
  }
};

TEST_F(LinksTest, OpenWhereTheirKindIsShown) {
  setenv("QUORLI_DOCUMENT_VIEWER", "https://viewer.example?src=", 1);
  struct Case {
    const char* address;
    const char* where;
  };
  const Case cases[] = {
      {"http://a/Film.MP4?x=1.html", "film http://a/Film.MP4?x=1.html"},
      {"https://a/b/plan.pdf?v=2 3",
       "window https://viewer.example?src=https%3A%2F%2Fa%2Fb%2Fplan.pdf%3Fv%3D2%203"},
      {"http://a/watch?file=x.mp4", "window http://a/watch?file=x.mp4"},
      {"http://film.mov", "window http://film.mov"},
  };
  for (const Case& c : cases) {
    EXPECT_TRUE(OpenLink(c.address)) << c.address;
    // Asked for outside, the address goes to the browser unchanged, even a film or a PDF.
    EXPECT_TRUE(OpenLink(c.address, /*outside=*/true)) << c.address;
    // The exchange empties the list as it is read, so each round compares just its own two
    // entries.
    EXPECT_THAT(std::exchange(g_opened, {}),
                ElementsAre(c.where, std::string("browser ") + c.address));
  }
  // Other schemes, a relative address and an empty one are refused both ways, and nothing may have
  // been opened by then.
  for (const char* address : {"file:///etc/film.mp4", "javascript:alert(1)", "plan.pdf", ""}) {
    EXPECT_FALSE(OpenLink(address)) << address;
    EXPECT_FALSE(OpenLink(address, /*outside=*/true)) << address;
  }
  EXPECT_THAT(g_opened, ElementsAre());

  // Without a viewer a PDF goes to the browser although outside was not asked for.
  unsetenv("QUORLI_DOCUMENT_VIEWER");
  EXPECT_TRUE(OpenLink("http://a/plan.pdf"));
  EXPECT_THAT(g_opened, ElementsAre("browser http://a/plan.pdf"));
}

TEST_F(LinksTest, AChannelsLinkStaysInTheProgram) {
  const std::string link = store_.GetChannelShareUrl("12");
  auto& home = Open<TestHome>();
  // Even a request to open it outside has to end as an event for the home page.
  for (const bool outside : {false, true}) EXPECT_TRUE(OpenLink(link, outside));
  // The channel's link is merely a parameter here, so this address opens like any other and is the
  // single entry in g_opened.
  EXPECT_TRUE(OpenLink("http://elsewhere.example/?next=" + link));
  stage_.Wait(0.1f);
  EXPECT_THAT(home.opened, ElementsAre("join/12", "join/12"));
  EXPECT_THAT(g_opened, testing::SizeIs(1));
}

TEST_F(LinksTest, OnlyThePaymentPageTellsHowAPaymentHasEnded) {
  auto& shop = Open<TestShop>();
  struct Case {
    const char* address;
    bool allowed;
    std::vector<std::string> heard;
  };
  // In the first case the status is found by its name: "a=status" is passed over and "#x" cut off,
  // which leaves 2. An empty status or a result without an id ends the waiting but reports no
  // payment. The last three have the right words in the query, on another port or on another host,
  // and so count for nothing.
  const Case cases[] = {
      {"http://server:8080/api/memberPurchase.do?a=status&status=2#x", false, {"done", "2"}},
      {"http://server:8080/api/memberPurchase.do?status=", false, {"done"}},
      {"http://server:8080/api/result.do?id=7", true, {"done", "0 shown"}},
      {"http://server:8080/api/result.do", true, {"done"}},
      {"http://server:8080/api/payment.html?next=/memberPurchase.do?status=1", true, {}},
      {"http://server/api/memberPurchase.do?status=1", true, {}},
      {"http://bank.example/memberPurchase.do?status=1&x=http://server:8080/", true, {}},
  };
  for (const Case& c : cases) {
    ASSERT_TRUE(OpenPaymentPage("http://server:8080/api/payment.html"));
    // Opening the payment page has itself written an entry, which must not count below.
    g_opened.clear();
    EXPECT_EQ(AppFilterWebNavigation(c.address), c.allowed) << c.address;
    // A navigation that is stopped leaves one entry of its own, one that is allowed leaves none.
    EXPECT_EQ(g_opened.size(), c.allowed ? 0u : 1u) << c.address;
    stage_.Wait(0.1f);
    EXPECT_EQ(std::exchange(shop.heard, {}), c.heard) << c.address;

    // The same addresses mean nothing once an ordinary link has been opened: they pass, and the
    // shop hears nothing.
    ASSERT_TRUE(OpenLink("http://elsewhere.example/"));
    g_opened.clear();
    EXPECT_TRUE(AppFilterWebNavigation(c.address)) << c.address;
    stage_.Wait(0.1f);
    EXPECT_THAT(g_opened, ElementsAre()) << c.address;
    EXPECT_THAT(shop.heard, ElementsAre()) << c.address;
  }
}

TEST_F(LinksTest, TheDocumentViewerShowsOnlyTheDocument) {
  setenv("QUORLI_DOCUMENT_VIEWER", "https://viewer.example?src=", 1);
  ASSERT_TRUE(OpenLink("http://a/b.pdf"));
  // The slash before the query is missing from the setting above, yet the address still counts as
  // the viewer's document.
  EXPECT_TRUE(AppFilterWebNavigation("https://viewer.example/?src=http%3A%2F%2Fa%2Fb.pdf"));
  EXPECT_TRUE(AppFilterWebNavigation("https://elsewhere.example/frame"));
  // Another page of the viewer's own host is refused while it shows a document. Opened as an
  // ordinary link, as below, the same host may go there.
  EXPECT_FALSE(AppFilterWebNavigation("https://viewer.example/shop"));
  ASSERT_TRUE(OpenLink("https://viewer.example/"));
  EXPECT_TRUE(AppFilterWebNavigation("https://viewer.example/shop"));
}

TEST_F(LinksTest, AFileIsCalledWhatItIs) {
  // The address decides the ending: "plan.pdf" from "plan.sh" shows as "plan.pdf.sh", so the name
  // can't hide what the file is. Without an ending in the address the name stays as it is. The
  // host stands in front unless it is the program's own server, and folders such as "old/" are
  // dropped.
  constexpr const char* kCases[][3] = {
      // name, address, shown
      {"plan.PDF", "http://a.example/1_plan.pdf?v=2", "a.example · plan.PDF"},
      {"plan.pdf", "http://a.example/plan.sh", "a.example · plan.pdf.sh"},
      {"plan", "http://a.example/plan.pdf", "a.example · plan.pdf"},
      {"plan.pdf", "http://a.example/download", "a.example · plan.pdf"},
      {"old/plan.pdf", "http://server:8080/api/plan.pdf", "plan.pdf"},
      {"第 1.2 章", "", "第 1.2 章"},
  };
  for (const auto& [name, address, shown] : kCases) {
    ContentData file;
    file.text = name;
    file.content = address;
    EXPECT_EQ(GetFileName(file), shown);
  }
}

TEST_F(LinksTest, AFileInTheWindowIsCalledByItsName) {
  ContentData file;
  // The dot in "Node.js" and the missing ending in the address must not shorten the title.
  file.text = "Node.js 入門.pdf";
  file.content = "http://a.example/1";
  EXPECT_TRUE(OpenFile(file, /*outside=*/false, /*may_save=*/false));
  EXPECT_EQ(g_title, file.text);
}

// Browsers would save it.
TEST_F(LinksTest, APdfThatIsNotToBeSavedStaysInTheWindow) {
  const auto open = [](const char* address, bool may_save) {
    ContentData file;
    file.content = address;
    EXPECT_TRUE(OpenFile(file, /*outside=*/false, may_save));
    // Throws if nothing was opened, so a link that goes nowhere fails here rather than comparing
    // as empty.
    return std::exchange(g_opened, {}).at(0);
  };
  EXPECT_EQ(open("http://a/plan.PDF", false), "window http://a/plan.PDF");
  EXPECT_EQ(open("http://a/plan.pdf", true), "browser http://a/plan.pdf");
  // The ban on saving keeps just PDFs in the window; a .doc goes to the browser all the same.
  EXPECT_EQ(open("http://a/plan.doc", false), "browser http://a/plan.doc");
  setenv("QUORLI_DOCUMENT_VIEWER", "https://viewer.example?src=", 1);
  EXPECT_EQ(open("http://a/plan.pdf", false),
            "window https://viewer.example?src=http%3A%2F%2Fa%2Fplan.pdf");
}

}  // namespace
}  // namespace quorli
