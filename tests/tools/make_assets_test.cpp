/*
 * Runs the built make_assets program on small asset folders and checks its exit code, its messages
 * and the files it leaves. Each test writes its input under "assets" in a temporary folder, calls
 * MakeAssets, and reads the result from "output" beside it. The first test goes the whole way and
 * loads the made project with the program's own classes; the others check that unchanged pictures
 * are left alone and that a mistake is named with its file and line.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdlib>

#include "kit/base/files/file_system.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Fonts and styles have names of their own, so "title" is both here: the style is a Label whose
// Font is the font title, 28 high, with ":center" added as its alignment. Later tests change this
// text or put another in its place, so their expectations depend on it.
constexpr char kStyle[] = R"([colors]
ink = #1f2b38
soft = #dceef680
[fonts]
title = 28/bold/ink
small = 17/regular/ink/soft
[metrics]
margin = 32
r_card = 16
[styles]
BitPanel = BitPanel Color=ink BevelStyle=BEVEL_NONE
Label = Label Font=small TruncateType=TRUNCATE_ELLIPSIS
title = Label Font=title:center
[pictures]
dot_small = 10 12 dot:ink:4
)";

constexpr char kPicture[] =
    R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 12"><path d="M0 0h24v12z"/></svg>)";

struct Result {
  int exit_code;
  std::string errors;
};

// Runs the tool through the shell, which sends its error output to a file. That file is written
// anew in each run, so the errors are those of the last one.
Result MakeAssets(const TemporaryFolder& folder) {
  const std::string command = BuiltFile("make_assets") + " " + (folder / "assets") + " " +
                              (folder / "output") + " 2>" + (folder / "errors");
  const int status = std::system(command.c_str());
  return {WEXITSTATUS(status), folder.Read("errors")};
}

TEST(MakeAssetsTest, ALayoutBecomesAProjectThatTheProgramLoads) {
  const TemporaryFolder folder;
  folder.Write("assets/look.style", kStyle);
  folder.Write("assets/img/icons/up.svg", kPicture);
  folder.Write("assets/img/Wave.svg", kPicture);
  folder.Write("assets/texts/string.txt", "texts");
  folder.Write("assets/fx/fx.xml",
               "<Template><Objects><Dummy><Name>a</Name></Dummy></Objects></Template>");
  folder.Write("assets/screens/signinui.layout", R"(
# type   name       x      y   w   h
BitPanel BasePanel  0      0 750 600  anchor=fill glyph=plate:soft:r_card:ink
Label    Title     margin 16 600  56  anchor=top,stretch style=title caption="早安，\n\"Quorli\"" visible=false
BitPanel Picture   10     20  40  30  color=soft glyph=icon:up:ink:20+pic:Wave
)");
  const Result result = MakeAssets(folder);
  ASSERT_EQ(result.exit_code, 0) << result.errors;
  // Screens and texts lose their source folder, and names become lower case: Wave.svg is listed as
  // wave.png. The icon up.svg isn't listed by itself, only as a part of the picture that was put
  // together for the 40x30 panel. The plate has no size in its name, because it is stretched.
  EXPECT_EQ(folder.Read("output/files.txt"),
            "assets/fx/fx.xml\n"
            "assets/signinui.xml\n"
            "assets/string.txt\n"
            "assets/img/dot_small.png\n"
            "assets/img/icon_up_ink_20-pic_wave-40x30.png\n"
            "assets/img/plate_soft_r_card_ink.png\n"
            "assets/img/wave.png\n");

  KW_Desktop desktop;
  KW_Project project(desktop);
  ASSERT_TRUE(project.Load(folder / "output/assets/signinui.xml"));
  ASSERT_EQ(project.objects().size(), 3u);

  const auto* const base = project.Find<KW_BitPanel>("BasePanel");
  ASSERT_TRUE(base);
  EXPECT_EQ(base->bounds(), Rect::At(0, 0, 750, 600));
  EXPECT_EQ(base->vertical_anchor(), AnchorEdge::kBoth);
  EXPECT_EQ(base->horizontal_anchor(), AnchorEdge::kBoth);
  // The layout gives this panel no colour, so it has ink from the BitPanel style. Packed, the
  // bytes run alpha, blue, green, red: #1f2b38 becomes FF 38 2B 1F.
  EXPECT_EQ(PackColor(base->color()), 0xFF382B1Fu);
  EXPECT_TRUE(base->glyph().stretch);
  // From the measure r_card, which the glyph names in place of a number.
  EXPECT_EQ(base->glyph().corner, 16);
  ASSERT_TRUE(base->glyph().bitmap);
  // 34 is 2 * 16 + 2, two corners and a little between them, however large the panel is.
  EXPECT_EQ(base->glyph().bitmap->size(), (Size{34, 34}));

  const auto* const title = project.Find<KW_Label>("Title");
  ASSERT_TRUE(title);
  // In the layout the line break and the quotes are written with backslashes; the loaded caption
  // must have the real characters.
  EXPECT_EQ(title->caption(), "早安，\n\"Quorli\"");
  // The measure margin, written where a number could stand.
  EXPECT_EQ(title->left(), 32);
  EXPECT_EQ(title->vertical_anchor(), AnchorEdge::kNear);
  EXPECT_EQ(title->font().size, 28);
  EXPECT_EQ(title->font().align, HorizontalAlign::kCenter);
  EXPECT_FALSE(title->visible());

  const auto* const picture = project.Find<KW_BitPanel>("Picture");
  ASSERT_TRUE(picture && picture->glyph().bitmap);
  // soft is #dceef680, whose last two digits are the alpha, so it comes first here: 80 F6 EE DC.
  EXPECT_EQ(PackColor(picture->color()), 0x80F6EEDCu);
  // The size of the panel, not the 20 that the icon is given within it.
  EXPECT_EQ(picture->glyph().bitmap->size(), (Size{40, 30}));
  EXPECT_EQ(picture->glyph().corner, 0);
  BitmapCache::Get().Purge();
}

TEST(MakeAssetsTest, DrawsOnlyPicturesThatHaveChanged) {
  const TemporaryFolder folder;
  folder.Write("assets/look.style", kStyle);
  folder.Write("assets/img/wave.svg", kPicture);
  ASSERT_EQ(MakeAssets(folder).exit_code, 0);
  const auto time_of = [&](const char* picture) {
    return std::filesystem::last_write_time(folder / picture);
  };
  const auto wave_time = time_of("output/assets/img/wave.png");
  const auto dot_time = time_of("output/assets/img/dot_small.png");

  std::string style = kStyle;
  // Gives ink another value of the same seven characters. dot_small is drawn in ink and must be
  // made again, while wave.svg uses no colour of the style and must keep its time.
  style.replace(style.find("#1f2b38"), 7, "#ff0000");
  folder.Write("assets/look.style", style);
  ASSERT_EQ(MakeAssets(folder).exit_code, 0);
  EXPECT_EQ(time_of("output/assets/img/wave.png"), wave_time);
  EXPECT_NE(time_of("output/assets/img/dot_small.png"), dot_time);
}

TEST(MakeAssetsTest, NamesTheLineOfEverySlip) {
  const struct {
    const char* file;
    const char* text;
    const char* error;
  } kCases[] = {
      {"look.style", "[colours]\n", ":1: error: [colours] is no section"},
      {"look.style", "[colors]\nink #1f2b38\n", ":2: error: a line is"},
      {"look.style", "[colors]\nink = #1f2b3\n", ":2: error: \"#1f2b3\" is no colour"},
      {"look.style", "[metrics]\ngap = 8\ngap = 8\n", ":3: error: gap is already in line 2"},
      {"look.style", "[metrics]\ngap = 8px\n", ":2: error: \"8px\" is no number"},
      {"look.style", "[fonts]\nbody = 21/regular/ink\n", ":2: error: there is no colour \"ink\""},
      {"look.style", "[fonts]\nbody = 21/thin/ink\n", ":2: error: \"21/thin/ink\" is no font"},
      {"look.style", "[styles]\nx = Labell\n", ":2: error: there is no control type \"Labell\""},
      {"look.style", "[styles]\nx = Label Fnt=1\n", ":2: error: Label has no property Fnt"},

      {"a.layout", "Lable A 0 0 1 1\n", ":1: error: there is no control type \"Lable\""},
      {"a.layout", "\nLabel A 0 0 1\n", ":2: error: a control is"},
      {"a.layout", "Label A 0 0 1 gap\n", ":1: error: \"gap\" is neither a number nor a measure"},
      {"a.layout", "Label A 0 0 1 1 colour=ink\n", ":1: error: Label has no property colour"},
      {"a.layout", "Label A 0 0 1 1 big\n", ":1: error: \"big\" is no setting"},
      {"a.layout", "Label A 0 0 1 1 caption=\"a\n", ":1: error: a quote is missing"},
      {"a.layout", "Label A 0 0 1 1 style=none\n", ":1: error: there is no style \"none\""},
      {"a.layout", "BitPanel A 0 0 1 1 style=title\n", ":1: error: the style title is for a Label"},
      {"a.layout", "Label A 0 0 1 1 font=big\n", ":1: error: there is no font \"big\""},
      {"a.layout", "Label A 0 0 1 1 font=title:up\n", ":1: error: \"up\" is no alignment"},
      {"a.layout", "BitPanel A 0 0 1 1 color=red\n", ":1: error: there is no colour \"red\""},
      {"a.layout", "BitPanel A 0 0 1 1 glyph=pic:b\n", ":1: error: there is no picture"},
      {"a.layout", "BitPanel A 0 0 1 1 glyph=plate:ink\n", ":1: error: \"plate:ink\" is no part"},
      {"a.layout", "BitPanel A 0 0 1 1 anchor=stretch glyph=dot:ink:4\n", ":1: error: only plates"},
      {"a.layout", "Label A 0 0 1 1 visible=no\n", ":1: error: visible must be true or false"},
      {"a.layout", "Label A 0 0 1 1 anchor=up\n", ":1: error: anchor must be edges"},
      {"a.layout", "Label A 0 0 1 1 truncatetype=x\n", ":1: error: truncatetype must be one of"},
      {"a.layout", "Label A 0 0 1 1\nLabel A 0 0 1 1\n", ":2: error: A is already in line 1"},
      {"a.layout", "Label A 8 0 9 9\nBitPanel BasePanel 0 0 16 16\n",
       ":1: error: A reaches out of BasePanel"},
      {"texts/a.txt", "1\timg/wave.png\n2\timg/sea.png\n",
       ":2: error: there is no picture img/sea.png"},
      {"img/zoo/WAVE.png", "", ":1: error: there is a picture wave.png in "},
  };
  // A new folder for each case, with a good style and picture to begin with, so that the case's
  // own file is the only thing wrong. A case for look.style writes over the good one.
  for (const auto& [file, text, error] : kCases) {
    const TemporaryFolder folder;
    folder.Write("assets/look.style", kStyle);
    folder.Write("assets/img/wave.svg", kPicture);
    folder.Write("assets/" + std::string(file), text);
    const Result result = MakeAssets(folder);
    EXPECT_EQ(result.exit_code, 1) << text;
    EXPECT_NE(result.errors.find(file + std::string(error)), std::string::npos)
        << text << result.errors;
    // One line break means one message: a single slip must not bring further errors after it.
    EXPECT_EQ(std::ranges::count(result.errors, '\n'), 1) << result.errors;
  }
}

}  // namespace
}  // namespace quorli
