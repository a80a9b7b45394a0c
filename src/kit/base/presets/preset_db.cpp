#include "kit/base/presets/preset_db.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <mutex>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"

namespace quorli {
namespace {

// Tables are made on first use, which may be on any thread.
std::mutex g_registry_mutex;

std::map<int32_t, PresetTable*>& TablesByType() {
  // Never destroyed: static tables leave it at the very end.
  static auto& tables = *new std::map<int32_t, PresetTable*>;
  return tables;
}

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
  table.Insert(id, std::move(self), table.KeyOf(*this));
  return id;
}

PresetTable::PresetTable(int32_t type_id, MakePreset make_preset)
    : type_id_(type_id), make_preset_(make_preset) {
  const std::lock_guard lock(g_registry_mutex);
  TablesByType()[type_id] = this;
}

PresetTable::~PresetTable() {
  Clear();
  const std::lock_guard lock(g_registry_mutex);
  std::erase_if(TablesByType(), [this](const auto& entry) { return entry.second == this; });
}

bool PresetTable::Load(const std::string& path, bool reload, Header header) {
  if (Count() > 0 && !reload) return true;
  File file(path, "rb");
  std::string text;
  if (!file || !ReadTextFile(file, &text)) {
    DebugLog("Can't read the preset table %s", path.c_str());
    return false;
  }
  if (header == Header::kFirstLine) row_.Clear();
  std::string_view rest = text;
  for (size_t end; (end = rest.find('\n')) != rest.npos; rest.remove_prefix(end + 1)) {
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (header == Header::kFirstLine && row_.children().empty()) {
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
  int32_t id = -1;
  int32_t type = -1;
  std::string key;
  for (size_t column = 0; column < ColumnCount() || !line.empty(); ++column) {
    const size_t end = std::min(line.find('\t'), line.size());
    const std::string cell = Unquote(line.substr(0, end));
    line.remove_prefix(std::min(end + 1, line.size()));
    if (column == id_column_) id = ReadNumber(cell);
    if (column == type_column_) type = ReadNumber(cell);
    if (column == key_column_) key = cell;
    if (column < ColumnCount()) row_.children()[column].set_value(cell);
  }
  if (id < 0 || type != type_id_) return false;

  RefPtr<BasePreset> preset = make_preset_();
  PresetRow row(row_, PresetRow::Way::kRead);
  preset->Serialize(row);
  if (BasePreset* const old = FindPreset(id)) RemovePreset(*old);
  if (!key_column_) key = preset->Key();
  Insert(id, std::move(preset), std::move(key));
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

std::vector<std::string> PresetTable::WriteRow(BasePreset& preset) const {
  const DocNode node = Write(preset);
  std::vector<std::string> cells(ColumnCount());
  if (cells.empty()) {
    for (const DocNode& field : node.children()) cells.emplace_back(field.value());
    return cells;
  }
  for (size_t i = 0; i < cells.size(); ++i) {
    node.ReadField(i == id_column_ ? "id" : i == type_column_ ? "type" : ColumnName(i), cells[i]);
  }
  return cells;
}

bool PresetTable::Save(const std::string& path, Header header, bool utf8_mark) const {
  std::string text;
  const auto add_line = [&text](const std::vector<std::string>& cells) {
    for (size_t i = 0; i < cells.size(); ++i) text += (i > 0 ? "\t" : "") + Quote(cells[i]);
    text += "\r\n";
  };
  if (header == Header::kFirstLine) {
    const DocNode columns = ColumnCount() > 0 ? row_ : Write(*make_preset_());
    std::vector<std::string> names;
    for (const DocNode& column : columns.children()) names.emplace_back(column.name());
    add_line(names);
  }
  for (const auto& [id, preset] : presets_) add_line(WriteRow(*preset));
  return SaveFileAtomically(path, utf8_mark ? WithUtf8Mark(text) : text);
}

std::string_view PresetTable::ColumnName(size_t column) const {
  return column < ColumnCount() ? row_.children()[column].name() : std::string_view();
}

void PresetTable::SetColumnName(size_t column, std::string_view name) {
  if (column >= ColumnCount()) row_.children().resize(column + 1);
  row_.children()[column].set_name(name);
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
  std::string key = KeyOf(*preset);
  Insert(id, std::move(preset), std::move(key));
}

std::string PresetTable::KeyOf(BasePreset& preset) const {
  if (!key_column_) return std::string(preset.Key());
  std::string key;
  Write(preset).ReadField(ColumnName(*key_column_), key);
  return key;
}

void PresetTable::Insert(int32_t id, RefPtr<BasePreset> preset, std::string key) {
  preset->id_ = id;
  preset->table_ = this;
  if (!key.empty()) presets_by_key_.insert_or_assign(std::move(key), preset.get());
  presets_.insert_or_assign(id, std::move(preset));
}

bool PresetTable::RemovePreset(BasePreset& preset) {
  if (preset.table_ != this) return false;
  std::erase_if(presets_by_key_, [&](const auto& entry) { return entry.second == &preset; });
  preset.table_ = nullptr;
  presets_.erase(preset.id_);
  return true;
}

PresetTable* FindTableOfType(int32_t type_id) {
  const std::lock_guard lock(g_registry_mutex);
  const auto found = TablesByType().find(type_id);
  return found == TablesByType().end() ? nullptr : found->second;
}

void RefreshAllPresets() {
  std::unique_lock lock(g_registry_mutex);
  const std::map<int32_t, PresetTable*> tables = TablesByType();
  lock.unlock();
  for (const auto& [type_id, table] : tables) {
    for (const auto& [id, preset] : table->presets_) preset->Refresh();
  }
}

}  // namespace quorli
