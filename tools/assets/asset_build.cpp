/*
 * Turns a folder of sources into the program's assets. Run reads the sources in sorted order into
 * files and drawings held in memory and gathers the errors with their places; only without errors
 * are pictures drawn and files written, and templates are checked last, on the written output.
 * Drawings and recordings are kept between runs beside a copy of what they were made from, and
 * made again when that copy differs.
 */
#include "tools/assets/asset_build.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <iterator>
#include <regex>
#include <sstream>
#include <thread>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/image_file.h"
#include "tools/assets/model_writer.h"
#include "tools/assets/template_check.h"
#include "tools/assets/tune.h"

namespace quorli {
namespace {

namespace fs = std::filesystem;

// A file that can't be opened reads as empty text. The checks for old drawings and recordings rely
// on this: a missing copy differs from the new source.
std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool WriteFile(const fs::path& path, const std::string& content) {
  fs::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  file << content;
  // Closing writes out what is still buffered, so the check has to come after it to notice a full
  // disk.
  file.close();
  if (!file) std::cerr << "can't write " << path.string() << "\n";
  return static_cast<bool>(file);
}

bool ConvertSvg(const std::string& svg, const fs::path& picture) {
  fs::create_directories(picture.parent_path());
  const std::string command = "rsvg-convert -o '" + picture.string() + "'";
  FILE* const converter = popen(command.c_str(), "w");
  if (!converter) return false;
  std::fwrite(svg.data(), 1, svg.size(), converter);
  // The exit status is known only once the pipe is closed and the converter has finished.
  return pclose(converter) == 0;
}

// The 3D engine's templates, models and textures.
bool IsSceneFile(const std::string& name) {
  return name.starts_with("fishing/") || name.starts_with("fx/");
}

// Replaces the picture in place after giving its clear pixels the colour beside them, so no dark
// edge shows when the texture is filtered.
bool PrepareTexture(const fs::path& picture) {
  std::optional<PixelBuffer> pixels = LoadImageFile(picture);
  if (pixels) SpreadColors(*pixels);
  return pixels && SaveImageFile(picture, *pixels);
}

// An object with <Each> elements stands for several, one with the fields of each.
void MultiplyObjects(DocNode& parent) {
  std::vector<DocNode> objects;
  for (DocNode& object : parent.children()) {
    // Inner objects come first, so each variant of an outer one gets them already multiplied.
    MultiplyObjects(object);
    std::vector<DocNode>& fields = object.children();
    // Puts the <Each> fields behind the others without changing the order within either group. An
    // object with a Texture and two <Each> with a Name becomes two objects, each with the Texture
    // and one of the Names.
    const auto each = std::ranges::stable_partition(
        fields, [](const DocNode& field) { return field.name() != "Each"; });
    const std::vector<DocNode> variants(each.begin(), each.end());
    fields.erase(each.begin(), each.end());
    if (variants.empty()) objects.push_back(object);
    for (const DocNode& variant : variants) {
      std::vector<DocNode>& own = objects.emplace_back(object).children();
      own.insert(own.end(), variant.children().begin(), variant.children().end());
    }
  }
  parent.children() = std::move(objects);
}

std::string MultiplyObjects(const std::string& library) {
  DocNode document;
  if (!document.ReadXml(library)) return library;  // CheckTemplates complains
  MultiplyObjects(document);
  return document.WriteXml();
}

bool IsPicture(const std::string& name) {
  return name.ends_with(".png") || name.ends_with(".jpg") || name.ends_with(".webp") ||
         name.ends_with(".gif");
}

}  // namespace

// Members are initialised in the order of their declaration, and the later ones here refer to
// sheet_, composer_, writer_ and errors_. The path is read from sources_, as the parameter has
// been moved from.
AssetBuild::AssetBuild(fs::path sources, fs::path output)
    : sources_(std::move(sources)),
      output_(std::move(output)),
      sheet_(sources_ / "look.style", errors_),
      composer_(sheet_, sources_ / "img", errors_),
      writer_(sheet_, composer_, errors_),
      layouts_(sheet_, writer_, errors_) {}

bool AssetBuild::Run() {
  CheckStyles(sheet_, composer_, errors_);
  // Every use of a damaged style would be an error of its own.
  if (errors_.count() > 0) return false;

  std::vector<fs::path> paths;
  for (const auto& entry : fs::recursive_directory_iterator(sources_)) {
    if (entry.is_regular_file()) paths.push_back(entry.path());
  }
  // A folder is listed in no fixed order. Sorted, the same sources give the same errors, and of
  // two files with one name the same one is reported.
  std::ranges::sort(paths);
  for (const fs::path& path : paths) ReadSource(path);
  for (const auto& [name, picture] : sheet_.pictures()) {
    const auto svg = composer_.Draw(picture.parts, {picture.width, picture.height}, picture.place);
    if (svg) AddPicture("img/" + name + ".png", *svg, picture.place);
  }
  // Comes after the sources have been read, as layouts go through writer_ on their way.
  for (const auto& [name, glyph] : writer_.glyphs()) {
    AddPicture("img/" + name + ".png", glyph.svg, {});
  }
  CheckPictureUses();
  if (errors_.count() > 0 || !DrawPictures() || !WriteFiles()) return false;
  // The check reads the finished library, so it can't run before WriteFiles.
  for (const fs::path& library : template_libraries_) {
    CheckTemplates(output_ / "assets" / LowerAscii(library.string()), sources_ / library, errors_);
  }
  return errors_.count() == 0;
}

// The kinds are tried from special to general, so the order matters: a text in texts/strings must
// not reach the last branch, which would copy it. Layouts lose their folder, so two with the same
// stem are reported as two files of one name.
void AssetBuild::ReadSource(const fs::path& path) {
  const fs::path relative = path.lexically_relative(sources_);
  const std::string folder = relative.parent_path();
  const std::string ending = relative.extension();
  const SourcePlace place{path, 1};
  if (relative == "look.style" || ending == ".md" || folder == "img/icons") return;
  if (folder == "texts/strings") {
    FindPictureUses(ReadFile(path), path);  // make_texts joins them into one table
  } else if (ending == ".layout") {
    AddFile(relative.stem().string() + ".xml", layouts_.Read(path).WriteXml(), place);
  } else if (ending == ".model") {
    AddModel(relative);
  } else if (ending == ".tune") {
    AddTune(relative);
  } else if (ending == ".svg") {
    AddPicture(fs::path(relative).replace_extension(".png"), ReadFile(path), place);
  } else {
    const bool is_plain = folder == "texts" || folder == "documents";
    std::string content = ReadFile(path);
    if (is_plain) FindPictureUses(content, path);
    if (ending == ".xml" && IsSceneFile(relative)) {
      template_libraries_.push_back(relative);
      content = MultiplyObjects(content);
    }
    AddFile(is_plain ? relative.filename() : relative, std::move(content), place);
  }
}

void AssetBuild::AddModel(const fs::path& relative) {
  const SourcePlace place{sources_ / relative, 1};
  const std::optional<Model> model = ReadModel(place.file, errors_);
  if (!model) return;
  // From fishing/fish.model come fishing/fish.mesh and, for a clip swim, fishing/fish_swim.anim.
  const std::string stem = fs::path(relative).replace_extension();
  const auto add = [&](const std::string& ending, std::optional<std::string> content,
                       const SourcePlace& origin) {
    if (!content) return errors_.Add(origin, "this is too large for the engine's files");
    AddFile(stem + ending, std::move(*content), origin);
  };
  add(".mesh", WriteMeshFile(*model), place);
  for (const Model::Clip& clip : model->clips) {
    add("_" + clip.name + ".anim", WriteAnimationFile(*model, clip), clip.place);
  }
  for (const Model::Card& card : model->cards) {
    // A card without a picture has nothing to look up. The use of a picture is noted here and
    // checked once all sources are read, since its drawing may come later.
    if (card.picture.empty()) continue;
    picture_uses_.emplace(LowerAscii((relative.parent_path() / card.picture).string()) + ".png",
                          card.place);
  }
}

// Recording takes a moment, so it is done only when the notes have changed.
void AssetBuild::AddTune(const fs::path& relative) {
  const SourcePlace place{sources_ / relative, 1};
  const std::optional<Tune> tune = ReadTune(place.file, errors_);
  if (!tune) return;
  const std::string notes = ReadFile(place.file);
  const fs::path recorded_notes = output_ / "recorded" / relative;
  const fs::path recording = fs::path(recorded_notes).replace_extension(".mp3");
  // The copy of the notes is written only after the recording has succeeded, so a failed recording
  // is tried again in the next run.
  if (ReadFile(recorded_notes) != notes) {
    fs::create_directories(recording.parent_path());
    if (!RecordTune(*tune, recording) || !WriteFile(recorded_notes, notes)) {
      return errors_.Add(place, "this can't be recorded");
    }
  }
  AddFile(fs::path(relative).replace_extension(".mp3"), ReadFile(recording), place);
}

void AssetBuild::AddFile(const std::string& name, std::string content, const SourcePlace& place) {
  const std::string key = LowerAscii(name);
  if (IsPicture(key)) CheckPictureName(key, place);
  if (!files_.emplace(key, std::move(content)).second) {
    errors_.Add(place, "there are two files " + key);
  }
}

void AssetBuild::AddPicture(const std::string& name, std::string svg, const SourcePlace& place) {
  const std::string key = LowerAscii(name);
  CheckPictureName(key, place);
  drawings_[key] = std::move(svg);
}

// Folders don't count, so img/a/fish.png and img/b/fish.png clash. For scene files the ending
// doesn't count either: fx/star.jpg clashes with fishing/star.png.
void AssetBuild::CheckPictureName(const std::string& name, const SourcePlace& place) {
  // The engine knows a texture by its name without the ending.
  const std::string file =
      (IsSceneFile(name) ? fs::path(name).replace_extension(".png") : fs::path(name)).filename();
  const auto [first, is_new] = picture_names_.emplace(file, place);
  if (!is_new) errors_.Add(place, "there is a picture " + file + " in " + first->second.file);
}

void AssetBuild::FindPictureUses(const std::string& text, const std::string& path) {
  static const std::regex kPicture(R"(img/[\w/@-]+\.png)");
  std::istringstream lines(text);
  int number = 1;
  for (std::string line; std::getline(lines, line); ++number) {
    for (std::sregex_iterator use(line.begin(), line.end(), kPicture), end; use != end; ++use) {
      // Keeps the first place that names a picture, so a missing one gives one error however often
      // it is used.
      picture_uses_.emplace(use->str(), SourcePlace{path, number});
    }
  }
}

void AssetBuild::CheckPictureUses() {
  constexpr std::string_view kFromServer = "img/stickers/moving_";
  for (const auto& [name, place] : picture_uses_) {
    if (name.starts_with(kFromServer)) continue;
    // Both maps have keys in lower case, so a text that names a picture with capitals gets an
    // error too.
    if (drawings_.contains(name) || files_.contains(name)) continue;
    errors_.Add(place, "there is no picture " + name);
  }
}

bool AssetBuild::DrawPictures() const {
  const std::vector<std::pair<std::string, std::string>> drawings(drawings_.begin(),
                                                                  drawings_.end());
  std::atomic<size_t> next = 0;
  std::atomic<bool> drawn = true;
  const auto work = [&] {
    // Each worker takes the next free number. With three drawings they share out 0, 1 and 2, and
    // whoever gets 3 or more stops.
    for (size_t i; (i = next++) < drawings.size();) {
      if (!DrawPicture(drawings[i].first, drawings[i].second)) drawn = false;
    }
  };
  std::vector<std::jthread> workers;
  // The number of processors may be given as 0 if it isn't known, and one worker is still needed
  // then.
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    workers.emplace_back(work);
  }
  // Joins the threads. Without it the result would be read while some of them are still drawing.
  workers.clear();
  return drawn;
}

bool AssetBuild::DrawPicture(const std::string& name, const std::string& svg) const {
  const fs::path picture = output_ / "assets" / name;
  const fs::path drawn = output_ / "drawn" / (name + ".svg");
  if (fs::exists(picture) && ReadFile(drawn) == svg) return true;
  // The old copy goes first and the new one is written last, so a run that breaks off in between
  // leaves no copy, and the picture is drawn again.
  fs::remove(drawn);
  if (ConvertSvg(svg, picture) && (!IsSceneFile(name) || PrepareTexture(picture))) {
    return WriteFile(drawn, svg);
  }
  std::cerr << name << " can't be drawn\n";
  return false;
}

bool AssetBuild::WriteFiles() const {
  std::string names;
  for (const auto& [name, content] : files_) {
    if (!WriteFile(output_ / "assets" / name, content)) return false;
    names += "assets/" + name + "\n";
  }
  // The drawings are already in place through DrawPictures, so here they are only added to the
  // list.
  for (const auto& [name, svg] : drawings_) names += "assets/" + name + "\n";
  return WriteFile(output_ / "files.txt", names);
}

}  // namespace quorli
