#pragma once

#include <string>

#include "kit/engine/device/dc_texture.h"
#include "kit/engine/object/text_form.h"

namespace quorli {

// The texture of an effect or a material, with the way it is sampled. Textures are shared, so the
// modes hold for everybody who uses the same one.
class TextureSlot {
 public:
  // What scene files call "AddressMode".
  enum class Wrap : int32_t { kRepeat, kClamp, kClampU, kClampV, kBorder };

  // After a failure the slot is as it was.
  bool Load(const std::string& file_name);
  // Takes the modes from the texture.
  void SetTexture(RefPtr<DcTexture> texture);
  void SetAddressMode(Wrap wrap);
  void SetFilterMode(TextureFilter filter);

  const RefPtr<DcTexture>& texture() const { return texture_; }
  const std::string& file_name() const { return file_name_; }
  int64_t GetMemorySize() const;

  // Reading also takes an element that holds only the file name. False when nothing was loaded.
  bool Serialize(TextForm form);

 private:
  void ApplyModes();

  RefPtr<DcTexture> texture_;
  Wrap wrap_ = Wrap::kClamp;
  TextureFilter filter_ = TextureFilter::kLinear;
  std::string file_name_;
};

// While it lives, this thread looks for textures in other folders, which ';' separates.
class TextureFolderScope {
 public:
  enum class Mode { kAppend, kReplace };

  explicit TextureFolderScope(std::string_view folders, Mode mode = Mode::kAppend);
  ~TextureFolderScope();
  TextureFolderScope(const TextureFolderScope&) = delete;
  TextureFolderScope& operator=(const TextureFolderScope&) = delete;

 private:
  std::string outer_folders_;
};

}  // namespace quorli
