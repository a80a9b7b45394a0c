#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/ref_countable.h"

namespace quorli {

class PresetTable;

// The fields of one preset on their way out of a row or into one, so that a preset lists them once:
//
//   void Serialize(PresetRow& row) override { row.Field("Name", name); }
class PresetRow {
 public:
  enum class Way { kRead, kWrite };
  PresetRow(DocNode& node, Way way) : node_(node), way_(way) {}

  // A column that the table lacks leaves the field as it is.
  template <typename T>
  void Field(std::string_view column, T& field) {
    if (way_ == Way::kWrite) {
      node_.WriteField(column, field);
    } else {
      node_.ReadField(column, field);
    }
  }

 private:
  DocNode& node_;
  const Way way_;
};

// One record of a preset table. Derived types also have `static constexpr int32_t kTypeId`, the
// number that marks their rows, and a default constructor.
class BasePreset : public RefCountable {
 public:
  int32_t id() const { return id_; }
  // Inside a table the preset gets the first free id from the wanted one on. Answers its new id.
  int32_t SetId(int32_t wanted);

  virtual void Serialize(PresetRow& row) {}
  // The text that FindByKey knows the preset by; none when it is empty.
  virtual std::string_view Key() const { return {}; }
  // Called by RefreshAllPresets.
  virtual void Refresh() {}

 private:
  friend class PresetTable;
  int32_t id_ = -1;  // -1 takes any free id
  PresetTable* table_ = nullptr;
};

// What all preset tables have in common; see PresetDB.
class PresetTable {
 public:
  PresetTable(const PresetTable&) = delete;
  PresetTable& operator=(const PresetTable&) = delete;

  // Reads a table file: lines of cells with tabs between them, the column names first, then a row
  // for each preset, which begins with its id and its type. Rows replace presets of the same id. A
  // table that holds presets already is read again only on `reload`. A file without a header
  // has the columns that the table knows already.
  enum class Header { kFirstLine, kNone };
  bool Load(const std::string& path, bool reload = false, Header header = Header::kFirstLine);
  // A table that knows no columns yet has one for each field of its presets.
  bool Save(const std::string& path, Header header = Header::kFirstLine,
            bool utf8_mark = false) const;
  // Adds a child "Preset" for each preset.
  void SaveToDocument(DocNode& node) const;

  void ParseHeader(std::string_view line);
  // False for a row without an id or of another type, which is skipped.
  bool ParseRow(std::string_view line);

  size_t ColumnCount() const { return row_.children().size(); }
  // Empty beyond the last one.
  std::string_view ColumnName(size_t column) const;
  void SetColumnName(size_t column, std::string_view name);
  void SetIdColumn(size_t column) { id_column_ = column; }
  void SetTypeColumn(size_t column) { type_column_ = column; }
  // FindByKey goes by this column instead of BasePreset::Key, for the presets that come later.
  void SetKeyColumn(size_t column) { key_column_ = column; }

  void Clear();
  size_t Count() const { return presets_.size(); }
  // The first id from `wanted` on that no preset has; -1 goes on after the last answer.
  int32_t NextFreeId(int32_t wanted = -1);

 protected:
  using MakePreset = RefPtr<BasePreset> (*)();
  PresetTable(int32_t type_id, MakePreset make_preset);
  ~PresetTable();

  BasePreset* FindPreset(int32_t id) const;
  BasePreset* FindPresetByKey(std::string_view key) const;
  void AddPreset(RefPtr<BasePreset> preset);
  bool RemovePreset(BasePreset& preset);

  std::map<int32_t, RefPtr<BasePreset>> presets_;

 private:
  friend class BasePreset;
  friend void RefreshAllPresets();
  void Insert(int32_t id, RefPtr<BasePreset> preset, std::string key);
  std::string KeyOf(BasePreset& preset) const;
  std::vector<std::string> WriteRow(BasePreset& preset) const;
  DocNode Write(BasePreset& preset) const;

  const int32_t type_id_;
  const MakePreset make_preset_;
  DocNode row_;  // a child for each column, filled anew by every row
  size_t id_column_ = 0;
  size_t type_column_ = 1;
  std::optional<size_t> key_column_;
  std::map<std::string, BasePreset*, std::less<>> presets_by_key_;
  int64_t next_free_id_ = 1;
};

// The table that was made last for the type, or null.
PresetTable* FindTableOfType(int32_t type_id);
// Refreshes the presets of every table that FindTableOfType finds.
void RefreshAllPresets();

// A table of the program's own data, such as its texts, stickers or stocks. It is loaded at the
// start and belongs to the main thread; when nobody changes it any more, every thread may look
// things up. Presets that it hands out are borrowed: they last until they leave the table.
template <typename Preset>
class PresetDB : public PresetTable {
 public:
  PresetDB()
      : PresetTable(Preset::kTypeId, []() -> RefPtr<BasePreset> { return MakeRef<Preset>(); }) {}

  Preset* Find(int32_t id) const { return static_cast<Preset*>(FindPreset(id)); }
  Preset* FindByKey(std::string_view key) const {
    return static_cast<Preset*>(FindPresetByKey(key));
  }

  // Keeps the preset's id when it is free, else takes the next free one.
  Preset* Add(RefPtr<Preset> preset) {
    Preset* const added = preset.get();
    AddPreset(std::move(preset));
    return added;
  }
  // False when the preset is not in this table. Whoever still needs it holds a reference.
  bool Remove(Preset& preset) { return RemovePreset(preset); }

  // All presets by ascending id: for (EmojiPreset& emoji : emojis.All()) ...
  // std::views::filter picks some of them.
  auto All() const {
    return presets_ | std::views::values | std::views::transform([](const auto& preset) -> Preset& {
             return static_cast<Preset&>(*preset);
           });
  }
};

}  // namespace quorli
