#pragma once

#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>
#include <system_error>
#include <thread>

namespace quorli {

// A folder of its own for a test, gone at the end of it.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name =
        std::filesystem::canonical(std::filesystem::temp_directory_path()) / "quorli-test-XXXXXX";
    path_ = mkdtemp(name.data());
  }
  ~TemporaryFolder() {
    // What a test has started may still be deleting there too.
    std::error_code error;
    for (int i = 0; i < 100 && std::filesystem::exists(path_, error); ++i) {
      std::filesystem::remove_all(path_, error);
      if (error) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  std::string path() const { return path_; }
  std::string operator/(std::string_view name) const { return path_ / name; }

  // Folders in the name are made as well. The answer is the file's whole path.
  std::string Write(std::string_view name, std::string_view content) const {
    const std::filesystem::path file = path_ / name;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << content;
    return file;
  }

  std::string Read(std::string_view name) const {
    std::ostringstream content;
    content << std::ifstream(path_ / name, std::ios::binary).rdbuf();
    return content.str();
  }

 private:
  std::filesystem::path path_;
};

}  // namespace quorli
