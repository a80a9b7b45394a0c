#include "kit/base/http_request.h"

#include <algorithm>

#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// The first entry whose name is the given one gives way to the new one, which else goes to the end.
template <typename Entry>
void Store(std::vector<Entry>& entries, std::string Entry::* name, Entry entry, bool append) {
  const auto old = append ? entries.end() : std::ranges::find(entries, entry.*name, name);
  if (old == entries.end()) {
    entries.push_back(std::move(entry));
  } else {
    *old = std::move(entry);
  }
}

}  // namespace

void HTTPRequest::SetParam(std::string_view name, std::string_view value, bool append) {
  Store(params_, &Param::name, Param{std::string(name), std::string(value)}, append);
}

const std::string* HTTPRequest::GetParam(std::string_view name) const {
  const auto param = std::ranges::find(params_, name, &Param::name);
  return param == params_.end() ? nullptr : &param->value;
}

bool HTTPRequest::AddFile(std::string_view field, const std::string& path, bool append,
                          std::vector<FileRange> blanks) {
  File file(path, "rb");
  if (!file) return false;
  Store(files_, &UploadFile::field,
        UploadFile{std::string(field), path, file.Size(), "", std::move(blanks)}, append);
  return true;
}

void HTTPRequest::AddFileContent(std::string_view field, const std::string& path,
                                 std::string content) {
  const int64_t size = content.size();
  Store(files_, &UploadFile::field, UploadFile{std::string(field), path, size, std::move(content)},
        /*append=*/false);
}

}  // namespace quorli
