/*
 * Loads an effect file on first use and remembers the attempt, so a failed load isn't repeated at
 * every draw.
 */
#include "kit/engine/mesh/dc_effect.h"

#include "kit/base/files/file_system.h"

namespace quorli {

bool DcEffect::Begin(const RenderMaterial& material) {
  return (compiled_ || Load()) && BindParameters(*compiled_, material) && compiled_->Begin();
}

bool DcEffect::Load() {
  // A direct LoadFile counts as the attempt too, even when it fails.
  if (load_attempted_ || file_name_.empty()) return false;
  PushDirectory();
  GetFileSystem().ChangeDirectory(directory_);
  const bool loaded = LoadFile(file_name_);
  PopDirectory();
  return loaded;
}

bool DcEffect::LoadFile(const std::string& file_name) {
  const std::optional<std::string> source = ReadWholeFile(file_name);
  compiled_ = source ? Compile(*source) : nullptr;
  load_attempted_ = true;
  return compiled_.IsSet();
}

}  // namespace quorli
