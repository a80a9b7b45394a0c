/*
 * Builds the body of a request as a list of pieces, each a text in memory or a file on disk, and
 * hands it out in portions. The constructor picks one of three formats and adds the pieces,
 * summing their sizes in size_ without reading the files. Read then walks through the pieces,
 * opening each file only when its turn comes, and Rewind goes back to the start so that the same
 * body can be read again.
 */
#include "platform/linux/http/http_body.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "kit/base/digest.h"
#include "kit/base/documents/doc_node.h"
#include "kit/base/documents/json.h"
#include "kit/base/text_convert.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// Names and values are encoded one by one, so that an "&" or "=" within them isn't taken for a
// separator.
std::string EncodeParams(const HTTPRequest& request) {
  std::string pairs;
  for (const HTTPRequest::Param& param : request.params()) {
    if (!pairs.empty()) pairs += '&';
    pairs += UrlEncode(param.name) + '=' + UrlEncode(param.value);
  }
  return pairs;
}

// For a name between quotes in a part's header.
std::string EscapeName(std::string_view name) {
  // A quote would end the name early, and a line break the header line.
  std::string escaped;
  for (char c : name) {
    if (c == '"' || c == '\r' || c == '\n') {
      escaped += UrlEncode({&c, 1});
    } else {
      escaped += c;
    }
  }
  return escaped;
}

// Ends with the blank line that closes a part's headers, so it has to come last among them.
// "Photo.JPG" is looked up as "jpg"; a name without a dot, or with an unknown ending, gets the
// general type.
std::string ContentTypeLine(const std::string& path, const MimeTypes& mime_types) {
  const std::string name = SplitPath(path).file;
  const size_t dot = name.rfind('.');
  const auto type = dot == std::string::npos ? mime_types.end()
                                             : mime_types.find(LowerAscii(name.substr(dot + 1)));
  return "Content-Type: " + (type == mime_types.end() ? "application/octet-stream" : type->second) +
         "\r\n\r\n";
}

}  // namespace

MimeTypes LoadMimeTypes() {
  MimeTypes types;
  DocNode document;
  document.Load("mime-mapping.xml");
  for (const DocNode& mapping : document.children()) {
    const DocNode* extension = mapping.Find("extension");
    const DocNode* type = mapping.Find("mime-type");
    // Keys are in lower case because ContentTypeLine looks them up that way. Entries that lack
    // either half are skipped, and of two for one extension the later stays.
    if (extension && type) types[LowerAscii(extension->value())] = type->value();
  }
  return types;
}

std::string AddressWithParams(const HTTPRequest& request) {
  if (request.method != HTTPRequest::Method::kGet || request.params().empty()) return request.url;
  // An address that has a query already, such as "page?x=1", is continued with "&".
  const char separator = request.url.find('?') == std::string::npos ? '?' : '&';
  return request.url + separator + EncodeParams(request);
}

// 24 random bytes make 32 characters, enough that the boundary won't turn up in the contents,
// which aren't searched for it. part_start_ and body_end_ are built from boundary_, so it has to
// be declared before them.
HTTPBody::HTTPBody(const HTTPRequest& request, const MimeTypes& mime_types)
    : boundary_("----" + Base64UrlEncode(RandomBytes(24))),
      part_start_("--" + boundary_ + "\r\n"),
      body_end_("--" + boundary_ + "--\r\n") {
  // A single file without a field name is what selects the related format. This has to be asked
  // first, since the next condition would also hold for that file.
  if (request.files().size() == 1 && request.files()[0].field.empty()) {
    content_type_ = "multipart/related; boundary=" + boundary_;
    AddRelatedParts(request, mime_types);
  } else if (!request.files().empty() || request.body == HTTPRequest::Body::kMultipart) {
    content_type_ = "multipart/form-data; boundary=" + boundary_;
    AddFormData(request, mime_types);
  } else {
    content_type_ = "application/x-www-form-urlencoded";
    AddText(EncodeParams(request));
  }
}

void HTTPBody::AddFormData(const HTTPRequest& request, const MimeTypes& mime_types) {
  const std::string start = part_start_ + "Content-Disposition: form-data; name=\"";
  for (const HTTPRequest::Param& param : request.params()) {
    AddText(start + EscapeName(param.name) + "\"\r\n\r\n" + param.value + "\r\n");
  }
  for (const HTTPRequest::UploadFile& file : request.files()) {
    // Servers go by the ending, and show the rest to everybody.
    const std::string ending = std::filesystem::path(file.path).extension();
    // "holiday.jpg" is sent as "file.jpg".
    AddText(start + EscapeName(file.field) + "\"; filename=\"file" + EscapeName(ending) + "\"\r\n" +
            ContentTypeLine(file.path, mime_types));
    AddFile(file);
    AddText("\r\n");
  }
  AddText(body_end_);
}

// Puts all parameters into one JSON object as the first part, and the file into the second.
void HTTPBody::AddRelatedParts(const HTTPRequest& request, const MimeTypes& mime_types) {
  DocNode params;
  for (const HTTPRequest::Param& param : request.params()) {
    params.AddChild(param.name).set_value(param.value);
  }
  const HTTPRequest::UploadFile& file = request.files()[0];
  AddText(part_start_ + "Content-Type: application/json; charset=UTF-8\r\n\r\n" +
          WriteJson(params) + "\r\n" + part_start_ + ContentTypeLine(file.path, mime_types));
  AddFile(file);
  AddText("\r\n" + body_end_);
}

void HTTPBody::AddText(std::string text) {
  // Taken before the move, which may leave the text empty.
  const int64_t size = text.size();
  pieces_.push_back({.text = std::move(text), .path = {}, .size = size});
  size_ += size;
}

void HTTPBody::AddFile(const HTTPRequest::UploadFile& file) {
  // Content in memory goes before the path. A piece with an empty path is how ReadPiece recognises
  // text.
  if (!file.content.empty()) return AddText(file.content);
  pieces_.push_back({.text = {}, .path = file.path, .size = file.size, .blanks = file.blanks});
  size_ += file.size;
}

// Fills the buffer across pieces, so less than size comes back only at the end, and 0 after it.
// With pieces of 100 and 50 bytes, a read of 120 takes 100 and 20, and leaves piece_ at 1 and
// offset_ at 20. nullopt means that a file couldn't be read.
std::optional<size_t> HTTPBody::Read(char* buffer, size_t size) {
  size_t done = 0;
  while (done < size && piece_ < pieces_.size()) {
    const Piece& piece = pieces_[piece_];
    const size_t count = std::min<int64_t>(size - done, piece.size - offset_);
    if (!ReadPiece(piece, buffer + done, count)) return std::nullopt;
    done += count;
    offset_ += count;
    if (offset_ == piece.size) {
      ++piece_;
      offset_ = 0;
      // ReadPiece opens a file only when none is open, so a file left open here would be read in
      // place of the next.
      file_.Close();
    }
  }
  position_ += done;
  return done;
}

bool HTTPBody::ReadPiece(const Piece& piece, char* buffer, size_t size) {
  if (piece.path.empty()) {
    std::memcpy(buffer, piece.text.data() + offset_, size);
    return true;
  }
  if (!file_) file_ = File(piece.path, "rb");
  // A file that has become shorter is an error, because its size is already counted in size_.
  if (!file_ || file_.Read(buffer, size) != size) return false;
  const int64_t end = offset_ + static_cast<int64_t>(size);
  // Finds the first blank that ends after offset_, which needs the blanks in order and not
  // overlapping. For a read of 50 bytes at offset 100, a blank from 120 to 200 sets 30 bytes to
  // zero, starting at the buffer's byte 20.
  auto blank = std::ranges::upper_bound(piece.blanks, offset_, {}, &HTTPRequest::FileRange::end);
  for (; blank != piece.blanks.end() && blank->start < end; ++blank) {
    const int64_t first = std::max(blank->start, offset_);
    std::memset(buffer + (first - offset_), 0, std::min(blank->end, end) - first);
  }
  return true;
}

void HTTPBody::Rewind() {
  position_ = 0;
  piece_ = 0;
  offset_ = 0;
  // Left open, the file would go on from its old position while offset_ says 0.
  file_.Close();
}

}  // namespace quorli
