/*
 * Tests Base64 in its plain and URL forms, the MD5 and SHA-256 digests against known values, and
 * the random bytes. The plain form pads with = and the URL form doesn't; both are checked in both
 * directions.
 */
#include "kit/base/digest.h"

#include <gtest/gtest.h>

#include <cstdio>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

TEST(Digest, Base64) {
  const struct {
    std::string bytes, text, url_text;
  } kCases[] = {
      {"", "", ""},
      {"a", "YQ==", "YQ"},
      {"ab", "YWI=", "YWI"},
      {"abc", "YWJj", "YWJj"},
      {"\xFB\xFF\xBF\xFF", "+/+//w==", "-_-__w"},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(Base64Encode(test.bytes), test.text);
    EXPECT_EQ(Base64Decode(test.text), test.bytes);
    EXPECT_EQ(Base64UrlEncode(test.bytes), test.url_text);
    EXPECT_EQ(Base64UrlDecode(test.url_text), test.bytes);
  }
  // One letter holds only 6 bits, too few for a byte. The plain decoder stops at the first foreign
  // character and keeps what is whole: YW gives "a". The URL decoder passes over line breaks
  // instead.
  EXPECT_EQ(Base64Decode("Y"), "");
  EXPECT_EQ(Base64Decode("YW*Jj"), "a");
  EXPECT_EQ(Base64Decode("YWJj\nYWJj"), "abc");
  EXPECT_EQ(Base64UrlDecode("YWJj\r\nYWJj"), "abcabc");
}

TEST(Digest, KnownDigests) {
  EXPECT_EQ(Md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Md5Hex("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
  EXPECT_EQ(Sha256Hex(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_EQ(Sha256Hex("abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq"),
            "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1");
}

TEST(Digest, Md5OfAFile) {
  const TemporaryFolder folder;
  const std::string content(5000, '\n');
  const std::string path = folder.Write("file", content);
  EXPECT_EQ(Md5File(path), Md5Hex(content));
  std::remove(path.c_str());
  // Neither a missing file nor a folder may pass for an empty file, which has a digest of its own.
  EXPECT_EQ(Md5File(path), std::nullopt);
  EXPECT_EQ(Md5File(folder.path()), std::nullopt);
}

TEST(Digest, RandomBytesNeverRepeat) {
  const std::string bytes = RandomBytes(3000);
  ASSERT_EQ(bytes.size(), 3000u);
  // Compares two parts of one result, then two whole results; a match by chance is practically
  // impossible.
  EXPECT_NE(bytes.substr(0, 1000), bytes.substr(2000));
  EXPECT_NE(bytes, RandomBytes(3000));
}

}  // namespace
}  // namespace quorli
