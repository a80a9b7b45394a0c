/*
 * Converts a control project to and from a flat run of bytes. Each value type has a Take and an
 * Append whose field orders must match, since nothing in the bytes marks where a field begins.
 * Take eats from the front of a view and returns false when the bytes don't suffice, and that
 * failure travels up to Load. Load tells the binary form by its opening bytes and passes other
 * files to the XML reader. ReadBinary parses into temporaries first and touches the project only
 * once all of it was readable.
 */
#include <cmath>
#include <cstring>
#include <optional>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/control_properties.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"

namespace quorli {
namespace {

// The explicit length keeps the closing zero in the view: 23 characters and the zero make 24
// bytes.
constexpr std::string_view kMagic("KW Builder Project File\0", 24);
constexpr int32_t kVersion = 1;

// These are positions in the KW_Property::Value variant, and the files store them. Reordering the
// variant's alternatives would change the meaning of files already saved.
constexpr int32_t kTextType = 3;
constexpr int32_t kFileNameType = 9;

// The flags of an image. Above them are the colour's alpha, the flip and the rotation.
constexpr uint32_t kStretch = 1 << 1;
constexpr uint32_t kBrightness = 1 << 2;
constexpr int kAlphaShift = 8;
constexpr int kFlipShift = 16;
constexpr int kRotationShift = 18;

// Copies with memcpy because a number may begin at any address, not just an aligned one. If too
// few bytes are left, none are consumed.
template <typename T>
  requires std::is_arithmetic_v<T>
bool Take(std::string_view* bytes, T* value) {
  if (bytes->size() < sizeof(T)) return false;
  std::memcpy(value, bytes->data(), sizeof(T));
  bytes->remove_prefix(sizeof(T));
  // An infinity or a NaN fails the whole read, so neither gets into a position, size or colour.
  if constexpr (std::is_floating_point_v<T>) return std::isfinite(*value);
  return true;
}

template <typename T>
  requires std::is_arithmetic_v<T>
void Append(T value, std::string* out) {
  out->append(reinterpret_cast<const char*>(&value), sizeof(T));
}

// Takes four bytes, not sizeof(bool). As a plain function it wins over the template, which would
// read one byte.
bool Take(std::string_view* bytes, bool* value) {
  int32_t number = 0;
  if (!Take(bytes, &number)) return false;
  *value = number != 0;
  return true;
}
// The int32_t makes this call pick the template; passing the bool on would call this same function
// again.
void Append(bool value, std::string* out) { Append(int32_t{value}, out); }

bool Take(std::string_view* bytes, std::string* value) { return ReadCString(bytes, value); }
void Append(const std::string& value, std::string* out) { AppendCString(value, out); }

bool Take(std::string_view* bytes, std::vector<std::string>* value) {
  return ReadStringList(bytes, value);
}
void Append(const std::vector<std::string>& value, std::string* out) {
  AppendStringList(value, out);
}

bool Take(std::string_view* bytes, KW_ItemList* value) {
  return Take(bytes, &value->items) && Take(bytes, &value->index);
}
void Append(const KW_ItemList& value, std::string* out) {
  Append(value.items, out);
  Append(value.index, out);
}

bool Take(std::string_view* bytes, Color* value) {
  return Take(bytes, &value->r) && Take(bytes, &value->g) && Take(bytes, &value->b) &&
         Take(bytes, &value->a);
}
void Append(const Color& value, std::string* out) {
  for (const float part : {value.r, value.g, value.b, value.a}) Append(part, out);
}

bool Take(std::string_view* bytes, KW_Font* value) {
  uint32_t flags = 0;
  if (!Take(bytes, &value->face) || !Take(bytes, &value->size) || !Take(bytes, &value->color) ||
      !Take(bytes, &value->shadow_color) || !Take(bytes, &flags)) {
    return false;
  }
  // The flags are applied only after all fields have arrived.
  value->SetFlags(flags);
  return true;
}
void Append(const KW_Font& value, std::string* out) {
  Append(value.face, out);
  Append(value.size, out);
  Append(value.color, out);
  Append(value.shadow_color, out);
  Append(value.GetFlags(), out);
}

bool Take(std::string_view* bytes, KW_Image* value) {
  KW_Image::UV& uv = value->uv;
  uint32_t flags = 0;
  std::string bitmap;
  if (!Take(bytes, &uv.x) || !Take(bytes, &uv.y) || !Take(bytes, &uv.width) ||
      !Take(bytes, &uv.height) || !Take(bytes, &flags) || !Take(bytes, &bitmap)) {
    return false;
  }
  // Only the alpha of the colour is stored; red, green and blue stay as they were.
  value->stretch = flags & kStretch;
  value->brightness = flags & kBrightness;
  value->color.a = static_cast<float>(flags >> kAlphaShift & 0xFF) / 255.0f;
  value->flip = static_cast<Flip>(flags >> kFlipShift & 3);
  // The signed shift brings the sign back: -90 was stored as -90 << 18 and returns as -90.
  value->rotation = static_cast<float>(static_cast<int32_t>(flags) >> kRotationShift);
  if (!bitmap.empty()) value->bitmap = BitmapCache::Get().Find(bitmap);
  return true;
}
void Append(const KW_Image& value, std::string* out) {
  for (const float part : {value.uv.x, value.uv.y, value.uv.width, value.uv.height}) {
    Append(part, out);
  }
  // Whole degrees only, and at most 359 either way, which fits the 14 signed bits above the flip:
  // 450.5 becomes 90.
  const auto rotation = static_cast<int32_t>(std::fmod(value.rotation, 360.0f));
  Append((value.stretch ? kStretch : 0) | (value.brightness ? kBrightness : 0) |
             PackColor(value.color) >> 24 << kAlphaShift |
             static_cast<uint32_t>(value.flip) << kFlipShift |
             static_cast<uint32_t>(rotation) << kRotationShift,
         out);
  Append(value.bitmap ? MakeWorkingRelativePath(value.bitmap->path()) : "", out);
}

bool Take(std::string_view* bytes, FileName* value) { return Take(bytes, &value->path); }
void Append(const FileName& value, std::string* out) {
  Append(MakeWorkingRelativePath(value.path), out);
}

// A value of the type that has this number.
template <int32_t kType = 0>
bool MakeValue(int32_t type, KW_Property::Value* value) {
  // Tries the variant's types one after another: for type 3 the instances 0, 1 and 2 pass the call
  // on and the fourth creates the value. A negative number or one past the last type matches none
  // and gives false.
  if constexpr (kType < static_cast<int32_t>(std::variant_size_v<KW_Property::Value>)) {
    if (type != kType) return MakeValue<kType + 1>(type, value);
    value->emplace<kType>();
    return true;
  }
  return false;
}

// An image has no room for its corner, so that follows as a property of its own.
constexpr const char* kCornerSuffix = ".Corner";

// Folds a corner back into the image read just before it: "Glyph.Corner" with an int32_t counts
// only directly after an image called "Glyph". On false the caller keeps the property as an
// ordinary one.
bool TakeCorner(const KW_Property& property, std::vector<KW_Property>* before) {
  const int32_t* corner = std::get_if<int32_t>(&property.value);
  if (!corner || before->empty()) return false;
  KW_Image* image = std::get_if<KW_Image>(&before->back().value);
  if (!image || property.name != before->back().name + kCornerSuffix) return false;
  image->corner = *corner;
  return true;
}

// What files keep of a control.
struct Record {
  std::string name;
  ControlType type;
  std::vector<KW_Property> properties;
};

bool Take(std::string_view* bytes, Record* record) {
  int32_t type = 0;
  int32_t count = 0;
  if (!Take(bytes, &record->name) || !Take(bytes, &type) || !Take(bytes, &count)) return false;
  record->type = static_cast<ControlType>(type);
  // The count is not used to reserve memory. If it is too large, the bytes run out and the read
  // fails; if it is negative, the record has no properties.
  for (int32_t i = 0; i < count; ++i) {
    KW_Property property;
    if (!property.Read(bytes)) return false;
    if (!TakeCorner(property, &record->properties)) {
      record->properties.push_back(std::move(property));
    }
  }
  return true;
}

void Append(const std::string& name, ControlType type, KW_Control& control, std::string* out) {
  std::vector<KW_Property> properties = {{"ClassType", std::string(ControlClassName(type))},
                                         {"Name", name}};
  for (KW_Property& property : GetProperties(control)) {
    const KW_Image* image = std::get_if<KW_Image>(&property.value);
    // The corner is read before the move, because image points into the property that is moved
    // away.
    const int32_t corner = image ? image->corner : 0;
    properties.push_back(std::move(property));
    if (corner > 0) properties.emplace_back(properties.back().name + kCornerSuffix, corner);
  }
  Append(name, out);
  Append(static_cast<int32_t>(type), out);
  // Counted after the corners were added, since the reader expects them as entries: five
  // properties, one of them an image with a corner, give 2 + 5 + 1 = 8.
  Append(static_cast<int32_t>(properties.size()), out);
  for (const KW_Property& property : properties) property.Write(out);
}

}  // namespace

bool KW_Property::Read(std::string_view* bytes) {
  int32_t type = 0;
  if (!Take(bytes, &name) || !Take(bytes, &type)) return false;
  if (!MakeValue(type, &value)) {
    // The type is unknown. An entry without a name is ignored.
    name.clear();
    return true;
  }
  // The value already holds an empty alternative of the right type, and that type selects the Take
  // overload.
  return std::visit([bytes](auto& held) { return Take(bytes, &held); }, value);
}

void KW_Property::Write(std::string* out) const {
  Append(name, out);
  const auto type = static_cast<int32_t>(value.index());
  // A file name is stored as text, since both have the same bytes after the number. It therefore
  // comes back as a std::string, not as a FileName.
  Append(type == kFileNameType ? kTextType : type, out);
  std::visit([out](const auto& held) { Append(held, out); }, value);
}

bool KW_Project::Load(const std::string& path) {
  const FileDirectoryScope scope(path);
  File file(scope.file_name(), "rb");
  if (!file) {
    DebugLog("%s can't be opened", path.c_str());
    return false;
  }
  char magic[kMagic.size()];
  // A file shorter than the magic gives a shorter view, which is unequal too and so goes to the
  // XML reader.
  if (std::string_view(magic, file.Read(magic, sizeof(magic))) != kMagic) {
    return LoadXml(scope.file_name());
  }
  if (ReadBinary(file.ReadRest())) return true;
  DebugLog("%s is damaged and was not loaded", path.c_str());
  return false;
}

bool KW_Project::ReadBinary(std::string_view bytes) {
  int32_t version = 0;
  int32_t count = 0;
  if (!Take(&bytes, &version) || version != kVersion || !Take(&bytes, &count)) return false;
  // Objects wait here until the rest is read, so a damaged file leaves the project as it was.
  Objects objects;
  for (int32_t i = 0; i < count; ++i) {
    // The entry begins with its name and type, and its record says them again.
    std::string name;
    int32_t type = 0;
    Record record;
    if (!Take(&bytes, &name) || !Take(&bytes, &type) || !Take(&bytes, &record)) return false;
    auto object = std::make_unique<KW_Object>(static_cast<ControlType>(type), record.name);
    // The record has been consumed by now, so an object without a control can be skipped and the
    // next entry still starts at the right byte.
    if (!object->control_) continue;
    object->ApplyProperties(record.properties);
    objects.push_back(std::move(object));
  }

  std::optional<Record> desktop;
  std::optional<Record> cursor;
  // The sections have no count. The end of the bytes or an unfamiliar name ends the loop without
  // an error, but a known section with a broken record fails the load.
  for (std::string section; Take(&bytes, &section);) {
    if (section != "Desktop" && section != "Cursor") break;
    // A section that occurs twice replaces its earlier record.
    if (!Take(&bytes, &(section == "Desktop" ? desktop : cursor).emplace())) return false;
  }

  for (auto& object : objects) AddObject(std::move(object));
  if (desktop) {
    SetProperties(desktop_.root_panel(), desktop->properties);
    desktop_.ShowRootPanel();
  }
  if (cursor) {
    SetProperties(desktop_.cursor(), cursor->properties);
    desktop_.cursor().Show();
  }
  return true;
}

bool KW_Project::SaveBinary(const std::string& path) const {
  const FileDirectoryScope scope(path);
  std::string bytes(kMagic);
  Append(kVersion, &bytes);
  // Must equal the number of entries the loop below writes, as the reader relies on it to find the
  // sections.
  Append(static_cast<int32_t>(objects_.size()), &bytes);
  for (const KW_Object* object : ObjectsFromBackToFront()) {
    Append(object->name_, &bytes);
    Append(static_cast<int32_t>(object->type_), &bytes);
    Append(object->name_, object->type_, *object->control_, &bytes);
  }
  if (desktop_.root_panel().glyph().bitmap) {
    // The std::string is needed: a bare literal would convert to bool and be written as the number
    // 1.
    Append(std::string("Desktop"), &bytes);
    Append("Desktop", ControlType::kBitPanel, desktop_.root_panel(), &bytes);
  }
  if (desktop_.cursor().glyph().bitmap) {
    Append(std::string("Cursor"), &bytes);
    Append("Cursor", ControlType::kBitPanel, desktop_.cursor(), &bytes);
  }
  return SaveFileAtomically(scope.file_name(), bytes);
}

}  // namespace quorli
