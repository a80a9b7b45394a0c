/*
 * Builds small films box by box and checks which byte ranges FindFilmMetadata marks for removal.
 * GetSent writes a film to a folder, blanks the ranges and returns what is left, so most tests
 * compare whole films. Blanking keeps the length, because sample tables hold absolute positions
 * that would be wrong if bytes were cut out. Picture and sound samples have to survive, while
 * places and other extras may not.
 */
#include "platform/film_metadata.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "tests/temporary_folder.h"

namespace quorli {
namespace {

std::string Number(uint32_t value) {
  std::string bytes;
  // Highest byte first, as the format wants it; the cast keeps the low eight bits of each shift.
  for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(value >> shift);
  return bytes;
}

std::string Box(const std::string& type, const std::string& content) {
  // The size counts its own four bytes and the four of the type.
  return Number(8 + content.size()) + type + content;
}

using Insert = std::function<std::string(const std::string& place)>;

// Two chunks of samples with five letters each: three in the first, one in the second.
std::string Track(
    const std::string& kind, uint32_t first_chunk, uint32_t second_chunk,
    const Insert& insert = [](const std::string&) { return ""; }) {
  // stsz gives one size, 5, for 4 samples. stsc says that chunks from 1 on hold three samples and
  // those from 2 on hold one, so the chunks are 15 and 5 bytes long. stco tells where each begins.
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

std::string FilmWith(const Insert& insert) {
  const std::string start = Box("ftyp", "qt  ") + insert("film");
  // The first sample lies behind the eight bytes of the mdat header. The second chunk starts 15
  // bytes later, moved on by whatever is inserted between the two.
  const uint32_t data = start.size() + 8;
  return start + Box("mdat", "la la la la la " + insert("mdat") + "la la") +
         Box("moov",
             Track("soun", data, data + 15 + insert("mdat").size(), insert) + insert("moov")) +
         insert("end");
}

std::string GetSent(const std::string& film) {
  const TemporaryFolder folder;
  std::string sent = film;
  for (const auto& [from, to] : FindFilmMetadata(folder.Write("a.mov", film))) {
    EXPECT_LE(to, std::ssize(film));
    sent.replace(from, to - from, to - from, '\0');
  }
  return sent;
}

TEST(FilmMetadataTest, NothingIsLeftThatPlayersDoNotNeed) {
  for (const char* place : {"film", "mdat", "moov", "trak", "mdia", "minf", "stbl", "end"}) {
    for (const std::string type :
         {"free", "skip", "gps ", "udta", "meta", "uuid", "mdat", "d st"}) {
      const auto film_with = [&](const std::string& box) {
        return FilmWith([&](const std::string& at) { return at == place ? box : ""; });
      };
      const std::string blank(12, '\0');
      const bool keeps_type = type == "free" || type == "skip" || type == "mdat";
      // The size always stays, so a player can step over the box. The type stays only where it is
      // harmless by itself; others become four zeros.
      const std::string sent = Box(keeps_type ? type : blank.substr(0, 4), blank);
      // Between samples an inserted box is only bytes that no table points to, so all 20 go,
      // header included.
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
  constexpr uint32_t kData = 12 + 8;
  // Drones write their place as subtitles.
  for (const char* kind : {"meta", "text", "sbtl"}) {
    // The tracks take turns in mdat: sound at 20 to 35, places to 50, sound to 55, places to 60.
    // Only the sound may stay, and the other track's kind has to vanish from moov too.
    const std::string film =
        start("25N1225N1225N12", "25N12") +
        Box("moov", Track("soun", kData, kData + 30) + Track(kind, kData + 15, kData + 35));
    const std::string sent = GetSent(film);
    EXPECT_TRUE(sent.starts_with(start(std::string(15, '\0'), std::string(5, '\0')))) << kind;
    EXPECT_NE(sent.find("soun"), sent.npos);
    EXPECT_EQ(sent.find(kind), sent.npos);
  }
  // No film, a header cut short and an empty file: nothing is marked.
  for (const std::string other : {"RIFF are no films", "ftyp", ""})
    EXPECT_EQ(GetSent(other), other);
}

TEST(FilmMetadataTest, SamplesStayWhoseSizeIsToldElsewhere) {
  const std::string start = Box("ftyp", "qt  ") + Box("mdat", "la la la");
  const auto film = [&](const std::string& tables) {
    const std::string sound = Box("hdlr", Number(0) + Number(0) + "soun");
    return start + Box("moov", Box("trak", Box("mdia", sound + Box("minf", Box("stbl", tables)))));
  };
  const std::string chunk = Box("stsc", Number(0) + Number(1) + Number(1) + Number(2) + Number(1)) +
                            Box("stco", Number(0) + Number(1) + Number(20));
  // Two samples of "one byte", in two channels with 16 bits.
  const std::string format = Number(0) + Number(1) + Number(36) + "sowt" + std::string(16, '\0') +
                             Number(2 << 16 | 16) + Number(0) + Number(0);
  const std::string sizes = Box("stsz", Number(0) + Number(1) + Number(2));
  // In the second film the size table is too short to tell anything, so nothing may be blanked.
  for (const std::string& one :
       {film(Box("stsd", format) + sizes + chunk), film(Box("stz2", Number(0)) + chunk)}) {
    EXPECT_EQ(GetSent(one), one);
  }
}

// Two samples of sound with two letters each, and then two that tell a place.
TEST(FilmMetadataTest, AFilmInFragmentsIsReadAsWell) {
  const auto track = [](uint32_t id, const std::string& kind) {
    return Box("trak",
               Box("tkhd", Number(0) + Number(0) + Number(0) + Number(id)) +
                   Box("mdia", Box("hdlr", Number(0) + Number(0) + kind) +
                                   Box("minf", Box("stbl", Box("stsz", std::string(12, '\0'))))));
  };
  // The sample size of 2 here holds for a fragment that names none itself.
  const auto usual = [](uint32_t id) {
    return Box("trex", Number(0) + Number(id) + Number(1) + Number(0) + Number(2) + Number(0));
  };
  const std::string start = Box("ftyp", "isom") + Box("moov", track(1, "soun") + track(2, "meta") +
                                                                  Box("mvex", usual(1) + usual(2)));
  const auto head = [](uint32_t has, uint32_t id, const std::string& rest = "") {
    return Box("tfhd", Number(has) + Number(id) + rest);
  };
  const auto run = [](uint32_t has, const std::string& rest = "") {
    return Box("trun", Number(has) + Number(2) + rest);
  };
  const std::string sizes = Number(9) + Number(2) + Number(9) + Number(2);
  const auto tracks = [](const std::string& first, const std::string& second) {
    return Box("moof", Box("traf", first) + Box("traf", second));
  };
  using Fragment = std::function<std::string(uint32_t in_fragment, uint32_t in_file)>;
  // The flags say which fields follow and where counting starts. 0x20000 counts from the moof, and
  // 0x301 adds an offset and then a duration and a size for each sample. 0x11 gives a position in
  // the file, in 64 bits, and one size. Without an offset, the second track goes on where the
  // first ended.
  const Fragment cases[] = {
      [&](uint32_t data, uint32_t) {  // with the size of each sample behind its time
        return tracks(head(0x20000, 1) + run(0x301, Number(data) + sizes),
                      head(0x20000, 2) + run(0x301, Number(data + 4) + sizes));
      },
      [&](uint32_t, uint32_t data) {  // with one size for all
        return tracks(head(0x11, 1, Number(0) + Number(data) + Number(2)) + run(0),
                      head(0x11, 2, Number(0) + Number(data + 4) + Number(2)) + run(0));
      },
      [&](uint32_t data, uint32_t) {  // as large as usual, one behind the other
        return tracks(head(0, 1) + run(1, Number(data)), head(0, 2) + run(0));
      },
  };
  for (const Fragment& make : cases) {
    // Numbers always take four bytes, so a fragment made with zeros already has its final length,
    // and the samples follow it after the mdat header.
    const uint32_t data = make(0, 0).size() + 8;
    const std::string fragment = make(data, start.size() + data);
    const std::string sent = GetSent(start + fragment + Box("mdat", "lala25N1"));
    // Compares only from the fragment on, as the place track in moov is changed as well.
    EXPECT_EQ(sent.substr(start.size()), fragment + Box("mdat", "lala" + std::string(4, '\0')));
  }
}

TEST(FilmMetadataTest, AFilmThatNamesAPlaceTwiceOrNoneIsReadAsWell) {
  const TemporaryFolder folder;
  const std::string start = Box("ftyp", "qt  ") + Box("mdat", std::string(40, 'x'));
  // The first chunk covers 20 to 35. The second overlaps it, repeats it, starts in the mdat
  // header, at the start of the file or inside moov, or lies far beyond the end.
  for (const uint32_t second_chunk : {24u, 20u, 10u, 0u, 95u, 0xFFFF'FFF0u}) {
    const std::string film = start + Box("moov", Track("soun", 20, second_chunk));
    int64_t done = 0;
    for (const auto& [from, to] : FindFilmMetadata(folder.Write("a.mov", film))) {
      // Ranges have to come in order, without overlap and never empty, so that one pass through
      // the file can apply them.
      EXPECT_GE(from, done) << second_chunk;
      EXPECT_GT(to, from) << second_chunk;
      done = to;
    }
    EXPECT_LE(done, std::ssize(film)) << second_chunk;
  }
}

}  // namespace
}  // namespace quorli
