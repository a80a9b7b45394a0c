// Makes constants of the colours and measures in the style sheet, for code that draws:
//
//   make_look assets/look.style build/.../look.h

#include <fstream>
#include <iostream>

#include "tools/assets/style_sheet.h"

namespace quorli {
namespace {

// row_line becomes kRowLine.
std::string ConstantName(const std::string& name) {
  // Only a to z are raised, by their distance of 32 in ASCII. A digit after an underscore stays as
  // it is: text_2 becomes kText2.
  std::string constant = "k";
  bool starts_word = true;
  for (const char c : name) {
    if (c != '_') constant += starts_word && c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
    starts_word = c == '_';
  }
  return constant;
}

void WriteHeader(const StyleSheet& sheet, std::ostream& out) {
  out << "// Made by the build from assets/look.style, which says what each is for.\n"
         "#pragma once\n\n"
         "#include \"kit/graphics/color.h\"\n\n"
         "namespace quorli::look {\n\n";
  for (const auto& [name, color] : sheet.colors()) {
    const PackedColor packed = PackColor(color);
    out << "inline constexpr Color " << ConstantName(name) << "{";
    // The lowest byte becomes the first component. 0xFF0080FF is written as 255, 128, 0 and 255,
    // each divided by 255.0f.
    for (const int shift : {0, 8, 16, 24}) {
      out << (packed >> shift & 0xFF) << " / 255.0f" << (shift < 24 ? ", " : "};\n");
    }
  }
  out << "\n// Design pixels.\n";
  for (const auto& [name, length] : sheet.measures()) {
    out << "inline constexpr int " << ConstantName(name) << " = " << length << ";\n";
  }
  out << "\n}  // namespace quorli::look\n";
}

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: make_look STYLE_SHEET HEADER\n";
    return 2;
  }
  quorli::SourceErrors errors;
  const quorli::StyleSheet sheet(argv[1], errors);
  // Leaving before the header is opened keeps an earlier one as it was.
  if (errors.count() > 0) return 1;
  std::ofstream header(argv[2]);
  quorli::WriteHeader(sheet, header);
  // Closing writes out what is still buffered, so the test below also catches an error that shows
  // only then. It fails as well if the file couldn't be opened.
  header.close();
  if (header) return 0;
  std::cerr << "can't write " << argv[2] << "\n";
  return 1;
}
