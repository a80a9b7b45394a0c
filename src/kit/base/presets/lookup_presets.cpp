#include "kit/base/presets/lookup_presets.h"

#include "kit/base/text_table.h"

namespace quorli {
namespace {

// Tables are never destroyed: threads that end late may still look things up.
template <typename Preset>
PresetDB<Preset>& Table() {
  static auto& table = *new PresetDB<Preset>;
  return table;
}

const std::string* UnlessChinese(const std::string& english) {
  return english.empty() || IsChineseLocale() ? nullptr : &english;
}

ZipCodePreset* FindZipCode(std::string ZipCodePreset::* field, std::string_view text) {
  for (ZipCodePreset& zip_code : ZipCodePresets().All()) {
    if (zip_code.*field == text) return &zip_code;
  }
  return nullptr;
}

}  // namespace

void KeyStringPreset::Serialize(PresetRow& row) {
  row.Field("Key", key);
  row.Field("Text", text);
}

const std::string* KeyStringPreset::GetEnglishText() const { return UnlessChinese(text); }

void FileMappingPreset::Serialize(PresetRow& row) {
  row.Field("FileName", file_name);
  row.Field("FileNameEN", file_name_en);
}

const std::string* FileMappingPreset::GetEnglishFileName() const {
  return UnlessChinese(file_name_en);
}

void ZipCodePreset::Serialize(PresetRow& row) {
  row.Field("Name", name);
  row.Field("PostalId", postal_id);
  row.Field("ParentId", parent_id);
}

void SoundPreset::Serialize(PresetRow& row) {
  row.Field("Name", name);
  row.Field("FileName", file_name);
  row.Field("IsLoopable", is_loopable);
  row.Field("IsAmbient", is_ambient);
  row.Field("InnerSize", inner_size);
  row.Field("OuterSize", outer_size);
  row.Field("BaseVolume", base_volume);
}

PresetDB<KeyStringPreset>& KeyStringPresets() { return Table<KeyStringPreset>(); }
PresetDB<FileMappingPreset>& FileMappingPresets() { return Table<FileMappingPreset>(); }
PresetDB<ZipCodePreset>& ZipCodePresets() { return Table<ZipCodePreset>(); }
PresetDB<SoundPreset>& SoundPresets() { return Table<SoundPreset>(); }

bool LoadKeyStringPresets(bool reload) { return KeyStringPresets().Load("keystring.txt", reload); }
bool LoadFileMappingPresets(bool reload) {
  return FileMappingPresets().Load("filemapping.txt", reload);
}
bool LoadZipCodePresets(bool reload) { return ZipCodePresets().Load("zipcode.txt", reload); }
bool LoadSoundPresets(bool reload) { return SoundPresets().Load("sound.txt", reload); }

ZipCodePreset* FindZipCodeByName(std::string_view name) {
  return FindZipCode(&ZipCodePreset::name, name);
}

ZipCodePreset* FindZipCodeByPostalId(std::string_view postal_id) {
  return FindZipCode(&ZipCodePreset::postal_id, postal_id);
}

std::vector<ZipCodePreset*> GetZipCodesByParent(int32_t parent_id) {
  std::vector<ZipCodePreset*> found;
  for (ZipCodePreset& zip_code : ZipCodePresets().All()) {
    if (zip_code.parent_id == parent_id) found.push_back(&zip_code);
  }
  return found;
}

}  // namespace quorli
