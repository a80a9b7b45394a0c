/*
 * Checks that a layout of controls survives being saved and loaded, as XML and as binary, and what
 * loading does with files that it can't use in full. A test typically fills a KW_Project on the
 * fixture's desktop through Add or Load, saves it to the temporary folder, loads the result and
 * compares names, types and property texts. Loading is given just a path, so the form of a file is
 * told from its content. The last test leaves files aside and moves and stacks two projects that
 * share one desktop.
 */
#include "kit/ui/layout/project.h"

#include <gmock/gmock.h>

#include "kit/base/debug_log.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/desktop.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ProjectTest : public testing::Test {
 protected:
  static std::vector<std::string> Names(const KW_Project& project) {
    std::vector<std::string> names;
    for (const auto& object : project.objects()) names.push_back(object->name());
    return names;
  }

  // Turns each property into "name=text", so that a difference between two objects is printed in a
  // readable form.
  static std::vector<std::string> Settings(const KW_Object& object) {
    std::vector<std::string> settings;
    for (const KW_Property& property : object.GetProperties()) {
      settings.push_back(property.name + "=" + property.ToText());
    }
    return settings;
  }

  KW_Object& Add(KW_Project& project, ControlType type, std::string name) {
    return project.AddObject(std::make_unique<KW_Object>(type, std::move(name)));
  }

  // Reuses one file name, so a test that loads several contents in turn replaces the file each
  // time.
  bool Load(KW_Project& project, std::string_view content) {
    return project.Load(folder_.Write("file", content));
  }

  TemporaryFolder folder_;
  // The projects are locals of the tests, so they are destroyed before this desktop, which lives
  // as long as the fixture.
  KW_Desktop desktop_;
};

TEST_F(ProjectTest, KeepsEverythingInBothForms) {
  KW_Project project(desktop_);
  for (int type = 0; type < kControlTypeCount; ++type) {
    // A number below kControlTypeCount may have no control behind it; creating one then gives null
    // and the number is passed over.
    if (!CreateControl(ControlType{type})) continue;
    KW_Object& object = Add(project, ControlType{type}, ControlTypeName(ControlType{type}));
    EXPECT_TRUE(object.SetProperty("Left", "12"));
    EXPECT_TRUE(object.SetProperty("Hint", "說明"));
    EXPECT_TRUE(object.SetProperty("Anchor", "10"));
    // Property names are case sensitive: "left" is refused although "Left" was accepted above.
    EXPECT_FALSE(object.SetProperty("left", "13"));
  }
  ASSERT_TRUE(project.SaveXml(folder_ / "xml"));
  ASSERT_TRUE(project.SaveBinary(folder_ / "binary"));

  for (const char* name : {"xml", "binary"}) {
    KW_Project again(desktop_);
    ASSERT_TRUE(again.Load(folder_ / name));
    // Stops the test on a difference, because the loop below uses the indices of one list for
    // both.
    ASSERT_EQ(Names(again), Names(project)) << name;
    for (size_t i = 0; i < project.objects().size(); ++i) {
      EXPECT_EQ(again.objects()[i]->type(), project.objects()[i]->type());
      EXPECT_EQ(Settings(*again.objects()[i]), Settings(*project.objects()[i])) << name;
    }
  }
}

TEST_F(ProjectTest, PicturesAreFoundBesideTheProject) {
  Bitmap picture;
  ASSERT_TRUE(picture.CreateFromPixels(PixelBuffer(40, 40, 4)));
  ASSERT_TRUE(picture.SaveToFile(folder_ / "plate.png"));
  KW_Project project(desktop_);
  // The bitmap is given by its bare name, which is found because plate.png lies in the same folder
  // as the project file.
  ASSERT_TRUE(Load(project,
                   "<KWProject><Objects><Object><Name>a</Name><Type>3</"
                   "Type><Property><Glyph>"
                   "<Bitmap>plate.png</Bitmap><Stretch>1</Stretch><Corner>16</Corner>"
                   "</Glyph></Property></Object></Objects>"
                   "<Desktop><Property><Glyph><Bitmap>plate.png</Bitmap></Glyph>"
                   "<Color>255 0 0</Color></Property></Desktop></KWProject>"));
  EXPECT_TRUE(desktop_.root_panel().visible());
  EXPECT_EQ(desktop_.root_panel().color().a, 0) << "The picture is all that is drawn";

  for (const char* form : {"xml", "binary"}) {
    // The root panel belongs to the desktop and not to the project, so it is blanked by hand.
    // Otherwise the state from the previous load could satisfy the checks below.
    desktop_.root_panel().glyph() = {};
    desktop_.root_panel().Hide();
    // This refers into the control of "a", so it is not used after Clear. In the second round it
    // comes from the XML file saved in the first, so the binary form starts from values that have
    // already been through XML.
    const KW_Image& glyph = project.Find<KW_BitPanel>("a")->glyph();
    ASSERT_TRUE(glyph.bitmap);
    EXPECT_EQ(glyph.bitmap->width(), 40);
    EXPECT_EQ(glyph.corner, 16);
    desktop_.root_panel().glyph() = glyph;
    ASSERT_TRUE(form[0] == 'x' ? project.SaveXml(folder_ / form)
                               : project.SaveBinary(folder_ / form));
    desktop_.root_panel().glyph() = {};
    project.Clear();
    // The glyphs of both the object and the panel are gone by now, so a corner of 16 can come from
    // the file alone. The panel was hidden when it was saved, and loading shows it all the same.
    ASSERT_TRUE(project.Load(folder_ / form));
    EXPECT_EQ(project.Find<KW_BitPanel>("a")->glyph().corner, 16) << form;
    EXPECT_EQ(desktop_.root_panel().glyph().corner, 16) << form;
    EXPECT_TRUE(desktop_.root_panel().visible());
  }
}

TEST_F(ProjectTest, SavingKeepsTheStackingOrder) {
  KW_Project project(desktop_);
  for (const char* name : {"a", "b", "c"}) Add(project, ControlType::kPanel, name);
  project.AttachToDesktop();
  // The objects stood as a, b, c from back to front. With a in front the files list b, c, a, so
  // the order of the records carries the stacking.
  project.FindObject("a")->control().BringToFront();
  for (const char* form : {"xml", "binary"}) {
    ASSERT_TRUE(form[0] == 'x' ? project.SaveXml(folder_ / form)
                               : project.SaveBinary(folder_ / form));
    KW_Project again(desktop_);
    ASSERT_TRUE(again.Load(folder_ / form));
    EXPECT_THAT(Names(again), ElementsAre("b", "c", "a")) << form;
  }
}

TEST_F(ProjectTest, WritesNoFontThatEveryLabelHas) {
  KW_Project project(desktop_);
  // A label left at its defaults still gets its TruncateType written, while the font and the empty
  // caption are left out.
  Add(project, ControlType::kLabel, "Plain");
  ASSERT_TRUE(project.SaveXml(folder_ / "xml"));
  const std::string text = folder_.Read("xml");
  EXPECT_THAT(text, HasSubstr("<TruncateType>TRUNCATE_NONE</TruncateType>"));
  EXPECT_THAT(text, Not(HasSubstr("<Font>")));
  EXPECT_THAT(text, Not(HasSubstr("<Caption>")));
}

TEST_F(ProjectTest, ReadsXmlWithWhatItKnows) {
  KW_Project project(desktop_);
  // An unknown property is skipped, and a Name among the properties doesn't rename the object. An
  // object with an unknown type, or with none, is dropped without failing the load.
  ASSERT_TRUE(Load(project,
                   "<KWProject><Objects>"
                   "<Object><Name>Title</Name><Type>10</Type><Property><Left>5</Left>"
                   "<Name>Other</Name><Unknown>1</Unknown><Caption>早安</Caption>"
                   "<Enabled>false</Enabled></Property></Object>"
                   "<Object><Name>Future</Name><Type>9999</Type></Object>"
                   "<Object><Name>Typeless</Name></Object>"
                   "</Objects></KWProject>"));
  EXPECT_THAT(Names(project), ElementsAre("Title"));
  const KW_Label* title = project.Find<KW_Label>("Title");
  ASSERT_TRUE(title);
  EXPECT_EQ(title->left(), 5);
  EXPECT_EQ(title->caption(), "早安");
  // Asking for the wrong control type gives null, and so does a name in another case.
  EXPECT_FALSE(project.Find<KW_Panel>("Title"));
  EXPECT_FALSE(project.Find("title"));

  Add(project, ControlType::kPanel, "Base");
  // Switching the project off and on brings back the state that each control had of its own: Title
  // was loaded with Enabled false and stays off, while Base was on and is on again.
  project.SetEnabled(false);
  project.SetEnabled(true);
  EXPECT_FALSE(title->enabled()) << "The layout disables it";
  EXPECT_TRUE(project.Find("Base")->enabled());
}

// Appends one object record in the old binary layout: the name with its closing zero and the type,
// both written twice, then the number of properties and the properties themselves.
void AppendRecord(std::string_view name, int type, const std::vector<KW_Property>& properties,
                  std::string* out) {
  const auto number = [out](int value) {
    // The lowest byte goes first, so 258 becomes 2, 1, 0, 0.
    for (int shift = 0; shift < 32; shift += 8) *out += static_cast<char>(value >> shift);
  };
  for (int i = 0; i < 2; ++i) {
    out->append(name) += '\0';
    number(type);
  }
  number(static_cast<int>(properties.size()));
  for (const KW_Property& property : properties) property.Write(out);
}

TEST_F(ProjectTest, OldBinaryFilesHavePlacesAsFractions) {
  // The length is given because the literal holds zeros, at the first of which the string would
  // otherwise end. It is made of 24 bytes of title with its zero, the number 1, and 2 for the two
  // records that follow.
  std::string bytes("KW Builder Project File\0\1\0\0\0\2\0\0\0", 32);
  // A type from the future, and then a panel.
  AppendRecord("Future", 99, {{"Left", 1}}, &bytes);
  AppendRecord("Panel", 2, {{"Left", 0.25f}, {"Top", 0.25f}, {"Width", 0.5f}, {"Height", 0.5f}},
               &bytes);
  KW_Project project(desktop_);
  ASSERT_TRUE(Load(project, bytes));
  EXPECT_THAT(Names(project), ElementsAre("Panel"));
  // The floats are fractions of an area of 800 by 600: 0.25 * 800 = 200, 0.25 * 600 = 150, 0.5 *
  // 800 = 400 and 0.5 * 600 = 300. The panel is read correctly only if the unknown record before
  // it is skipped to its exact end.
  EXPECT_EQ(project.Find("Panel")->bounds(), Rect::At(200, 150, 400, 300));
}

TEST_F(ProjectTest, RefusesDamagedFilesWhole) {
  KW_Project project(desktop_);
  Add(project, ControlType::kPanel, "a");
  Add(project, ControlType::kLabel, "b");
  ASSERT_TRUE(project.SaveBinary(folder_ / "binary"));
  const std::string bytes = folder_.Read("binary");

  std::string log;
  // The sink refers to the local log, so it has to be removed before the test returns. The checks
  // up to there are EXPECT and not ASSERT, so a failure can't skip the removal.
  SetDebugLogSink([&](std::string_view line) { log += line; });
  KW_Project again(desktop_);
  // Cuts the file at 0, 70, 140 bytes and so on. Each piece is shorter than the whole and has to
  // be refused, the empty one included.
  for (size_t length = 0; length < bytes.size(); length += 70) {
    EXPECT_FALSE(Load(again, bytes.substr(0, length))) << length;
  }
  std::string newer = bytes;
  // Byte 24 comes right after the title and its zero, and is the low byte of the number stored
  // there.
  newer[24] = 2;
  EXPECT_FALSE(Load(again, newer));
  EXPECT_FALSE(Load(again, "<KWProject><Objects><Object></Objects></KWProject>"));
  EXPECT_FALSE(Load(again, "<html></html>"));
  EXPECT_FALSE(again.Load(folder_ / "missing"));
  SetDebugLogSink(nullptr);
  EXPECT_THAT(log, HasSubstr("missing"));
  EXPECT_TRUE(again.objects().empty());
}

TEST_F(ProjectTest, MovesAndStacksItsControlsTogether) {
  KW_Project below(desktop_);
  KW_Project above(desktop_);
  for (KW_Project* project : {&below, &above}) {
    for (const char* name : {"a", "b"}) Add(*project, ControlType::kPanel, name);
    project->AttachToDesktop();
  }
  KW_Control* const a = below.Find("a");
  KW_Control* const b = below.Find("b");
  KW_Control* const c = above.Find("a");
  KW_Control* const d = above.Find("b");
  // The desktop lists its controls from front to back, so the project attached last comes first,
  // and within it b comes before a.
  EXPECT_THAT(desktop_.controls(), ElementsAre(d, c, b, a));
  // A project is restacked as a block: its controls pass those of the other one and keep their
  // order among themselves.
  below.BringToFront();
  EXPECT_THAT(desktop_.controls(), ElementsAre(b, a, d, c));
  below.SendToBack();
  EXPECT_THAT(desktop_.controls(), ElementsAre(d, c, b, a));

  below.SetPosition(10, 20);
  // Rebasing changes what the project takes as its position and leaves the controls at 10, 20, so
  // moving by 1 takes them to 11, 21.
  below.RebasePosition(0, 0);
  below.MoveBy(1, 1);
  EXPECT_EQ(a->left(), 11);
  EXPECT_EQ(b->top(), 21);

  // Clearing takes the controls off the desktop, so c and d must not be used from here on.
  above.Clear();
  EXPECT_THAT(desktop_.controls(), ElementsAre(b, a));
}

}  // namespace
}  // namespace quorli
