/*
 * Carries property values between their stored form, a text, an XML node and the fields of an
 * object. KW_Property owns a value and PropertyField refers to a field; their methods at the end
 * only visit a variant, and the type found there selects the overload that does the work. Texts
 * are eaten from the front by the Take functions, so the readers must ask for the parts in the
 * order in which ToText writes them. A number, font or image whose text can't be read keeps its
 * old value.
 */
#include "kit/ui/property.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <concepts>

#include "kit/base/documents/doc_node.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"
#include "kit/base/value_text.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"

namespace quorli {
namespace {

// --- Words and numbers of a text, taken off its start ---

std::string_view TakeWord(std::string_view* text) {
  constexpr std::string_view kBlanks = " \t\r\n\v\f";
  // In a text of nothing but blanks the search gives npos, which min turns into the full length:
  // the text is used up and the word is empty.
  text->remove_prefix(std::min(text->find_first_not_of(kBlanks), text->size()));
  const std::string_view word = text->substr(0, text->find_first_of(kBlanks));
  text->remove_prefix(word.size());
  return word;
}

// False, changing nothing, when the text doesn't go on with a number.
template <typename T, typename... Form>
bool TakeNumber(std::string_view* text, T* value, Form... form) {
  std::string_view rest = *text;
  const std::string_view word = TakeWord(&rest);
  const char* const end = word.data() + word.size();
  T number{};
  // from_chars takes a minus but no plus, so a plus is stepped over. A number too large for T is
  // an error like any other.
  const auto result = std::from_chars(word.data() + word.starts_with('+'), end, number, form...);
  if (result.ec != std::errc()) return false;
  if constexpr (std::floating_point<T>) {
    // from_chars also reads inf and nan, which no field should get.
    if (!std::isfinite(number)) return false;
  }
  *value = number;
  // Takes off the blanks, the sign and the digits but not the rest of the word: "12px 7" leaves
  // "px 7".
  text->remove_prefix(result.ptr - text->data());
  return true;
}

bool TakeHex(std::string_view* text, uint32_t* value) { return TakeNumber(text, value, 16); }

bool TakePackedColor(std::string_view* text, Color* color) {
  uint32_t packed = 0;
  if (!TakeHex(text, &packed)) return false;
  *color = UnpackColor(packed);
  return true;
}

std::string HexText(uint32_t number) {
  // 32 bits have at most 8 hex digits, and the string is built from two pointers, so no room for a
  // closing zero is needed.
  char buffer[8];
  return {buffer, std::to_chars(buffer, std::end(buffer), number, 16).ptr};
}

std::string FixedText(float number, int digits = 6) {
  // The largest float has 39 digits before the point; with sign, point and 6 decimals that makes
  // 47 characters.
  char buffer[64];
  return {buffer,
          std::to_chars(buffer, std::end(buffer), number, std::chars_format::fixed, digits).ptr};
}

// Words can't hold blanks, so names in texts have percent signs in their place.
std::string ReplaceAll(std::string_view text, char from, char to) {
  std::string result(text);
  std::replace(result.begin(), result.end(), from, to);
  return result;
}

// --- Text forms ---

std::string ToText(int32_t value) { return ValueText(value); }
std::string ToText(float value) { return FixedText(value); }
std::string ToText(bool value) { return value ? "true" : "false"; }
std::string ToText(const std::string& value) { return value; }
std::string ToText(const std::vector<std::string>& value) { return JoinText(value, '\n'); }
std::string ToText(const Color& value) { return ColorToText(value); }
std::string ToText(const FileName& value) { return value.path; }

std::string ToText(const KW_ItemList& value) {
  // An index of -1 becomes a huge size_t, so this one test covers both ends and gives an empty
  // text for no choice.
  const auto index = static_cast<size_t>(value.index);
  return index < value.items.size() ? value.items[index] : "";
}

std::string ToText(const KW_Font& font) {
  return ReplaceAll(font.face, ' ', '%') + ' ' + ValueText(font.size) + ' ' +
         HexText(PackColor(font.color)) + ' ' + HexText(PackColor(font.shadow_color)) + ' ' +
         HexText(font.GetFlags());
}

// Writer and reader of the image text share these bits, and texts already saved depend on them.
// Both together are written as 6.
constexpr uint32_t kStretchInText = 2;
constexpr uint32_t kBrightnessInText = 4;

std::string BitmapName(const KW_Image& image) {
  return image.bitmap ? MakeWorkingRelativePath(image.bitmap->path()) : "";
}

std::string ToText(const KW_Image& image) {
  std::string text;
  for (const float part : {image.uv.x, image.uv.y, image.uv.width, image.uv.height}) {
    text += FixedText(part) + ' ';
  }
  text +=
      HexText((image.brightness ? kBrightnessInText : 0) | (image.stretch ? kStretchInText : 0));
  text += ' ' + HexText(PackColor(image.color));
  const std::string bitmap = ReplaceAll(BitmapName(image), ' ', '%');
  // An empty name would leave no word here, and the reader would take the flip for the bitmap. The
  // 0 holds the place.
  text += ' ' + (bitmap.empty() ? "0" : bitmap);
  text += ' ' + ValueText(static_cast<int>(image.flip)) + ' ' + FixedText(image.rotation, 2);
  // The corner comes last so that it can be left out; the reader doesn't insist on it.
  return image.corner > 0 ? text + ' ' + ValueText(image.corner) : text;
}

void FromText(std::string_view text, int32_t* value) { TakeNumber(&text, value); }
void FromText(std::string_view text, float* value) { TakeNumber(&text, value); }
void FromText(std::string_view text, std::string* value) { *value = text; }
void FromText(std::string_view text, FileName* value) { value->path = text; }

void FromText(std::string_view text, bool* value) {
  const std::string_view word = TakeWord(&text);
  // Any word but "true" means false, also "1" or "True". Without a word the value stays.
  if (!word.empty()) *value = word == "true";
}

void FromText(std::string_view text, std::vector<std::string>* value) {
  StringList lines;
  lines.SetText(text, StringList::LineEnds::kDrop);
  value->assign(lines.begin(), lines.end());
}

void FromText(std::string_view text, KW_ItemList* value) {
  const std::string_view word = TakeWord(&text);
  // A word that isn't in the list sets the index to -1, while an empty text leaves the choice
  // alone.
  if (!word.empty()) value->index = value->IndexOf(word);
}

void FromText(std::string_view text, const ChoiceField& field) {
  const std::string_view word = TakeWord(&text);
  // For a word that isn't found, Set gets the index just past the last item, not -1.
  field.Set(std::find(field.items.begin(), field.items.end(), word) - field.items.begin());
}

void FromText(std::string_view text, Color* value) {
  // The forms can't be mixed up: a single word of hex digits never yields the three decimal
  // numbers that ColorFromText wants, and ParseHexColor insists on its #. A failed try leaves the
  // text whole for the next, as each gets its own view of it.
  if (!ColorFromText(text, value) && !ParseHexColor(text, value)) TakePackedColor(&text, value);
}

void FromText(std::string_view text, KW_Font* value) {
  KW_Font font;
  // TakeWord won't do here. A font without a face is written with a blank at the start, which
  // TakeWord would skip, and then it would take the size for the face.
  const size_t face_end = std::min(text.find(' '), text.size());
  font.face = ReplaceAll(text.substr(0, face_end), '%', ' ');
  text.remove_prefix(face_end);
  uint32_t flags = 0;
  // Everything goes into a new font first, so a text that breaks off halfway doesn't leave a
  // mixture in the old one.
  if (!TakeNumber(&text, &font.size) || !TakePackedColor(&text, &font.color) ||
      !TakePackedColor(&text, &font.shadow_color) || !TakeHex(&text, &flags)) {
    return;
  }
  font.SetFlags(flags);
  *value = std::move(font);
}

void FromText(std::string_view text, KW_Image* value) {
  KW_Image image;
  uint32_t flags = 0;
  for (float* part : {&image.uv.x, &image.uv.y, &image.uv.width, &image.uv.height}) {
    if (!TakeNumber(&text, part)) return;
  }
  if (!TakeHex(&text, &flags) || !TakePackedColor(&text, &image.color)) return;
  const std::string bitmap = ReplaceAll(TakeWord(&text), '%', ' ');
  int flip = 0;
  if (!TakeNumber(&text, &flip) || !TakeNumber(&text, &image.rotation)) return;
  TakeNumber(&text, &image.corner);
  image.brightness = flags & kBrightnessInText;
  image.stretch = flags & kStretchInText;
  // The mask keeps the number within 0 to 3, whatever the text says: 5 becomes 1.
  image.flip = static_cast<Flip>(flip & 3);
  if (bitmap != "0") image.bitmap = BitmapCache::Get().Find(bitmap);
  *value = image;
}

// --- XML forms: only fonts and images have more than a text ---

template <typename Field>
void FromXml(const DocNode& node, const Field& field) {
  // For pointers to KW_Font and KW_Image the compiler prefers the plain functions below to this
  // template; the other fields come here.
  FromText(node.value(), field);
}

void FromXml(const DocNode& node, KW_Font* value) {
  // Unlike the text form, this always replaces the old font: children may come in any order, and
  // for a missing one the default holds.
  KW_Font font;
  for (const DocNode& child : node.children()) {
    const std::string_view name = child.name();
    if (name == "Name") {
      font.face = child.value();
    } else if (name == "Size") {
      ReadValue(child.value(), font.size);
    } else if (name == "Color") {
      FromText(child.value(), &font.color);
    } else if (name == "ShadowColor") {
      FromText(child.value(), &font.shadow_color);
    } else if (name == "Flags") {
      std::string_view text = child.value();
      uint32_t flags = 0;
      if (TakeHex(&text, &flags)) font.SetFlags(flags);
    }
  }
  *value = std::move(font);
}

void FromXml(const DocNode& node, KW_Image* value) {
  KW_Image image;
  // Left by old files, and overruled by the colour.
  if (int32_t transparency = 0; node.ReadField("Transparency", transparency)) {
    // A transparency of 51 gives an alpha of 1 - 51 / 255 = 0.8. A Color of three numbers sets it
    // back to 1, as ColorFromText fills in 255.
    image.color.a = 1.0f - static_cast<float>(transparency) / 255.0f;
  }
  if (const DocNode* color = node.Find("Color")) {
    const std::string_view text = color->value();
    if (!ColorFromText(text, &image.color) && !ParseHexColor(text, &image.color)) {
      uint32_t packed = PackColor(image.color);
      ReadValue(text, packed);
      image.color = UnpackColor(packed);
    }
  }
  if (const DocNode* uv = node.Find("UV")) {
    std::string_view text = uv->value();
    for (float* part : {&image.uv.x, &image.uv.y, &image.uv.width, &image.uv.height}) {
      // ReadValue returns what is left of the text, so the four parts are read one after the
      // other.
      text = ReadValue(text, *part);
    }
  }
  node.ReadField("Stretch", image.stretch);
  node.ReadField("Brightness", image.brightness);
  node.ReadField("Flip", image.flip);
  node.ReadField("Rotation", image.rotation);
  node.ReadField("Corner", image.corner);
  if (const DocNode* bitmap = node.Find("Bitmap"); bitmap && !bitmap->value().empty()) {
    image.bitmap = BitmapCache::Get().Find(std::string(bitmap->value()));
  }
  *value = image;
}

template <typename T>
void ToXml(const T& value, DocNode* node) {
  node->set_value(ToText(value));
}

void ToXml(const KW_Font& font, DocNode* node) {
  node->WriteField("Name", font.face);
  node->WriteField("Size", font.size);
  node->WriteField("Color", ColorToText(font.color));
  node->WriteField("ShadowColor", ColorToText(font.shadow_color));
  node->WriteField("Flags", HexText(font.GetFlags()));
}

void ToXml(const KW_Image& image, DocNode* node) {
  std::string uv;
  for (const float part : {image.uv.x, image.uv.y, image.uv.width, image.uv.height}) {
    AppendValue(uv, part);
  }
  node->WriteField("Bitmap", BitmapName(image));
  node->WriteField("UV", uv);
  node->WriteField("Stretch", image.stretch);
  node->WriteField("Brightness", image.brightness);
  node->WriteField("Color", ColorToText(image.color));
  node->WriteField("Flip", image.flip);
  node->WriteField("Rotation", image.rotation);
  if (image.corner > 0) node->WriteField("Corner", image.corner);
}

// --- Stored values ---

template <typename T>
void Assign(const KW_Property& stored, T* field) {
  // A stored value of another type leaves the field as it is.
  if (const T* value = std::get_if<T>(&stored.value)) *field = *value;
}

// Old files keep places and sizes as fractions of a design of 800 x 600.
void Assign(const KW_Property& stored, int32_t* field) {
  if (const float* fraction = std::get_if<float>(&stored.value)) {
    // A "Left" of 0.25 becomes 200, a "Top" of 0.25 becomes 150. The clamp keeps the product
    // within 800000 either way, far inside the range of an int32_t.
    const bool horizontal = stored.name == "Left" || stored.name.find("Width") != std::string::npos;
    *field = static_cast<int32_t>(std::clamp(*fraction, -1e3f, 1e3f) * (horizontal ? 800 : 600));
  } else {
    // The explicit type picks the template; a plain call would choose this very function and never
    // end.
    Assign<int32_t>(stored, field);
  }
}

// Binary files don't tell the two kinds of text apart.
void Assign(const KW_Property& stored, FileName* field) {
  // The stored value holds one type at a time, so at most one of the two lines writes.
  Assign(stored, &field->path);
  Assign<FileName>(stored, field);
}
void Assign(const KW_Property& stored, std::string* field) {
  if (const FileName* name = std::get_if<FileName>(&stored.value)) *field = name->path;
  Assign<std::string>(stored, field);
}

void Assign(const KW_Property& stored, const ChoiceField& field) {
  // Only the index is taken over; the names in the stored list are not compared with those of the
  // field.
  if (const KW_ItemList* list = std::get_if<KW_ItemList>(&stored.value)) field.Set(list->index);
}

template <typename T>
KW_Property::Value Copy(const T* field) {
  return *field;
}
KW_Property::Value Copy(const ChoiceField& field) {
  // The items go along with the index, so that ToText can later name the choice without the field.
  return KW_ItemList{{field.items.begin(), field.items.end()}, *field.value};
}

}  // namespace

int32_t KW_ItemList::IndexOf(std::string_view item) const {
  const auto found = std::find(items.begin(), items.end(), item);
  return found == items.end() ? -1 : static_cast<int32_t>(found - items.begin());
}

std::string ColorToText(const Color& color) {
  std::string text;
  // The lowest byte comes first: 0xFF0080FF gives 255, 128, 0 and 255, the order that
  // ColorFromText reads.
  for (const uint32_t packed = PackColor(color); const int shift : {0, 8, 16, 24}) {
    AppendValue(text, packed >> shift & 0xFF);
  }
  return text;
}

bool ColorFromText(std::string_view text, Color* color) {
  int parts[4] = {0, 0, 0, 255};
  int count = 0;
  while (count < 4 && TakeNumber(&text, &parts[count])) ++count;
  // A fourth number is optional and stays 255 without one, which is opaque. Numbers outside 0 to
  // 255 are clamped, so "300 -5 0" gives 1, 0 and 0.
  if (count < 3) return false;
  const auto component = [&parts](int i) {
    return static_cast<float>(std::clamp(parts[i], 0, 255)) / 255.0f;
  };
  *color = {component(0), component(1), component(2), component(3)};
  return true;
}

bool ParseHexColor(std::string_view text, Color* color) {
  if (text.size() < 7 || text.front() != '#') return false;
  uint32_t parts[4] = {0, 0, 0, 255};
  // Seven or eight characters give three parts, nine or more give four, and what follows is
  // ignored. "#FF8000" becomes 255, 128 and 0 with an alpha of 255, packed 0xFF0080FF.
  for (size_t i = 0; i < (text.size() < 9 ? 3 : 4); ++i) {
    const char* const digits = text.data() + 1 + i * 2;
    const auto result = std::from_chars(digits, digits + 2, parts[i], 16);
    // from_chars stops at the first character that is no hex digit, so both were read only if it
    // got to the end of the pair.
    if (result.ptr != digits + 2) return false;
  }
  *color = UnpackColor(parts[0] | parts[1] << 8 | parts[2] << 16 | parts[3] << 24);
  return true;
}

std::string KW_Property::ToText() const {
  // Without the namespace the name would find only this method, which hides the functions of the
  // same name.
  return std::visit([](const auto& held) { return quorli::ToText(held); }, value);
}

void KW_Property::FromText(std::string_view text) {
  // The type that is held decides how the text is read, and reading never changes that type.
  std::visit([&](auto& held) { quorli::FromText(text, &held); }, value);
}

void KW_Property::ReadXml(const DocNode& node) {
  std::visit([&](auto& held) { FromXml(node, &held); }, value);
}

void KW_Property::WriteXml(DocNode* node) const {
  std::visit([&](const auto& held) { ToXml(held, node); }, value);
}

KW_Property::Value PropertyField::GetValue() const {
  return std::visit([](const auto& field) { return Copy(field); }, field_);
}

void PropertyField::SetValue(const KW_Property& stored) const {
  // The method is const because it changes the field referred to, not this object.
  std::visit([&](const auto& field) { Assign(stored, field); }, field_);
}

void PropertyField::FromText(std::string_view text) const {
  std::visit([&](const auto& field) { quorli::FromText(text, field); }, field_);
}

void PropertyField::ReadXml(const DocNode& node) const {
  std::visit([&](const auto& field) { FromXml(node, field); }, field_);
}

}  // namespace quorli
