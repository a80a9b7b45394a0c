// Opens every screen that a user can reach, as tour.txt says, and goes back from each. Halfway the
// desktop gives the window another size. With
// QUORLI_TOUR_PICTURES=folder it leaves a picture of every stop there.

#include <SDL_video.h>

#include <fstream>
#include <optional>
#include <set>
#include <sstream>

#include "app/core/screen/main_frame_ui.h"
#include "kit/ui/controls/button.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/support/paths.h"
#include "tests/support/simulated_user.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

struct Stop {
  size_t depth = 0;
  std::string screen;
  bool has_way_back = true;
  std::vector<std::string> actions = {};
  std::function<void()> on_arrival = {};
};

std::vector<Stop> ReadTour() {
  std::vector<Stop> stops;
  std::ifstream file(SourceFile("tests/app/journey/tour.txt"));
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    std::string screen;
    if (!(words >> screen) || screen.starts_with('#')) continue;
    const bool stays = screen.starts_with('+');
    Stop& stop =
        stops.emplace_back(Stop{line.find_first_not_of(' ') / 2, screen.substr(stays), !stays});
    for (std::string word; words >> word;) stop.actions.push_back(word);
  }
  return stops;
}

Point GetMiddle(const KW_Control& control) {
  return {(control.left() + control.right()) / 2, (control.top() + control.bottom()) / 2};
}

// Neither covered there nor scrolled out of the window.
bool IsInSight(const KW_Control& control, Point point) {
  const Size window = control.desktop()->size();
  return control.visible() && Rect::At(0, 0, window.width, window.height).Contains(point) &&
         control.desktop()->ControlAt(point.x, point.y) == &control;
}

const std::string& GetName(const KW_Control& control) {
  return control.project()->FindObjectByControl(&control)->name();
}

// A button that is shown and isn't grey must do something.
void ExpectLiveButtons(const std::string& stop) {
  for (const KW_Control* const control : GetUIManager()->desktop().controls()) {
    const bool is_live = dynamic_cast<const KW_Button*>(control) && control->enabled();
    if (!is_live || !IsInSight(*control, GetMiddle(*control))) continue;
    const bool has_action = control->on_click || control->on_mouse_down || control->on_mouse_up;
    EXPECT_TRUE(has_action && control->desktop()->TakesInput(*control))
        << GetName(*control) << " on " << stop;
  }
}

// The X, the arrow or the answer that leads out of what is in front. A menu is also left by a press
// beside it.
std::optional<Point> FindWayOut() {
  static const std::set<std::string> kWaysOut = {
      "CloseButton", "ClosePanel",   "BackButton",    "CancelButton",  "NoButton",
      "OkButton",    "ReturnButton", "OptionButton1", "OptionButton5", "OptionButton9"};
  for (const KW_Control* const control : GetUIManager()->desktop().controls()) {
    if (!control->on_click) continue;
    const Point corner{control->right() - 5, control->top() + 5};
    if (kWaysOut.contains(GetName(*control)) && IsInSight(*control, GetMiddle(*control))) {
      return GetMiddle(*control);
    }
    if (GetName(*control) == "BasePanel" && IsInSight(*control, corner)) return corner;
  }
  return std::nullopt;
}

class Tour {
 public:
  explicit Tour(Visitor& user) : user_(user) {}

  void Walk(const std::vector<Stop>& stops) {
    for (const Stop& stop : stops) {
      while (way_.size() > stop.depth) GoBack();
      Visit(stop);
    }
    while (!way_.empty()) GoBack();
  }

  // The layouts of all screens that were shown.
  const std::set<std::string>& seen() const { return seen_; }

 private:
  struct Place {
    const Stop* stop;
    const UI* screen;
    std::string bars;
  };

  // The main frame's title and buttons.
  static std::string DescribeBars() {
    std::string bars = MainFrameUI::GetTitle();
    for (const OptionButton button : MainFrameUI::GetOptionButtons()) {
      bars += " " + std::to_string(static_cast<int>(button));
    }
    return bars;
  }

  // Null while it isn't there, or anything moves.
  const UI* FindAtRest(const std::function<bool(const UI&)>& is_meant) {
    const UI* found = nullptr;
    for (const UI* screen : GetUIManager()->screens()) {
      const auto* const custom = dynamic_cast<const CustomUI*>(screen);
      if (!custom || !custom->IsVisible()) continue;
      if (custom->IsSliding()) return nullptr;
      seen_.insert(custom->GetLayoutFile());
      if (is_meant(*screen)) found = screen;
    }
    return found;
  }

  void Visit(const Stop& stop) {
    std::fprintf(stderr, "tour: %s\n", stop.screen.c_str());
    for (const std::string& action : stop.actions) {
      action.find('=') == action.npos ? user_.Click(action) : user_.Do(action);
    }
    const UI* screen = nullptr;
    user_.WaitUntil([&] {
      return (screen = FindAtRest([&](const UI& candidate) {
                return candidate.GetClassName() == stop.screen &&
                       (!stop.has_way_back ||
                        !std::ranges::count(way_, &candidate, &Place::screen));
              }));
    });
    way_.push_back({&stop, screen, ""});
    user_.RunBetweenFrames([&] { ExpectLiveButtons(stop.screen); });
    if (stop.on_arrival) user_.RunBetweenFrames(stop.on_arrival);
    if (const char* const folder = std::getenv("QUORLI_TOUR_PICTURES")) {
      user_.Do("wait=0.7");
      user_.TakePicture(folder + ("/" + std::to_string(100 + pictures_++)) + stop.screen + ".png");
    }
    user_.RunBetweenFrames([this] { way_.back().bars = DescribeBars(); });
  }

  void GoBack() {
    const Place left = way_.back();
    way_.pop_back();
    if (!left.stop->has_way_back) return;
    int looks = 0;
    user_.WaitUntil([&] {
      constexpr int kLooksBetweenPresses = 50;
      UIManager& manager = *GetUIManager();
      if (!std::ranges::count(manager.screens(), left.screen) || !left.screen->IsVisible())
        return true;
      const bool is_at_rest = FindAtRest([](const UI&) { return true; });
      if (is_at_rest && looks++ % kLooksBetweenPresses == 0) {
        // A form asks whether what was filled in may go.
        const bool is_asked = std::ranges::any_of(manager.screens(), [](const UI* screen) {
          return screen->name() == "MessageBox" && screen->IsVisible();
        });
        if (is_asked) return SimulatedUser(manager).Do("click=YesButton"), false;
        // A menu beside the pointer has no X, and a press on the arrow would leave the room too.
        if (left.screen->TestFlag(UI::kOverlay)) {
          return SimulatedUser(manager).Do("key=escape"), false;
        }
        // While a call is under way, the spinner may cover it.
        if (const std::optional<Point> way_out = FindWayOut()) {
          SimulatedUser(manager).Do("click=" + std::to_string(way_out->x) + "," +
                                    std::to_string(way_out->y));
        }
      }
      return false;
    });
    const Place& opener = way_.back();
    user_.WaitUntil(
        [&] { return FindAtRest([&](const UI& screen) { return &screen == opener.screen; }); });
    std::string bars;
    user_.RunBetweenFrames([&] { bars = DescribeBars(); });
    EXPECT_EQ(bars, opener.bars) << "back from " << left.stop->screen;
  }

  Visitor& user_;
  std::vector<Place> way_;
  std::set<std::string> seen_;
  int pictures_ = 0;
};

// Those that the tour can't reach; it fails when a new screen is neither on it nor here.
const std::set<std::string> kElsewhere = {
    // Before the sign-in: journey_test.cpp goes through them.
    "introui",
    "eula_ui",
    "loginselectui",
    "memberloginui",
    "registerui",
    "resetpasswdui",
    "phoneverifyui",
    "nimbrabindingui",
    // A matter of luck, or of a server that has such a thing.
    "fishingresultui",
    "exappfbinfoui",
    // Passed on the way, but no CustomUI.
    "cmessageboxui",
    // Only inside a hosting program, or the viewer.
    "livescheduleeditui",
    "livechatui",
    "chatroomframeui",
    "sampleframeui",
    "samplelistui",
};

constexpr Size kWindows[] = {{360, 640}, {640, 960}, {1400, 900}};

class TourTest : public JourneyTest, public testing::WithParamInterface<size_t> {};

TEST_P(TourTest, EveryDoorOpensAndLeadsBack) {
  EXPECT_TRUE(StartAsReady([](Visitor& user) {
                user.RunBetweenFrames([] {
                  InstallSample<SampleBrowser>();
                  InstallSample<SamplePlayer>();
                });
                Tour tour(user);
                std::vector<Stop> stops = ReadTour();
                const auto resize = [](size_t window) {
                  const Size size = kWindows[window % std::size(kWindows)];
                  SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), size.width, size.height);
                };
                user.RunBetweenFrames([=] { resize(GetParam()); });
                stops[stops.size() / 2].on_arrival = [=] { resize(GetParam() + 1); };
                tour.Walk(stops);
                for (const auto& file :
                     std::filesystem::directory_iterator(SourceFile("assets/screens"))) {
                  const std::string screen = file.path().stem();
                  const bool is_due = screen.ends_with("ui") && !kElsewhere.contains(screen);
                  EXPECT_TRUE(!is_due || tour.seen().contains(screen + ".xml")) << screen;
                }
              }).EndsWell());
}

INSTANTIATE_TEST_SUITE_P(Windows, TourTest, testing::Range<size_t>(0, std::size(kWindows)));

}  // namespace
}  // namespace quorli
