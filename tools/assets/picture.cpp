/*
 * Turns a description such as "plate:ink:12+icon:star:white" into SVG text. ReadParts splits it at
 * each +, and ReadPart checks one piece, looks up its colours and lengths in the style sheet and
 * loads the SVG file that an icon or a coloured picture names. The resulting Part holds what it
 * needs to draw itself, so the static Draw merely wraps the parts in one root element. DrawGlyph
 * also makes up a file name, and picks the size itself when there are nothing but plates. A part
 * that can't be read leaves the caller with nothing.
 */
#include "tools/assets/picture.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <vector>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// For a plate that names an edge colour but no width.
constexpr int kEdgeWidth = 2;
// For an icon that names no length.
constexpr int kIconSize = 48;

// std::to_string writes six decimals, so the zeros at the end go: 24 is "24.000000", then "24.",
// then "24". The point stops the search, which keeps 10 from shrinking to 1.
std::string Attribute(const std::string& name, double value) {
  std::string number = std::to_string(value);
  number.erase(number.find_last_not_of('0') + 1);
  if (number.ends_with('.')) number.pop_back();
  return " " + name + "=\"" + number + "\"";
}

std::string ColorAttributes(const std::string& name, const Color& color) {
  const PackedColor packed = PackColor(color);
  char text[64];
  // Red is in the lowest byte of a packed colour, so the shifts rise from red to blue.
  std::snprintf(text, sizeof(text), " %s=\"#%02x%02x%02x\"", name.c_str(), packed & 0xFF,
                packed >> 8 & 0xFF, packed >> 16 & 0xFF);
  // The six digits have no room for alpha. A fill at half strength adds fill-opacity="0.5", an
  // opaque one adds nothing.
  return text + (color.a < 1 ? Attribute(name + "-opacity", color.a) : "");
}

// The lower corners are square when only the upper ones are to be round.
std::string PlatePath(double x, double y, double width, double height, double radius,
                      bool only_top) {
  const auto point = [](double px, double py) {
    return std::to_string(px) + " " + std::to_string(py) + " ";
  };
  const double low = only_top ? 0 : radius;
  const auto arc = [&](double r, double px, double py) {
    // Without a radius the lines on both sides already meet in the corner, and no arc is needed.
    return r > 0 ? "A" + point(r, r) + "0 0 1 " + point(px, py) : "";
  };
  const double right = x + width;
  const double bottom = y + height;
  // Runs clockwise from the end of the upper left corner. The sweep flag, the 1 in each arc, makes
  // the corners bulge outwards in that direction.
  return "M" + point(x + radius, y) + "L" + point(right - radius, y) +
         arc(radius, right, y + radius) + "L" + point(right, bottom - low) +
         arc(low, right - low, bottom) + "L" + point(x + low, bottom) + arc(low, x, bottom - low) +
         "L" + point(x, y + radius) + arc(radius, x + radius, y) + "Z";
}

}  // namespace

// One of the words that look.style explains, ready to be drawn.
struct PictureComposer::Part {
  std::string name;
  bool is_plate = false;
  bool only_top = false;
  int length = 0;  // radius of a plate or a dot, size of an icon
  Color color;
  Color edge;
  int edge_width = 0;
  std::string svg;

  // What DrawGlyph must keep clear of stretching on each side. An edge wider than the radius
  // counts as well.
  int corner() const { return std::max({length, edge_width, 1}); }

  std::string Draw(Size size) const {
    if (is_plate) return DrawPlate(size);
    if (svg.empty()) {
      return "<circle" + Attribute("cx", size.width / 2.0) + Attribute("cy", size.height / 2.0) +
             Attribute("r", length) + ColorAttributes("fill", color) + "/>";
    }
    // An icon has its size, a coloured picture the whole place.
    const Size own = length > 0 ? Size{length, length} : size;
    // The text from ReadSvg begins with "<svg", whose four characters are dropped here so that the
    // place can be put before the file's own attributes. An icon of 48 in a size of 200 by 100
    // lands at x = 76, y = 26. The color attribute is what currentColor inside the icon stands
    // for.
    return "<svg" + Attribute("x", (size.width - own.width) / 2.0) +
           Attribute("y", (size.height - own.height) / 2.0) + Attribute("width", own.width) +
           Attribute("height", own.height) + (length > 0 ? ColorAttributes("color", color) : "") +
           svg.substr(4);
  }

 private:
  std::string DrawPlate(Size size) const {
    // A stroke lies half on each side of its path. Moving the path in by half the width keeps the
    // edge inside the picture, and the smaller radius keeps the outer curve as asked: radius 12
    // with an edge of 2 gives a path 1 further in with radius 11.
    const double inset = edge_width / 2.0;
    const double radius = std::max(0.0, length - inset);
    return "<path" + ColorAttributes("fill", color) + ColorAttributes("stroke", edge) +
           Attribute("stroke-width", edge_width) + " d=\"" +
           PlatePath(inset, inset, size.width - 2 * inset, size.height - 2 * inset, radius,
                     only_top) +
           "\"/>";
  }
};

// Looks among the coloured pictures, not the icons, and records no error.
bool PictureComposer::HasPicture(const std::string& name) const {
  return std::ifstream(folder_ + "/" + name + ".svg").good();
}

std::optional<std::string> PictureComposer::ReadSvg(const std::string& file,
                                                    const SourcePlace& place) {
  std::ifstream stream(folder_ + "/" + file + ".svg");
  const std::string text{std::istreambuf_iterator<char>(stream), {}};
  // Skips an XML declaration or comments, since a declaration can't stand inside another document.
  // A file that can't be opened gives an empty text and so ends in the same error as one without
  // the tag.
  const size_t start = text.find("<svg");
  if (start != text.npos) return text.substr(start);
  errors_.Add(place, "there is no picture " + folder_ + "/" + file + ".svg");
  return std::nullopt;
}

std::optional<PictureComposer::Part> PictureComposer::ReadPart(const std::string& text,
                                                               const SourcePlace& place) {
  // Split returns at least one piece even for an empty text, so words[0] exists. The counts
  // checked below guard the other indices.
  const std::vector<std::string> words = Split(text, ':');
  const std::string& kind = words[0];
  const size_t count = words.size();
  Part part;
  const auto read_color = [&](size_t word) { return style_.GetColor(words[word], place); };
  const auto read_length = [&](size_t word) { return style_.GetLength(words[word], place); };

  // These start out filled, so that a kind without an edge or a length passes the check at the
  // end. Only a failed lookup empties them.
  std::optional<Color> color{Color{}};
  std::optional<Color> edge{Color{}};
  std::optional<int> length{0};
  if ((kind == "plate" || kind == "top") && count >= 3 && count <= 5) {
    part.is_plate = true;
    part.only_top = kind == "top";
    color = read_color(1);
    length = read_length(2);
    if (count > 3) edge = read_color(3);
    if (count > 3) part.edge_width = count > 4 ? read_length(4).value_or(0) : kEdgeWidth;
  } else if (kind == "dot" && count == 3) {
    color = read_color(1);
    length = read_length(2);
  } else if (kind == "icon" && (count == 3 || count == 4)) {
    const std::optional<std::string> svg = ReadSvg("icons/" + words[1], place);
    if (!svg) return std::nullopt;
    part.svg = *svg;
    color = read_color(2);
    length = count == 4 ? read_length(3) : kIconSize;
  } else if (kind == "pic" && count == 2) {
    const std::optional<std::string> svg = ReadSvg(words[1], place);
    if (!svg) return std::nullopt;
    part.svg = *svg;
  } else {
    errors_.Add(place, "\"" + text + "\" is no part of a picture");
    return std::nullopt;
  }
  // Checked after the lookups, so that a wrong colour and a wrong length in one part are both
  // reported.
  if (!color || !edge || !length) return std::nullopt;
  part.color = *color;
  part.edge = *edge;
  part.length = *length;
  // "plate:ink:12" is named "plate_ink_12". The name holds each word, so it tells apart parts that
  // differ in any of them.
  for (const std::string& word : words) part.name += (part.name.empty() ? "" : "_") + word;
  return part;
}

// Empty after an error.
std::vector<PictureComposer::Part> PictureComposer::ReadParts(const std::string& parts,
                                                              const SourcePlace& place) {
  std::vector<Part> read;
  // Even an empty text yields one piece, which ReadPart rejects. An empty result therefore means
  // an error, and the callers test for just that.
  for (const std::string& text : Split(parts, '+')) {
    std::optional<Part> part = ReadPart(text, place);
    if (!part) return {};
    read.push_back(std::move(*part));
  }
  return read;
}

std::string PictureComposer::Draw(const std::vector<Part>& parts, Size size) {
  std::string svg = "<svg xmlns=\"http://www.w3.org/2000/svg\"" + Attribute("width", size.width) +
                    Attribute("height", size.height) + ">";
  // Later parts are painted over earlier ones.
  for (const Part& part : parts) svg += part.Draw(size);
  return svg + "</svg>\n";
}

std::optional<std::string> PictureComposer::Draw(const std::string& parts, Size size,
                                                 const SourcePlace& place) {
  const std::vector<Part> read = ReadParts(parts, place);
  if (read.empty()) return std::nullopt;
  return Draw(read, size);
}

std::optional<Glyph> PictureComposer::DrawGlyph(const std::string& parts, Size size,
                                                const SourcePlace& place) {
  const std::vector<Part> read = ReadParts(parts, place);
  if (read.empty()) return std::nullopt;
  Glyph glyph;
  for (const Part& part : read) glyph.name += (glyph.name.empty() ? "" : "-") + part.name;
  if (std::ranges::all_of(read, &Part::is_plate)) {
    for (const Part& part : read) glyph.corner = std::max(glyph.corner, part.corner());
    // Two corners and two pixels between them to stretch: a radius of 12 gives a side of 26.
    const int side = 2 * glyph.corner + 2;
    size = {side, side};
  } else {
    // Other parts depend on the size, so it belongs in the name, as in "dot_ink_5-80x40". Plates
    // alone look the same for every control and share one name.
    glyph.name += "-" + std::to_string(size.width) + "x" + std::to_string(size.height);
  }
  glyph.name = LowerAscii(glyph.name);
  glyph.svg = Draw(read, size);
  return glyph;
}

}  // namespace quorli
