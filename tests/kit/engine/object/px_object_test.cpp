/*
 * Tests what scene objects share: groups and parents, visibility, drawing order, type names and
 * saving, and then the template libraries that build objects by name. Most tests make objects from
 * small XML texts and read their world places back. A parent's new position reaches its children
 * with the next Update. The template tests work with a cache that outlives them, so a changed
 * limit has to be restored.
 */
#include "kit/engine/effects/emit_modifiers.h"
#include "kit/engine/effects/px_halo.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/object/px_object_list.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

using PxObjectTest = SceneFixture;

// These elements have no root, so they can be set into any object's text. The unknown type is
// skipped and takes no index: the child is 0 and the hidden sprite is 1.
constexpr char kFamily[] = R"(<Name>parent</Name><Position>10 0 0</Position><Scale>2</Scale>
    <Child><Objects>
      <Dummy><Name>child</Name><Position>1 2 3</Position></Dummy>
      <Unknown><Name>skipped</Name></Unknown>
      <Sprite><Name>hidden</Name><Show>0</Show></Sprite>
    </Objects></Child>)";

// The parent must already have a child group, since the pointer is not checked.
PxObject& ChildOf(const PxObject& parent, int index) {
  return *parent.child_group()->GetChildAt(index);
}

// The parent's scale applies to the child's offset too: 10 + 2 * 1 = 12, 2 * 2 = 4 and 2 * 3 = 6.
// The copy has children of its own, which follow it to y = 100 + 4 while the first child stays
// where it was.
TEST_F(PxObjectTest, ChildrenMoveWithTheirParentAndWithItsCopy) {
  const auto parent = Make<PxDummy>(kFamily);
  ASSERT_EQ(parent->child_group()->members().size(), 2u);
  EXPECT_THAT(PlaceOf(ChildOf(*parent, 0)), IsAt(12, 4, 6));

  const auto copy = ObjectAs<PxDummy>(parent->Clone());
  copy->SetPosition({0, 100, 0});
  copy->Update(0);
  EXPECT_EQ(ChildOf(*copy, 0).GetParent(), copy.get());
  EXPECT_THAT(PlaceOf(ChildOf(*copy, 0)), IsAt(2, 104, 6));
  EXPECT_THAT(PlaceOf(ChildOf(*parent, 0)), IsAt(12, 4, 6));
}

// The world place (12, 4, 6) is kept by working out a new local one: the new parent stands at z =
// 6, so 6 - 6 = 0. Joining takes the child out of its old group, and joining the same group again
// is refused.
TEST_F(PxObjectTest, AMemberThatChangesGroupsKeepsItsPlaceAndHasOneOwner) {
  const auto parent = Make<PxDummy>(kFamily);
  const auto other = Make<PxDummy>("<Position>0 0 6</Position>");
  const WeakRef<PxObject> child = &ChildOf(*parent, 0);
  EXPECT_TRUE(other->GetChildGroup().AddChild(RefPtr(child.get())));
  EXPECT_FALSE(other->GetChildGroup().AddChild(RefPtr(child.get())));
  EXPECT_EQ(parent->child_group()->FindChildByName("child"), nullptr);
  EXPECT_THAT(PlaceOf(*child.get()), IsAt(12, 4, 6));
  EXPECT_THAT(child->local_matrix().translation(), IsAt(12, 4, 0));
  // The weak reference doesn't keep the child alive. It empties here because the new group was the
  // only owner left.
  other->GetChildGroup().RemoveAllChildren();
  EXPECT_FALSE(child);
}

// The parent has been given x = 50 but not updated yet. If the newcomer's local place were worked
// out from the old matrix at x = 10, the update would push it 40 too far, from 7 to 47.
TEST_F(PxObjectTest, WhatJoinsAParentThatHasJustMovedKeepsItsPlace) {
  const auto parent = Make<PxDummy>(kFamily);
  parent->SetPosition({50, 0, 0});
  for (const RefPtr<PxObject>& newcomer :
       {RefPtr<PxObject>(Make<PxDummy>("<Position>7 8 9</Position>")),
        RefPtr<PxObject>(Make<PxLight>("<Type>1</Type><Position>7 8 9</Position>"))}) {
    parent->GetChildGroup().AddChild(newcomer);
    parent->Update(0);
    EXPECT_THAT(PlaceOf(*newcomer), IsAt(7, 8, 9)) << newcomer->GetTypeName();
  }
  EXPECT_THAT(PlaceOf(ChildOf(*parent, 0)), IsAt(52, 4, 6));
}

// Hiding reaches down through the parent to its children, but each keeps its own state. The sprite
// was loaded with Show 0, so showing the group must not reveal it.
TEST_F(PxObjectTest, ShowingAGroupBringsBackOnlyWhatWasShown) {
  const auto group = MakeRef<PxObjectList>();
  const auto parent = Make<PxDummy>(kFamily);
  group->AddChild(parent);
  group->Show(false);
  EXPECT_FALSE(parent->child_group()->IsVisible());
  group->Show(true);
  EXPECT_TRUE(parent->child_group()->IsVisible());
  EXPECT_TRUE(ChildOf(*parent, 0).IsVisible());
  EXPECT_FALSE(ChildOf(*parent, 1).IsVisible());
}

TEST_F(PxObjectTest, AGroupPassesPropertiesOnOnlyWithInheritPublish) {
  const auto group = Make<PxObjectList>("<Objects><Sprite><Name>plain</Name></Sprite></Objects>");
  const auto sprite = ObjectAs<PxSprite>(group->members()[0]);
  group->SetProperty("Opacity", "0.5");
  EXPECT_EQ(sprite->quad.opacity, 1);
  // The same call is made again, so the flag alone accounts for the change. The value set before
  // was not kept back for the sprite.
  group->inherit_publish = true;
  group->SetProperty("Opacity", "0.5");
  EXPECT_EQ(sprite->quad.opacity, 0.5f);
}

// A negative depth makes it opaque.
class Card : public PxDummy {
 public:
  // The cards write into a string of the test's, so that string must outlive them.
  Card(char letter, float depth, std::string& drawn)
      : letter_(letter), depth_(depth), drawn_(drawn) {}
  bool IsTransparent() const override { return depth_ >= 0; }
  float GetSortDepth() const override { return depth_; }
  void Render() override { drawn_ += letter_; }

 private:
  char letter_;
  float depth_;
  std::string& drawn_;
};

// The opaque b and e come first, in the order they were added. Then c at depth 7 is drawn before a
// and d at 3, and equal depths keep their order. The sixth card would lead the transparent ones at
// depth 9, but it is hidden.
TEST_F(PxObjectTest, OpaqueMembersAreDrawnFirstAndTheOthersFromBackToFront) {
  std::string drawn;
  const auto group = MakeRef<PxObjectList>();
  char letter = 'a';
  for (const float depth : {3, -1, 7, 3, -1, 9})
    group->AddChild(MakeRef<Card>(letter++, depth, drawn));
  group->GetChildAt(5)->Show(false);
  group->Render();
  // The string is emptied as it is read, so the second drawing starts afresh. Without sorting, the
  // order of adding holds even between opaque and transparent members.
  EXPECT_EQ(std::exchange(drawn, {}), "becad");
  group->no_alpha_sort = true;
  group->Render();
  EXPECT_EQ(drawn, "abcde");
}

// A halo counts as a dummy and an attractor as an emit modifier, but not the other way round or
// across. Attractors can be read from files though CreateObjectByType refuses them, and type names
// must have the right case.
TEST_F(PxObjectTest, KinshipIsKnownThroughPrototypesOnly) {
  EXPECT_TRUE(MakeRef<PxHalo>()->IsKindOf(PxDummy::kClassId));
  EXPECT_FALSE(MakeRef<PxSprite>()->IsKindOf(PxHalo::kClassId));
  EXPECT_TRUE(MakeRef<PxAttractor>()->IsKindOf(PxEmitModifier::kClassId));
  EXPECT_FALSE(MakeRef<PxAttractor>()->IsKindOf(PxDummy::kClassId));
  EXPECT_FALSE(CreateObjectByType("Attractor"));
  EXPECT_TRUE(CreateLoadableObject("Attractor"));
  EXPECT_FALSE(CreateObjectByType("group"));
}

// The elements are given in another order than the one they are saved in. Show and Scale are
// written although the source leaves them out. Both sides go through WriteXml so that layout makes
// no difference.
TEST_F(PxObjectTest, AFileHasItsElementsInOrder) {
  const auto dummy = Make<PxDummy>(
      "<Position>1 2 3</Position><Rotation>0 1 0 0</Rotation><ShowTime>5</ShowTime><Name>n</Name>");
  ASSERT_TRUE(dummy->SaveToText("dummy.xml", /*binary=*/false));
  EXPECT_EQ(Xml(folder_.Read("dummy.xml")).WriteXml(),
            Xml(R"(<Dummy><Name>n</Name><ShowTime>0</ShowTime><Show>1</Show>
                <Rotation>0 1 0 0</Rotation><Position>1 2 3</Position><Scale>1</Scale></Dummy>)")
                .WriteXml());
}

TEST_F(PxObjectTest, EveryTypeReadsBackWhatItSaved) {
  for (const char* type :
       {"Entity", "Light", "Camera", "Group", "Dummy", "TexEffect", "PrtSystem", "Sprite",
        "Radiance", "Halo", "Emitter", "Label", "Attractor", "Deflector"}) {
    const RefPtr<PxObject> original = CreateLoadableObject(type);
    // One text serves all the types: each takes the properties it knows and ignores the rest.
    original->Load(Xml(std::string("<o>") + kFamily + R"(<Type>2</Type><Opacity>0.5</Opacity>
        <LifeSpan>2 1</LifeSpan><Caption>42</Caption><FOV>30</FOV><Force>3</Force></o>)"));
    ASSERT_TRUE(original->SaveToText("first", /*binary=*/true));
    const RefPtr<PxObject> loaded = CreateLoadableObject(type);
    ASSERT_TRUE(loaded->LoadFromText("first"));
    DocNode first("o"), second("o");
    original->Save(first);
    // A clone of the loaded object is saved, so a property that is lost either in the file or in
    // cloning shows up here.
    loaded->Clone()->Save(second);
    EXPECT_EQ(first.WriteXml(), second.WriteXml()) << type;
  }
}

// --- Templates ---

TEST_F(PxObjectTest, ALibraryBuildsObjectsInItsOwnFolderWhenAsked) {
  WriteTemplates("things/things.xml", R"(
      <Entity><Name>floor</Name><P2M>floor.mesh</P2M></Entity>
      <Dummy><Name>floor</Name></Dummy>
      <Unknown><Name>broken</Name></Unknown>)");
  const TemplateLibrary* library = LoadTemplateLibrary("things/things.xml");
  ASSERT_TRUE(library);
  EXPECT_EQ(library->Count(), 2);
  // A library that is already loaded is found by its file name, whatever folder is asked for.
  EXPECT_EQ(LoadTemplateLibrary("elsewhere/things.xml"), library);
  EXPECT_FALSE(LoadTemplateLibrary("missing.xml"));

  // The mesh is written only after the library was loaded, so the object must be built on demand.
  // The template names floor.mesh alone, and the library's own folder completes the path.
  WriteSquare("things/floor.mesh", 1);
  EXPECT_FALSE(FindTemplate("floor")->GetObject(/*build=*/false));
  EXPECT_EQ(dynamic_cast<MeshObject&>(*FindTemplate("floor")->GetObject()).GetTriangleCount(), 2);
  EXPECT_FALSE(FindTemplate("broken")->GetObject());
  EXPECT_FALSE(FindTemplate("Floor"));
}

TEST_F(PxObjectTest, TheLeastRecentlyUsedTemplateDropsItsObject) {
  WriteTemplates("t.xml",
                 "<Dummy><Name>a</Name></Dummy><Dummy><Name>b</Name></Dummy>"
                 "<Dummy><Name>c</Name></Dummy>");
  LoadTemplateLibrary("t.xml");
  // SetLimit returns the limit it replaces, which the last line puts back for the other tests.
  const int usual_limit = TemplateObjectCache::Get().SetLimit(-1);
  TemplateObjectCache::Get().SetLimit(2);
  // Asking for a again makes b the one unused for longest, so c pushes b out when the limit of 2
  // is passed. A dropped object is simply built again when it is next wanted.
  for (const char* name : {"a", "b", "a", "c"}) FindTemplate(name)->GetObject();
  EXPECT_FALSE(FindTemplate("b")->GetObject(/*build=*/false));
  EXPECT_TRUE(FindTemplate("a")->GetObject(/*build=*/false));
  EXPECT_TRUE(FindTemplate("b")->GetObject());
  TemplateObjectCache::Get().SetLimit(usual_limit);
}

TEST_F(PxObjectTest, ASavedLibraryLeavesOutDefaults) {
  TemplateLibrary& library = CreateTemplateLibrary();
  library.image_path = "img";
  library.Add(MakeRef<ObjectTemplate>(Make<PxHalo>("<Name>glow</Name><Spin>5</Spin>")));
  ASSERT_TRUE(library.Save("t.xml", /*binary=*/false));
  DocNode saved = Xml(folder_.Read("t.xml"));
  DocNode& halo = saved.GetChild("Objects").GetChild("Halo");
  std::vector<std::string_view> names;
  for (const DocNode& property : halo.children()) names.push_back(property.name());
  // Position and Scale are written even though they were not given. The halo's other properties
  // are left out because they still have their defaults.
  EXPECT_THAT(names, testing::ElementsAre("Name", "Position", "Scale", "Spin"));
  EXPECT_EQ(saved.GetChild("ImagePath").value(), "img");
}

}  // namespace
}  // namespace quorli
