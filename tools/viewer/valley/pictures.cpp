/*
 * Paints the valley's textures by formula and saves them as PNG files. Paint asks a painter for
 * the colour at the middle of each pixel. Painters are plain functions or, where one formula
 * serves several pictures, closures made by Mottled and Tuft. Irregularity comes from Hash and
 * Noise with fixed seeds, so another run gives the same pictures.
 */
#include <functional>

#include "kit/graphics/image_file.h"
#include "tools/viewer/valley/files.h"
#include "tools/viewer/valley/landscape.h"

namespace quorli::valley {
namespace {

// From the top left, with u and v from 0 to 1.
using Painter = std::function<Color(float u, float v)>;

bool Paint(const std::string& name, int size, int channels, const Painter& painter) {
  PixelBuffer pixels(size, size, channels);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const PackedColor color = PackColor(painter((x + 0.5f) / size, (y + 0.5f) / size));
      // Takes the packed bytes from the lowest up; with three channels the alpha is left out. Rows
      // are filled from the last one back, as painters count v from the top.
      for (int c = 0; c < channels; ++c)
        pixels.Row(size - 1 - y)[x * channels + c] = color >> 8 * c;
    }
  }
  return SaveImageFile(name + ".png", pixels);
}

// It tiles. Without mipmaps, fine grain has to be faint.
Painter Mottled(Color dark, Color light, int patches, float grain) {
  return [=](float u, float v) {
    // The period equals the number of patches, so the pattern at u = 1 continues the one at u = 0.
    const float patch = Ramp(Noise(u * patches, v * patches, patches, patches), 0.25f, 0.75f);
    return Lerp(dark, light, patch) * (1 + grain * (Noise(u * 48, v * 48, 3, 48, 2) - 0.5f));
  };
}

// Tapering blades that lean apart. With a blossom colour, every other one bears a flower.
Painter Tuft(int blades, Color blossom = {0, 0, 0, 0}) {
  return [=](float u, float v) {
    const float up = 1 - v;
    // Pixels outside the blades keep the grass colour at alpha 0, so that filtering brings no
    // foreign colour into the edges.
    Color color = Lerp(Color{0.33f, 0.52f, 0.2f}, Color{0.66f, 0.8f, 0.34f}, up).WithAlpha(0);
    for (int i = 0; i < blades; ++i) {
      const float root = 0.2f + 0.6f * (i + 0.5f) / blades;
      const float length = 0.5f + 0.42f * Hash(i, 0, blades);
      const float lean = 0.45f * (root - 0.5f) + 0.14f * (Hash(i, 1, blades) - 0.5f);
      // Past the tip this exceeds 1, which makes the width in the next line negative and the pixel
      // clear.
      const float along = up / length;
      const float inside = 0.028f * (1 - along * along) - std::abs(u - root - lean * along * along);
      color.a = std::max(color.a, Ramp(inside, -0.008f, 0.004f));
      const float from_tip = std::hypot(u - root - lean, up - length);
      // A flower hides the blades behind it, so its colour is returned at once. With 5 blades,
      // numbers 0, 2 and 4 bear one.
      if (blossom.a > 0 && i % 2 == 0 && from_tip < 0.065f) {
        return from_tip < 0.022f ? Color{1, 0.78f, 0.2f} : blossom;
      }
    }
    return color;
  };
}

Color Boards(float u, float v) {
  const float row = v * 8;
  const float seam = Ramp(std::abs(row - std::round(row)), 0.02f, 0.14f);
  // Hash takes whole numbers, so row is cut to the board's number and a board has one tone. The
  // grain is drawn out along u, and its period of 3 divides both 3 and 48, so it tiles.
  const float tone = 0.78f + 0.16f * Hash(row, 0, 1) + 0.2f * Noise(u * 3, v * 48, 2, 3, 2);
  return Color{0.8f, 0.6f, 0.4f} * (tone * Lerp(0.55f, 1.f, seam));
}

Color Tiles(float u, float v) {
  const int row = v * 8;
  // Odd rows are shifted by half a tile. Their last half tile has column 8, which the remainder
  // below makes 0, the tone of its other half at the left edge.
  const float column = u * 8 + row % 2 * 0.5f;
  const float seam = Ramp(std::abs(column - std::round(column)), 0, 0.08f);
  const float tone = 0.85f + 0.2f * Hash(int(column) % 8, row, 4);
  return Color{0.78f, 0.36f, 0.26f} * (tone * Lerp(0.7f, 1.f, seam * Ramp(v * 8 - row, 0, 0.5f)));
}

// The zenith is in the middle, the horizon on the inscribed circle.
Color Sky(float u, float v) {
  const float x = 2 * u - 1, z = 2 * v - 1;
  const float from_zenith = std::min(std::hypot(x, z), 1.f);
  const float up = std::cos(from_zenith * kPi / 2);
  const Color blue = Lerp(ToColor(kHaze), Color{0.33f, 0.58f, 0.9f}, Ramp(up, -0.05f, 0.62f));
  // Makes clouds smaller towards the horizon, like a flat layer seen from below: the factor is
  // about 2.1 at the zenith and 11.8 at the horizon.
  const float spread = 2.6f / (up + 0.22f);
  const float density = Noise(x * spread + 40, z * spread + 40, 21, 1024, 5);
  const Color cloud =
      Lerp(Color{1, 0.99f, 0.96f}, Color{0.88f, 0.89f, 0.93f}, Ramp(density, 0.62f, 0.8f));
  return Lerp(blue, cloud, Ramp(density, 0.52f, 0.66f) * Ramp(up, 0.03f, 0.2f));
}

Color Ripples(float u, float v) {
  // Stretches the contrast around 0.5: noise of 0.4 becomes 0.28.
  const float height = 2.2f * Noise(u * 8, v * 8, 9, 8, 2) - 0.6f;
  return {height, height, height};
}

Color Glow(float u, float v) {
  // A falling ramp, 1 in the middle and 0 from the inscribed circle outwards, so the square's
  // edges don't show.
  const float strength = Ramp(std::hypot(u - 0.5f, v - 0.5f), 0.5f, 0);
  return {1, 1, 1, strength * strength};
}

Color Ribbon(float, float v) { return {1, 1, 1, Ramp(std::abs(v - 0.5f), 0.5f, 0.2f)}; }

}  // namespace

// Pictures whose alpha matters get four channels, the others three. The first failure stops the
// rest.
bool WritePictures() {
  return Paint("meadow", 128, 3, Mottled({0.38f, 0.57f, 0.22f}, {0.47f, 0.65f, 0.25f}, 5, 0.2f)) &&
         Paint("hay", 128, 3, Mottled({0.56f, 0.68f, 0.27f}, {0.68f, 0.73f, 0.33f}, 6, 0.2f)) &&
         Paint("sand", 128, 3, Mottled({0.68f, 0.6f, 0.44f}, {0.8f, 0.72f, 0.53f}, 7, 0.22f)) &&
         Paint("rock", 128, 3, Mottled({0.48f, 0.48f, 0.48f}, {0.66f, 0.63f, 0.58f}, 4, 0.2f)) &&
         Paint("water", 64, 3, Mottled({0.12f, 0.4f, 0.46f}, {0.2f, 0.52f, 0.56f}, 4, 0)) &&
         Paint("ripples", 64, 3, Ripples) && Paint("boards", 128, 3, Boards) &&
         Paint("tiles", 128, 3, Tiles) && Paint("sky", 512, 3, Sky) &&
         Paint("grass", 64, 4, Tuft(9)) && Paint("daisies", 64, 4, Tuft(5, {1, 1, 0.96f})) &&
         Paint("poppies", 64, 4, Tuft(3, {0.95f, 0.3f, 0.25f})) && Paint("glow", 32, 4, Glow) &&
         Paint("ribbon", 16, 4, Ribbon);
}

}  // namespace quorli::valley
