#include "kit/base/string_list.h"

#include <algorithm>
#include <cstdint>

#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

bool HasName(std::string_view line, std::string_view name) {
  return line.starts_with(name) && line.substr(name.size()).starts_with('=');
}

}  // namespace

bool ReadTextFile(File& file, std::string* text) {
  file.Seek(0);
  const std::string bytes = file.ReadRest();
  std::u16string wide;
  if (const size_t mark = Utf8BomLength(bytes)) {
    if (!Utf8ToWide(UpToNul(std::string_view(bytes).substr(mark)), &wide)) return false;
    *text = WideToLocal(wide);
    return !text->empty() || bytes.size() == mark;
  }
  if (const size_t mark = Utf16BomLength(bytes)) {
    if (!Utf16ToWide(std::string_view(bytes).substr(mark), &wide)) return false;
    *text = WideToLocal(wide);
    return !text->empty() || bytes.size() == mark;
  }
  *text = UpToNul(bytes);
  return !text->empty() || bytes.empty();
}

std::string WithUtf8Mark(std::string_view text) {
  const std::string mark(kUtf8Mark);
  // A marked file that isn't UTF-8 throughout would not be read again.
  return IsUtf8(text) ? mark + std::string(text) : mark + WideToLocal(LocalToWide(text));
}

size_t StringList::Insert(size_t position, std::string line) {
  lines_.insert(lines_.begin() + position, std::move(line));
  return position;
}

void StringList::SetText(std::string_view text, LineEnds line_ends) {
  lines_.clear();
  text = UpToNul(text);
  while (!text.empty()) {
    const size_t line_feed = text.find('\n');
    const bool ended = line_feed != std::string_view::npos;
    const size_t next = ended ? line_feed + 1 : text.size();
    std::string& line = lines_.emplace_back(
        text.substr(0, ended && line_ends == LineEnds::kDrop ? line_feed : next));
    std::erase(line, '\r');
    if (!ended && line.empty()) lines_.pop_back();
    text.remove_prefix(next);
  }
}

std::string StringList::GetText(bool separate) const {
  std::string text;
  for (size_t i = 0; i < lines_.size(); ++i) {
    if (separate && i > 0) text += '\n';
    text += lines_[i];
  }
  return text;
}

bool StringList::LoadFromFile(const std::string& path, LineEnds line_ends) {
  File file(path, "rb");
  std::string text;
  if (!file || !ReadTextFile(file, &text)) return false;
  SetText(text, line_ends);
  return true;
}

bool StringList::SaveToFile(const std::string& path, bool utf8_mark) const {
  return SaveFileAtomically(path, utf8_mark ? WithUtf8Mark(GetText()) : GetText());
}

std::vector<std::string> StringList::GetSectionNames() const {
  std::vector<std::string> names;
  for (const std::string& line : lines_) {
    const size_t end = line.find(']');
    if (line.starts_with('[') && end != std::string::npos && line.find('=') == std::string::npos) {
      names.push_back(line.substr(1, end - 1));
    }
  }
  return names;
}

StringList StringList::GetSection(std::string_view name) const {
  const std::string header = "[" + std::string(name) + "]";
  StringList section;
  bool inside = false;
  for (const std::string& line : lines_) {
    if (line.starts_with('[')) {
      if (inside) break;
      inside = line.starts_with(header);
    } else if (inside) {
      section.Add(line);
    }
  }
  return section;
}

std::vector<std::string> StringList::GetNames() const {
  std::vector<std::string> names;
  for (const std::string& line : lines_) {
    const size_t equals = line.find('=');
    if (equals != std::string::npos && equals > 0) names.push_back(line.substr(0, equals));
  }
  return names;
}

std::vector<std::string> StringList::GetValues(std::string_view name) const {
  std::vector<std::string> values;
  for (const std::string& line : lines_) {
    if (HasName(line, name)) values.push_back(line.substr(name.size() + 1));
  }
  return values;
}

std::string StringList::GetValue(std::string_view name) const {
  for (const std::string& line : lines_) {
    if (HasName(line, name)) return line.substr(name.size() + 1);
  }
  return {};
}

void StringList::SetValue(std::string_view name, std::string_view value) {
  std::string new_line = std::string(name).append("=").append(value);
  for (std::string& line : lines_) {
    if (HasName(line, name)) {
      line = std::move(new_line);
      return;
    }
  }
  lines_.push_back(std::move(new_line));
}

std::vector<std::string> SplitText(std::string_view text, char separator) {
  std::vector<std::string> items;
  while (!text.empty()) {
    const std::string_view item = text.substr(0, text.find(separator));
    if (!item.empty()) items.emplace_back(item);
    text.remove_prefix(std::min(item.size() + 1, text.size()));
  }
  return items;
}

std::string JoinText(const std::vector<std::string>& items, char separator) {
  std::string text;
  for (const std::string& item : items) {
    if (&item != &items.front()) text += separator;
    text += item;
  }
  return text;
}

void AppendCString(std::string_view text, std::string* out) {
  out->append(UpToNul(text)).push_back('\0');
}

void AppendStringList(const std::vector<std::string>& list, std::string* out) {
  const uint32_t count = list.size();
  for (int shift = 0; shift < 32; shift += 8) *out += static_cast<char>(count >> shift);
  for (const std::string& text : list) AppendCString(text, out);
}

bool ReadCString(std::string_view* bytes, std::string* text) {
  const size_t end = bytes->find('\0');
  *text = bytes->substr(0, end);
  bytes->remove_prefix(end == std::string_view::npos ? bytes->size() : end + 1);
  return end != std::string_view::npos;
}

bool ReadStringList(std::string_view* bytes, std::vector<std::string>* list) {
  list->clear();
  if (bytes->size() < 4) return false;
  uint32_t count = 0;
  for (int i = 3; i >= 0; --i) count = count << 8 | static_cast<unsigned char>((*bytes)[i]);
  bytes->remove_prefix(4);
  for (uint32_t i = 0; i < count; ++i) {
    if (bytes->empty()) return false;
    if (!ReadCString(bytes, &list->emplace_back())) return false;
  }
  return true;
}

}  // namespace quorli
