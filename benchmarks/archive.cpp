/*
 * Times the two costs of a zip archive behind the file system: mounting one with 5000 entries, and
 * reading a single entry through the mount. One function packs the archive with the system's zip
 * on its first call and then answers the same path, so the packing stays outside the timed loops.
 * Each benchmark resets the file system at its end, so its mounts don't reach the next one.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

constexpr int kEntries = 5000;

// Spreads the entries over 50 folders, 100 in each: 57 gives assets/img/7/picture57.svg.
std::string Name(int i) {
  return "assets/img/" + std::to_string(i % 50) + "/picture" + std::to_string(i) + ".svg";
}

// An archive as large as that of the program's assets may get, packed once.
const std::string& ArchivePath() {
  // Static like the path, because the archive has to stay on disk for later benchmarks, and
  // declared first, because the lambda writes into it.
  static const TemporaryFolder folder;
  static const std::string path = [] {
    std::string content;
    for (int i = 0; i < 500; ++i) content += "<path d=\"M" + std::to_string(i * i) + " 0\"/>\n";
    for (int i = 0; i < kEntries; ++i) folder.Write(Name(i), content);
    // Packed from inside the folder so that entry names begin with assets/, the prefix that
    // MountArchive is given.
    const std::string pack = "cd " + folder.path() + " && zip -qr a.zip assets";
    if (std::system(pack.c_str()) != 0) std::abort();
    return folder / "a.zip";
  }();
  return path;
}

void MountArchiveOf5000(benchmark::State& state) {
  const std::string& path = ArchivePath();
  for (auto _ : state) MountArchive(path, "assets", "");
  ResetFileSystem();
}
BENCHMARK(MountArchiveOf5000)->Unit(benchmark::kMillisecond);

void ReadOneEntry(benchmark::State& state) {
  MountArchive(ArchivePath(), "assets", "");
  size_t size = 0;
  // Asked for without "assets", since the mount puts that folder at the root.
  for (auto _ : state) size = ReadWholeFile("img/7/picture7.svg")->size();
  state.SetBytesProcessed(state.iterations() * size);
  ResetFileSystem();
}
BENCHMARK(ReadOneEntry)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
