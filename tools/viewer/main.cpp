// Shows a screen without a display and writes the picture: with its code when a sample has that
// name, else its layout alone.
//
//   viewer gallery_parts picture.png 640x960 hover=PrimaryButton wait=0.5
//
// The window's size may be left out. What can be done before the picture is taken:
//
//   hover=NAME   click=NAME   press=NAME   release      a control
//   click=TEXT   click=120,300                          what is written there, or a point
//   click=TEXT~-40,10                                   beside it
//   menu=NAME    a right click
//   drag=X,Y     from where the pointer is
//   wheel=STEPS  up, or down when negative
//   type=TEXT    key=tab      and the other keys that have a name
//   wait=SECONDS  see=NAME  see=TEXT                    until that can be seen
//
//   viewer template=fx_hook picture.png     one template of the fishing game or the effects
//   viewer valley picture.png camera=pond   the 3D engine; also path, river, hut, walker, above
//   viewer samples                          lists all samples

#include <cstdio>
#include <filesystem>
#include <string_view>

#include "kit/base/files/zip_file_system.h"
#include "kit/base/text_table.h"
#include "tools/viewer/samples.h"
#include "tools/viewer/samples/valley_samples.h"
#include "tools/viewer/stage.h"
#include "tools/viewer/template_ui.h"

namespace quorli {
namespace {

constexpr Size kDefaultWindow{640, 960};
constexpr float kOpeningSeconds = 0.5f;
constexpr float kRedrawSeconds = 0.05f;

int Fail(const char* what, const char* name) {
  std::fprintf(stderr, "%s: %s\n", what, name);
  return 1;
}

int View(const char* layout, const char* picture, char** actions) {
  const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  if (!MountArchive(folder / "quorle_assets.zip", "assets", "")) return 1;
  LoadStringPresets();

  Size window = kDefaultWindow;
  if (*actions && std::sscanf(*actions, "%dx%d", &window.width, &window.height) == 2) ++actions;
  Stage stage(window);
  if (constexpr std::string_view kTemplate = "template=";
      std::string_view(layout).starts_with(kTemplate)) {
    const char* const name = layout + kTemplate.size();
    if (!OpenTemplate(name, stage.manager())) return Fail("no such template", name);
  } else if (!OpenSample(layout, stage.manager()) && !stage.OpenLayout(layout)) {
    return Fail("no such layout", layout);
  }
  stage.Wait(kOpeningSeconds);
  for (; *actions; ++actions) {
    constexpr std::string_view kCamera = "camera=";
    if (std::string_view(*actions).starts_with(kCamera) &&
        LookAtValleyFrom(*actions + kCamera.size())) {
      stage.Wait(kRedrawSeconds);
    } else if (!stage.Do(*actions)) {
      return Fail("can't be done", *actions);
    }
  }
  return stage.SavePicture(std::filesystem::absolute(picture).c_str())
             ? 0
             : Fail("can't write", picture);
}

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  if (argc == 2 && std::string_view(argv[1]) == "samples") {
    for (const auto& [name, open] : quorli::GetSamples()) std::puts(name.c_str());
    return 0;
  }
  if (argc >= 3) return quorli::View(argv[1], argv[2], argv + 3);
  std::fprintf(stderr, "usage: %s LAYOUT PICTURE.png [WIDTHxHEIGHT] [action...]\n", argv[0]);
  return 2;
}
