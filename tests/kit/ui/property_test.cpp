/*
 * Checks how property values turn into text, bytes and XML and back. The type of the value that a
 * KW_Property already holds decides how a text or an XML node is read, while the binary form
 * stores the type along with the value. So the XML checks have to prepare a value of the right
 * type first, and the binary ones start from an empty property.
 */
#include "kit/ui/property.h"

#include <gmock/gmock.h>

#include "kit/base/documents/doc_node.h"

namespace quorli {
namespace {

using Lines = std::vector<std::string>;

TEST(PropertyTest, TextsReadAsExpected) {
  const KW_ItemList choice{{"BEVEL_NONE", "BEVEL_FLAT"}, 0};
  // Each case holds the value before, the text that is read, and the text that is then written.
  // Where nothing can be read, a number keeps its value, as "px" leaves 7, and so does a blank
  // bool. An unknown item instead leaves no choice, a font with too few parts falls back to its
  // defaults, and an image keeps the defaults for the parts that are absent.
  const struct {
    KW_Property::Value before;
    std::string_view text;
    std::string_view after;
  } cases[] = {
      {7, "12", "12"},
      {7, " -3 px", "-3"},
      {7, "px", "7"},
      {0.5f, "0.1", "0.100000"},
      {0.5f, "nan", "0.500000"},
      {false, "true and more", "true"},
      {true, "TRUE", "false"},
      {true, " ", "true"},
      {std::string("a"), " b\nc", " b\nc"},
      {Lines{}, "one\r\ntwo\n\nfour", "one\ntwo\n\nfour"},
      {choice, "BEVEL_FLAT", "BEVEL_FLAT"},
      {choice, "bevel", ""},
      {Color{}, "255 0 0", "255 0 0 255"},
      {Color{}, "#FF000080", "255 0 0 128"},
      {Color{}, "ff0000ff", "255 0 0 255"},
      {Color{}, "#ff00", "0 0 0 255"},
      {Color{}, "#ff00zz", "0 0 0 255"},
      {KW_Font{}, "Arial%Black 14 ffffffff ff000000 51", "Arial%Black 14 ffffffff ff000000 51"},
      {KW_Font{}, "Arial 14 ffffffff ff000000", " 12 ffffffff ff000000 0"},
      {KW_Image{}, "0 0.25 1 0.5 2 80ffffff 0 1 90.5 8",
       "0.000000 0.250000 1.000000 0.500000 2 80ffffff 0 1 90.50 8"},
      {KW_Image{}, "0 0 1", "0.000000 0.000000 1.000000 1.000000 0 ffffffff 0 0 0.00"},
  };
  for (const auto& [before, text, after] : cases) {
    KW_Property property("Name", before);
    property.FromText(text);
    EXPECT_EQ(property.ToText(), after) << text;
  }
}

TEST(PropertyTest, FontFlagsMeanWhatTheySay) {
  KW_Property property("Font", KW_Font{});
  // A percent sign stands for a space in the face, as spaces separate the parts. The flags are 51
  // = 32 + 16 + 2 + 1, which together mean bold, shadow and right aligned.
  property.FromText("Arial%Black 14 ffffffff ff000000 51");
  const KW_Font& font = std::get<KW_Font>(property.value);
  EXPECT_EQ(font.face, "Arial Black");
  EXPECT_TRUE(font.bold && font.shadow);
  EXPECT_FALSE(font.italic || font.underline || font.outline);
  EXPECT_EQ(font.align, HorizontalAlign::kRight);
}

// The values mostly use signs, fractions, blanks, markup characters and empty lines, which are
// easily lost on the way. A file name is not among them, as it is stored as a text.
std::vector<KW_Property> OneOfEachType() {
  KW_Font font;
  font.face = "Some face";
  font.bold = true;
  font.align = HorizontalAlign::kCenter;
  font.vertical_align = VerticalAlign::kMiddle;
  font.size = 21;
  font.shadow_color = {1, 0, 0, 1};
  KW_Image image;
  image.uv = {0.25f, 0.5f, 0.125f, 0.5f};
  image.stretch = true;
  image.color.a = 0.2f;
  image.flip = Flip::kVertical;
  image.rotation = -90;
  return {
      {"Left", -10},
      {"Speed", 0.1f},
      {"Enabled", true},
      {"Caption", std::string(" 早安 & <b>\n")},
      {"Lines", Lines{"one", "", "three"}},
      {"Style", KW_ItemList{{"A", "B"}, 1}},
      {"Color", Color{1, 0.2f, 0, 1}},
      {"Font", std::move(font)},
      {"Glyph", image},
  };
}

TEST(PropertyTest, BothFileFormsKeepValues) {
  for (const KW_Property& property : OneOfEachType()) {
    std::string bytes;
    property.Write(&bytes);
    // Read takes what it uses off the front of this view, so an empty rest shows that it used
    // exactly the bytes written.
    std::string_view rest = bytes;
    KW_Property read;
    EXPECT_TRUE(read.Read(&rest));
    EXPECT_EQ(read, property) << property.name;
    EXPECT_EQ(rest, "");
    // Tries each shorter length, so a cut in the name, the type or the value has to be noticed.
    for (size_t length = 0; length < bytes.size(); ++length) {
      std::string_view cut = std::string_view(bytes).substr(0, length);
      EXPECT_FALSE(read.Read(&cut)) << property.name << " with " << length << " bytes";
    }

    DocNode node(property.name);
    property.WriteXml(&node);
    DocNode again;
    ASSERT_TRUE(again.ReadXml(node.WriteXml()));
    KW_Property from_xml(property.name, property.value);
    // Empties the value but keeps its type, which the XML doesn't tell.
    std::visit([](auto& value) { value = {}; }, from_xml.value);
    // The XML holds the choice but not the items to choose from, so they are put back before
    // reading.
    if (auto* list = std::get_if<KW_ItemList>(&from_xml.value)) list->items = {"A", "B"};
    from_xml.ReadXml(again);
    EXPECT_EQ(from_xml, property) << property.name;
  }
}

TEST(PropertyTest, WritesTheBytesThatFilesHave) {
  std::string bytes;
  KW_Property("Left", 10).Write(&bytes);
  // Name with its zero, 5 bytes; type, 4; value, 4 with the lowest first. The length of 13 is
  // given because of the zeros inside.
  EXPECT_EQ(bytes, std::string("Left\0\0\0\0\0\x0A\0\0\0", 13));
  // A file's name is stored as a text.
  bytes.clear();
  KW_Property("S", FileName{"a.wav"}).Write(&bytes);
  EXPECT_EQ(bytes, std::string("S\0\x03\0\0\0a.wav\0", 12));
}

TEST(PropertyTest, StoredRotationsAreWholeDegrees) {
  // A turn too many is taken off, as 450 - 360 = 90; fractions are cut, as 12.7 gives 12; and
  // negative angles stay negative.
  for (const auto& [rotation, stored] : {std::pair(450.0f, 90.0f), {12.7f, 12.0f}, {-90, -90}}) {
    KW_Image image;
    image.rotation = rotation;
    std::string bytes;
    KW_Property("Glyph", image).Write(&bytes);
    KW_Property read;
    std::string_view rest = bytes;
    ASSERT_TRUE(read.Read(&rest));
    EXPECT_EQ(std::get<KW_Image>(read.value).rotation, stored);
  }
}

TEST(PropertyTest, OldXmlImagesKeepTheirLook) {
  DocNode node("Glyph");
  // Transparency counts the other way round from alpha: 1 - 51 / 255 = 0.8.
  node.WriteField("Transparency", 51);
  KW_Property property("Glyph", KW_Image{});
  property.ReadXml(node);
  EXPECT_FLOAT_EQ(std::get<KW_Image>(property.value).color.a, 0.8f);
  // The node now has both fields and the colour wins. Its highest byte, 0x80 = 128, is the alpha,
  // and its lowest, 0xFF, the red.
  node.WriteField("Color", uint32_t{0x800000FF});
  property.ReadXml(node);
  EXPECT_EQ(ColorToText(std::get<KW_Image>(property.value).color), "255 0 0 128");
}

}  // namespace
}  // namespace quorli
