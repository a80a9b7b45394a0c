#include <sys/mman.h>
#include <unistd.h>

#include <string>

#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"

// Whatever stands in a layout, in either form, the screen can be shown and used, and every setting
// takes its own text.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  const int file = memfd_create("layout", 0);
  KW_Desktop desktop;
  KW_Project project(desktop);
  if (write(file, data, size) == static_cast<ssize_t>(size) &&
      project.Load("/proc/self/fd/" + std::to_string(file))) {
    project.AttachToDesktop();
    desktop.Render();
    for (const auto& object : project.objects()) {
      const int x = object->control().left() + 1;
      const int y = object->control().top() + 1;
      desktop.MouseDown(MouseButton::kLeft, x, y);
      desktop.MouseMove(x + 5, y);
      desktop.MouseUp(MouseButton::kLeft, x + 5, y);
      for (const KW_Property& property : object->GetProperties()) {
        object->SetProperty(property.name, property.ToText());
      }
      object->control().Rescale(0.5f);
    }
    desktop.Render();
  }
  close(file);
  return 0;
}
