#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/engine/device/dx_texture.h"

namespace quorli {

// A PVR file: compressed levels, each half as large as the one before.
struct PvrImage {
  struct Level {
    int width;
    int height;
    std::vector<uint8_t> bytes;
  };

  TextureFormat format;
  std::vector<Level> levels;  // Never empty.
};

// Nothing for a file that is damaged or of another version, with the reason in the log.
std::optional<PvrImage> ReadPvrImage(std::string_view bytes);
std::optional<PvrImage> LoadPvrImage(const std::string& path);

// PNG, JPEG or PVR, by the file's name. Null, and no line in the log, when there is no such file.
RefPtr<DxTexture> CreateTextureFromImageFile(const std::string& path);

}  // namespace quorli
