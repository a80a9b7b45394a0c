/*
 * Shows kept items, media and lesson materials from one table of sample entries. Fill turns that
 * table into whichever record type a list holds, and each opener then adds the fields that belong
 * to its own type. The keeps and media go into the shared store, while the materials stay on a
 * schedule that is handed to the screen directly.
 */
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "app/screens/kept/keep_frame_ui.h"
#include "app/screens/kept/keep_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

using enum ContentType;

struct Thing {
  ContentType type;
  const char* text;
  const char* picture = "";
  // Id of the record this one belongs to; empty when it stands alone.
  const char* root = "";
};

// Ids follow the position in the table, counted from "0", so root "3" on the video and the second
// file points at the picture in the fourth row. This holds only when Fill starts with an empty
// list.
const Thing kThings[] = {
    {kText,
     "看現金流量表的三個步驟：<br>一、本業有沒有賺到現金。<br>二、錢投資到哪裡。<br>"
     "三、夠不夠還債。<br>"
     "每一步都有例子，<br>下週再一起練習。"},
    {kVoice, ""},
    {kFile, "第四章講義.pdf"},
    {kPicture, "週末的照片", "community_island"},
    {kVideo, "", "community_wave", "3"},
    {kFile, "行程表.pdf", "", "3"},
    {kPicture, "阿哲的重點筆記，一張圖看懂現金流量表。", "wallpapers/wallpaper_desk"},
};

template <typename Record>
void Fill(GCArray<Record>& list) {
  for (const Thing& thing : kThings) {
    const auto record = MakeRef<Record>();
    record->id = std::to_string(list.size());
    record->root_id = thing.root;
    record->type = thing.type;
    record->text = thing.text;
    record->create_time = LocalTimeNow();
    if (*thing.picture)
      record->bitmap = BitmapCache::Get().Find("img/" + std::string(thing.picture) + ".png");
    list.Add(record);
  }
}

RefPtr<Channel> AddChannel() {
  const auto channel = MakeRef<Channel>();
  channel->id = "1";
  channel->creator = GetSampleStore().GetUid();
  GetSampleStore().channels.Add(channel);
  return channel;
}

void OpenKept(UIManager& manager, KeepViewStyle style) {
  const RefPtr<Channel> channel = AddChannel();
  Fill(GetSampleStore().keeps);
  for (const RefPtr<Keep>& keep : GetSampleStore().keeps) {
    keep->channel_id = channel->id;
    keep->channel_name = "存股小島";
  }
  auto& frame = manager.Create<KeepFrameUI>();
  frame.Open();
  // The style doubles as the page index, so the order of KeepViewStyle has to match the order of
  // the frame's pages.
  frame.SelectPage(static_cast<int>(style));
}

void OpenMedia(UIManager& manager) {
  Fill(GetSampleStore().media);
  for (const RefPtr<NimbraMedia>& medium : GetSampleStore().media) {
    medium->title = "財報入門 " + medium->id;
    medium->point = 30;
    // Of the seven entries only the voice one, id "1" in a fresh list, comes out unlocked.
    medium->is_unlock = medium->type == kVoice;
  }
  auto& list = manager.Create<KeepListUI>();
  list.SetSource(KeepSource::kMedia);
  list.Open();
}

// While the manager selects and orders them.
void OpenMaterials(UIManager& manager) {
  const auto lesson = MakeRef<Schedule>();
  lesson->channel_id = AddChannel()->id;
  Fill(lesson->materials);
  auto& list = MakeScreen<KeepListUI>(manager);
  list.ShowMaterialsOf(lesson);
  list.SetActive(true);
  // Plays a click on the edit button, once the list has its lesson and is active.
  list.SendEvent(UIEventId::kOptionButtonClicked, static_cast<int64_t>(OptionButton::kEdit));
}

const SampleRegistration kSamples({
    {"keepframeui", [](UIManager& manager) { OpenKept(manager, KeepViewStyle::kAll); }},
    {"keepframeui_grid", [](UIManager& manager) { OpenKept(manager, KeepViewStyle::kGrid); }},
    {"keeplistui_media", OpenMedia},
    {"keeplistui_materials", OpenMaterials},
});

}  // namespace
}  // namespace quorli
