#pragma once

#include <optional>
#include <string>

#include "server/call.h"

namespace quorli {

inline constexpr int64_t kMaxFileSize = int64_t{300} << 20;

enum class FileKind { kAny, kPicture };

// Moves an upload into the file store. Returns its address, which is public but unguessable.
std::string StoreUpload(Call& call, const UploadedFile& file, FileKind kind);

struct StoredFile {
  std::string path;
  std::string type;
  int64_t size = 0;
};
// Finds a file by the random token in its address.
std::optional<StoredFile> FindFile(Database& database, const std::string& folder,
                                   const std::string& token);

// The MIME type for a file name. Types that a browser might execute are served as binary data.
std::string GetFileType(const std::string& name);

// A large file comes in a request of its own, with the ticket that uploadFiles has given for it.
bool IsUploadExpected(Call& call, const std::string& ticket);
// False without such a ticket. When it comes again, the first one stays.
bool StoreTicketUpload(Call& call, const std::string& ticket, const UploadedFile& file);

// Deletes the files that nothing in the community names any more, or never has. To be called while
// no other calls run.
void DeleteUnnamedFiles(Call& call);

}  // namespace quorli
