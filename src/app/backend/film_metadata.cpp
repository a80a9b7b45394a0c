/*
 * Finds the byte ranges of a film that hold metadata, and only reads the file: nothing is
 * overwritten here. FindMetadata() walks the tree of boxes from the top level through each movie
 * to its tracks, and every step adds what it finds to found_, in no order and perhaps overlapping.
 * PutInOrder() comes last and makes of that the sorted ranges that are returned. All positions
 * count from the start of the file, and each range ends before its `end`.
 */
#include "app/backend/film_metadata.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <string_view>

#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// A film is a tree of boxes: a size, a type of four letters, and the content.
struct Box {
  int64_t type_position = 0;
  int64_t start = 0;  // of its content
  // One past the last byte. It is 0 in a default Box, which stands for "not found" and reads as
  // empty.
  int64_t end = 0;
};
using Boxes = std::multimap<std::string, Box>;

class FilmReader {
 public:
  explicit FilmReader(const std::string& path) : file_(path, "rb") {}

  std::vector<HTTPRequest::FileRange> FindMetadata() {
    // The type of the first box stands behind its size of 4 bytes. A file too short for it gives
    // an empty text, which isn't in the list either.
    if (!file_ || !std::ranges::count(kFirst, ReadText(4))) return {};
    const Boxes boxes = ReadBoxes({0, 0, file_.Size()});
    BlankMetadata(boxes);
    for (const Box& movie : Find(boxes, "moov")) {
      const Boxes parts = ReadBoxes(movie);
      BlankMetadata(parts);
      for (const Box& track : Find(parts, "trak")) ReadTrack(track);
    }
    return PutInOrder();
  }

 private:
  static constexpr std::string_view kFirst[] = {"ftyp", "moov", "mdat", "wide", "free", "skip"};
  static constexpr std::string_view kShown[] = {"vide", "soun", "text", "sbtl", "subt"};

  std::string ReadText(int64_t position) {
    std::string text(4, 0);
    return file_.Seek(position) && file_.Read(text.data(), 4) == 4 ? text : "";
  }

  // The first byte is the highest: 00 00 01 02 gives 258. A failed read gives 0, so a missing
  // table counts as one without entries.
  int64_t ReadNumber(int64_t position, int bytes = 4) {
    unsigned char digits[8] = {};
    if (!file_.Seek(position) || file_.Read(digits, bytes) != static_cast<size_t>(bytes)) return 0;
    uint64_t number = 0;
    for (int i = 0; i < bytes; ++i) number = number << 8 | digits[i];
    return static_cast<int64_t>(number);
  }

  // A film may name a place twice, or one beyond its end.
  std::vector<HTTPRequest::FileRange> PutInOrder() {
    // Sorted by start, {20, 40} and {10, 30} become {10, 30} and {30, 40}: each range begins no
    // earlier than the last one ended, and one that lies wholly within those before it is dropped.
    std::ranges::sort(found_, {}, &HTTPRequest::FileRange::start);
    std::vector<HTTPRequest::FileRange> ranges;
    int64_t done = 0;
    for (const HTTPRequest::FileRange& range : found_) {
      const int64_t start = std::max(range.start, done), end = std::min(range.end, file_.Size());
      if (start >= end) continue;
      ranges.push_back({start, end});
      done = end;
    }
    return ranges;
  }

  // Up to the first that makes no sense.
  Boxes ReadBoxes(const Box& parent) {
    constexpr size_t kMost = 10'000;
    Boxes boxes;
    for (int64_t position = parent.start; position + 8 <= parent.end && boxes.size() < kMost;) {
      // The size counts from the box's own start, header included. At position 100, a size of 20
      // gives the type at 104 and the content from 108 to 120. With a size of 0 the box reaches to
      // the end of its parent.
      Box box{position + 4, position + 8, parent.end};
      const int64_t size = ReadNumber(position);
      if (size > 1) box.end = position + size;
      // A size of 1 means that the real one follows the type in 8 bytes, so the content begins 16
      // bytes after the box does.
      if (size == 1) {
        box.end = position + ReadNumber(box.start, 8);
        box.start += 8;
      }
      // This also keeps the loop moving: a box that passes ends behind its own header, so the next
      // position is always greater.
      if (box.end < box.start || box.end > parent.end) break;
      boxes.emplace(ReadText(box.type_position), box);
      position = box.end;
    }
    return boxes;
  }

  static std::vector<Box> Find(const Boxes& boxes, const std::string& type) {
    std::vector<Box> found;
    for (auto [box, end] = boxes.equal_range(type); box != end; ++box) found.push_back(box->second);
    return found;
  }

  Box FindIn(Box box, std::initializer_list<const char*> path) {
    for (const char* type : path) {
      // Once a type is missing, the empty Box has no boxes within, and the rest of the path ends
      // in an empty Box too.
      const std::vector<Box> found = Find(ReadBoxes(box), type);
      box = found.empty() ? Box() : found.front();
    }
    return box;
  }

  // Players pass over a type that they don't know, and what comes behind keeps its place.
  void Blank(const Box& box) {
    // The size stays out of the ranges, as players need it to find the next box.
    found_.push_back({box.type_position, box.type_position + 4});
    found_.push_back({box.start, box.end});
  }

  void BlankMetadata(const Boxes& boxes) {
    for (const char* type : {"udta", "meta", "uuid"}) {
      for (const Box& box : Find(boxes, type)) Blank(box);
    }
  }

  void ReadTrack(const Box& track) {
    const Box handler = FindIn(track, {"mdia", "hdlr"});
    // The kind of track stands 8 bytes into the content of "hdlr". Tracks of the shown kinds lose
    // only their metadata boxes; others go as a whole, with their samples, which lie outside the
    // track's box.
    if (std::ranges::count(kShown, ReadText(handler.start + 8))) {
      return BlankMetadata(ReadBoxes(track));
    }
    // Such as where the camera was in each second.
    BlankSamples(ReadBoxes(FindIn(track, {"mdia", "minf", "stbl"})));
    Blank(track);
  }

  void BlankSamples(const Boxes& tables) {
    const auto find = [&](const char* type) {
      const std::vector<Box> found = Find(tables, type);
      return found.empty() ? Box() : found.front();
    };
    const Box sizes = find("stsz"), runs = find("stsc"), places = find("stco"), far = find("co64");
    const bool is_far = places.end == 0;
    const int digits = is_far ? 8 : 4;
    const Box& chunk_places = is_far ? far : places;
    // Never more chunks than the table has room for, whatever its count says.
    const int64_t chunks = std::min(ReadNumber(chunk_places.start + 4),
                                    (chunk_places.end - chunk_places.start) / digits);
    const int64_t usual_size = ReadNumber(sizes.start + 4);
    const int64_t samples = std::min(ReadNumber(sizes.start + 8), file_.Size());
    int64_t sample = 0, run = 0, samples_in_chunk = 0;
    for (int64_t chunk = 0; chunk < chunks && sample < samples; ++chunk) {
      const int64_t next_run = runs.start + 8 + 12 * run;
      // A run holds the number of its first chunk, counted from 1, and the samples in each chunk
      // until the next run. With runs (1, 3) and (5, 2), chunks 1 to 4 have 3 samples each, and
      // those from 5 on have 2.
      if (next_run < runs.end && ReadNumber(next_run) == chunk + 1) {
        samples_in_chunk = ReadNumber(next_run + 4);
        ++run;
      }
      const int64_t start = ReadNumber(chunk_places.start + 8 + digits * chunk, digits);
      int64_t end = start;
      for (int64_t i = 0; i < samples_in_chunk && sample < samples; ++i, ++sample) {
        // Samples of a chunk lie one behind the other. A chunk at 1000 with samples of 10, 20 and
        // 30 bytes gives {1000, 1060}. When all have the same size, it stands once in the header
        // and there is no table to read.
        end += usual_size > 0 ? usual_size : ReadNumber(sizes.start + 12 + 4 * sample);
      }
      found_.push_back({start, end});
    }
  }

  File file_;
  std::vector<HTTPRequest::FileRange> found_;
};

}  // namespace

std::vector<HTTPRequest::FileRange> FindFilmMetadata(const std::string& path) {
  return FilmReader(path).FindMetadata();
}

}  // namespace quorli
