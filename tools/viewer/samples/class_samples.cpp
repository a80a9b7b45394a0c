/*
 * Opens the class lists, the editors, the broadcast dialog and two chat rooms over a store filled
 * by AddChannel, AddClass and AddTicket. These helpers are linked by ids: a class names channel
 * "7", and a ticket names its class. The openers are mostly templates, so the table at the end can
 * choose the screen and its variant by template arguments alone. Each opener fills what its screen
 * needs before making that screen active or showing it.
 */
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/classes/editor/live_schedule_edit_ui.h"
#include "app/screens/classes/editor/live_select_ui.h"
#include "app/screens/classes/editor/live_type_select_ui.h"
#include "app/screens/classes/editor/schedule_edit_ui.h"
#include "app/screens/classes/schedule_list_ui.h"
#include "app/screens/classes/schedule_ticket_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_services.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

using enum ScheduleStatus;

// Uses the same id "7" that AddClass writes into its classes; if one changes, the other has to
// follow.
RefPtr<Channel> AddChannel(bool is_own) {
  const auto channel = MakeRef<Channel>();
  channel->id = "7";
  channel->name = "存股小島";
  channel->image_path = "img/community_island.png";
  channel->bitmap = BitmapCache::Get().Find(channel->image_path);
  channel->creator = is_own ? GetSampleStore().GetUid() : "2";
  channel->grant_status = GrantStatus::kMember;
  GetSampleStore().channels.Add(channel);
  return channel;
}

// A negative hours_ahead puts the class in the past. The class is stored as well as returned, so
// that a caller can add a ticket for it or pass it to an editor.
RefPtr<Schedule> AddClass(const char* name, int hours_ahead, ScheduleStatus status = kUpcoming) {
  const auto schedule = MakeRef<Schedule>();
  // The count before adding is the id, so ids run 0, 1, 2 and stay unique as long as no class is
  // removed from the store.
  schedule->id = std::to_string(GetSampleStore().schedules.size());
  schedule->channel_id = "7";
  schedule->name = name;
  schedule->speaker = "許庭瑜";
  schedule->theme = "三張表共讀";
  schedule->text =
      "帶著前四章的筆記來，這次會一起看一家虛構的小公司，把損益表、資產負債表和現金流量表接起來。\n"
      "準備紙筆就好。";
  schedule->start_time = AddSeconds(LocalTimeNow(), 3600 * hours_ahead);
  // Cuts the start back to the full hour: at 14:37, one hour ahead gives 15:00, and zero hours
  // ahead gives 14:00, so that class has already begun.
  schedule->start_time.tm_min = 0;
  schedule->status = status;
  schedule->hours = 3;
  schedule->est_hours = 2;
  schedule->price = 199;
  schedule->valid_days = 30;
  schedule->signup_user_count = 24;
  schedule->material_count = 2;
  // Only a live class has a stream and only a recorded one has a video; an upcoming class has
  // neither.
  if (status == kLive) schedule->video_url = "http://localhost/live.m3u8";
  if (status == kRecorded) schedule->vod_url = "http://localhost/lesson.mp4";
  GetSampleStore().schedules.Add(schedule);
  return schedule;
}

void AddTicket(const RefPtr<Schedule>& schedule) {
  const auto ticket = MakeRef<ScheduleTicket>();
  // The ticket borrows the id of its class, which is unique only while a class has one ticket at
  // most.
  ticket->id = ticket->schedule_id = schedule->id;
  ticket->channel_name = "存股小島";
  ticket->bitmap = BitmapCache::Get().Find("img/community_island.png");
  ticket->cost = schedule->price;
  ticket->status = TicketStatus::kPaid;
  // Tickets for live and recorded classes count as used, and only those for upcoming ones do not.
  ticket->is_used = schedule->status != kUpcoming;
  GetSampleStore().schedule_tickets.Add(ticket);
}

// The classes are added from the latest start, 35 days ahead, to the earliest, 40 days ago. Four
// of the six have a ticket; the first and third do not, so both cases appear.
void AddClasses() {
  AddChannel(/*is_own=*/false);
  AddClass("新春特別場：今年怎麼配", 24 * 35);
  AddTicket(AddClass("共讀第 5 章：把三張表接起來", 50));
  AddClass("每天早上六點一起讀財報、喝咖啡、聊聊世界大事的特別加開場", 1);
  AddTicket(AddClass("複利小教室：72 法則", 0, kLive));
  AddTicket(AddClass("共讀第 4 章：現金流量表", -30, kRecorded));
  AddTicket(AddClass("共讀第 1 章：為什麼要讀財報", -24 * 40, kRecorded));
}

template <typename List>
void OpenList(UIManager& manager) {
  AddClasses();
  manager.Create<List>().Open();
}

// Taking the flags as template arguments makes each variant a plain function that fits the table
// without a lambda.
template <typename Editor, bool kIsOwn, bool kIsNew = false>
void OpenEditor(UIManager& manager) {
  auto& editor = MakeScreen<Editor>(manager);
  editor.SetChannel(AddChannel(kIsOwn));
  // For a new class the editor gets null and AddClass is not called, so the store stays without a
  // class.
  editor.SetSchedule(kIsNew ? nullptr : AddClass("共讀第 5 章：把三張表接起來", 50));
  editor.SetActive(true);
}

void OpenBroadcastChoice(UIManager& manager) {
  auto& dialog = MakeScreen<LiveSelectUI>(manager);
  dialog.SetSchedule(AddClass("複利小教室", 0), LiveSelectUI::Purpose::kStart);
  // The dialog is shown before the call is answered, so the upload details arrive while it is
  // open.
  dialog.ShowModal();
  AnswerSampleCall("setLiveStreamStatus",
                   R"("upload_url":"127.0.0.1/live","upload_key":"5f0c1d9e7a3b2c48",)"
                   R"("account":"teacher","passwd":"91be40c7d2aa")");
}

template <SessionType kKind>
void OpenRoom(UIManager& manager) {
  // The sample player is installed before the chat screen is created, so it is in place when the
  // screen needs one.
  InstallSample<SamplePlayer>();
  const RefPtr<Channel> channel = AddChannel(/*is_own=*/false);
  const RefPtr<Schedule> schedule = AddClass("複利小教室：72 法則", 0, kLive);
  schedule->viewer_count = 18;
  AddTicket(schedule);
  const auto room = MakeRef<ChatSession>();
  room->id = "70";
  room->channel_id = channel->id;
  room->type = kKind;
  // Only the schedule room is bound to the class. The channel room leaves schedule_id unset,
  // though the same live class and ticket are in the store.
  if (kKind == SessionType::kScheduleRoom) room->schedule_id = schedule->id;
  GetSampleStore().chat_sessions.Add(room);
  auto& chat = manager.Create<ChatSessionUI>(kKind);
  // Opened without being activated, so that the channel and session are already set when SetActive
  // runs.
  chat.Open(/*activate=*/false);
  chat.SetChannel(channel);
  chat.SetChatSession(room);
  chat.SetActive(true);
}

const SampleRegistration kSamples({
    {"schedulelistui", OpenList<ScheduleListUI>},
    {"scheduleticketlistui", OpenList<ScheduleTicketListUI>},
    {"scheduleeditui", OpenEditor<ScheduleEditUI, false>},
    {"scheduleeditui_manager", OpenEditor<ScheduleEditUI, true>},
    {"scheduleeditui_new", OpenEditor<ScheduleEditUI, true, true>},
    {"livescheduleeditui", OpenEditor<LiveScheduleEditUI, true>},
    {"livescheduleeditui_new", OpenEditor<LiveScheduleEditUI, true, true>},
    {"liveselectui", OpenBroadcastChoice},
    {"livetypeselectui",
     [](UIManager& manager) { MakeScreen<LiveTypeSelectUI>(manager).ShowModal(); }},
    {"dockplayerui", OpenRoom<SessionType::kScheduleRoom>},
    {"chatsessionui_banner", OpenRoom<SessionType::kChannelRoom>},
});

}  // namespace
}  // namespace quorli
