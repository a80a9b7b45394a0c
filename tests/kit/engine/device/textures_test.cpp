/*
 * Tests how textures get from files into device memory: decoding PVR files, finding and sharing
 * images through the texture cache, converting height maps and uploading levels. Expected values
 * are worked out by hand from tiny images and compared with single texels, which TexelOf() reads
 * back from level 0. TextureTest gives its tests a temporary folder with two small grey ramps and
 * a cache that searches it. The last test covers the list of resources that are invalidated and
 * restored together.
 */
#include <gmock/gmock.h>

#include <thread>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/pvrtc.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/device/texture_file.h"
#include "kit/graphics/image_file.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;

std::vector<uint8_t> TexelOf(DxTexture& texture, int x, int y) {
  // The stored format counts here, not the one asked for: a PVRTC texture is read back as four
  // bytes a pixel, while its own 4 bits would give a size of 0.
  const int size = FormatBitsPerPixel(texture.stored_format()) / 8;
  const auto [bytes, pitch] = texture.Lock(0, LockMode::kReadOnly);
  const auto texel = bytes.subspan(y * pitch + x * size, size);
  return {texel.begin(), texel.end()};
}

std::string Words(const std::vector<uint32_t>& words) {
  return {reinterpret_cast<const char*>(words.data()), words.size() * 4};
}

// A block's first colour is opaque red and its second opaque blue.
constexpr uint32_t kRedToBlue = 0x801F'FC00;

// 8 x 8 pixels of 4 bits in two levels. The second block, in Morton order, is the lower left.
std::string SmallPvr() {
  // The header is 13 words, the 52 bytes its first word states. The first level takes 8 x 8 x 4
  // bits = 32 bytes, or four blocks of a selector word and a colour word; the zeros are the second
  // level's 32 bytes, which makes 64 in all.
  return Words({52, 8, 8, 2, 25, 64, 4, 0, 0, 0, 1, 0x21525650, 1}) +
         Words({0b11'10'01'00, kRedToBlue, 0b11'10'01'00, kRedToBlue | 1, 0, kRedToBlue, 0,
                kRedToBlue}) +
         std::string(32, '\0');
}

TEST(PvrTest, DecodesTheLargestLevel) {
  const TemporaryFolder folder;
  const auto texture = CreateTextureFromImageFile(folder.Write("a.pvr", SmallPvr()));
  ASSERT_TRUE(texture);
  EXPECT_EQ(texture->format(), TextureFormat::kPvrtc4Rgba);
  EXPECT_THAT(TexelOf(*texture, 0, 0), ElementsAre(255, 0, 0, 255));
  // Selectors are read from the lowest bits up, so this pixel has 01, three eighths of the way to
  // blue: 255 * 5 / 8 = 159 and 255 * 3 / 8 = 95.
  EXPECT_THAT(TexelOf(*texture, 1, 0), ElementsAre(159, 0, 95, 255));
  EXPECT_THAT(TexelOf(*texture, 3, 0), ElementsAre(0, 0, 255, 255));
  // Row 4 begins the second block, whose lowest colour bit is set. There 01 means halfway, and 10
  // means halfway but transparent.
  EXPECT_THAT(TexelOf(*texture, 1, 4), ElementsAre(127, 0, 127, 255));
  EXPECT_THAT(TexelOf(*texture, 2, 4), ElementsAre(127, 0, 127, 0));
}

TEST(PvrTest, TwoBitBlocksPickAColourOrAverageTheirNeighbours) {
  const std::string data =
      Words({0b10, kRedToBlue, 0, kRedToBlue, 0b1100, kRedToBlue | 1, 0, kRedToBlue});
  // 16 x 8 pixels of 2 bits make four blocks of 8 x 4. In Morton order the third is the upper
  // right, so x = 8 starts the block with the set mode bit.
  const auto pixels = DecodePvrtc({reinterpret_cast<const uint8_t*>(data.data()), 32}, 16, 8, 2);
  const auto blue = [&](int x) { return pixels.at(4 * x + 2); };
  // Pixel 9 has no selector of its own. One of its four neighbours, pixel 10, is blue and the
  // others are red: 255 / 4 = 63.
  EXPECT_THAT((std::array{blue(0), blue(1), blue(9), blue(10)}), ElementsAre(0, 255, 63, 255));
}

TEST(PvrTest, RefusesDamagedFiles) {
  const std::string good = SmallPvr();
  ASSERT_TRUE(ReadPvrImage(good));
  EXPECT_FALSE(ReadPvrImage(good.substr(0, good.size() - 1)));
  // Each case damages one word of a fresh copy, so a refusal can only come from that word.
  for (const auto& [offset, word] :
       {std::pair(0, 0x03525650u), {4, 0}, {8, 1u << 31}, {12, ~0u}, {16, 26}, {44, 0}}) {
    EXPECT_FALSE(ReadPvrImage(std::string(good).replace(offset, 4, Words({word})))) << offset;
  }
}

class TextureTest : public testing::Test {
 protected:
  TextureTest() {
    cache_.SetBaseFolder(folder_.path());
    // Nothing is ever put in the first folder, so a search has to go on to the second.
    cache_.SetFolderText("$/none;$/tex");
    // Grey: 0, 40, 100 from left to right, and 20 more in the top row.
    PixelBuffer ramp(3, 3, 3);
    // The buffer's rows run from the bottom up: i / 18 is 1 only in the last three pixels, the top
    // row. For i = 21 the column is 1 and the value 40 + 20 = 60.
    for (size_t i = 0; i < 27; ++i) ramp.bytes[i] = std::array{0, 40, 100}[i / 3 % 3] + i / 18 * 20;
    folder_.Write("tex/fish/body.png", "");
    SaveImageFile(folder_ / "tex/fish/body.png", ramp);
    SaveImageFile(folder_ / "tex/Stone.png", ramp);
  }

  const TemporaryFolder folder_;
  TextureCache cache_;
};

TEST_F(TextureTest, IsFoundInTheSearchFoldersAndSharedByBaseName) {
  RefPtr<DcTexture> texture = LoadTexture("Fish/Body.JPG");
  ASSERT_TRUE(texture);
  EXPECT_THAT(TexelOf(*texture->device_texture(), 1, 0), ElementsAre(60, 60, 60)) << "top first";
  // Once loaded, the base name alone decides: neither the folder nor the extension need match.
  EXPECT_EQ(LoadTexture("other/body.png"), texture);
  EXPECT_FALSE(LoadTexture("fish/tail"));
  EXPECT_TRUE(LoadTexture("Stone.png"));
  // The cache's own reference does not count as use. The body survives this purge because the test
  // holds it, and goes in the next.
  cache_.PurgeUnused();
  EXPECT_TRUE(cache_.Find("BODY"));
  texture = nullptr;
  cache_.PurgeUnused();
  EXPECT_FALSE(cache_.Find("body"));
}

TEST_F(TextureTest, AThreadUsesTheCreatorsFoldersUntilItSetsItsOwn) {
  std::thread([&] {
    EXPECT_THAT(cache_.GetFolders(), ElementsAre("$/none/", "$/tex/"));
    cache_.SetFolderText("x;;maps;");
    EXPECT_FALSE(cache_.AddFolder("maps\\"));
    // An empty entry in the middle is kept, the one after the last semicolon is not. "maps\" was
    // refused because it equals "maps/" once its slash is turned.
    EXPECT_THAT(cache_.GetFolders(), ElementsAre("x/", "", "maps/"));
  }).join();
  EXPECT_EQ(cache_.GetFolderText(), "$/none;$/tex");
}

TEST_F(TextureTest, ConvertsHeightsOnce) {
  const std::pair<HeightMapKind, std::vector<uint8_t>> cases[] = {
      {HeightMapKind::kBump, {256 - 50, 10, 0, 0}},
      {HeightMapKind::kBumpWithLuminance, {256 - 50, 10, 25, 0}},
      {HeightMapKind::kNormal, {245, 137, 81, 0}},
      {HeightMapKind::kNormalWithAlpha, {245, 137, 81, 40}},
  };
  DcTexture texture;
  for (const auto& [kind, center] : cases) {
    ASSERT_TRUE(texture.Load("fish/body"));
    ASSERT_TRUE(texture.ConvertHeightMapFormat(kind));
    EXPECT_EQ(TexelOf(*texture.device_texture(), 1, 1), center);
    EXPECT_FALSE(texture.ConvertToAlphaMap());
  }
  ASSERT_TRUE(texture.Load("fish/body") && texture.ConvertToAlphaMap());
  InvalidateDeviceObjects();
  RestoreDeviceObjects();
  EXPECT_TRUE(texture.HasAlpha());
  EXPECT_EQ(texture.name(), "body");
  // One byte a texel shows that it came back as an alpha map: 100 + 20 for the right end of the
  // top row.
  EXPECT_THAT(TexelOf(*texture.device_texture(), 2, 0), ElementsAre(120));
}

TEST(DxTextureTest, UploadsAreCheckedConvertedAndScaled) {
  const RefPtr<DxTexture> texture = GetDxDevice().CreateTexture();
  EXPECT_FALSE(texture->Create(1, 1, 1, static_cast<TextureFormat>(5)));
  ASSERT_TRUE(texture->Create(1, 1, 0, TextureFormat::kRgba));
  const uint8_t pixels[] = {200, 0, 0, 0, 100, 0};
  EXPECT_FALSE(texture->UploadLevel(1, 2, 1, TextureFormat::kRgb, 6, pixels));
  // Two rows of 6 bytes need 12, and only 6 are given.
  EXPECT_FALSE(texture->UploadLevel(0, 2, 2, TextureFormat::kRgb, 6, pixels));
  ASSERT_TRUE(texture->UploadLevel(0, 2, 1, TextureFormat::kRgb, 6, pixels));
  // The two pixels are averaged into one, (200 + 0) / 2 and (0 + 100) / 2, and RGB gains an opaque
  // alpha.
  EXPECT_THAT(TexelOf(*texture, 0, 0), ElementsAre(100, 50, 0, 255));
}

TEST(RestoreListTest, SurvivesAResourceThatDropsAnother) {
  struct Holder : DxResource {
    // This drops the last reference to an object that is itself in the restore list, while the
    // list is being walked.
    void Invalidate() override { held = nullptr; }
    RefPtr<DxResource> held = MakeRef<DxResource>();
  } holder;
  EXPECT_TRUE(holder.SetRestorable(true));
  EXPECT_FALSE(holder.SetRestorable(true));
  holder.held->SetRestorable(true);
  InvalidateDeviceObjects();
  RestoreDeviceObjects();
  EXPECT_FALSE(holder.held);
}

}  // namespace
}  // namespace quorli
