/*
 * Uploads files in the two ways the server offers, as form parts and with a ticket for large
 * files, and fetches them back by the addresses it gives out. The tests check who may upload and
 * how much, how files are served to browsers, when they are removed, and that neither paths nor
 * foreign web sites reach what they shouldn't. Upload adds the guest's uid and token to the given
 * parts and returns the parsed answer. Some tests bypass it and build the request by hand, to
 * control its headers or the moment at which its parts are sent.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <httplib.h>

#include <filesystem>

#include "kit/base/documents/json.h"
#include "tests/server/test_client.h"

namespace quorli {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class Files : public testing::Test {
 protected:
  DocNode Upload(const httplib::MultipartFormDataItems& parts) {
    // The sender comes before the files, so the server knows who is uploading by the time the
    // content arrives.
    httplib::MultipartFormDataItems all{{"uid", guest.uid, "", ""}, {"otp", guest.token, "", ""}};
    all.insert(all.end(), parts.begin(), parts.end());
    httplib::Client client = MakeHttpClient(server);
    const auto result = client.Post("/QuorleApi2.0/api/uploadFiles.do", all);
    DocNode answer;
    // Without a response the answer stays empty, and the callers' expectations fail on the missing
    // values.
    if (result) ParseJson(result->body, &answer);
    return answer;
  }

  ServerProcess server;
  TestClient guest = TestClient::Register(server, "guest@example.com");
};

TEST_F(Files, APictureComesBackAsItWas) {
  // The zeros come from a std::string with a given length, since a literal would end at the first
  // one when added. They show that content isn't cut off there.
  const std::string content = "\x89PNG\r\n\x1a\n" + std::string(200'000, '\0') + "end";
  const DocNode answer = Upload({{"image", content, "C:\\圖 片\\../../貓.png", "image/png"}});
  const std::string address = TextAt(answer, "image_url");
  EXPECT_EQ(address, TextAt(answer, "content_url"));
  // Of the whole Windows path only the last name stays, with the three UTF-8 bytes of its
  // character percent-encoded.
  EXPECT_THAT(address, testing::EndsWith("/%E8%B2%93.png"));
  EXPECT_EQ(Fetch(server, address), content);

  httplib::Client client = MakeHttpClient(server);
  const std::string path = address.substr(address.find('/', 8));
  // Both ends of a range count, so 1 to 3 gives three bytes: the ones after the first byte of the
  // signature.
  const auto part = client.Get(path, {httplib::make_range_header({{1, 3}})});
  EXPECT_EQ(part->status, 206);
  EXPECT_EQ(part->body, "PNG");
}

// As a proxy before it makes necessary.
TEST_F(Files, AddressesFollowTheNameOfTheServer) {
  const std::string photo = TextAt(Upload({{"image", "png", "a.png", "image/png"}}), "image_url");
  guest.Call("setPayeeData", {{"idImage", photo}});
  const std::string path = photo.substr(photo.find('/', 8)),
                    here = photo.substr(0, photo.find('/', 8));
  const auto find_photo = [&] {
    return server.Query("SELECT idImage FROM payee WHERE uid = '" + guest.uid + "'");
  };
  // Two names in a row, because the second has to replace a name and not only the first host and
  // port.
  for (const char* name : {"club.example", "other.example"}) {
    server.Stop();
    // Set while the server is stopped, so that it is in the environment when the next one starts.
    setenv("QUORLI_SERVER_NAME", name, 1);
    server.Start();
    EXPECT_EQ(find_photo(), "https://" + std::string(name) + path + "\n");
  }
  server.Stop();
  // Brings back the plain address, and keeps the name from later tests in this process.
  unsetenv("QUORLI_SERVER_NAME");
  server.Start();
  EXPECT_EQ(find_photo(), here + path + "\n");
}

TEST_F(Files, NoneIsAPage) {
  const std::string page = "<script>alert(1)</script>";
  const std::string address =
      TextAt(Upload({{"image", page, "x.html", "text/html"}}), "content_url");
  httplib::Client client = MakeHttpClient(server);
  const auto result = client.Get(address.substr(address.find('/', 8)));
  EXPECT_EQ(result->get_header_value("Content-Disposition"), "attachment");
  EXPECT_EQ(result->get_header_value("Content-Type"), "application/octet-stream");
  EXPECT_EQ(result->get_header_value("X-Content-Type-Options"), "nosniff");
}

TEST_F(Files, OnlyAPdfIsShownByBrowsers) {
  httplib::Client client = MakeHttpClient(server);
  // All are sent as application/pdf, so only the ending of the name can make the difference. The
  // last one has no dot and therefore no ending.
  for (const char* name : {"x.pdf", "x.png", "x.txt", "x.mp4", "x.html", "x.svg", "pdf"}) {
    const std::string address =
        TextAt(Upload({{"image", "x", name, "application/pdf"}}), "content_url");
    const auto result = client.Get(address.substr(address.find('/', 8)));
    const bool is_pdf = result->get_header_value("Content-Type") == "application/pdf";
    EXPECT_EQ(is_pdf, name == std::string("x.pdf")) << name;
    EXPECT_EQ(result->get_header_value("Content-Disposition"), is_pdf ? "inline" : "attachment");
  }
}

TEST_F(Files, ALargeFileComesWithItsTicket) {
  const DocNode answer = Upload({{"gcp_filename", "/home/me/旅行.mp4", "", ""}});
  const std::string ticket = TextAt(answer, "gcp_data/token");
  ASSERT_NE(ticket, "");
  // Ends with a line break and two dashes, like the start of a boundary, so the server must
  // compare the whole boundary before it ends the file.
  const std::string content = std::string(3'000'000, 'v') + "\r\n--almost";
  // Includes the two dashes that precede a boundary in the body, which is why the header below
  // leaves them out with substr(2).
  const std::string line = "--------------0x0x0x0x0x0x0x0x";
  const auto send = [&](const std::string& token, const std::string& film) {
    const std::string body = line +
                             "\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n"
                             "{\"uploadType\":\"multipart\",\"name\":\"旅行.mp4\"}\r\n" +
                             line + "\r\nContent-Type: video/mp4\r\n\r\n" + film + "\r\n" + line +
                             "--\r\n";
    httplib::Client client = MakeHttpClient(server);
    const auto result =
        client.Post("/QuorleApi2.0/storage/upload", {{"Authorization", "Bearer " + token}}, body,
                    "multipart/related; boundary=" + line.substr(2));
    return result ? result->body : "";
  };
  EXPECT_EQ(send("guessed", content), "");
  EXPECT_THAT(send(ticket, content), HasSubstr("\"id\""));
  // A ticket used again gets an answer, but the fetch below still finds the first content, so the
  // second one isn't stored over it.
  EXPECT_THAT(send(ticket, "another"), HasSubstr("\"id\"")) << "the first answer may be lost";
  const std::string address = TextAt(answer, "gcp_data/target_url");
  EXPECT_EQ(Fetch(server, address), content);

  const std::string unused = TextAt(Upload({{"gcp_filename", "a.mp4", "", ""}}), "gcp_data/token");
  guest.Call("deleteAccount");
  // A ticket that was never used ends with the account it was given to.
  EXPECT_EQ(send(unused, "another"), "");
}

TEST_F(Files, PicturesThatNoProgramShowsAreRefused) {
  const auto upload = [&](const std::string& name, size_t size) {
    return StateOf(Upload({{"image", std::string(size, 'x'), name, ""}}));
  };
  constexpr int kTooLarge = 413;
  // The limit for pictures lies between 19 and 21 million bytes. The same 21 million pass as a
  // PDF, although they come in the same part, so the name decides.
  EXPECT_EQ(upload("photo.jpg", 19'000'000), 1);
  EXPECT_EQ(upload("photo.jpg", 21'000'000), kTooLarge);
  EXPECT_EQ(upload("notes.pdf", 21'000'000), 1);
}

TEST_F(Files, OnlyThoseOfMembersReachTheDisk) {
  TestClient newcomer(server);
  newcomer.Post("newAccount",
                {{"auth_type", "1"}, {"aid", "new@example.com"}, {"token", "secret123"}});
  newcomer.SignIn(1, "new@example.com", "secret123");
  struct Sender {
    std::string api, uid, otp;
    int state;
    bool is_kept;
  };
  // A member, a member with a wrong token, an account that has only signed in, and an upload with
  // a ticket nobody gave out. Only the first may leave bytes on the disk; the -1 is what an answer
  // without a state gives.
  const Sender senders[] = {{"api/uploadFiles.do", guest.uid, guest.token, 1, true},
                            {"api/uploadFiles.do", guest.uid, "guessed", 2, false},
                            {"api/uploadFiles.do", newcomer.uid, newcomer.token, 10, false},
                            {"storage/upload", "", "", -1, false}};
  const std::string photo(20'000'000, 'x'), end = "\r\n--x--\r\n";
  for (const Sender& sender : senders) {
    const std::string name = "--x\r\nContent-Disposition: form-data; name=";
    // Ends right after the photo without the closing boundary, so the server is still in the
    // middle of the upload when this has been sent.
    const std::string start = name + "\"uid\"\r\n\r\n" + sender.uid + "\r\n" + name +
                              "\"otp\"\r\n\r\n" + sender.otp + "\r\n" + name +
                              "\"image\"; filename=\"a.png\"\r\n\r\n" + photo;
    bool is_kept = false;
    const auto send = [&](size_t offset, size_t, httplib::DataSink& sink) {
      // The library asks again with the offset reached so far: 0 sends everything up to the
      // photo's end, and the next call looks into the folder before it sends the end.
      if (offset == 0) return sink.write(start.data(), start.size());
      // The server has read all but what is still on the line.
      for (const auto& file : std::filesystem::directory_iterator(server.folder() / "incoming")) {
        is_kept |= file.file_size() > 0;
      }
      return sink.write(end.data(), end.size());
    };
    const auto result = MakeHttpClient(server).Post(
        "/QuorleApi2.0/" + sender.api, {{"Authorization", "Bearer guessed"}},
        start.size() + end.size(), send, "multipart/form-data; boundary=x");
    DocNode answer;
    if (result) ParseJson(result->body, &answer);
    EXPECT_EQ(StateOf(answer), sender.state) << sender.api;
    EXPECT_EQ(is_kept, sender.is_kept) << sender.api << " " << sender.otp;
  }
}

TEST_F(Files, EndWhenNothingNamesThem) {
  const auto upload = [&] {
    return TextAt(Upload({{"image", "tea", "tea.png", "image/png"}}), "image_url");
  };
  const std::string forgotten = upload(), named = upload();
  const std::string channel =
      TextAt(guest.Call("submitChannel", {{"channel_sn", ""}, {"name", "茶會"}}), "channel/id");
  guest.Call("sendChat", {{"channel_sn", channel}, {"text", "<img src=" + named + ">"}});
  // Ages both files by 31 days. The next upload comes after this and stays new, so it is kept
  // although nothing names it.
  server.Query("UPDATE file SET create_time = create_time - 31 * 86400");
  const std::string recent = upload();
  // A file on the disk without a row in the table, which the next start has to remove as well.
  server.folder().Write("files/of-a-refused-call", "");
  server.Stop();
  server.Start();
  EXPECT_EQ(Fetch(server, forgotten), "");
  EXPECT_EQ(Fetch(server, named), "tea");
  EXPECT_EQ(Fetch(server, recent), "tea");
  EXPECT_FALSE(std::filesystem::exists(server.folder() / "files/of-a-refused-call"));
}

TEST_F(Files, NoAddressLeadsOutOfTheStore) {
  httplib::Client client = MakeHttpClient(server);
  for (const char* path :
       {"/QuorleApi2.0/files/../ready_account", "/QuorleApi2.0/files/%2e%2e%2fready_account",
        "/QuorleApi2.0/files/..", "/QuorleApi2.0/resources/../../people.txt",
        "/v1/animations/..%2f..%2fpeople.gif"}) {
    // Any refusal will do, whatever its status. The paths climb with plain dots and with
    // percent-encoded ones, which become dots only after decoding.
    EXPECT_NE(client.Get(path)->status, 200) << path;
  }
  // The same routes still have to serve what does belong to them.
  std::string found = client.Get("/v1/search?tag=%E6%8A%B1&limit=3")->body;
  EXPECT_THAT(found, HasSubstr("tinygif"));
  EXPECT_THAT(client.Get("/v1/categories?locale=tw")->body, StartsWith("{\"tags\":["));
  EXPECT_THAT(client.Get("/v1/animations/hug.gif")->body, StartsWith("GIF89a"));
}

// The name of a web site may lead to this machine from one moment to the next.
TEST_F(Files, NoWebSiteReachesTheServerInItsOwnName) {
  httplib::Client client = MakeHttpClient(server);
  const std::string port = ":" + std::to_string(server.call_port());
  for (const std::string host : {"127.0.0.1", "localhost", "[::1]"}) {
    EXPECT_EQ(client.Get("/v1/categories", {{"Host", host + port}})->status, 200) << host;
  }
  // Each begins with or contains an allowed name, so the server has to compare the whole host and
  // not just its beginning or the part before the first colon.
  for (const std::string host :
       {"bad.example", "127.0.0.1.bad.example", "localhost:1.bad.example"}) {
    EXPECT_EQ(client.Get("/v1/categories", {{"Host", host + port}})->status, 421) << host;
  }
  // Nor do its forms press the buttons of the server's pages.
  const auto press = [&](const std::string& origin) {
    return client
        .Post("/QuorleApi2.0/resources/payment.html", {{"Origin", origin}}, "pay=0",
              "application/x-www-form-urlencoded")
        ->status;
  };
  EXPECT_EQ(press("http://127.0.0.1" + port), 303);
  // Browsers send null as the origin of pages without one of their own, such as sandboxed frames,
  // so it counts as foreign.
  for (const char* origin : {"https://bad.example", "null"}) EXPECT_EQ(press(origin), 403);
}

}  // namespace
}  // namespace quorli
