#include "kit/base/files/zip_archive.h"

#include <sys/mman.h>
#include <unistd.h>

#include <string>

// Any file may stand where the archive is expected: mounting it and reading every entry must
// neither crash nor take more memory than the file can account for.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const int file = memfd_create("archive.zip", 0);
  if (write(file, data, size) == static_cast<ssize_t>(size)) {
    const auto archive = quorli::ZipArchive::Open("/proc/self/fd/" + std::to_string(file));
    if (archive) {
      for (const auto& [name, entry] : archive->entries()) archive->Read(name);
    }
  }
  close(file);
  return 0;
}
