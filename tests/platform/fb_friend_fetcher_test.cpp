/*
 * Checks which people a friend fetcher keeps, and that they are there again for another provider's
 * fetcher. The fixture installs a factory for TestFetcher, whose requests finish at once inside
 * the call, so nothing has to be waited for. Data flows from the first fetcher through the shared
 * store into the second.
 */
#include "platform/fb_friend_fetcher.h"

#include <gtest/gtest.h>

#include "kit/graphics/remote_image.h"
#include "platform/service.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using Person = FBFriendFetcher::Person;

class TestFetcher : public FBFriendFetcher {
 public:
  explicit TestFetcher(SocialProvider provider) : FBFriendFetcher(std::move(provider)) {}
  void Login() override { SetState(State::kSignedIn); }
  void Logout() override { SetState(State::kSignedOut); }
  // Reports success without changing own_, so the person a test has set counts as the fetched one.
  void FetchProfile() override { OnProfileFetched(true); }
  void FetchFriends() override { OnFriendsFetched(false); }
  void PostFeed() override {}
  std::optional<std::string> GetAccessToken() const override { return std::nullopt; }
  using FBFriendFetcher::own_;
};

class FBFriendFetcherTest : public testing::Test {
 protected:
  FBFriendFetcherTest() {
    ImageDownloaderHost downloads;
    downloads.folder = folder_.path();
    InitImageDownloader(downloads);
    // Goes before SetUp, so that the fetchers are made by this factory. The casts to TestFetcher
    // in the tests rest on that.
    FBFriendFetcher::Install([](HTTPConnection&, SocialProvider provider) {
      return std::make_unique<TestFetcher>(std::move(provider));
    });
    FBFriendFetcher::SetUp(connection_, {{"facebook", "", ""}, {"google", "", ""}});
  }
  ~FBFriendFetcherTest() override {
    RemoveServices();
    ShutdownImageDownloader();
  }

  // Refuses each request, so no test reaches the network.
  class NoConnection : public HTTPConnection {
    bool Submit(RefPtr<HTTPRequest>) override { return false; }
    void Cancel(HTTPRequest&) override {}
    void CancelAll() override {}
    void SetRewrite(const std::string&, const std::string&) override {}
    bool RewriteUrl(std::string*) const override { return false; }
  };

  TemporaryFolder folder_;
  NoConnection connection_;
};

TEST_F(FBFriendFetcherTest, KeepsPeopleForTheNextStart) {
  auto* fetcher = static_cast<TestFetcher*>(FBFriendFetcher::GetInstance());
  fetcher->own_ = {"1", "阿明", "ming@quorli.example", "", "", "new.png", "kept.png"};
  fetcher->AddFriend({"1", "a friend with the same id", "", "", "", "", ""});
  fetcher->AddFriend({"2", "", "friend@quorli.example", "", "", "", ""});
  fetcher->FetchProfile();

  EXPECT_EQ(FBFriendFetcher::GetInstance("facebook"), fetcher);
  EXPECT_EQ(FBFriendFetcher::GetInstance("elsewhere"), nullptr);
  // This fetcher was never given anybody, so whoever it knows comes from what the first one kept.
  fetcher = static_cast<TestFetcher*>(FBFriendFetcher::GetInstance("google"));
  EXPECT_EQ(fetcher->GetProvider(), "google");
  // The user's own entry wins over a friend with the same id, and that friend isn't added as a
  // third person either.
  EXPECT_EQ(fetcher->FindFriend("1")->name, "阿明");
  EXPECT_EQ(fetcher->own().picture, "kept.png");
  EXPECT_EQ(fetcher->FindFriend("2")->email, "friend@quorli.example");
  EXPECT_EQ(fetcher->FindFriend(""), nullptr);
  EXPECT_EQ(fetcher->GetFriend(2), nullptr);

  fetcher->Logout();
  // TestFetcher only sets the state, so the base class does the clearing. The email stays.
  EXPECT_EQ(fetcher->own().id + fetcher->own().name, "");
  EXPECT_EQ(fetcher->own().email, "ming@quorli.example");
}

}  // namespace
}  // namespace quorli
