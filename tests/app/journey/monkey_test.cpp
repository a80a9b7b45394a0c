// A monkey presses, types, drags and goes back through the whole program, on bad lines and in a
// window of any size. It prefers what it hasn't pressed yet, and so gets everywhere. Meanwhile
// another member writes, recalls, blocks, mutes and removes. The program must neither crash nor
// hang, and show the truth in the end; the sanitized build sees more. For a long run that prints
// its steps:
//
//   QUORLI_MONKEY="7 20000" build/sanitize/bin/journey_test --gtest_filter='*Monkey*/0'

#include <SDL.h>
#include <malloc.h>

#include <cstdio>
#include <filesystem>
#include <iterator>
#include <map>
#include <random>

#include "app/core/screen/main_frame_ui.h"
#include "app/screens/account/sign_in_ui.h"
#include "kit/base/text_table.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/fb_friend_fetcher.h"
#include "tests/app/journey/meeting_fixture.h"
#include "tests/support/sight.h"
#include "texts/profile.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

std::vector<std::string> MakeWords() {
  std::string long_text;
  for (int i = 0; i < 400; ++i) long_text += "很長的句子";
  // Texts that are easily taken for something else: markup, a path, printf directions, a line
  // break, a number one below the smallest 32-bit integer, and 2000 characters without a gap.
  return {"你好",  "7",    "199",        "<b><font size=99>&amp;", "<img src=/etc/passwd>",
          "%s%n%", " ",    "#1001 @ 😀", "https://127.0.0.1:1/x",  "-2147483649",
          "../..", "a\nb", long_text};
}

class Monkey {
 public:
  Monkey(Visitor& user, int seed, bool tells) : user_(user), random_(seed), tells_(tells) {}

  void Step() {
    Look();
    // Out of 100 rolls, 8 press escape, 8 type, 3 press another key, 3 open a menu, 4 click
    // anywhere, 5 turn the wheel (26 to 30) and 3 drag (31 to 33). The other 66 press a target
    // that was found.
    const int roll = Roll(100);
    if (targets_.empty()) return Do("wait=0.05");
    // While the restart question is up nothing but escape is pressed, since any other step might
    // accept it.
    if (roll < 8 || is_asked_to_quit_) return Do("key=escape");
    if (roll < 16) return Do("type=" + Choose(words_));
    if (roll < 19) return Do("key=" + Choose(keys_));
    if (roll < 22) return Do("menu=" + Anywhere());
    if (roll < 26) return Do("click=" + Anywhere());
    if (roll < 34) {
      Do("hover=" + Anywhere());
      // From -10 to 6, so it turns further and more often one way than the other.
      if (roll < 31) return Do("wheel=" + std::to_string(Roll(17) - 10));
      return Do("drag=" + std::to_string(Roll(800) - 400) + "," + std::to_string(Roll(800) - 400));
    }
    PressSomethingNew();
  }

 private:
  int Roll(size_t sides) { return static_cast<int>(random_() % sides); }
  const std::string& Choose(const std::vector<std::string>& all) { return all[Roll(all.size())]; }
  static std::string At(Point point) {
    return std::to_string(point.x) + "," + std::to_string(point.y);
  }
  std::string Anywhere() { return At({Roll(size_.width), Roll(size_.height)}); }

  void Look() {
    // All is read between the same two frames, so that the size, the targets and the screens
    // belong together.
    user_.RunBetweenFrames([this] {
      UIManager& manager = *GetUIManager();
      size_ = manager.GetScreenSize();
      targets_ = ListTargets(manager.desktop());
      screens_.clear();
      for (const UI* screen : manager.screens()) {
        if (screen->IsVisible()) screens_ += screen->GetClassName() + std::string(" ");
      }
      const std::string question = GetText(Text::AskRestart);
      is_asked_to_quit_ = std::ranges::any_of(targets_, [&](const Target& target) {
        // A name that is only the beginning of the question is enough. The least length keeps out
        // short names, above all an empty one, with which any text starts.
        return target.name.size() > 9 && question.starts_with(target.name);
      });
    });
  }

  void PressSomethingNew() {
    // min_element takes the first of equals, so without shuffling the same one would win each tie.
    // With counts of 2, 0 and 0, either of the last two may be pressed.
    std::ranges::shuffle(targets_, random_);
    // Counted by the visible screens as well as the name, so a button is new again when other
    // screens are open. A key not seen before starts at 0.
    const auto presses = [this](const Target& target) { return presses_[screens_ + target.name]; };
    const Target& target = *std::ranges::min_element(targets_, {}, presses);
    ++presses_[screens_ + target.name];
    Do("click=" + At(target.middle), target.name);
  }

  void Do(const std::string& action, const std::string& aim = "") {
    if (tells_) std::printf("%s| %.60s %.60s\n", screens_.c_str(), action.c_str(), aim.c_str());
    // Flushed before the action, so that after a crash the last line printed is the step that led
    // to it.
    std::fflush(stdout);
    user_.Do(action);
  }

  Visitor& user_;
  std::mt19937 random_;
  const bool tells_;
  const std::vector<std::string> words_ = MakeWords();
  const std::vector<std::string> keys_{"enter", "enter", "tab", "backspace", "down", "end"};
  std::map<std::string, int> presses_;
  Size size_;
  std::vector<Target> targets_;
  std::string screens_;
  bool is_asked_to_quit_ = false;
};

// Its page would start the web engine, whose threads stay until the program ends.
class NobodysAccount final : public FBFriendFetcher {
 public:
  explicit NobodysAccount(SocialProvider provider) : FBFriendFetcher(std::move(provider)) {}
  void Login() override { SetState(State::kCancelled); }
  void Logout() override {}
  void FetchProfile() override {}
  void FetchFriends() override {}
  void PostFeed() override {}
  std::optional<std::string> GetAccessToken() const override { return std::nullopt; }
};

// What a program must not use more and more of. It is measured by hand in long runs: without
// GALLIUM_NOOP, whose textures never go.
struct Usage {
  // Linux lists one entry per thread and per open descriptor there. Reading the second folder
  // opens a descriptor itself, which is in each measurement and so cancels out in a comparison.
  // The last number is what malloc has handed out and not got back.
  static Usage Now() {
    return {CountIn("/proc/self/task"), CountIn("/proc/self/fd"), mallinfo2().uordblks / 1'000'000};
  }
  static int64_t CountIn(const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
  }

  int64_t threads;
  int64_t descriptors;
  size_t megabytes;
};

class MonkeyTest : public MeetingTest, public testing::WithParamInterface<int> {
 protected:
  MonkeyTest() {
    owner_.Call("handleChannelMember",
                {{"channel_sn", here_.channel}, {"target_uid", mei_.uid}, {"method", "6"}});
  }
  // A monkey can sign out, but not in.
  void SignInAgain() const {
    if (MainFrameUI::Get()) return;
    GameCenter& store = *GetGameCenter();
    if (!store.IsSignedIn()) {
      store.signIn(AuthType::kMember, server_.Get("account"), server_.Get("password"));
      return;
    }
    // A copy, since entering the main frame may change the manager's list while the form found in
    // it is still needed.
    const std::vector<UI*> screens = GetUIManager()->screens();
    const auto form = std::ranges::find_if(
        screens, [](UI* screen) { return dynamic_cast<SignInUI*>(screen) && screen->IsVisible(); });
    MainFrameUI::Enter();
    if (form != screens.end()) static_cast<SignInUI*>(*form)->GetRootScreen().Close();
  }
  static void Resize(int roll) {
    constexpr int kWidths[] = {750, 500, 1200, 360}, kHeights[] = {1334, 800, 900, 640};
    // Takes the window of the current GL context, so it must run on the thread that has it.
    SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), kWidths[roll % 4], kHeights[roll % 4]);
  }
};

TEST_P(MonkeyTest, BreaksNothing) {
  int seed = GetParam();
  int steps = 700;
  const char* const wish = std::getenv("QUORLI_MONKEY");
  // What can't be read keeps its value: "7" alone sets the seed and leaves 700 steps.
  if (wish) std::sscanf(wish, "%d %d", &seed, &steps);

  const auto play = [&](Visitor& user) {
    user.RunBetweenFrames([] {
      InstallSample<SampleBrowser>();
      InstallSample<SamplePlayer>();
      FBFriendFetcher::Install([](HTTPConnection&, SocialProvider provider) {
        return std::make_unique<NobodysAccount>(std::move(provider));
      });
    });
    WaitForChatServer(user);
    Announce("storm");
    Monkey monkey(user, seed, /*tells=*/wish != nullptr);
    Usage first{};
    for (int i = 1; i <= steps; ++i) {
      monkey.Step();
      if (i % 50 != 0) continue;
      // Bad at 50 and 100, good at 150, and so on: 100 steps on bad lines, then 50 on good ones.
      SetBad(i % 150 != 0);
      user.RunBetweenFrames([&] {
        SignInAgain();
        Resize(i / 50);
      });
      const Usage usage = Usage::Now();
      // The measure for the end, taken when the program has warmed up. A run needs at least 50
      // steps to have one.
      if (i == 50) first = usage;
      if (wish) {
        std::fprintf(stderr, "%d steps: %ld threads, %ld descriptors, %zu MB\n", i, usage.threads,
                     usage.descriptors, usage.megabytes);
      }
    }
    SetBad(false);
    Announce("calm");
    user.WaitUntil([&] {
      SignInAgain();
      return GetGameCenter()->IsSignedIn();
    });
    Member member(here_.channel, mei_.uid, seed);
    Compare(user, "owner", member, /*is_in_room=*/false);
    constexpr int kInUse = 20;  // by what goes on at the moment
    EXPECT_LE(Usage::Now().threads, first.threads + kInUse);
    EXPECT_LE(Usage::Now().descriptors, first.descriptors + kInUse);
  };
  const auto meddle = [&](Visitor& user) {
    OpenRoom(user);
    WaitFor(user, "storm");
    Member member(here_.channel, owner_.uid, seed);
    while (!IsDone("calm")) {
      // The store belongs to the main thread, so the member acts between frames; the pause stays
      // outside, and the program goes on meanwhile.
      user.RunBetweenFrames([&] { member.Act(); });
      std::this_thread::sleep_for(std::chrono::milliseconds(500));
    }
    Compare(user, "mei", member);
  };
  Companion monkey =
      StartAs(server_.Get("account"), server_.Get("password"), play, [&] { TakeBadLines(seed); });
  Companion mei = StartAs(kMail, kPassword, meddle);
  TellTruth(monkey, mei);
  EXPECT_TRUE(monkey.EndsWell());
  EXPECT_TRUE(mei.EndsWell());
}

INSTANTIATE_TEST_SUITE_P(Seeds, MonkeyTest, testing::Values(1, 2, 3));

}  // namespace
}  // namespace quorli
