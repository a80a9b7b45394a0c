/*
 * Checks the window that drawing tests rely on: that textures made on another thread are visible
 * in its context, and that pixels read back come from the bottom up.
 */
#include "tests/support/offscreen_window.h"

#include <GLES2/gl2.h>
#include <gtest/gtest.h>

#include <thread>

namespace quorli {
namespace {

TEST(OffscreenWindow, WorkersShareItsTextures) {
  OffscreenWindow window(40, 30);
  GLuint texture = 0;
  std::thread worker([&texture, make_current = window.CreateSharedContext()] {
    ASSERT_TRUE(make_current());
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    // Finishes the worker's commands before the other context looks at the texture.
    glFinish();
  });
  worker.join();
  EXPECT_TRUE(glIsTexture(texture));
}

TEST(OffscreenWindow, ReadsBackWhatWasDrawn) {
  OffscreenWindow window(40, 30);
  glClearColor(1, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  glEnable(GL_SCISSOR_TEST);
  // Limits the second clear to the bottom left pixel.
  glScissor(0, 0, 1, 1);
  glClearColor(0, 1, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);

  const PixelBuffer pixels = window.ReadPixels();
  ASSERT_EQ(pixels.width, 40);
  ASSERT_EQ(pixels.height, 30);
  EXPECT_EQ(pixels.Row(0)[1], 255) << "the bottom left corner is green";
  EXPECT_EQ(pixels.Row(0)[4], 255) << "the rest is red";
}

}  // namespace
}  // namespace quorli
