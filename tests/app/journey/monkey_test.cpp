// A monkey presses, types, drags and goes back through the whole program. It prefers what it hasn't
// pressed yet, and so gets everywhere. The program must neither crash nor hang; the sanitized build
// sees more. For a long run that prints its steps:
//
//   QUORLI_MONKEY="7 20000" build/sanitize/bin/journey_test --gtest_filter='*Monkey*/0'

#include <cstdio>
#include <map>
#include <random>

#include "app/backend/game_center.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/support/sight.h"
#include "texts/profile.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

std::vector<std::string> MakeWords() {
  std::string long_text;
  for (int i = 0; i < 400; ++i) long_text += "很長的句子";
  return {"你好",  "7",    "199",        "<b><font size=99>&amp;", "<img src=/etc/passwd>",
          "%s%n%", " ",    "#1001 @ 😀", "https://127.0.0.1:1/x",  "-2147483649",
          "../..", "a\nb", long_text};
}

class Monkey {
 public:
  Monkey(Visitor& user, int seed, bool tells) : user_(user), random_(seed), tells_(tells) {}

  void Step() {
    Look();
    const int roll = Roll(100);
    if (targets_.empty()) return Do("wait=0.05");
    if (roll < 8 || is_asked_to_quit_) return Do("key=escape");
    if (roll < 16) return Do("type=" + Choose(words_));
    if (roll < 19) return Do("key=" + Choose(keys_));
    if (roll < 22) return Do("menu=" + Anywhere());
    if (roll < 26) return Do("click=" + Anywhere());
    if (roll < 34) {
      Do("hover=" + Anywhere());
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
        return target.name.size() > 9 && question.starts_with(target.name);
      });
    });
  }

  void PressSomethingNew() {
    std::ranges::shuffle(targets_, random_);
    const auto presses = [this](const Target& target) { return presses_[screens_ + target.name]; };
    const Target& target = *std::ranges::min_element(targets_, {}, presses);
    ++presses_[screens_ + target.name];
    Do("click=" + At(target.middle), target.name);
  }

  void Do(const std::string& action, const std::string& aim = "") {
    if (tells_) std::printf("%s| %.60s %.60s\n", screens_.c_str(), action.c_str(), aim.c_str());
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

class MonkeyTest : public JourneyTest, public testing::WithParamInterface<int> {
 protected:
  // A monkey can sign out, but not in.
  void SignInAgain() const {
    GameCenter& store = *GetGameCenter();
    if (store.session_state() != SessionState::kSignedOut) return;
    store.signIn(AuthType::kMember, server_.Get("account"), server_.Get("password"));
  }
};

TEST_P(MonkeyTest, BreaksNothing) {
  int seed = GetParam();
  int steps = 700;
  const char* const wish = std::getenv("QUORLI_MONKEY");
  if (wish) std::sscanf(wish, "%d %d", &seed, &steps);
  EXPECT_TRUE(StartAsReady([&](Visitor& user) {
                user.RunBetweenFrames([] {
                  InstallSample<SampleBrowser>();
                  InstallSample<SamplePlayer>();
                });
                Monkey monkey(user, seed, /*tells=*/wish != nullptr);
                for (int i = 1; i <= steps; ++i) {
                  monkey.Step();
                  if (i % 50 == 0) user.RunBetweenFrames([this] { SignInAgain(); });
                }
              }).EndsWell());
}

INSTANTIATE_TEST_SUITE_P(Seeds, MonkeyTest, testing::Values(1, 2, 3));

}  // namespace
}  // namespace quorli
