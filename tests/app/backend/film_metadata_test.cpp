/*
 * Builds small QuickTime films in memory and checks which byte ranges FindFilmMetadata picks out
 * of them. Number and Box make the raw bytes, Track nests them into a track with its sample
 * tables, and FilmWith puts that track behind its data and can slip an additional box into a
 * chosen place. GetSent writes a film to disk, blanks the ranges that were found and returns the
 * result, which the tests compare with the film they expect.
 */
#include "app/backend/film_metadata.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Four bytes with the highest first, as the boxes store their numbers: 258 becomes 0, 0, 1, 2. The
// cast keeps the low eight bits of the shifted value.
std::string Number(uint32_t value) {
  std::string bytes;
  for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(value >> shift);
  return bytes;
}

// The size in front counts its own four bytes and the four of the type as well, so "ftyp" with "qt
// " says 12.
std::string Box(const std::string& type, const std::string& content) {
  return Number(8 + content.size()) + type + content;
}

using Insert = std::function<std::string(const std::string& place)>;

// Two chunks of samples with five letters each: three in the first, one in the second.
std::string Track(
    const std::string& kind, uint32_t first_chunk, uint32_t second_chunk,
    const Insert& insert = [](const std::string&) { return ""; }) {
  // Each table starts with a zero for version and flags. The stsc entries read first chunk,
  // samples per chunk, description: from chunk 1 on three samples, from chunk 2 on one. With stsz
  // telling 5 bytes for 4 samples, the chunks cover 15 and 5 bytes.
  const std::string tables =
      Box("stsz", Number(0) + Number(5) + Number(4)) +
      Box("stsc", Number(0) + Number(2) + Number(1) + Number(3) + Number(1) + Number(2) +
                      Number(1) + Number(1)) +
      Box("stco", Number(0) + Number(2) + Number(first_chunk) + Number(second_chunk));
  return Box("trak", insert("trak") +
                         Box("mdia", Box("hdlr", Number(0) + Number(0) + kind) + insert("mdia") +
                                         Box("minf", insert("minf") +
                                                         Box("stbl", tables + insert("stbl")))));
}

// The sample offsets count from the start of the file, so they have to move with what is inserted
// before them. Without an insert the first chunk is at 12 + 8 = 20 and the second at 35. A box put
// into mdat lies between the two chunks, where no sample points. As insert is called more than
// once for a place, it must give the same answer every time.
std::string FilmWith(const Insert& insert) {
  const std::string start = Box("ftyp", "qt  ") + insert("film");
  const uint32_t data = start.size() + 8;
  return start + Box("mdat", "la la la la la " + insert("mdat") + "la la") +
         Box("moov",
             Track("soun", data, data + 15 + insert("mdat").size(), insert) + insert("moov")) +
         insert("end");
}

// Overwrites the ranges instead of cutting them out, so the length stays and the offsets in stco
// still hold. The ranges are half open: to is the first byte that is kept.
std::string GetSent(const std::string& film) {
  const TemporaryFolder folder;
  std::string sent = film;
  for (const auto& [from, to] : FindFilmMetadata(folder.Write("a.mov", film))) {
    EXPECT_LE(to, std::ssize(film));
    sent.replace(from, to - from, to - from, '\0');
  }
  return sent;
}

// An unknown box keeps its size but loses its type and content, so that a reader can still step
// over it. The types free, skip and mdat may stay, with zeros inside. Within the samples' mdat
// there are no boxes, so there all 20 bytes go, the inserted size included.
TEST(FilmMetadataTest, NothingIsLeftThatPlayersDoNotNeed) {
  for (const char* place : {"film", "mdat", "moov", "trak", "mdia", "minf", "stbl", "end"}) {
    for (const std::string type :
         {"free", "skip", "gps ", "udta", "meta", "uuid", "mdat", "d st"}) {
      const auto film_with = [&](const std::string& box) {
        return FilmWith([&](const std::string& at) { return at == place ? box : ""; });
      };
      const std::string blank(12, '\0');
      const bool keeps_type = type == "free" || type == "skip" || type == "mdat";
      const std::string sent = Box(keeps_type ? type : blank.substr(0, 4), blank);
      EXPECT_EQ(GetSent(film_with(Box(type, "N25.02E121.3"))),
                film_with(place == std::string("mdat") ? std::string(20, '\0') : sent))
          << type << " in " << place;
    }
  }
}

TEST(FilmMetadataTest, OnlyPicturesAndSoundAreLeft) {
  const auto start = [](const std::string& first_places, const std::string& last_place) {
    return Box("ftyp", "qt  ") +
           Box("mdat", "la la la la la " + first_places + "la la" + last_place);
  };
  // The data begins at 20. Sound takes 20 to 35 and 50 to 55, the other track 35 to 50 and 55 to
  // 60, so the samples of both are interleaved and have to be told apart by their tables.
  constexpr uint32_t kData = 12 + 8;
  // Drones write their place as subtitles.
  for (const char* kind : {"meta", "text", "sbtl"}) {
    const std::string film =
        start("25N1225N1225N12", "25N12") +
        Box("moov", Track("soun", kData, kData + 30) + Track(kind, kData + 15, kData + 35));
    const std::string sent = GetSent(film);
    EXPECT_TRUE(sent.starts_with(start(std::string(15, '\0'), std::string(5, '\0')))) << kind;
    EXPECT_NE(sent.find("soun"), sent.npos);
    EXPECT_EQ(sent.find(kind), sent.npos);
  }
  for (const std::string other : {"RIFF are no films", "ftyp", ""})
    EXPECT_EQ(GetSent(other), other);
}

TEST(FilmMetadataTest, SamplesStayWhoseSizeIsToldElsewhere) {
  const std::string start = Box("ftyp", "qt  ") + Box("mdat", "la la la");
  const auto film = [&](const std::string& tables, const std::string& fragment) {
    const std::string sound = Box("hdlr", Number(0) + Number(0) + "soun");
    return start + Box("moov", Box("trak", Box("mdia", sound + Box("minf", Box("stbl", tables))))) +
           fragment;
  };
  // One chunk with two samples, at byte 20, where the data begins.
  const std::string chunk = Box("stsc", Number(0) + Number(1) + Number(1) + Number(2) + Number(1)) +
                            Box("stco", Number(0) + Number(1) + Number(20));
  // Two samples of "one byte", in two channels with 16 bits.
  const std::string format = Number(0) + Number(1) + Number(36) + "sowt" + std::string(16, '\0') +
                             Number(2 << 16 | 16) + Number(0) + Number(0);
  // By this table the chunk has 2 bytes, yet two samples with two channels of 2 bytes fill all 8
  // of "la la la". Going by stsz would blank 6 bytes of sound.
  const std::string sizes = Box("stsz", Number(0) + Number(1) + Number(2));
  for (const std::string& one :
       {film(Box("stsd", format) + sizes + chunk, ""), film(Box("stz2", Number(0)) + chunk, ""),
        film(Box("stsz", Number(0) + Number(0) + Number(0)), Box("moof", ""))}) {
    EXPECT_EQ(GetSent(one), one);
  }
}

TEST(FilmMetadataTest, AFilmThatNamesAPlaceTwiceOrNoneIsReadAsWell) {
  const TemporaryFolder folder;
  const std::string start = Box("ftyp", "qt  ") + Box("mdat", std::string(40, 'x'));
  // The first chunk covers 20 to 35. The second lies within it, at the same place, before the
  // data, at the very start, inside moov or far behind the end. Whatever the tables claim, the
  // ranges must be in order, not empty, without overlap and within the file.
  for (const uint32_t second_chunk : {24u, 20u, 10u, 0u, 95u, 0xFFFF'FFF0u}) {
    const std::string film = start + Box("moov", Track("soun", 20, second_chunk));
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
