#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "kit/graphics/color.h"
#include "kit/graphics/font.h"
#include "kit/graphics/image.h"

namespace quorli {

class DocNode;
class File;

// An enumeration as files keep it: the names of all choices and the one that is chosen.
struct KW_ItemList {
  std::vector<std::string> items;
  int index = -1;

  int IndexOf(std::string_view item) const;
  friend bool operator==(const KW_ItemList&, const KW_ItemList&) = default;
};

// A text that names a file, such as a sound.
struct FileName {
  std::string path;
  friend bool operator==(const FileName&, const FileName&) = default;
};

// One named, typed setting of a control. Control projects store these, and texts set them by name.
class KW_Property {
 public:
  // In the order of the type codes that files use.
  using Value = std::variant<int32_t, float, bool, std::string, std::vector<std::string>,
                             KW_ItemList, Color, KW_Font, KW_Image, FileName>;

  KW_Property() = default;
  KW_Property(std::string name, Value value) : name(std::move(name)), value(std::move(value)) {}

  int type() const { return static_cast<int>(value.index()); }

  std::string ToText() const;
  // A text that doesn't fit the type leaves the value as it is.
  void FromText(std::string_view text);

  // The records of binary project files. False when the file ends inside.
  bool Read(File& file);
  void Write(std::string* out) const;

  // The node that stands for the property in XML project files.
  void ReadXml(const DocNode& node);
  void WriteXml(DocNode* node) const;

  std::string name;
  Value value;
};

// "255 255 255 255", "#rrggbb", "#rrggbbaa" and packed hexadecimal colours.
std::string ColorToText(const Color& color);
bool ColorFromText(std::string_view text, Color* color);
bool ParseHexColor(std::string_view text, Color* color);

// Every control names its properties once, in VisitProperties; loading, saving and comparing them
// are visitors. Properties of an inner control carry its prefix, as in "VScrollBar.Color".
class PropertyVisitor {
 public:
  virtual ~PropertyVisitor() = default;

  virtual void Visit(std::string_view name, int32_t& value) = 0;
  virtual void Visit(std::string_view name, float& value) = 0;
  virtual void Visit(std::string_view name, bool& value) = 0;
  virtual void Visit(std::string_view name, std::string& value) = 0;
  virtual void Visit(std::string_view name, std::vector<std::string>& value) = 0;
  virtual void Visit(std::string_view name, Color& value) = 0;
  virtual void Visit(std::string_view name, KW_Font& value) = 0;
  virtual void Visit(std::string_view name, KW_Image& value) = 0;
  virtual void Visit(std::string_view name, FileName& value) = 0;
  // An enumeration whose values are the positions in `items`.
  virtual void VisitChoice(std::string_view name, int32_t& value,
                           std::initializer_list<const char*> items) = 0;

  template <typename Enum>
  requires std::is_enum_v<Enum>
  void VisitChoice(std::string_view name, Enum& value, std::initializer_list<const char*> items) {
    int32_t index = static_cast<int32_t>(value);
    VisitChoice(name, index, items);
    value = static_cast<Enum>(index);
  }

  // The names that are visited until the end of the scope belong to an inner control.
  class [[nodiscard]] Prefix {
   public:
    Prefix(PropertyVisitor& visitor, std::string_view prefix);
    ~Prefix();

   private:
    PropertyVisitor& visitor_;
    const size_t length_;
  };

 protected:
  std::string prefix_;
};

}  // namespace quorli
