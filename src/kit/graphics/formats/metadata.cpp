// Takes out of a picture file what tells about its maker: the place, the time, the camera, and the
// smaller pictures and films that phones put behind the picture.

#include <algorithm>
#include <string>
#include <string_view>

#include "kit/graphics/formats/exif.h"
#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/formats/png_chunk.h"

namespace quorli {
namespace {

// The length is given because the mark holds zero bytes, at which a string_view of the literal
// alone would end.
constexpr std::string_view kExifMark("Exif\0\0", 6);

// --- JPEG ---

enum JpegMarker : uint8_t {
  kFirstFrame = 0xC0,
  kRestart0 = 0xD0,
  kRestart7 = 0xD7,
  kEnd = 0xD9,
  kScan = 0xDA,
  kLastOfPicture = 0xDF,
  kDensity = 0xE0,
  kExif = 0xE1,
  kColorProfile = 0xE2,
  kColorTransform = 0xEE,
};

// What to keep is listed, so other segments, comments among them, fall away. The two application
// segments are checked by their first bytes, since other data can use the same markers.
bool NeedsJpegSegment(uint8_t marker, std::string_view data) {
  if (marker == kColorProfile) return data.starts_with("ICC_PROFILE");
  if (marker == kColorTransform) return data.starts_with("Adobe");
  return marker >= kFirstFrame && marker <= kLastOfPicture;
}

void AppendSegment(std::string& file, uint8_t marker, std::string_view data) {
  file += '\xFF';
  file += static_cast<char>(marker);
  if (marker == kEnd) return;
  // The size field counts its own two bytes, high byte first: 14 bytes of data give 00 10.
  const size_t size = data.size() + 2;
  file += static_cast<char>(size >> 8);
  file += static_cast<char>(size);
  file += data;
}

// Up to the next marker that isn't a part of it.
ImageBytes TakeScan(ImageByteReader& reader, ImageBytes file) {
  // Within a scan, FF 00 stands for a data byte FF, and FF D0 to FF D7 are restart markers, so
  // neither ends it. With no marker left, the rest of the file is taken. `file` must be the bytes
  // that the reader walks, as its position serves as an index.
  size_t end = reader.position();
  const auto is_marker = [&] {
    const uint8_t next = file[end + 1];
    return file[end] == 0xFF && next != 0 && next != 0xFF &&
           !(next >= kRestart0 && next <= kRestart7);
  };
  while (end + 1 < file.size() && !is_marker()) ++end;
  return reader.Take((end + 1 < file.size() ? end : file.size()) - reader.position());
}

void CopyJpeg(ImageBytes file, std::string& kept) {
  ImageByteReader reader(file);
  kept += AsText(reader.Take(2));
  // Ends at the first end marker, so pictures or films put behind it are left out.
  for (uint8_t marker = 0; marker != kEnd;) {
    while (reader.U8() != 0xFF) {
    }
    do {
      marker = reader.U8();
    } while (marker == 0xFF);
    const size_t size = marker == kEnd ? 0 : reader.U16BE();
    // The stored size includes its own two bytes; 0 or 1 counts as 2, or the subtraction would
    // wrap around.
    const ImageBytes data = reader.Take(std::max<size_t>(size, 2) - 2);
    if (marker == kDensity && AsText(data).starts_with("JFIF")) {
      // A smaller picture may follow, perhaps of what has been cut off.
      constexpr size_t kWithoutPicture = 12;
      // The two zeros are the width and height of the smaller picture, so readers expect none.
      AppendSegment(kept, marker,
                    std::string(AsText(data).substr(0, kWithoutPicture)) + '\0' + '\0');
    } else if (NeedsJpegSegment(marker, AsText(data))) {
      AppendSegment(kept, marker, AsText(data));
      if (marker == kScan) kept += AsText(TakeScan(reader, file));
    } else if (marker == kExif && AsText(data).starts_with(kExifMark)) {
      const int turn = ParseExifOrientation(data.subspan(kExifMark.size()));
      // The block is made anew from the orientation alone, and only when that is above 1, since 1
      // means upright as stored.
      if (turn > 1) AppendSegment(kept, marker, std::string(kExifMark) + MakeExifOrientation(turn));
    }
  }
}

// --- PNG ---

void CopyPng(ImageBytes file, std::string& kept) {
  constexpr std::string_view kPictureChunks[] = {"IHDR", "PLTE", "tRNS", "IDAT", "IEND", "acTL",
                                                 "fcTL", "fdAT", "cHRM", "gAMA", "iCCP", "sBIT",
                                                 "sRGB", "cICP", "bKGD", "pHYs"};
  ImageByteReader reader(file);
  kept += AsText(reader.Take(kPngMark.size()));
  // A fresh chunk has an empty type, so the loop runs at least once; it stops after IEND, and
  // bytes behind that are dropped.
  for (PngChunk chunk; chunk.type != "IEND";) {
    const size_t start = reader.position();
    chunk = ReadPngChunk(reader);
    if (chunk.type == "eXIf") {
      const int turn = ParseExifOrientation(chunk.data);
      if (turn > 1) AppendPngChunk(kept, chunk.type, MakeExifOrientation(turn));
    } else if (std::ranges::count(kPictureChunks, chunk.type)) {
      // Copied with its length and checksum as stored, so nothing needs to be computed again.
      kept += AsText(file.subspan(start, reader.position() - start));
    }
  }
}

// --- WebP ---

void WriteU32(std::string& file, size_t position, size_t value) {
  for (int i = 0; i < 4; ++i) file[position + i] = static_cast<char>(value >> (8 * i));
}

void AppendWebpChunk(std::string& file, std::string_view name, std::string_view data) {
  file.append(name).append(4, '\0');
  // The size leaves out the padding byte: 5 bytes of data are stored with size 5 and a zero after
  // them.
  WriteU32(file, file.size() - 4, data.size());
  file.append(data).append(data.size() % 2, '\0');
}

void CopyWebp(ImageBytes file, std::string& kept) {
  constexpr std::string_view kPictureChunks[] = {"VP8X", "ICCP", "ANIM", "ANMF",
                                                 "ALPH", "VP8 ", "VP8L"};
  constexpr size_t kFileSize = 4;
  constexpr size_t kFirstChunk = 12;
  constexpr size_t kFlags = 20;
  constexpr uint8_t kHasExif = 0x08;
  constexpr uint8_t kHasXmp = 0x04;
  ImageByteReader reader(file);
  kept += AsText(reader.Take(kFirstChunk));
  // The size in the header counts what follows it, hence the 8 bytes more.
  const size_t end = ImageByteReader(file.subspan(kFileSize)).U32() + kFileSize + 4;
  bool has_exif = false;
  while (reader.position() < end) {
    const std::string_view name = AsText(reader.Take(4));
    ImageBytes data = reader.Take(reader.U32());
    if (data.size() % 2 && reader.remaining() > 0) reader.Skip(1);
    if (std::ranges::count(kPictureChunks, name)) {
      AppendWebpChunk(kept, name, AsText(data));
    } else if (name == "EXIF") {
      if (AsText(data).starts_with(kExifMark)) data = data.subspan(kExifMark.size());
      const int turn = ParseExifOrientation(data);
      if (turn > 1) AppendWebpChunk(kept, name, MakeExifOrientation(turn));
      has_exif = turn > 1;
    }
  }
  // Chunks may have been dropped or rebuilt, so the total is written again, without the first 8
  // bytes.
  WriteU32(kept, kFileSize, kept.size() - kFileSize - 4);
  if (kept.find("VP8X") != kFirstChunk) return;
  // The flags must agree with the chunks that were kept: XMP never is, EXIF only when it was
  // rebuilt.
  kept[kFlags] =
      static_cast<char>((kept[kFlags] & ~(kHasExif | kHasXmp)) | (has_exif ? kHasExif : 0));
}

}  // namespace

std::string RemoveMetadata(std::string file) {
  const ImageBytes bytes = AsImageBytes(file);
  const auto copy = [&]() -> void (*)(ImageBytes, std::string&) {
    switch (DetectImageType(bytes)) {
      case ImageFileType::kJpeg:
        return CopyJpeg;
      case ImageFileType::kPng:
        return CopyPng;
      case ImageFileType::kWebp:
        return CopyWebp;
      default:
        return nullptr;
    }
  }();
  // Files of other types come back as they are.
  if (!copy) return file;
  std::string kept;
  try {
    // Each copier appends to `kept` as it goes, so what was copied before a throw is still there.
    copy(bytes, kept);
  } catch (const ImageError&) {
    // A damaged file shows what comes before the damage.
  }
  return kept;
}

}  // namespace quorli
