// Makes what the example community shows out of its sources:
//   make_media SERVER_FOLDER STICKERS TARGET
//
// Pictures become PNG, documents PDF, and each line of animations.txt a sticker that moves: as a
// GIF, and as an animated PNG without a background. All else is copied.

#include <png.h>

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "server/build_tools/apng_writer.h"
#include "server/build_tools/gif_writer.h"

namespace fs = std::filesystem;

namespace {

using quorli::GifFrame;

// Ten frames of 80 milliseconds make a round of 0.8 seconds.
constexpr int kFrames = 10;
constexpr int kFrameMilliseconds = 80;
constexpr int kAnimationSize = 240;
// Put behind transparent pixels when a frame is read for the GIF. The animated PNG is made from
// the untouched files and doesn't use it.
constexpr png_color kGifBackground{0xff, 0xf8, 0xea};

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool WriteFile(const fs::path& path, std::string_view content) {
  std::ofstream file(path, std::ios::binary);
  file << content;
  // Closed before the state is read, since the last bytes may only be written now and a full disk
  // would show here.
  file.close();
  return static_cast<bool>(file);
}

// Returns while the converter is still at work on the drawing it got through the pipe. The caller
// has to pclose the result, and the target is complete only then. Null means that it couldn't be
// started.
FILE* StartConverting(const std::string& svg, const char* format, const fs::path& target) {
  const std::string command =
      "rsvg-convert -f " + std::string(format) + " -o '" + target.string() + "'";
  FILE* const converter = popen(command.c_str(), "w");
  if (converter) std::fwrite(svg.data(), 1, svg.size(), converter);
  return converter;
}

bool Convert(const std::string& svg, const char* format, const fs::path& target) {
  FILE* const converter = StartConverting(svg, format, target);
  // pclose waits for the converter and returns its exit status, so 0 means that the target was
  // written.
  return converter && pclose(converter) == 0;
}

// Empty when the file can't be read.
GifFrame ReadFrame(const fs::path& path) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_file(&image, path.c_str())) return {};
  image.format = PNG_FORMAT_RGB;
  GifFrame frame(image.width * image.height);
  // RGB has no room for transparency, so libpng needs the background to blend soft edges into.
  return png_image_finish_read(&image, &kGifBackground, frame.data(), 0, nullptr) ? frame
                                                                                  : GifFrame();
}

// How a sticker moves; the phase goes once round the circle.
std::string Motion(std::string_view name, double phase) {
  const double wave = std::sin(phase);
  // Stays empty for an unknown name, by which MakeAnimation notices a mistake in its line.
  char text[200] = "";
  if (name == "swing") {
    std::snprintf(text, sizeof text, "rotate(%.1f 120 220)", 9 * wave);
  } else if (name == "jump") {
    // Half the phase and no sign make one hop a round: 0 at the start, 26 units up at phase pi,
    // and back to 0. Up is negative in SVG.
    std::snprintf(text, sizeof text, "translate(0 %.1f)", -26 * std::fabs(std::sin(phase / 2)));
  } else if (name == "beat") {
    // Moving the centre to the origin and back makes the sticker grow and shrink around its
    // middle, between 0.86 and 1 of its size.
    std::snprintf(text, sizeof text, "translate(120 120) scale(%.3f) translate(-120 -120)",
                  0.93 + 0.07 * wave);
  } else if (name == "shake") {
    // Three times the phase gives three shakes a round and still ends where it began.
    std::snprintf(text, sizeof text, "translate(%.1f 0)", 8 * std::sin(phase * 3));
  }
  return text;
}

std::string DrawFrame(const std::string& sticker, std::string_view motion, int frame) {
  const std::string size = std::to_string(kAnimationSize);
  // The view is 10 units wider on each side than a sticker of 240, which leaves some room to move.
  // Frame 10 would equal frame 0, so the frames 0 to 9 loop without a repeated picture. The
  // sticker is put inside another SVG, so its file must not begin with an XML declaration.
  return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" + size + "\" height=\"" + size +
         "\" viewBox=\"-10 -10 260 260\"><g transform=\"" +
         Motion(motion, 2 * M_PI * frame / kFrames) + "\">" + sticker + "</g></svg>";
}

bool IsCurrent(const fs::path& target, const fs::path& source) {
  // Equal times count as current. The source has to exist, or last_write_time throws.
  return fs::exists(target) && fs::last_write_time(target) >= fs::last_write_time(source);
}

// A line is: name, sticker, motion, and the words by which it is found.
bool MakeAnimation(const std::string& line, const fs::path& stickers, const fs::path& target) {
  std::istringstream words(line);
  std::string name, sticker, motion;
  words >> name >> sticker >> motion;
  const fs::path source = stickers / (sticker + ".svg"), output = target / (name + ".gif");
  // Lies beside the target folder, among the still stickers. main converts those earlier, and that
  // creates the folder.
  const fs::path moving = target.parent_path() / "stickers" / ("moving_" + name + ".png");
  if (!fs::exists(source) || Motion(motion, 1).empty()) return false;
  // Both are checked, since a run may have ended after writing only one of them.
  if (IsCurrent(output, source) && IsCurrent(moving, source)) return true;
  const std::string drawing = ReadFile(source);
  const auto frame_path = [&](int frame) { return target / ("frame" + std::to_string(frame)); };
  std::vector<FILE*> converters;  // all at once
  for (int i = 0; i < kFrames; ++i) {
    converters.push_back(StartConverting(DrawFrame(drawing, motion, i), "png", frame_path(i)));
  }
  bool is_drawn = true;
  std::vector<GifFrame> frames;
  std::vector<std::string> files;
  for (int i = 0; i < kFrames; ++i) {
    // pclose comes before is_drawn in the condition, so each converter that started is waited for
    // even after another has failed.
    is_drawn = converters[i] && pclose(converters[i]) == 0 && is_drawn;
    frames.push_back(ReadFrame(frame_path(i)));
    is_drawn = is_drawn && !frames.back().empty();
    // Read once more as a file, since WriteAnimatedPng takes over the compressed data with its
    // transparency.
    files.push_back(ReadFile(frame_path(i)));
    fs::remove(frame_path(i));
  }
  // Only checked after the loop, so that the frame files are removed in any case.
  if (!is_drawn) return false;
  return WriteFile(output, quorli::WriteGif(frames, kAnimationSize, kFrameMilliseconds)) &&
         WriteFile(moving, quorli::WriteAnimatedPng(files, kFrameMilliseconds));
}

bool MakeFile(const fs::path& source, fs::path target) {
  const bool is_drawn = source.extension() == ".svg";
  const bool is_document = target.parent_path().filename() == "documents";
  // Has to come before IsCurrent, which must look at the file that is really written. Only the
  // folder directly around the target decides between PDF and PNG: documents/a.svg becomes
  // documents/a.pdf.
  if (is_drawn) target.replace_extension(is_document ? ".pdf" : ".png");
  // Notes in Markdown are passed over and count as done.
  if (source.extension() == ".md" || IsCurrent(target, source)) return true;
  fs::create_directories(target.parent_path());
  const std::string content = ReadFile(source);
  return is_drawn ? Convert(content, is_document ? "pdf" : "png", target)
                  : WriteFile(target, content);
}

bool MakeFolder(const fs::path& source, const fs::path& target) {
  for (const auto& entry : fs::recursive_directory_iterator(source)) {
    const fs::path& path = entry.path();
    // The path below the source is kept below the target, and MakeFile creates the folders that it
    // needs.
    if (entry.is_regular_file() && !MakeFile(path, target / fs::relative(path, source))) {
      std::cerr << path.string() << ": can't be made\n";
      return false;
    }
  }
  return true;
}

bool MakeAnimations(const fs::path& list, const fs::path& stickers, const fs::path& target) {
  fs::create_directories(target);
  std::ifstream lines(list);
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || line.starts_with('#')) continue;
    if (!MakeAnimation(line, stickers, target)) {
      std::cerr << list.string() << ": can't make: " << line << "\n";
      return false;
    }
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) {
    std::cerr << "make_media SERVER_FOLDER STICKERS TARGET\n";
    return 2;
  }
  const fs::path source = argv[1], stickers = argv[2], target = argv[3];
  // The first step that fails ends the chain, and the exit status is 1. What was finished before
  // stays, and the next run skips it as current.
  return MakeFolder(source / "community", target) &&
                 MakeFolder(source / "pictures", target / "pictures") &&
                 MakeFolder(stickers, target / "stickers") &&
                 MakeFolder(source / "pages", target / "pages") &&
                 MakeAnimations(source / "community/animations.txt", stickers,
                                target / "animations")
             ? 0
             : 1;
}
