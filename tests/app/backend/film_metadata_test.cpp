#include "app/backend/film_metadata.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

std::string Number(uint32_t value) {
  std::string bytes;
  for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(value >> shift);
  return bytes;
}

std::string Box(const std::string& type, const std::string& content) {
  return Number(8 + content.size()) + type + content;
}

// Two chunks of samples with five letters each: three in the first, one in the second.
std::string Track(const std::string& kind, uint32_t first_chunk, uint32_t second_chunk) {
  const std::string tables =
      Box("stsz", Number(0) + Number(5) + Number(4)) +
      Box("stsc", Number(0) + Number(2) + Number(1) + Number(3) + Number(1) + Number(2) +
                      Number(1) + Number(1)) +
      Box("stco", Number(0) + Number(2) + Number(first_chunk) + Number(second_chunk));
  return Box("trak", Box("mdia", Box("hdlr", Number(0) + Number(0) + kind) +
                                     Box("minf", Box("stbl", tables))) +
                         Box("udta", "of the track"));
}

TEST(FilmMetadataTest, OnlyPicturesAndSoundAreLeft) {
  const auto start = [](const std::string& first_places, const std::string& last_place) {
    return Box("ftyp", "qt  ") +
           Box("mdat", "la la la la la " + first_places + "la la" + last_place);
  };
  constexpr uint32_t kData = 12 + 8;
  const std::string film =
      start("25N1225N1225N12", "25N12") + Box("uuid", "Taipei") +
      Box("moov", Track("soun", kData, kData + 30) + Track("meta", kData + 15, kData + 35) +
                      Box("udta", Box("\xA9xyz", "+25.03+121.56/")) + Box("meta", "Taipei"));
  const TemporaryFolder folder;
  std::string sent = film;
  for (const auto& [from, to] : FindFilmMetadata(folder.Write("a.mov", film))) {
    ASSERT_LE(to, std::ssize(film));
    sent.replace(from, to - from, to - from, '.');
  }
  EXPECT_TRUE(sent.starts_with(start("...............", "....."))) << sent;
  for (const char* trace : {"Taipei", "xyz", "121", "of the track", "uuid", "udta"}) {
    EXPECT_EQ(sent.find(trace), sent.npos) << trace;
  }
  EXPECT_NE(sent.find("soun"), sent.npos);

  for (const std::string& other : {std::string("RIFF"), film.substr(0, 15), std::string()}) {
    EXPECT_TRUE(FindFilmMetadata(folder.Write("other", other)).empty());
  }
}

TEST(FilmMetadataTest, AFilmThatNamesAPlaceTwiceOrNoneIsReadAsWell) {
  const TemporaryFolder folder;
  const std::string start = Box("ftyp", "qt  ") + Box("mdat", std::string(40, 'x'));
  for (const uint32_t second_chunk : {24u, 20u, 10u, 0u, 95u, 0xFFFF'FFF0u}) {
    const std::string film = start + Box("moov", Track("meta", 20, second_chunk));
    int64_t done = 0;
    for (const auto& [from, to] : FindFilmMetadata(folder.Write("a.mov", film))) {
      EXPECT_GE(from, done) << second_chunk;
      EXPECT_GT(to, from) << second_chunk;
      done = to;
    }
    EXPECT_LE(done, std::ssize(film)) << second_chunk;
  }
}

}  // namespace
}  // namespace quorli
