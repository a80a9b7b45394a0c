/*
 * Finds the byte ranges of a film that players can do without, such as boxes of unknown types and
 * tracks other than pictures and sound. FilmReader walks the tree of boxes and collects in kept_
 * what is needed: headers and known boxes in KeepParts, samples in KeepSamples and KeepFragment.
 * FindRest then returns the gaps between these ranges. KeepParts has to see the whole film first,
 * because it learns the tracks and sample sizes on which the later steps depend.
 */
#include "platform/film_metadata.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// A film is a tree of boxes: a size, a type of four letters, and the content.
struct Box {
  std::string type;
  // The box itself begins four bytes earlier, with its size.
  int64_t type_position = 0;
  int64_t start = 0;  // of its content
  int64_t end = 0;
};

// What players need of a film. Cameras write where they are into all kinds of other boxes.
struct Group {
  std::string_view type;
  std::string_view parts;
};
// The empty type stands for the film as a whole. The spaces around each name make a search match
// whole names only. A part that has no row of its own is kept entire.
constexpr Group kGroups[] = {
    {"", " ftyp styp moov sidx moof mfra "},
    {"moov", " mvhd trak mvex "},
    {"trak", " tkhd edts mdia "},
    {"edts", " elst "},
    {"mdia", " mdhd hdlr minf "},
    {"minf", " vmhd smhd hdlr dinf stbl "},
    {"dinf", " dref "},
    {"stbl", " stsd stts ctts cslg stsc stsz stz2 stco co64 stss stps sdtp sgpd sbgp "},
    {"mvex", " mehd trex "},
    {"moof", " mfhd traf "},
    {"traf", " tfhd tfdt trun sdtp sgpd sbgp "},
    {"mfra", " tfra mfro "},
};

// The first byte weighs most: 0, 0, 1, 2 gives 258. A number that would reach past the end is 0,
// so tables that are cut short need no checks elsewhere.
int64_t NumberAt(std::string_view bytes, size_t position, size_t digits = 4) {
  if (position + digits > bytes.size()) return 0;
  uint64_t number = 0;
  for (const unsigned char digit : bytes.substr(position, digits)) number = number << 8 | digit;
  return static_cast<int64_t>(number);
}

// Reads them one after the other.
struct Numbers {
  int64_t Next(size_t digits = 4) {
    return NumberAt(bytes, std::exchange(position, position + digits), digits);
  }
  std::string bytes;
  size_t position = 0;
};

class FilmReader {
 public:
  explicit FilmReader(const std::string& path)
      : file_(path, "rb"), size_(file_ ? file_.Size() : 0) {}

  bool IsKnown() { return std::ranges::count(kFirst, Read(4, 4)) > 0; }

  std::vector<HTTPRequest::FileRange> FindMetadata() {
    if (!IsKnown()) return {};
    const Box film{"", 0, 0, size_};
    const std::vector<Box> boxes = ReadBoxes(film);
    KeepParts(film);
    for (const Box& box : boxes) {
      // Without the sizes of a track's samples nobody can tell which bytes are in use, so all of
      // the content stays.
      if (box.type == "mdat" && !knows_samples_) Keep(box.start, box.end);
      if (box.type == "moof") KeepFragment(box);
    }
    return FindRest();
  }

 private:
  static constexpr std::string_view kFirst[] = {"ftyp", "moov", "mdat", "wide", "free", "skip"};

  std::string Read(int64_t start, int64_t size) {
    // Bounds the memory that a size in the file can claim. What comes back may be shorter than
    // asked, or empty.
    constexpr int64_t kMost = 100'000'000;
    std::string bytes(std::clamp<int64_t>(size, 0, kMost), 0);
    bytes.resize(file_.Seek(start) ? file_.Read(bytes.data(), bytes.size()) : 0);
    return bytes;
  }

  void Keep(int64_t start, int64_t end) {
    // Joins only neighbours that arrive in order. Overlaps and jumps back are left to FindRest.
    if (!kept_.empty() && kept_.back().end == start) {
      kept_.back().end = end;
    } else {
      kept_.push_back({start, end});
    }
  }

  int64_t InFile(int64_t position) const { return std::clamp<int64_t>(position, 0, size_); }

  // A film may name a place twice.
  std::vector<HTTPRequest::FileRange> FindRest() {
    std::ranges::sort(kept_, {}, &HTTPRequest::FileRange::start);
    // An empty range at the end of the file brings out the last gap. In a file of 100 bytes,
    // keeping 0 to 40, 30 to 50 and 80 to 90 leaves 50 to 80 and 90 to 100.
    kept_.push_back({size_, size_});
    std::vector<HTTPRequest::FileRange> rest;
    int64_t done = 0;
    for (const auto& [start, end] : kept_) {
      if (start > done) rest.push_back({done, start});
      done = std::max(done, end);
    }
    return rest;
  }

  // Up to the first that makes no sense. The last one of a film may be cut off.
  std::vector<Box> ReadBoxes(const Box& group) {
    constexpr size_t kMost = 1'000'000;
    std::vector<Box> boxes;
    for (int64_t position = group.start; position + 8 <= group.end && boxes.size() < kMost;) {
      const std::string head = Read(position, 16);
      // A size of 1 says that the real one follows the type in 8 bytes, which makes the header 16
      // long. A size of 0, or one that is too large, reaches to the end of the group.
      const int64_t size = NumberAt(head, 0);
      const int64_t start = position + (size == 1 ? 16 : 8);
      const int64_t length = size == 1 ? NumberAt(head, 8, 8) : size;
      const int64_t end =
          length > 0 && length < group.end - position ? position + length : group.end;
      // A size smaller than the header stops the reading. Each box that passes moves the position
      // by at least 8, so the loop ends.
      if (end < start) break;
      boxes.push_back({head.substr(4, 4), position + 4, start, end});
      position = end;
    }
    return boxes;
  }

  Box FindIn(Box box, std::initializer_list<std::string_view> path) {
    for (const std::string_view type : path) {
      const std::vector<Box> parts = ReadBoxes(box);
      const auto found = std::ranges::find(parts, type, &Box::type);
      // A missing type gives an empty box, in which the rest of the path finds nothing, and ReadIn
      // returns an empty text.
      box = found == parts.end() ? Box() : *found;
    }
    return box;
  }

  std::string ReadIn(const Box& box, std::initializer_list<std::string_view> path) {
    const Box found = FindIn(box, path);
    return Read(found.start, found.end - found.start);
  }

  // Players pass over a type that they don't know, and what comes behind keeps its place.
  void KeepParts(const Box& group) {
    const auto* const known = std::ranges::find(kGroups, group.type, &Group::type);
    if (known == std::end(kGroups)) return Keep(group.start, group.end);
    for (const Box& box : ReadBoxes(group)) {
      // KeepSamples runs here as part of the test: it records the track and its samples, and a
      // false drops the track's content.
      const bool is_needed = known->parts.find(" " + box.type + " ") != known->parts.npos &&
                             (box.type != "trak" || KeepSamples(box));
      const bool has_name = is_needed || std::ranges::count(kFirst, box.type) > 0;
      // The size stays in any case, or the boxes behind could not be found. An unknown box of 50
      // bytes at 100 keeps 100 to 104, while its type, 104 to 108, and its content, 108 to 150,
      // fall into gaps of their own.
      Keep(box.type_position - 4, box.type_position + (has_name ? 4 : 0));
      Keep(box.type_position + 4, box.start);
      if (is_needed) KeepParts(box);
      // Holds the sample size that a track's fragments use when they name none.
      if (box.type == "trex") {
        const std::string usual = Read(box.start, box.end - box.start);
        usual_sizes_[NumberAt(usual, 4)] = NumberAt(usual, 16);
      }
    }
  }

  // False for a track of something else than pictures and sound, such as where the camera was in
  // each second.
  bool KeepSamples(const Box& track) {
    const std::string kind = ReadIn(track, {"mdia", "hdlr"}).substr(0, 12);
    if (!kind.ends_with("vide") && !kind.ends_with("soun")) return false;
    const std::string head = ReadIn(track, {"tkhd"});
    // Version 1 of this box has times of 8 bytes instead of 4, which moves the track's number from
    // 12 to 20.
    shown_tracks_.insert(NumberAt(head, head.starts_with('\1') ? 20 : 12));
    const Box tables = FindIn(track, {"mdia", "minf", "stbl"});
    const std::string sizes = ReadIn(tables, {"stsz"}), runs = ReadIn(tables, {"stsc"});
    const std::string near = ReadIn(tables, {"stco"}), far = ReadIn(tables, {"co64"});
    if (sizes.empty()) knows_samples_ = false;
    const std::string& places = near.empty() ? far : near;
    const size_t digits = near.empty() ? 8 : 4;
    // A count from the file can't make the loops longer than the file has bytes.
    const int64_t samples = std::min(NumberAt(sizes, 8), size_);
    int64_t usual_size = NumberAt(sizes, 4);
    if (usual_size > 0 && kind.ends_with("soun")) {
      usual_size = std::max(usual_size, GetFrameSize(ReadIn(tables, {"stsd"})));
    }
    int64_t sample = 0, samples_in_chunk = 0;
    size_t run = 8;
    for (size_t chunk = 0; 8 + digits * chunk < places.size() && sample < samples; ++chunk) {
      // Each run has 12 bytes: its first chunk, counted from 1, the samples in each chunk, and a
      // number that isn't needed here. Runs that start at 1 with 10 samples and at 5 with 4 give
      // chunks 1 to 4 ten samples each, and later ones four.
      if (NumberAt(runs, run) == static_cast<int64_t>(chunk) + 1) {
        samples_in_chunk = NumberAt(runs, run + 4);
        run += 12;
      }
      const int64_t start = InFile(NumberAt(places, 8 + digits * chunk, digits));
      int64_t end = start;
      for (int64_t i = 0; i < samples_in_chunk && sample < samples; ++i, ++sample) {
        // Clamping at every step keeps a wrong size from leading out of the file.
        end = InFile(end + (usual_size > 0 ? usual_size : NumberAt(sizes, 12 + 4 * sample)));
      }
      Keep(start, end);
    }
    return true;
  }

  // A film may be written piece by piece. The flags tell which numbers a piece has.
  void KeepFragment(const Box& fragment) {
    const int64_t fragment_start = fragment.type_position - 4;
    int64_t end = fragment_start;
    for (const Box& track : ReadBoxes(fragment)) {
      if (track.type != "traf") continue;
      Numbers head{ReadIn(track, {"tfhd"})};
      const int64_t has = head.Next(), id = head.Next();
      // A track counts from the start of the fragment, from a place that it names, or else from
      // where the samples before it ended.
      if (has & 0x20000) end = fragment_start;
      if (has & 1) end = InFile(head.Next(8));
      // Numbers that aren't needed are still read, because those behind them move with them.
      if (has & 2) head.Next();
      if (has & 8) head.Next();
      const int64_t usual_size = has & 0x10 ? head.Next() : usual_sizes_[id];
      const int64_t base = end;
      for (const Box& run : ReadBoxes(track)) {
        if (run.type != "trun") continue;
        Numbers samples{Read(run.start, run.end - run.start)};
        const int64_t has = samples.Next(), count = std::min(samples.Next(), size_);
        // The offset is signed and counts from the base: 108 with a base of 1000 starts at 1108. A
        // run without one follows the run before it.
        if (has & 1) end = InFile(base + static_cast<int32_t>(samples.Next()));
        if (has & 4) samples.Next();
        const int64_t start = end;
        for (int64_t i = 0; i < count; ++i) {
          if (has & 0x100) samples.Next();
          end = InFile(end + (has & 0x200 ? samples.Next() : usual_size));
          if (has & 0x400) samples.Next();
          if (has & 0x800) samples.Next();
        }
        // Other tracks are walked through as well, since the next one may begin where they end.
        if (shown_tracks_.contains(id)) Keep(start, end);
      }
    }
  }

  // Older cameras say that each sample of plain sound has one byte.
  static int64_t GetFrameSize(std::string_view formats) {
    // Two channels of 16 bits make 4 bytes. Version 1 of the format also states the size of a
    // frame, and the larger of the two counts.
    const int64_t channels = NumberAt(formats, 32, 2), bits = NumberAt(formats, 34, 2);
    const bool names_size = NumberAt(formats, 24, 2) == 1;
    return std::max(channels * bits / 8, names_size ? NumberAt(formats, 52) : 0);
  }

  File file_;
  const int64_t size_;
  std::vector<HTTPRequest::FileRange> kept_;
  std::set<int64_t> shown_tracks_;
  std::map<int64_t, int64_t> usual_sizes_;  // of samples in fragments, by track
  bool knows_samples_ = true;               // or else all that the film holds is kept
};

}  // namespace

bool IsKnownFilm(const std::string& path) { return FilmReader(path).IsKnown(); }

std::vector<HTTPRequest::FileRange> FindFilmMetadata(const std::string& path) {
  return FilmReader(path).FindMetadata();
}

}  // namespace quorli
