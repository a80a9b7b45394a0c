#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kit/base/presets/preset_db.h"

namespace quorli {

// The small tables beside the texts. Each is loaded by its function at the start.

// The English text for a caption of a layout.
class KeyStringPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 106;
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return key; }

  // Null when the caption stays, as it always does for readers of Chinese.
  const std::string* GetEnglishText() const;

  std::string key;
  std::string text;
};

// The English picture that replaces another one.
class FileMappingPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 107;
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return file_name; }

  // Null when the file stays.
  const std::string* GetEnglishFileName() const;

  std::string file_name;
  std::string file_name_en;
};

// A town or a district of it, for address forms.
class ZipCodePreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 107;
  void Serialize(PresetRow& row) override;

  std::string name;
  std::string postal_id;
  int32_t parent_id = 0;
};

class SoundPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 103;
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return name; }

  std::string name;
  std::string file_name;
  bool is_loopable = false;
  bool is_ambient = false;
  float inner_size = 0;
  float outer_size = 1000;
  float base_volume = 1;
};

PresetDB<KeyStringPreset>& KeyStringPresets();
PresetDB<FileMappingPreset>& FileMappingPresets();
PresetDB<ZipCodePreset>& ZipCodePresets();
PresetDB<SoundPreset>& SoundPresets();

bool LoadKeyStringPresets(bool reload = false);
bool LoadFileMappingPresets(bool reload = false);
bool LoadZipCodePresets(bool reload = false);
bool LoadSoundPresets(bool reload = false);

// The first that matches, or null.
ZipCodePreset* FindZipCodeByName(std::string_view name);
ZipCodePreset* FindZipCodeByPostalId(std::string_view postal_id);
std::vector<ZipCodePreset*> GetZipCodesByParent(int32_t parent_id);

}  // namespace quorli
