// The whole program as its user has it: how long it takes until the first picture stands in the
// window, and what it costs while nobody touches it. Each time it is a process of its own. The
// display is one without a graphics card: the processor does its part, and the memory of that
// counts too.

#include "platform/linux/program.h"

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <thread>

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/main/application.h"
#include "app/screens/stock/analyse_big_k_ui.h"
#include "app/screens/stock/candle_chart_ui.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/ui/controls/check_box.h"
#include "tests/server/server_process.h"
#include "tests/support/scripted_program.h"
#include "tests/support/x_display.h"

extern char** environ;

namespace quorli {
namespace {

double Now() {
  using Seconds = std::chrono::duration<double>;
  return Seconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double ProcessorSeconds() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  const auto seconds = [](const timeval& time) {
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
  };
  return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// "VmRSS" is all that is in memory, "RssAnon" without program code and files, which others share.
double Megabytes(const std::string& kind) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    double kilobytes = 0;
    if (word == kind + ":" && status >> kilobytes) return kilobytes / 1000;
  }
  return 0;
}

// --- The measured process ---

// Answers with the time of the first picture.
void MeasureStart() {
  Application application;
  RunOnMainThread([&] {
    application.Tick();
    glFinish();
    std::printf("%f\n", Now());
    PushWindowEvent(SDL_WINDOWEVENT_CLOSE);
  });
  RunProgram(application);
}

// The day chart with all its rows and lines in view.
void OpenChart(Application& application, const std::string& code) {
  auto& chart = GetUIManager()->Create<AnalyseBigKUI>();
  chart.Open(/*activate=*/false);
  while (!chart.SetStock(code)) application.Tick();
  MainFrameUI::GetPage(FramePage::kHome).SlideOutTo(chart, [](DialogResult) {});
  while (!chart.IsVisible()) application.Tick();
  chart.SelectPage(AnalyseBigKUI::kDays);
  auto& page = *static_cast<CandleChartUI*>(GetUIManager()->FindUI("CandleChartUI"));
  for (const char* name : {"Long", "Bollinger", "Foreign", "Credit", "Financing"})
    page.Require<KW_CheckBox>(std::string(name) + "CheckBox")->OnClick();
  while (page.view().rows().empty()) application.Tick();
  constexpr int kNotch = 120;
  const Rect panel = page.Require("ChartPanel")->bounds();
  application.MouseWheel({panel.right - 1, panel.top + panel.height() / 2}, -30 * kNotch);
}

// Answers with the part of a processor that the home page, a room or a chart takes, and with its
// memory.
void MeasureRest() {
  constexpr auto kUntilItRests = std::chrono::seconds(8);
  constexpr auto kMeasured = std::chrono::seconds(10);
  Application application;
  std::thread watch;
  RunOnMainThread([&] {
    GetUIManager()->FindUI("IntroUI")->Close();
    GameCenter& store = *GetGameCenter();
    store.signIn(AuthType::kMember, std::getenv("ACCOUNT"), std::getenv("PASSWORD"));
    while (store.session_state() == SessionState::kSigningIn) application.Tick();
    MainFrameUI::Enter();
    if (const std::string room = std::getenv("ROOM"); !room.empty()) {
      MainFrameUI::ShowPage(FramePage::kChats);
      application.OpenSession(room);
    }
    if (const std::string stock = std::getenv("STOCK"); !stock.empty())
      OpenChart(application, stock);
    watch = std::thread([&] {
      std::this_thread::sleep_for(kUntilItRests);
      const double processor = ProcessorSeconds();
      const double start = Now();
      std::this_thread::sleep_for(kMeasured);
      std::printf("%f %f %f\n", (ProcessorSeconds() - processor) / (Now() - start),
                  Megabytes("VmRSS"), Megabytes("RssAnon"));
      RunOnMainThread([] { PushWindowEvent(SDL_WINDOWEVENT_CLOSE); });
    });
  });
  RunProgram(application);
  watch.join();
}

// --- The measuring one ---

// This program again, in one of the two parts above. Fills in what it answers.
std::string RunSelf(const char* part) {
  int output[2];
  if (pipe(output) != 0) std::abort();
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
  std::string self = "/proc/self/exe", argument = part;
  char* arguments[] = {self.data(), argument.data(), nullptr};
  pid_t process = 0;
  if (posix_spawn(&process, self.c_str(), &actions, nullptr, arguments, environ) != 0) std::abort();
  posix_spawn_file_actions_destroy(&actions);
  close(output[1]);
  std::string answer;
  char character = 0;
  while (read(output[0], &character, 1) == 1) answer += character;
  close(output[0]);
  waitpid(process, nullptr, 0);
  return answer;
}

void Start(benchmark::State& state) {
  UsePrivateHome();
  for (auto _ : state) {
    const double start = Now();
    state.SetIterationTime(std::strtod(RunSelf("start").c_str(), nullptr) - start);
  }
}
BENCHMARK(Start)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);

void Rest(benchmark::State& state, const char* room, const char* stock) {
  UsePrivateHome();
  setenv("ROOM", room, 1);
  setenv("STOCK", stock, 1);
  const ServerProcess server;
  for (const auto& [setting, name] : {std::pair{"QUORLI_API_SERVER", "api_server"},
                                      {"QUORLI_CHAT_SERVER", "chat_server"},
                                      {"QUORLI_STOCK_SERVER", "stock_server"},
                                      {"QUORLI_QUOTE_FEED", "quote_feed"},
                                      {"QUORLI_STOCK_APP_ID", "stock_app_id"},
                                      {"QUORLI_STOCK_APP_SECRET", "stock_app_secret"}}) {
    setenv(setting, server.Get(name).c_str(), 1);
  }
  setenv("ACCOUNT", server.Get("account").c_str(), 1);
  setenv("PASSWORD", server.Get("password").c_str(), 1);
  for (auto _ : state) {
    double processor = 0, memory = 0, own_memory = 0;
    std::sscanf(RunSelf("rest").c_str(), "%lf %lf %lf", &processor, &memory, &own_memory);
    state.counters["processor_percent"] = 100 * processor;
    state.counters["megabytes"] = memory;
    state.counters["own_megabytes"] = own_memory;
  }
}
BENCHMARK_CAPTURE(Rest, home, "", "")->Iterations(1)->Unit(benchmark::kSecond);
// It has a GIF, but not in view.
BENCHMARK_CAPTURE(Rest, room, "55641547", "")->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(Rest, chart, "", "1001")->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  if (argc == 2 && std::strcmp(argv[1], "start") == 0) return quorli::MeasureStart(), 0;
  if (argc == 2 && std::strcmp(argv[1], "rest") == 0) return quorli::MeasureRest(), 0;
  const quorli::XDisplay display;
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
