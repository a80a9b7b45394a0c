#pragma once

#include <optional>
#include <string>

#include "server/call.h"

namespace quorli {

inline constexpr int64_t kMaxFileSize = int64_t{300} << 20;

enum class FileKind { kAny, kPicture };

// Takes a file over for good. Answers the address under which everybody who is told can fetch it.
std::string KeepFile(Call& call, const UploadedFile& file, FileKind kind);

struct StoredFile {
  std::string path;
  std::string type;
  int64_t size = 0;
};
// By the part of its address that nobody can guess.
std::optional<StoredFile> FindFile(Database& database, const std::string& folder,
                                   const std::string& token);

// The type by a name's extension. What a browser might run is plain data.
std::string GetFileType(const std::string& name);

// A large file comes in a request of its own, with the ticket that uploadFiles has given for it.
// False without such a ticket.
bool KeepTicketFile(Call& call, const std::string& ticket, const UploadedFile& file);

}  // namespace quorli
