#pragma once

#include <algorithm>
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

// An enumeration as files keep it: the names of all choices and the one that is chosen.
struct KW_ItemList {
  std::vector<std::string> items;
  int32_t index = -1;

  // -1 when there is no such item.
  int32_t IndexOf(std::string_view item) const;
  friend bool operator==(const KW_ItemList&, const KW_ItemList&) = default;
};

// A text that names a file, such as a sound.
struct FileName {
  std::string path;
  friend bool operator==(const FileName&, const FileName&) = default;
};

// One named, typed setting of a control, as control projects store it.
class KW_Property {
 public:
  // In the order of the type codes that files use.
  using Value = std::variant<int32_t, float, bool, std::string, std::vector<std::string>,
                             KW_ItemList, Color, KW_Font, KW_Image, FileName>;

  KW_Property() = default;
  KW_Property(std::string name, Value value) : name(std::move(name)), value(std::move(value)) {}

  std::string ToText() const;
  // A text that doesn't fit the type leaves the value as it is.
  void FromText(std::string_view text);

  // The records of binary project files. Reading takes one off the bytes; false when they end
  // inside it or hold a number that is none. An entry without a value loses its name.
  bool Read(std::string_view* bytes);
  void Write(std::string* out) const;

  // The node that stands for the property in XML project files.
  void ReadXml(const DocNode& node);
  void WriteXml(DocNode* node) const;

  std::string name;
  Value value;

  friend bool operator==(const KW_Property&, const KW_Property&) = default;
};

// "255 255 255 255" in files. Colours are also read from "#rrggbb", "#rrggbbaa" and from packed
// hexadecimal numbers.
std::string ColorToText(const Color& color);
bool ColorFromText(std::string_view text, Color* color);
bool ParseHexColor(std::string_view text, Color* color);

// An enumeration in a control: its value is the position among the items.
struct ChoiceField {
  int32_t* value;
  std::initializer_list<const char*> items;

  // A position outside the items changes nothing.
  void Set(int32_t index) const {
    if (index >= 0 && index < static_cast<int32_t>(items.size())) *value = index;
  }
};

// The place in a control where one of its settings lives.
class PropertyField {
 public:
  template <typename T>
  explicit PropertyField(T* field) : field_(field) {}
  explicit PropertyField(const ChoiceField& field) : field_(field) {}

  KW_Property::Value GetValue() const;
  // A stored property of another type leaves the field as it is.
  void SetValue(const KW_Property& stored) const;
  void FromText(std::string_view text) const;
  void ReadXml(const DocNode& node) const;

 private:
  std::variant<int32_t*, float*, bool*, std::string*, std::vector<std::string>*, ChoiceField,
               Color*, KW_Font*, KW_Image*, FileName*>
      field_;
};

// Every control names its properties once, in VisitProperties; loading, saving and comparing them
// are visitors. Properties of an inner control carry its prefix, as in "VScrollBar.Color".
class PropertyVisitor {
 public:
  virtual ~PropertyVisitor() = default;

  // Takes a field of any type that KW_Property::Value has.
  template <typename T>
  void Visit(std::string_view name, T& field) {
    VisitField(name, PropertyField(&field));
  }
  void Visit(std::string_view name, KW_Font& font) {
    constexpr int kMaxFontSize = 1000;
    VisitField(name, PropertyField(&font));
    font.size = std::clamp(font.size, 0, kMaxFontSize);
  }
  // A distance in pixels, limited so that nobody has to fear an overflow.
  void VisitLength(std::string_view name, int32_t& length) {
    constexpr int32_t kMaxLength = 1 << 20;
    Visit(name, length);
    length = std::clamp(length, -kMaxLength, kMaxLength);
  }
  // An enumeration whose values are the positions in `items`.
  void VisitChoice(std::string_view name, int32_t& value,
                   std::initializer_list<const char*> items) {
    VisitField(name, PropertyField(ChoiceField{&value, items}));
  }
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
    Prefix(PropertyVisitor& visitor, std::string_view prefix)
        : visitor_(visitor), length_(visitor.prefix_.size()) {
      visitor_.prefix_ += prefix;
    }
    ~Prefix() { visitor_.prefix_.resize(length_); }
    Prefix(const Prefix&) = delete;
    Prefix& operator=(const Prefix&) = delete;

   private:
    PropertyVisitor& visitor_;
    const size_t length_;
  };

 protected:
  virtual void VisitField(std::string_view name, const PropertyField& field) = 0;

  std::string FullName(std::string_view name) const { return prefix_ + std::string(name); }
  bool IsFullName(std::string_view full_name, std::string_view name) const {
    return full_name.size() == prefix_.size() + name.size() && full_name.starts_with(prefix_) &&
           full_name.ends_with(name);
  }

 private:
  std::string prefix_;
};

}  // namespace quorli
