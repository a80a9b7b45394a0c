#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/assets/layout.h"

namespace quorli {

// Makes everything that the asset archive holds:
//
//   source                    in the archive
//   look.style                nothing of its own
//   img/icons/*.svg           nothing of their own: other pictures are made with them
//   screens/signinui.layout   signinui.xml, and img/*.png for the pictures that it shows
//   *.svg                     *.png, as large as its view box
//   fishing/fish.model        fishing/fish.mesh, and fishing/fish_swim.anim for its clip "swim"
//   sound/pool.tune           sound/pool.mp3
//   texts/*, documents/*      the same without the folder
//   anything else             the same
class AssetBuild {
 public:
  AssetBuild(std::filesystem::path sources, std::filesystem::path output);

  // Puts all files into the output folder, below "assets", and their names into "files.txt" there.
  // False after an error, which has been printed.
  bool Run();

 private:
  void ReadSource(const std::filesystem::path& path);
  void AddModel(const std::filesystem::path& relative);
  void AddTune(const std::filesystem::path& relative);
  void AddFile(const std::string& name, std::string content, const SourcePlace& place);
  void AddPicture(const std::string& name, std::string svg, const SourcePlace& place);
  // Remembers the pictures that a table or a document shows.
  void FindPictureUses(const std::string& text, const std::string& path);
  void CheckPictureUses();
  // Bitmaps are found by name without folder.
  void CheckPictureName(const std::string& name, const SourcePlace& place);
  bool DrawPictures() const;
  // Does nothing when the file shows the same drawing already.
  bool DrawPicture(const std::string& name, const std::string& svg) const;
  bool WriteFiles() const;

  const std::filesystem::path sources_;
  const std::filesystem::path output_;
  SourceErrors errors_;
  const StyleSheet sheet_;
  PictureComposer composer_;
  ControlWriter writer_;
  LayoutReader layouts_;
  std::map<std::string, std::string> files_;     // content by name
  std::map<std::string, std::string> drawings_;  // SVG text by the name of the picture file
  std::map<std::string, SourcePlace> picture_names_;
  std::multimap<std::string, SourcePlace> picture_uses_;
  std::vector<std::filesystem::path> template_libraries_;
};

}  // namespace quorli
