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

constexpr std::string_view kExifMark("Exif\0\0", 6);

// --- JPEG ---

enum JpegMarker : uint8_t {
  kRestart0 = 0xD0,
  kRestart7 = 0xD7,
  kEnd = 0xD9,
  kScan = 0xDA,
  kFirstApp = 0xE0,
  kExif = 0xE1,
  kColorProfile = 0xE2,
  kColorTransform = 0xEE,
  kLastApp = 0xEF,
  kComment = 0xFE,
};

bool IsJpegMetadata(uint8_t marker, std::string_view data) {
  if (marker == kColorProfile) return !data.starts_with("ICC_PROFILE");
  if (marker == kColorTransform) return !data.starts_with("Adobe");
  return marker == kComment || (marker > kFirstApp && marker <= kLastApp);
}

void AppendSegment(std::string& file, uint8_t marker, std::string_view data) {
  file += '\xFF';
  file += static_cast<char>(marker);
  if (marker == kEnd) return;
  const size_t size = data.size() + 2;
  file += static_cast<char>(size >> 8);
  file += static_cast<char>(size);
  file += data;
}

// Up to the next marker that isn't a part of it.
ImageBytes TakeScan(ImageByteReader& reader, ImageBytes file) {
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
  for (uint8_t marker = 0; marker != kEnd;) {
    while (reader.U8() != 0xFF) {
    }
    do {
      marker = reader.U8();
    } while (marker == 0xFF);
    const size_t size = marker == kEnd ? 0 : reader.U16BE();
    const ImageBytes data = reader.Take(std::max<size_t>(size, 2) - 2);
    if (!IsJpegMetadata(marker, AsText(data))) {
      AppendSegment(kept, marker, AsText(data));
      if (marker == kScan) kept += AsText(TakeScan(reader, file));
    } else if (marker == kExif && AsText(data).starts_with(kExifMark)) {
      const int turn = ParseExifOrientation(data.subspan(kExifMark.size()));
      if (turn > 1) AppendSegment(kept, marker, std::string(kExifMark) + MakeExifOrientation(turn));
    }
  }
}

// --- PNG ---

void CopyPng(ImageBytes file, std::string& kept) {
  ImageByteReader reader(file);
  kept += AsText(reader.Take(kPngMark.size()));
  for (PngChunk chunk; chunk.type != "IEND";) {
    const size_t start = reader.position();
    chunk = ReadPngChunk(reader);
    if (chunk.type == "eXIf") {
      const int turn = ParseExifOrientation(chunk.data);
      if (turn > 1) AppendPngChunk(kept, chunk.type, MakeExifOrientation(turn));
    } else if (chunk.type != "tEXt" && chunk.type != "zTXt" && chunk.type != "iTXt" &&
               chunk.type != "tIME") {
      kept += AsText(file.subspan(start, reader.position() - start));
    }
  }
}

}  // namespace

std::string RemoveMetadata(std::string file) {
  const ImageBytes bytes = AsImageBytes(file);
  const ImageFileType type = DetectImageType(bytes);
  if (type != ImageFileType::kJpeg && type != ImageFileType::kPng) return file;
  std::string kept;
  try {
    (type == ImageFileType::kJpeg ? CopyJpeg : CopyPng)(bytes, kept);
  } catch (const ImageError&) {
    // A damaged file shows what comes before the damage.
  }
  return kept;
}

}  // namespace quorli
