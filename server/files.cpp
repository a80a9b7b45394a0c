/*
 * Keeps uploaded files in a folder, each under a random token that is also the key of its row. An
 * upload either comes with the uploadFiles call and goes through StoreUpload, or follows in a
 * second request, where StoreTicketUpload redeems the ticket given out before. Both end in Store,
 * and FindFile leads from a token back to the file. DeleteUnnamedFiles collects the tokens that
 * texts in the database still mention and removes the rest. Files are moved in before their row is
 * written and removed only after the commit, so that a failure leaves a spare file rather than a
 * row without one.
 */
#include "server/files.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "kit/base/digest.h"
#include "kit/base/text_convert.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// A file's token is both its key and its name on disk. In upload_ticket, "ticket" holds the
// SHA-256 of what the client was given, and "file" the token that the coming file will get.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS file (
  token TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  type TEXT NOT NULL,
  size INTEGER NOT NULL,
  create_time INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS upload_ticket (
  ticket TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  file TEXT NOT NULL,
  name TEXT NOT NULL,
  create_time INTEGER NOT NULL
) WITHOUT ROWID;
)sql";

constexpr int64_t kMaxPictureSize = 20'000'000;  // programs show no larger one

struct FileType {
  std::string_view extension;
  std::string_view type;
};
constexpr FileType kTypes[] = {
    {".png", "image/png"},       {".jpg", "image/jpeg"},
    {".jpeg", "image/jpeg"},     {".gif", "image/gif"},
    {".webp", "image/webp"},     {".bmp", "image/bmp"},
    {".mp4", "video/mp4"},       {".mov", "video/quicktime"},
    {".webm", "video/webm"},     {".mp3", "audio/mpeg"},
    {".m4a", "audio/mp4"},       {".wav", "audio/wav"},
    {".pdf", "application/pdf"}, {".txt", "text/plain; charset=utf-8"},
    {".zip", "application/zip"},
};

// Clients send names as their system has them, with folders.
std::string BaseName(const std::string& path) {
  // "C:\pics\cat.png" gives "cat.png". A path that ends in a slash gives an empty name, which
  // UploadFiles takes as no request for a ticket.
  const size_t slash = path.find_last_of("/\\");
  return slash == std::string::npos ? path : path.substr(slash + 1);
}

// Encodes byte by byte, so a space (0x20) becomes "%20" and a Chinese character three such groups.
// The limit counts bytes before encoding; the result can have up to 360 characters.
std::string EncodeName(const std::string& name) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string encoded;
  // The bytes must be unsigned: negative ones are not allowed in isalnum and would give a wrong
  // index into kDigits.
  for (const unsigned char c : name.substr(0, 120)) {
    if (std::isalnum(c) || c == '.' || c == '-' || c == '_') {
      encoded += static_cast<char>(c);
    } else {
      encoded += {'%', kDigits[c >> 4], kDigits[c & 15]};
    }
  }
  return encoded;
}

constexpr std::string_view kFiles = "files/";
constexpr size_t kTokenSize = 24;
// Base64 makes four characters of three bytes, so 18 random bytes give exactly 24 without padding.
// DeleteUnnamedFiles relies on this length when it cuts tokens out of texts.
std::string MakeToken() { return Base64UrlEncode(RandomBytes(kTokenSize * 3 / 4)); }

// The name is only there for people, and for programs that go by its extension.
std::string MakeAddress(const Services& services, const std::string& token,
                        const std::string& name) {
  return services.address + "files/" + token + "/" + EncodeName(name);
}

// Needs a token not in use yet, since the rename would replace an existing file. The type comes
// from the name alone, not from the content.
void Store(Call& call, const std::string& uid, const std::string& token, const UploadedFile& file) {
  // Set before the move, so the file never stands in the store with wider permissions.
  std::filesystem::permissions(file.path, std::filesystem::perms(0600));
  // A rename works only within one file system, so uploads must arrive on the same one as the
  // store.
  std::filesystem::rename(file.path, call.services.folder + "/files/" + token);
  call.database.Change("INSERT INTO file VALUES (:token, :uid, :type, @size, unixepoch())",
                       {{"token", token},
                        {"uid", uid},
                        {"type", GetFileType(file.name)},
                        {"size", std::to_string(file.size)}});
}

// Serves two independent requests: storing a file that came along, and giving out a ticket for one
// that follows. A call may ask for both.
void UploadFiles(Call& call) {
  if (!call.files.empty()) {
    const std::string address = StoreUpload(call, call.files.front(), FileKind::kAny);
    call.Answer("image_url", address);
    call.Answer("content_url", address);
  }
  const std::string name = BaseName(call.Get("gcp_filename"));
  if (name.empty()) return;
  // Clears expired tickets whenever a new one is made. The hour must not be shorter than the one
  // in IsUploadExpected, or tickets would vanish while they still count.
  call.Change("DELETE FROM upload_ticket WHERE create_time < unixepoch() - 3600");
  const std::string ticket = MakeToken(), token = MakeToken();
  // The file's token is chosen now, so that the client learns the final address before the file
  // has arrived. Only the hash of the ticket is kept; the ticket itself goes out in the answer.
  call.database.Change(
      "INSERT INTO upload_ticket VALUES (:ticket, :uid, :file, :name, unixepoch())",
      {{"ticket", Sha256Hex(ticket)}, {"uid", call.asker}, {"file", token}, {"name", name}});
  DocNode& data = call.answer.AddChild("gcp_data");
  data.AddChild("api").set_value(call.services.address + "storage/upload");
  data.AddChild("uploadType").set_value("multipart");
  data.AddChild("name").set_value(name);
  data.AddChild("token").set_value(ticket);
  data.AddChild("target_url").set_value(MakeAddress(call.services, token, name));
}

constexpr CallEntry kCalls[] = {{"uploadFiles", Caller::kSession, kOwnData, UploadFiles}};

}  // namespace

std::string StoreUpload(Call& call, const UploadedFile& file, FileKind kind) {
  const bool is_picture = GetFileType(file.name).starts_with("image/");
  Call::Require(kind == FileKind::kAny || is_picture, kInvalid);
  // The limit goes by the file's type, not by the kind asked for: a .png of 25,000,000 bytes is
  // too large even for kAny, while a .zip of that size passes here.
  Call::Require(!is_picture || file.size <= kMaxPictureSize, kTooLarge);
  const std::string token = MakeToken();
  Store(call, call.asker, token, file);
  return MakeAddress(call.services, token, BaseName(file.name));
}

std::optional<StoredFile> FindFile(Database& database, const std::string& folder,
                                   const std::string& token) {
  Rows rows =
      database.Find("SELECT token, type, size FROM file WHERE token = :token", {{"token", token}});
  if (!rows.Next()) return std::nullopt;
  // The path is built from the token in the row, not from the argument, so a requested text can
  // select a file but never becomes part of a path. Whether the file is on disk isn't checked.
  return StoredFile{folder + "/files/" + std::string(rows.GetText(0)), std::string(rows.GetText(1)),
                    rows.GetNumber(2)};
}

std::string GetFileType(const std::string& name) {
  const std::string lower = LowerAscii(name);
  // The name is lowered first, so "Cat.JPG" finds ".jpg". No extension in the table ends with
  // another, so their order doesn't matter; "page.html" finds none and becomes binary data.
  const auto found = std::ranges::find_if(
      kTypes, [&](const FileType& type) { return lower.ends_with(type.extension); });
  return std::string(found == std::end(kTypes) ? "application/octet-stream" : found->type);
}

bool IsUploadExpected(Call& call, const std::string& ticket) {
  // Stays set for the statements in StoreTicketUpload, which read the same ticket.
  call.Set("_ticket", Sha256Hex(ticket));
  // The join makes a ticket count only while its user still has a row in login.
  return call.Has(
      "SELECT 1 FROM upload_ticket JOIN login USING (uid) "
      "WHERE ticket = :_ticket AND create_time > unixepoch() - 3600");
}

bool StoreTicketUpload(Call& call, const std::string& ticket, const UploadedFile& file) {
  if (!IsUploadExpected(call, ticket)) return false;
  // The column becomes part of the statement's text, so pass only fixed names here.
  const auto find = [&](const std::string& column) {
    return call.FindText("SELECT " + column + " FROM upload_ticket WHERE ticket = :_ticket");
  };
  const std::string token = find("file"), uid = find("uid");
  // The ticket isn't used up, so a client may repeat a request whose answer was lost. The repeated
  // file is not stored.
  if (FindFile(call.database, call.services.folder, token)) return true;
  UploadedFile named = file;
  // The name given when asking for the ticket decides the type, so that it fits the address
  // already handed out.
  named.name = find("name");
  Store(call, uid, token, named);
  return true;
}

void DeleteUnnamedFiles(Call& call) {
  std::set<std::string, std::less<>> named;
  for (const auto& [table, column] : FindTextColumns(call.database)) {
    // Each text column is searched, so a new place that mentions files needs no change here as
    // long as FindTextColumns lists it.
    Rows rows = call.database.Find("SELECT " + column + " FROM " + table + " WHERE instr(" +
                                   column + ", 'files/')");
    while (rows.Next()) {
      const std::string_view text = rows.GetText(0);
      // One text may mention several files, so the search goes on right after each "files/". From
      // "files/abc" it takes "abc", which is shorter than a token and so keeps nothing.
      for (size_t at = 0; (at = text.find(kFiles, at)) != text.npos;) {
        at += kFiles.size();
        named.emplace(text.substr(at, kTokenSize));
      }
    }
  }
  std::set<std::string> kept;
  // Somebody may still be about to send what they have uploaded.
  for (const std::string& token :
       call.FindTexts("SELECT token FROM file WHERE create_time < unixepoch() - 30 * 86400")) {
    if (!named.contains(token)) {
      call.database.Change("DELETE FROM file WHERE token = :token", {{"token", token}});
    }
  }
  // Read after the deletions, so this holds the rows that remain, including recent files that no
  // text names yet.
  for (std::string& token : call.FindTexts("SELECT token FROM file")) kept.insert(std::move(token));
  // Refused calls and a sudden end leave files without a row.
  call.after_commit.push_back([folder = call.services.folder, kept] {
    for (const char* part : {"/files", "/incoming"}) {
      for (const auto& file : std::filesystem::directory_iterator(folder + part)) {
        // Anything without a kept token goes, even an upload still arriving or one stored after
        // kept was read. This is why no other calls may run.
        if (!kept.contains(file.path().filename())) std::filesystem::remove(file.path());
      }
    }
  });
}

const ServerArea& Files() {
  static constexpr ServerArea kArea{kTables, "", kCalls};
  return kArea;
}

}  // namespace quorli
