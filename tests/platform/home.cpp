#include "tests/platform/home.h"

#include <cstdlib>
#include <filesystem>

namespace quorli {
namespace {

struct PreparedHome {
  PreparedHome() {
    setenv("HOME", folder.path().c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    unsetenv("XDG_STATE_HOME");
    // Somebody else's link, laid where our folder would be.
    std::filesystem::create_directory_symlink("/", folder / "quorle");
    setenv("TEMP", folder.path().c_str(), 1);
  }
  TemporaryFolder folder;
};

}  // namespace

const TemporaryFolder& Home() {
  static const PreparedHome home;
  return home.folder;
}

}  // namespace quorli
