#include "platform/linux/program.h"

#include <malloc.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <future>
#include <utility>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/image_file.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/instance_lock.h"
#include "platform/linux/late_library.h"
#include "platform/linux/media/media_pipeline.h"
#include "platform/linux/services.h"
#include "platform/linux/window/game_form.h"
#include "platform/service.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

constexpr char kTitle[] = "Quorli 社群通訊";

std::filesystem::path ProgramFile() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error);
}

void PlatformInit(GameForm& form, WindowClient& client) {
  // Screens, pictures and texts lie in one archive beside the program.
  MountArchive(ProgramFile().replace_filename("quorle_assets.zip"), "assets", GetWritablePath());
  SetMainThreadWakeUp([&form] { form.WakeUp(); });
  InstallPlatformServices();
  client.Init(form);
  client.Start();
}

void PlatformTick(GameForm& form, WindowClient& client) {
  if (GtkHost::Pump()) form.RestoreContext();
  const std::clock_t start = std::clock();  // of all threads: without a graphics card, many draw
  if (!client.Tick()) return;
  form.SwapBuffers();
  client.OnShown(static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
}

// Pictures are large and soon on the card. Their memory goes back to the system then, instead of
// being kept for others. What software GL takes for a frame in small blocks stays, since the next
// frame wants it again: that limit has to be told too, or it drops to 128 KB.
void ReturnLargeBlocks() {
  mallopt(M_MMAP_THRESHOLD, 128 << 10);
  mallopt(M_TRIM_THRESHOLD, 32 << 20);
}

void PlatformShutdown(WindowClient& client) {
  client.Shutdown();
  RemoveServices();
  SetMainThreadWakeUp(nullptr);
}

// What has happened is passed on whole before each frame, and the frame after closing is the last.
void RunMainLoop(GameForm& form, WindowClient& client, InstanceLock& instance) {
  const auto run_frame = [&] {
    if (form.IsClosing()) return false;
    form.HandleEvents();
    if (instance.TakeShowRequest()) form.Raise();
    PlatformTick(form, client);
    return !form.IsClosing();
  };
  GtkHost::SetFrame(run_frame);
  for (int64_t start = ClockMilliseconds(); run_frame(); start = ClockMilliseconds()) {
    form.WaitForNextFrame(start);
  }
  GtkHost::SetFrame(nullptr);
}

// What would take a moment when it is first used.
void StartLate() {
  LoadLateLibrary("libgtk-3.so.0");
  StartGStreamer();
}

void StartAgain(const std::string& program) {
  execl(program.c_str(), program.c_str(), nullptr);
  DebugLog("%s can't be started again: %s", program.c_str(), strerror(errno));
}

}  // namespace

int RunProgram(WindowClient& client) {
  MarkMainThread();
  // An update may put another file in its place meanwhile.
  const std::string program = ProgramFile();
  bool restart = false;
  {
    InstanceLock instance(GetWritablePath());
    if (!instance.is_first()) {
      instance.AskFirstToShow();
      return 0;
    }
    GameForm form(client);
    if (!form.Create(kTitle)) return 1;
    PlatformInit(form, client);
    PlatformTick(form, client);
    // The first picture doesn't wait for what comes now.
    if (auto mark = LoadImageFile("img/window_icon.png")) form.SetIcon(std::move(*mark));
    const auto late_start = std::async(std::launch::async, StartLate);
    ReturnLargeBlocks();
    RunMainLoop(form, client, instance);
    PlatformShutdown(client);
    restart = form.IsRestartRequested();
  }
  if (restart) StartAgain(program);
  return 0;
}

}  // namespace quorli
