#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "kit/base/files/file_system.h"
#include "kit/base/http_request.h"

namespace quorli {

// Content types of files by their extension in lower case.
using MimeTypes = std::map<std::string, std::string, std::less<>>;
MimeTypes LoadMimeTypes();

// The request's address, with the parameters behind it when they don't travel in a body.
std::string AddressWithParams(const HTTPRequest& request);

// What a POST request sends: texts and files one after the other. Files are read while they go out,
// so that neither memory nor the disk ever holds a copy.
class HTTPBody {
 public:
  HTTPBody(const HTTPRequest& request, const MimeTypes& mime_types);

  const std::string& content_type() const { return content_type_; }
  int64_t size() const { return size_; }
  int64_t position() const { return position_; }

  // Fills the buffer with the next bytes. Fewer than asked for only at the end; nothing when a file
  // can't be read as far as it was when the request was made.
  std::optional<size_t> Read(char* buffer, size_t size);
  void Rewind();

 private:
  struct Piece {
    std::string text;
    std::string path;  // of a file that stands in place of the text
    int64_t size = 0;
    std::vector<HTTPRequest::FileRange> blanks = {};
  };

  void AddText(std::string text);
  void AddFile(const HTTPRequest::UploadFile& file);
  void AddFormData(const HTTPRequest& request, const MimeTypes& mime_types);
  void AddRelatedParts(const HTTPRequest& request, const MimeTypes& mime_types);
  bool ReadPiece(const Piece& piece, char* buffer, size_t size);

  // What parts the texts and files, and can't stand in any of them, since nobody can guess it.
  const std::string boundary_;
  const std::string part_start_;
  const std::string body_end_;

  std::string content_type_;
  std::vector<Piece> pieces_;
  int64_t size_ = 0;

  int64_t position_ = 0;
  size_t piece_ = 0;  // that is read next, from this offset on
  int64_t offset_ = 0;
  File file_;
};

}  // namespace quorli
