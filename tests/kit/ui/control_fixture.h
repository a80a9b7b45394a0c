/*
 * Gives control tests a desktop, a project that creates controls from property texts, and a font
 * whose sizes can be worked out by hand. Add makes a control and puts it on the desktop, the mouse
 * helpers send input straight to the desktop, and Frame renders it into the window of the drawing
 * fixture. The clock starts at 0 and moves when a test sets it.
 */
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kit/base/clock.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"
#include "tests/kit/graphics/drawing_fixture.h"

namespace quorli {

// Every character is a white block, as wide and high as the size says. Keeps the texts that it was
// asked for.
class CharacterFont : public ShapeFont {
 public:
  Size TextExtent(std::string_view text, const TextStyle& style) override {
    measured.emplace_back(text);
    return {static_cast<int>(CountChars(text)) * style.size, style.size};
  }
  // The blocks are white and get their color while drawing, so a change of color needs no new
  // painting.
  bool UsesBakedColors(std::string_view text, const TextStyle& style) override { return false; }
  std::optional<PixelBuffer> Render(std::string_view text, const TextStyle& style) override {
    painted.emplace_back(text);
    PixelBuffer pixels(static_cast<int>(CountChars(text)) * style.size, style.size, 4);
    for (int y = 0; y < pixels.height; ++y) {
      std::fill(pixels.Row(y), pixels.Row(y) + pixels.width * 4, 0xFF);
    }
    return pixels;
  }

  // Empties the list, so the next call returns what was painted since. The device reuses painted
  // texts, so one that was drawn before in the same style doesn't turn up again.
  std::vector<std::string> TakePainted() { return std::exchange(painted, {}); }

  std::vector<std::string> measured;
  std::vector<std::string> painted;
};

constexpr std::string_view kFont10 = "Font= 10 ffffffff ff000000 0";

// A small window with a desktop, the block font, and a clock that stands still.
class ControlTest : public DrawingTest {
 protected:
  ControlTest() : DrawingTest(120, 60), project_(desktop_) {
    auto font = std::make_unique<CharacterFont>();
    font_ = font.get();
    device_.SetShapeFont(std::move(font));
    SetClockForTest(0);
  }
  ~ControlTest() override { ReleaseClockForTest(); }

  // Properties are given as "Name=text".
  template <typename T>
  T& Add(ControlType type, const char* name, Rect place,
         std::initializer_list<std::string_view> properties = {}) {
    // The control is looked up by its name afterwards, so the name must be free in the project and
    // T must fit the type.
    project_.AddObject(std::make_unique<KW_Object>(type, name));
    for (const std::string_view property : properties) Set(name, property);
    T& control = *project_.Find<T>(name);
    control.SetBounds(place);
    desktop_.AddControl(control);
    return control;
  }
  void Set(std::string_view name, std::string_view property) {
    // Splits at the first equals sign, so the text behind it may hold more of them. The object
    // must exist already.
    const size_t equals = property.find('=');
    EXPECT_TRUE(project_.FindObject(name)->SetProperty(property.substr(0, equals),
                                                       property.substr(equals + 1)))
        << property;
  }

  // Pixels from the top left.
  static void Fill(Bitmap& bitmap, int width, const std::vector<PackedColor>& colors) {
    PixelBuffer pixels(width, static_cast<int>(colors.size()) / width, 4);
    for (int y = 0; y < pixels.height; ++y) {
      // Rows of a PixelBuffer count from the bottom. With a width of 2 and four colors there are
      // two rows, and the first two colors go to Row(1).
      std::copy_n(reinterpret_cast<const uint8_t*>(&colors[y * width]), width * 4,
                  pixels.Row(pixels.height - 1 - y));
    }
    EXPECT_TRUE(bitmap.CreateFromPixels(std::move(pixels)));
  }

  // Tells whether it differs from the last one.
  bool Frame() {
    return Draw([this] { desktop_.Render(); });
  }

  void Press(int x, int y) { desktop_.MouseDown(MouseButton::kLeft, x, y); }
  void Release(int x, int y) { desktop_.MouseUp(MouseButton::kLeft, x, y); }
  void Click(int x, int y) {
    Press(x, y);
    Release(x, y);
  }

  // Stands before the project, which is constructed with it and so has to be destroyed first.
  KW_Desktop desktop_;
  KW_Project project_;
  CharacterFont* font_;
};

}  // namespace quorli
