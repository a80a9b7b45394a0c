/*
 * Runs tab-separated files through PresetDB and checks which presets result, how they are found by
 * id and key, and what is written back. Each preset describes its columns once, in Serialize,
 * which serves both reading and saving. A preset belongs to at most one table, which keeps ids
 * unique and its lookups current when an id changes. Tables can also be reached from outside
 * through functions such as RefreshAllPresets, and the locale and the zip code table are shared,
 * so tests that change them restore them.
 */
#include "kit/base/presets/preset_db.h"

#include <gmock/gmock.h>

#include "kit/base/files/file_system.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/base/text_table.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AnimalPreset : public BasePreset {
 public:
  // Rows with another number in their type column are skipped, which is why the files below say 7.
  static constexpr int32_t kTypeId = 7;
  void Serialize(PresetRow& row) override {
    row.Field("Name", name);
    row.Field("Legs", legs);
  }
  std::string_view Key() const override { return name; }
  void Refresh() override { ++refreshes; }

  std::string name;
  // Remains when a row has no cell for it, hence the fours in rows without legs.
  int32_t legs = 4;
  int refreshes = 0;
};

using AnimalTable = PresetDB<AnimalPreset>;

RefPtr<AnimalPreset> MakeAnimal(int32_t id, std::string name) {
  auto animal = MakeRef<AnimalPreset>();
  // No table holds the preset yet, so the id is taken as it is, even -1. Add replaces it if
  // necessary.
  animal->SetId(id);
  animal->name = std::move(name);
  return animal;
}

// "id name legs" of each preset, in the table's order.
std::vector<std::string> Rows(const AnimalTable& table) {
  std::vector<std::string> rows;
  for (const AnimalPreset& animal : table.All()) {
    rows.push_back(std::to_string(animal.id()) + " " + animal.name + " " +
                   std::to_string(animal.legs));
  }
  return rows;
}

// An id is read up to the first character that is no digit, so "12x" counts as 12, while "x" and
// -4 are refused. The row "6" ends before its type and is skipped. A last row without a line end
// is taken for cut off and dropped, since "he" could be half a name. An empty first line is a
// header without columns, so nothing is read, but Load still succeeds.
TEST(PresetDBTest, ReadsTheRowsOfAFile) {
  const struct {
    const char* what;
    const char* content;
    std::vector<std::string> rows;
  } kCases[] = {
      {"by ascending id",
       "id\ttype\tName\tLegs\n12\t7\tcat\t4\n3\t7\then\t2\n",
       {"3 hen 2", "12 cat 4"}},
      {"byte-order mark and carriage returns",
       "\xEF\xBB\xBFid\ttype\tName\tLegs\r\n1\t7\t\xE8\xB2\x93\t4\r\n",
       {"1 \xE8\xB2\x93 4"}},
      {"columns in another order, one of them unknown",
       "id\ttype\tColour\tLegs\tName\n1\t7\tred\t2\then\n",
       {"1 hen 2"}},
      {"a short row after a long one",
       "id\ttype\tName\tLegs\n1\t7\then\t2\n2\t7\tcat\n",
       {"1 hen 2", "2 cat 4"}},
      {"rows without a valid id or of another type",
       "id\ttype\tName\nx\t7\ta\n-4\t7\tb\n\n5\t8\tc\n6\n12x\t7\td\n",
       {"12 d 4"}},
      {"the later row of an id counts", "id\ttype\tName\n1\t7\tcat\n1\t7\then\n", {"1 hen 4"}},
      {"quotes",
       "id\ttype\tName\n1\t7\t\"a \"\"b\"\" c\"\n2\t7\ta\"\"b\n3\t7\t\"\"\n4\t7\ta\"b\n",
       {"1 a \"b\" c 4", "2 a\"b 4", "3 \" 4", "4 a\"b 4"}},
      {"an unfinished last row", "id\ttype\tName\n1\t7\tcat\n2\t7\the", {"1 cat 4"}},
      {"no header", "\n1\t7\tcat\n", {}},
  };
  const TemporaryFolder folder;
  for (const auto& [what, content, rows] : kCases) {
    folder.Write("animals.txt", content);
    AnimalTable table;
    EXPECT_TRUE(table.Load(folder / "animals.txt")) << what;
    EXPECT_EQ(Rows(table), rows) << what;
  }
}

TEST(PresetDBTest, ReadsAgainOnlyWhenAsked) {
  const TemporaryFolder folder;
  AnimalTable table;
  // A failed load doesn't count as loaded, so the next call with the same path does read the file.
  EXPECT_FALSE(table.Load(folder / "animals.txt"));
  folder.Write("animals.txt", "id\ttype\tName\n1\t7\tcat\n2\t7\then\n");
  ASSERT_TRUE(table.Load(folder / "animals.txt"));

  folder.Write("animals.txt", "id\ttype\tName\n1\t7\tdog\n");
  EXPECT_TRUE(table.Load(folder / "animals.txt"));
  EXPECT_THAT(Rows(table), ElementsAre("1 cat 4", "2 hen 4"));

  EXPECT_TRUE(table.Load(folder / "animals.txt", /*reload=*/true));
  // Reloading updates by id: 1 is overwritten, and 2 stays although the new file doesn't have it.
  EXPECT_THAT(Rows(table), ElementsAre("1 dog 4", "2 hen 4"));
  // The lookup by key must follow the new name and forget the old one.
  EXPECT_EQ(table.FindByKey("cat"), nullptr);
  EXPECT_EQ(table.FindByKey("dog"), table.Find(1));
}

TEST(PresetDBTest, RefreshesEachPresetOfATableOnce) {
  AnimalTable table;
  // The stray is in no table, so nothing leads to it and its count stays 0.
  const auto cat = MakeAnimal(1, "cat"), hen = MakeAnimal(2, "hen"), stray = MakeAnimal(3, "dog");
  table.Add(cat);
  table.Add(hen);
  RefreshAllPresets();
  EXPECT_THAT((std::vector{cat->refreshes, hen->refreshes, stray->refreshes}),
              ElementsAre(1, 1, 0));
}

TEST(PresetDBTest, SavesWhatItCanReadBack) {
  const TemporaryFolder folder;
  AnimalTable table;
  for (const char* name : {"cat", "\"", "\"\"", "\"quoted\"", "a \"b\" c", ""}) {
    table.Add(MakeAnimal(-1, name));
  }
  // A tab or line break inside a name would split the row, so each is saved as a space.
  table.Add(MakeAnimal(-1, "two\tcells\nor lines"));
  const std::vector<std::string> rows = Rows(table);
  ASSERT_TRUE(table.Save(folder / "animals.txt"));

  AnimalTable copy;
  ASSERT_TRUE(copy.Load(folder / "animals.txt"));
  ASSERT_EQ(copy.Count(), 7u);
  EXPECT_EQ(copy.Find(7)->name, "two cells or lines");
  // This one name can't survive saving. With the original put back, the rest can be compared as a
  // whole.
  copy.Find(7)->name = table.Find(7)->name;
  EXPECT_EQ(Rows(copy), rows);

  DocNode document;
  table.SaveToDocument(document);
  ASSERT_EQ(document.children().size(), 7u);
  const DocNode& cat = document.children()[0];
  EXPECT_EQ(cat.name(), "Preset");
  EXPECT_EQ(cat.Find("id")->value(), "1");
  EXPECT_EQ(cat.Find("Name")->value(), "cat");
}

TEST(PresetDBTest, GivesEveryPresetAnIdOfItsOwn) {
  AnimalTable table;
  for (int32_t id = 1; id <= 7; ++id) table.Add(MakeAnimal(id, "old"));
  // 5 is taken, so the preset gets the largest id plus one. The -1 that follows is no valid id and
  // is treated the same way.
  EXPECT_EQ(table.Add(MakeAnimal(5, "cat"))->id(), 8);
  EXPECT_EQ(table.Add(MakeAnimal(-1, "hen"))->id(), 9);
  EXPECT_EQ(table.Add(MakeAnimal(INT32_MAX, "last"))->id(), INT32_MAX);
  // Nothing comes after INT32_MAX, so the lowest free id is used, which is 0.
  EXPECT_EQ(table.Add(MakeAnimal(INT32_MAX, "after the last"))->id(), 0);

  AnimalPreset* const cat = table.FindByKey("cat");
  // 3 is taken as well. With 0 to 9 and INT32_MAX in use, the lowest free id is 10, and the table
  // must give up 8 for this preset.
  EXPECT_EQ(cat->SetId(3), 10);
  EXPECT_EQ(table.Find(10), cat);
  EXPECT_EQ(table.Find(8), nullptr);
  EXPECT_EQ(table.FindByKey("cat"), cat);
}

TEST(PresetDBTest, APresetBelongsToOneTable) {
  AnimalTable first;
  const RefPtr<AnimalPreset> cat = MakeAnimal(4, "cat");
  {
    AnimalTable second;
    first.Add(cat);
    // Adding to the second table takes the preset out of the first, together with its key.
    second.Add(cat);
    EXPECT_THAT(Rows(first), IsEmpty());
    EXPECT_EQ(first.FindByKey("cat"), nullptr);
    EXPECT_FALSE(first.Remove(*cat));
    EXPECT_THAT(Rows(second), ElementsAre("4 cat 4"));
  }
  // The second table is gone and has released its reference. The preset must have forgotten that
  // table too, or setting an id would reach into a destroyed one.
  EXPECT_EQ(cat->ref_count(), 1);
  EXPECT_EQ(cat->SetId(6), 6);
  first.Add(cat);
  EXPECT_TRUE(first.Remove(*cat));
  EXPECT_EQ(first.Find(6), nullptr);
}

TEST(LookupPresetsTest, ReplacesCaptionsAndPicturesForOtherLanguages) {
  KeyStringPreset caption;
  caption.text = "Send";
  FileMappingPreset picture;
  EXPECT_EQ(caption.GetEnglishText(), nullptr);
  // The replacements apply just while the locale isn't Chinese. The caption then gives its text,
  // and the picture, for which no file name was set, still gives null.
  SetChineseLocale(false);
  EXPECT_EQ(*caption.GetEnglishText(), "Send");
  EXPECT_EQ(picture.GetEnglishFileName(), nullptr);
  // The locale is shared with other tests, which expect it to be Chinese.
  SetChineseLocale(true);
}

TEST(LookupPresetsTest, FindsZipCodes) {
  const TemporaryFolder folder;
  folder.Write("zipcode.txt",
               "id\ttype\tName\tPostalId\tParentId\n"
               "1\t107\tTaipei\t\t0\n3\t107\tDaan\t106\t1\n2\t107\tXinyi\t110\t1\n");
  ASSERT_TRUE(ZipCodePresets().Load(folder / "zipcode.txt"));
  EXPECT_EQ(FindZipCodeByName("Daan")->id(), 3);
  EXPECT_EQ(FindZipCodeByPostalId("110")->id(), 2);
  // A postal code must match as a whole, not by its beginning.
  EXPECT_EQ(FindZipCodeByPostalId("11"), nullptr);
  // Children come in the order of their ids, although the file lists 3 before 2.
  EXPECT_THAT(GetZipCodesByParent(1),
              ElementsAre(ZipCodePresets().Find(2), ZipCodePresets().Find(3)));
  // The table outlives the test, so its rows are removed.
  ZipCodePresets().Clear();
}

TEST(PresetDBTest, ATableWithoutHeaderHasTheColumnsThatWereSet) {
  const TemporaryFolder folder;
  AnimalTable table;
  for (const char* name : {"Name", "Legs", "type", "id"})
    table.SetColumnName(table.ColumnCount(), name);
  // With the legs as key column, FindByKey looks for "2" rather than for a name.
  table.SetKeyColumn(1);
  table.SetTypeColumn(2);
  table.SetIdColumn(3);
  const std::string rows = "hen\t2\t7\t3\r\ncat\t4\t7\t12\r\n";
  // Without a header the first line is data already, and the columns are recognized by the
  // positions set above.
  ASSERT_TRUE(table.Load(folder.Write("in.txt", rows), false, PresetTable::Header::kNone));
  EXPECT_THAT(Rows(table), ElementsAre("3 hen 2", "12 cat 4"));
  EXPECT_EQ(table.FindByKey("2"), table.Find(3));
  EXPECT_EQ(FindTableOfType(AnimalPreset::kTypeId), &table);

  ASSERT_TRUE(table.Save(folder / "out.txt", PresetTable::Header::kNone));
  // Saving keeps the order of the columns and ends lines with \r\n. The rows were given by
  // ascending id, so the file comes out the same byte for byte.
  EXPECT_EQ(ReadWholeFile(folder / "out.txt"), rows);
  ASSERT_TRUE(table.Save(folder / "out.txt", PresetTable::Header::kFirstLine, /*utf8_mark=*/true));
  EXPECT_EQ(ReadWholeFile(folder / "out.txt"), "\xEF\xBB\xBFName\tLegs\ttype\tid\r\n" + rows);
}

}  // namespace
}  // namespace quorli
