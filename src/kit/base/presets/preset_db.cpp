#include "kit/base/presets/preset_db.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"

namespace quorli {
namespace {

// A field with quotes at both ends loses them; after that, two quotes in a row stand for one.
std::string Unquote(std::string_view cell) {
  if (cell.size() > 2 && cell.front() == '"' && cell.back() == '"') {
    cell = cell.substr(1, cell.size() - 2);
  }
  std::string text;
  text.reserve(cell.size());
  for (size_t i = 0; i < cell.size(); ++i) {
    text += cell[i];
    if (cell[i] == '"' && i + 1 < cell.size() && cell[i + 1] == '"') ++i;
  }
  return text;
}

// Tabs and line ends would tear the row apart, and the format has no other form for them.
std::string Quote(std::string_view text) {
  const bool has_quotes = text.find('"') != text.npos;
  std::string cell(has_quotes ? "\"" : "");
  for (const char c : text) {
    if (c == '"') cell += c;
    cell += c == '\t' || c == '\n' || c == '\r' ? ' ' : c;
  }
  return has_quotes ? cell + '"' : cell;
}

// -1 when there is none.
int32_t ReadNumber(std::string_view cell) {
  int32_t number = -1;
  std::from_chars(cell.data(), cell.data() + cell.size(), number);
  return number;
}

}  // namespace

int32_t BasePreset::SetId(int32_t wanted) {
  if (wanted == id_ && wanted != -1) return id_;
  if (!table_) return id_ = wanted;
  PresetTable& table = *table_;
  const int32_t id = table.NextFreeId(wanted);
  RefPtr<BasePreset> self(this);
  table.RemovePreset(*this);
  table.Insert(id, std::move(self));
  return id;
}

bool PresetTable::Load(const std::string& path, bool reload) {
  if (Count() > 0 && !reload) return true;
  File file(path, "rb");
  std::string text;
  if (!file || !ReadTextFile(file, &text)) {
    DebugLog("Can't read the preset table %s", path.c_str());
    return false;
  }
  row_.Clear();
  std::string_view rest = text;
  for (size_t end; (end = rest.find('\n')) != rest.npos; rest.remove_prefix(end + 1)) {
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (row_.children().empty()) {
      ParseHeader(line);
      if (row_.children().empty()) break;
    } else {
      ParseRow(line);
    }
  }
  return true;
}

void PresetTable::ParseHeader(std::string_view line) {
  row_.Clear();
  for (const std::string& name : SplitText(line, '\t')) row_.AddChild(name);
}

bool PresetTable::ParseRow(std::string_view line) {
  for (DocNode& cell : row_.children()) {
    const size_t end = std::min(line.find('\t'), line.size());
    cell.set_value(Unquote(line.substr(0, end)));
    line.remove_prefix(std::min(end + 1, line.size()));
  }
  if (row_.children().size() < 2) return false;
  const int32_t id = ReadNumber(row_.children()[0].value());
  if (id < 0 || ReadNumber(row_.children()[1].value()) != type_id_) return false;

  RefPtr<BasePreset> preset = make_preset_();
  PresetRow row(row_, PresetRow::Way::kRead);
  preset->Serialize(row);
  if (BasePreset* const old = FindPreset(id)) RemovePreset(*old);
  Insert(id, std::move(preset));
  return true;
}

DocNode PresetTable::Write(BasePreset& preset) const {
  DocNode node("Preset");
  node.WriteField("id", preset.id());
  node.WriteField("type", type_id_);
  PresetRow row(node, PresetRow::Way::kWrite);
  preset.Serialize(row);
  return node;
}

void PresetTable::SaveToDocument(DocNode& node) const {
  for (const auto& [id, preset] : presets_) node.children().push_back(Write(*preset));
}

bool PresetTable::Save(const std::string& path) const {
  std::string text;
  for (const auto& [id, preset] : presets_) {
    const DocNode node = Write(*preset);
    std::vector<std::string> names;
    std::vector<std::string> cells;
    for (const DocNode& field : node.children()) {
      names.emplace_back(field.name());
      cells.push_back(Quote(field.value()));
    }
    const auto join = [](const std::vector<std::string>& row) {
      return JoinText(row, '\t') + "\r\n";
    };
    if (text.empty()) text = join(names);
    text += join(cells);
  }
  return SaveFileAtomically(path, text);
}

void PresetTable::Clear() {
  presets_by_key_.clear();
  for (const auto& [id, preset] : std::exchange(presets_, {})) preset->table_ = nullptr;
}

int32_t PresetTable::NextFreeId(int32_t wanted) {
  constexpr int64_t kHighestId = std::numeric_limits<int32_t>::max();
  int64_t id = wanted < 0 ? next_free_id_ : wanted;
  for (auto used = presets_.lower_bound(id); used != presets_.end() && used->first == id; ++used) {
    ++id;
  }
  if (id > kHighestId) return NextFreeId(0);
  next_free_id_ = id + 1;
  return static_cast<int32_t>(id);
}

BasePreset* PresetTable::FindPreset(int32_t id) const {
  const auto found = presets_.find(id);
  return found == presets_.end() ? nullptr : found->second.get();
}

BasePreset* PresetTable::FindPresetByKey(std::string_view key) const {
  const auto found = presets_by_key_.find(key);
  return found == presets_by_key_.end() ? nullptr : found->second;
}

void PresetTable::AddPreset(RefPtr<BasePreset> preset) {
  if (!preset) return;
  if (preset->table_) preset->table_->RemovePreset(*preset);
  const int32_t id = NextFreeId(preset->id_);
  Insert(id, std::move(preset));
}

void PresetTable::Insert(int32_t id, RefPtr<BasePreset> preset) {
  preset->id_ = id;
  preset->table_ = this;
  if (!preset->Key().empty())
    presets_by_key_.insert_or_assign(std::string(preset->Key()), preset.get());
  presets_.insert_or_assign(id, std::move(preset));
}

bool PresetTable::RemovePreset(BasePreset& preset) {
  if (preset.table_ != this) return false;
  std::erase_if(presets_by_key_, [&](const auto& entry) { return entry.second == &preset; });
  preset.table_ = nullptr;
  presets_.erase(preset.id_);
  return true;
}

}  // namespace quorli
