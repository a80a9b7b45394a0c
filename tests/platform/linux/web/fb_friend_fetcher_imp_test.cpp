/*
 * Signs in through web pages that the test serves itself, and checks the state, profile and cache
 * that come of it. A page posts a message to the program. If it holds a token, the fetcher asks
 * /profile with it, and only one token is accepted there. Login merely starts this, so SignIn runs
 * the session until the state has settled.
 */
#include "platform/linux/web/fb_friend_fetcher_imp.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kit/graphics/remote_image.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/http/http_connection_imp.h"
#include "platform/service.h"
#include "tests/platform/linux/desktop_session.h"
#include "tests/platform/linux/web_site.h"
#include "tests/support/event_recorder.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using State = FBFriendFetcher::State;

// A sign-in page that ends at once with a message.
std::string PageThatPosts(const std::string& message) {
  // The message is put in as a JavaScript expression, so it may be an object as well as a call
  // that makes a string.
  return "<script>chrome.webview.postMessage(" + message + ")</script>";
}
const std::string kTokenMessage = "{name: 'accessToken', value: 'secret-token'}";

class FBFriendFetcherImpTest : public testing::Test {
 protected:
  // The downloader's folder and the connection's workers are in place before a fetcher is set up.
  // Install says how a fetcher is made, and UseSignInPage then names the addresses it works with.
  FBFriendFetcherImpTest() {
    ImageDownloaderHost downloads;
    downloads.folder = folder_.path();
    InitImageDownloader(downloads);
    workers_.Start(1);
    connection_.SetScheduler(workers_);
    FBFriendFetcher::Install([](HTTPConnection& connection, SocialProvider provider) {
      return std::make_unique<FBFriendFetcherImp>(connection, std::move(provider));
    });
    UseSignInPage(site_.Address("/sign-in"));
    site_.server().Get("/profile", [](const httplib::Request& request, httplib::Response& reply) {
      // A wrong token gets the same body, so only the status tells that it was refused.
      if (request.get_header_value("Authorization") != "Bearer secret-token") reply.status = 401;
      reply.set_content(R"({"sub": 17, "name": "阿明", "picture": {"data": {"url": "a.png"}}})",
                        "application/json");
    });
  }
  ~FBFriendFetcherImpTest() override {
    // Once the workers have stopped they can't post more, so dropping the posted work leaves none
    // that could run after the services are gone.
    workers_.Stop();
    DropMainThreadWork();
    RemoveServices();
    ShutdownImageDownloader();
  }

  void UseSignInPage(const std::string& address) {
    FBFriendFetcher::SetUp(connection_, {{"facebook", address, site_.Address("/profile")}});
  }
  // The state in which a sign-in ends.
  State SignIn() {
    FBFriendFetcher& fetcher = *FBFriendFetcher::GetInstance();
    fetcher.Login();
    // Nothing is decided inside Login. The state moves on only while the session runs.
    EXPECT_EQ(fetcher.GetState(), State::kSignedOut);
    // Reading the profile is a stage on the way, so it is waited through like the start.
    EXPECT_TRUE(session_.WaitUntil([&] {
      return fetcher.GetState() != State::kSignedOut &&
             fetcher.GetState() != State::kReadingProfile;
    }));
    EXPECT_FALSE(GtkHost::HasWindow());
    return fetcher.GetState();
  }
  std::string ReadCache() {
    // The cache lies in the folder that the downloader was given, so the bare file name is enough
    // to find it.
    const std::filesystem::path file = RemoteImageCachePath("fb_profile.xml");
    return folder_.Read(file.filename().string());
  }

  DesktopSession& session_ = DesktopSession::Get();
  EventRecorder events_;
  TemporaryFolder folder_;
  WebSite site_;
  HTTPConnectionImp connection_;
  TaskScheduler workers_;
};

TEST_F(FBFriendFetcherImpTest, SignsInAndForgets) {
  site_.Add("/sign-in", PageThatPosts(kTokenMessage));
  EXPECT_EQ(SignIn(), State::kSignedIn);
  FBFriendFetcher& fetcher = *FBFriendFetcher::GetInstance("facebook");
  EXPECT_EQ(fetcher.own().id, "17");
  EXPECT_EQ(fetcher.own().name, "阿明");
  EXPECT_EQ(fetcher.own().picture, "a.png");
  EXPECT_EQ(fetcher.GetAccessToken(), "secret-token");
  EXPECT_NE(ReadCache().find("gcm1:"), std::string::npos);
  // The token must not stand in the file as plain text.
  EXPECT_EQ(ReadCache().find("secret-token"), std::string::npos);

  fetcher.Logout();
  EXPECT_EQ(fetcher.GetState(), State::kSignedOut);
  EXPECT_EQ(fetcher.GetAccessToken(), std::nullopt);
  EXPECT_EQ(ReadCache().find("gcm1:"), std::string::npos);
  // Takes away the events of the first Logout, so that what follows shows that a second one
  // reports nothing.
  events_.Take();
  fetcher.Logout();
  EXPECT_TRUE(events_.Take().empty());
}

TEST_F(FBFriendFetcherImpTest, SaysWhyNobodySignedIn) {
  site_.Add("/cancelled", PageThatPosts("{name: 'cancel'}"));
  // This message arrives as JSON text, the others as objects.
  site_.Add("/failed", PageThatPosts("JSON.stringify({name: 'login failed'})"));
  // The page turns the escapes into a real line break, which would end a header line if the token
  // were sent in one.
  site_.Add("/refused", PageThatPosts("{name: 'accessToken', value: 'bad\\r\\ntoken'}"));
  // A well-formed token that /profile answers with 401.
  site_.Add("/no-profile", PageThatPosts("{name: 'accessToken', value: 'other'}"));
  const struct {
    std::string address;
    State state;
  } kCases[] = {
      {site_.Address("/cancelled"), State::kCancelled},
      {site_.Address("/failed"), State::kFailed},
      {site_.Address("/refused"), State::kFailed},
      {site_.Address("/no-profile"), State::kFailed},
      {"http://host.invalid/", State::kNoNetwork},
  };
  for (const auto& c : kCases) {
    // A new fetcher for each case, since SignIn expects to begin signed out.
    RemoveServices();
    FBFriendFetcher::Install([](HTTPConnection& connection, SocialProvider provider) {
      return std::make_unique<FBFriendFetcherImp>(connection, std::move(provider));
    });
    UseSignInPage(c.address);
    EXPECT_EQ(SignIn(), c.state) << c.address;
  }
}

TEST_F(FBFriendFetcherImpTest, HearsOnlyItsOwnPage) {
  // The token is right, only the page is the wrong one. It goes on to /told after posting, so a
  // visit there shows that the message was sent.
  site_.Add("/foreign", PageThatPosts(kTokenMessage) + "<script>location = '/told'</script>");
  site_.Add("/sign-in", "<script>location = '" + site_.AddressElsewhere("/foreign") + "'</script>");
  FBFriendFetcher& fetcher = *FBFriendFetcher::GetInstance();
  fetcher.Login();
  EXPECT_TRUE(session_.WaitUntil([&] { return site_.CountVisits("/told") > 0; }));
  EXPECT_EQ(fetcher.GetState(), State::kSignedOut);
  // The token wasn't even tried.
  EXPECT_EQ(site_.CountVisits("/profile"), 0);
}

}  // namespace
}  // namespace quorli
