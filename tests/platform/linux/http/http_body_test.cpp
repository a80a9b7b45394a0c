/*
 * Checks the exact bytes and content type that HTTPBody makes of a request: an encoded form,
 * multipart form data, or JSON followed by a file. Most tests go through BodyOf, which reads the
 * body twice, compares its size and replaces the random boundary, so that the expected text can be
 * written out. It also leaves the content type in content_type_, which is therefore valid only
 * after that call. The last test covers GET, where the parameters go into the address.
 */
#include "platform/linux/http/http_body.h"

#include <gtest/gtest.h>

#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

class HTTPBodyTest : public testing::Test {
 protected:
  HTTPBodyTest() {
    FileDirectoryScope scope(SourceFile("assets/mime-mapping.xml"));
    mime_types_ = LoadMimeTypes();
  }

  // Everything the body sends, read in small pieces. The random boundary becomes
  // "0x0x0x0x0x0x0x0x".
  std::string BodyOf(const HTTPRequest& request) {
    // Each call also proves that Rewind brings back the same bytes and that size() tells their
    // number before they are sent.
    HTTPBody body(request, mime_types_);
    content_type_ = body.content_type();
    std::string bytes = ReadAll(body);
    body.Rewind();
    EXPECT_EQ(ReadAll(body), bytes);
    EXPECT_EQ(body.size(), static_cast<int64_t>(bytes.size()));
    const size_t start = content_type_.find("boundary=");
    // An encoded form has no boundary, so there is nothing to replace.
    if (start == std::string::npos) return bytes;
    // 9 is the length of "boundary=".
    const std::string boundary = content_type_.substr(start + 9);
    for (std::string* text : {&bytes, &content_type_}) {
      // Ends because the text put in doesn't contain the random boundary. In the body two more
      // dashes stand before each one, and they stay.
      for (size_t at; (at = text->find(boundary)) != std::string::npos;) {
        text->replace(at, boundary.size(), "------------0x0x0x0x0x0x0x0x");
      }
    }
    return bytes;
  }

  static std::string ReadAll(HTTPBody& body) {
    std::string bytes;
    // Smaller than a boundary or a header line, so reads stop in the middle of them and the body
    // has to go on from there.
    char bite[7];
    // A failed read ends the loop just as the end of the body does. BodyOf notices the missing
    // bytes by the size.
    while (const size_t count = body.Read(bite, sizeof(bite)).value_or(0)) {
      bytes.append(bite, count);
    }
    return bytes;
  }

  TemporaryFolder folder_;
  MimeTypes mime_types_;
  std::string content_type_;
};

// A space becomes %20 and not a plus sign, a line feed becomes %0A, and an empty value keeps its
// equals sign.
TEST_F(HTTPBodyTest, FormKeepsTheOrderAndEncodesTheRest) {
  const auto request = MakeRef<HTTPRequest>("http://server/");
  request->SetParam("uid", "42");
  request->SetParam("text", "a&b=c +%~-_.\n中");
  request->SetParam("a b", "");
  EXPECT_EQ(BodyOf(*request), "uid=42&text=a%26b%3Dc%20%2B%25~-_.%0A%E4%B8%AD&a%20b=");
  EXPECT_EQ(content_type_, "application/x-www-form-urlencoded");
}

// Quotes in names become %22, while values keep their line breaks as they are. Of a file's own
// name only the extension is sent, after the fixed word "file", so "secret" never shows up. The
// type is found for .PNG in capitals too, and an unknown extension gives application/octet-stream.
TEST_F(HTTPBodyTest, FormDataHasAPartForEachParameterAndFile) {
  const auto request = MakeRef<HTTPRequest>("http://server/");
  request->SetParam("uid", "42");
  request->SetParam("say \"hi\"", "line\r\nline");
  // The length is given because the content starts with a zero byte, which would end a plain
  // string.
  ASSERT_TRUE(request->AddFile("image", folder_.Write("a.PNG", std::string("\0\x89png\r\n", 7))));
  ASSERT_TRUE(request->AddFile("other", folder_.Write("secret.we\"ird", "")));
  EXPECT_EQ(BodyOf(*request),
            std::string("--------------0x0x0x0x0x0x0x0x\r\n"
                        "Content-Disposition: form-data; name=\"uid\"\r\n"
                        "\r\n"
                        "42\r\n"
                        "--------------0x0x0x0x0x0x0x0x\r\n"
                        "Content-Disposition: form-data; name=\"say %22hi%22\"\r\n"
                        "\r\n"
                        "line\r\nline\r\n"
                        "--------------0x0x0x0x0x0x0x0x\r\n"
                        "Content-Disposition: form-data; name=\"image\"; "
                        "filename=\"file.PNG\"\r\n"
                        "Content-Type: image/png\r\n"
                        "\r\n") +
                std::string("\0\x89png\r\n", 7) +
                "\r\n"
                "--------------0x0x0x0x0x0x0x0x\r\n"
                "Content-Disposition: form-data; name=\"other\"; "
                "filename=\"file.we%22ird\"\r\n"
                "Content-Type: application/octet-stream\r\n"
                "\r\n"
                "\r\n"
                "--------------0x0x0x0x0x0x0x0x--\r\n");
  EXPECT_EQ(content_type_, "multipart/form-data; boundary=------------0x0x0x0x0x0x0x0x");
}

TEST_F(HTTPBodyTest, MultipartNeedsNoFile) {
  // Asks for multipart outright, as parameters alone would be sent as an encoded form.
  const auto request = MakeRef<HTTPRequest>("http://server/", HTTPRequest::Method::kPost,
                                            HTTPRequest::Body::kMultipart);
  request->SetParam("is_temp", "1");
  EXPECT_EQ(BodyOf(*request),
            "--------------0x0x0x0x0x0x0x0x\r\n"
            "Content-Disposition: form-data; name=\"is_temp\"\r\n"
            "\r\n"
            "1\r\n"
            "--------------0x0x0x0x0x0x0x0x--\r\n");
}

// An empty parameter name for the file turns the body into multipart/related: the parameters come
// first as one JSON object, then the file with nothing but its type.
TEST_F(HTTPBodyTest, NamelessFileFollowsItsParametersAsJson) {
  const auto request = MakeRef<HTTPRequest>("http://server/");
  request->SetParam("name", "說 \"hi\"");
  request->SetParam("uploadType", "7");
  ASSERT_TRUE(request->AddFile("", folder_.Write("film.mp4", "film")));
  EXPECT_EQ(BodyOf(*request),
            "--------------0x0x0x0x0x0x0x0x\r\n"
            "Content-Type: application/json; charset=UTF-8\r\n"
            "\r\n"
            "{\"name\":\"說 \\\"hi\\\"\",\"uploadType\":\"7\"}\r\n"
            "--------------0x0x0x0x0x0x0x0x\r\n"
            "Content-Type: video/mp4\r\n"
            "\r\n"
            "film\r\n"
            "--------------0x0x0x0x0x0x0x0x--\r\n");
  EXPECT_EQ(content_type_, "multipart/related; boundary=------------0x0x0x0x0x0x0x0x");
}

TEST_F(HTTPBodyTest, AFileCannotKnowWhatEndsIt) {
  const auto request = MakeRef<HTTPRequest>("http://server/");
  request->AddFile("image", folder_.Write("a.png", ""));
  // The boundary is drawn anew for each body, even for the same request, so a file's content can't
  // be prepared to contain it.
  const std::string known = HTTPBody(*request, mime_types_).content_type();
  EXPECT_NE(HTTPBody(*request, mime_types_).content_type(), known);
}

// The length is fixed by AddFile, here at 5 bytes. What is appended later is left out.
TEST_F(HTTPBodyTest, SendsAFileAsLongAsItWas) {
  const auto request = MakeRef<HTTPRequest>("http://server/");
  request->AddFile("text", folder_.Write("a.txt", "five!"));
  folder_.Write("a.txt", "five! and more");
  EXPECT_NE(BodyOf(*request).find("five!\r\n"), std::string::npos);

  folder_.Write("a.txt", "5");
  HTTPBody body(*request, mime_types_);
  char buffer[1000];
  // A file that has become shorter can't fill the promised size, so the read fails instead of
  // ending early. The buffer has room for the whole body, so the first read gets as far as the
  // file.
  EXPECT_EQ(body.Read(buffer, sizeof(buffer)), std::nullopt);
}

// The parameters follow a question mark, or an ampersand if the address has a query already.
// Without parameters the address stays as it is.
TEST_F(HTTPBodyTest, GetCarriesItsParametersInTheAddress) {
  struct {
    const char* url;
    bool has_params;
    const char* address;
  } const cases[] = {{"http://server/a", true, "http://server/a?q=%E4%B8%AD&n=1"},
                     {"http://server/a?b=c", true, "http://server/a?b=c&q=%E4%B8%AD&n=1"},
                     {"http://server/a", false, "http://server/a"}};
  for (const auto& c : cases) {
    const auto request = MakeRef<HTTPRequest>(c.url, HTTPRequest::Method::kGet);
    if (c.has_params) {
      request->SetParam("q", "中");
      request->SetParam("n", "1");
    }
    EXPECT_EQ(AddressWithParams(*request), c.address);
  }
}

}  // namespace
}  // namespace quorli
