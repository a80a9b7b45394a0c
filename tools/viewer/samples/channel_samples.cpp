/*
 * Opens the channel, member, search, option and notification screens with made-up data, each under
 * a name in the table at the end. An entry fills the shared sample store or builds objects by
 * hand, then opens one screen or modal, often handing the data over in a prepare lambda. Screens
 * that load from the server get a canned answer through AnswerSampleCall after they are opened,
 * because the request comes from the screen itself. Those answers are the inside of a JSON object,
 * without its outer braces.
 */
#include "app/screens/channels/joining/channel_share_ui.h"
#include "app/screens/channels/joining/join_channel_ui.h"
#include "app/screens/channels/joining/join_serial_ui.h"
#include "app/screens/channels/joining/search_channel_ui.h"
#include "app/screens/channels/members/edit_avatar_ui.h"
#include "app/screens/channels/members/member_list_ui.h"
#include "app/screens/channels/members/review_joiner_ui.h"
#include "app/screens/channels/options/channel_option_ui.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/channels/page/wallpaper_list_ui.h"
#include "app/screens/notifications/notification_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/controls/edit.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// The channel is put in the sample store as well as returned. With is_own the sample user is its
// creator and auth_bypass_pay is set; otherwise the creator is user "2". The id is fixed, so a
// second call builds another channel with the same id.
RefPtr<Channel> MakeChannel(bool is_own) {
  GameCenter& store = GetSampleStore();
  LoadWallpaperPresets();
  const auto channel = MakeRef<Channel>();
  channel->id = "20240318";
  channel->name = "存股小島";
  channel->text = "每週六晚上一起讀一章財報書，新手也聽得懂。\n準備好筆記本和一杯喝的就可以。";
  channel->creator = is_own ? store.GetUid() : "2";
  channel->owner->name = "許庭瑜";
  channel->owner->avatar = BitmapCache::Get().Find("img/person_ting.png");
  channel->bitmap = BitmapCache::Get().Find("img/community_island.png");
  // Counted back from now, 400 days of 86400 seconds each, so the channel looks equally old on
  // whatever day the sample is opened.
  channel->create_time = AddSeconds(LocalTimeNow(), -400 * 86400);
  channel->subscribe_count = 1286;
  channel->price = 199;
  channel->is_public = false;
  channel->auth_bypass_pay = is_own;
  channel->join_quiz = "你最近讀了哪一本書？";
  channel->review_status = ReviewStatus::kApproved;
  channel->grant_status = GrantStatus::kMember;
  store.channels.Add(channel);
  return channel;
}

// Opened, and shown when `prepare` has run.
ChannelEditUI& OpenPage(UIManager& manager, RefPtr<Channel> channel, bool may_join = false) {
  // Both arguments are captured by reference, so the lambda has to run before this function
  // returns. The channel may be null: the sample for a new channel passes nullptr.
  return ShowScreen<ChannelEditUI>(manager,
                                   [&](auto& page) { page.SetChannel(channel, may_join); });
}

void OpenRejected(UIManager& manager) {
  const RefPtr<Channel> channel = MakeChannel(false);
  // MakeChannel has set kMember, so the status is overwritten here, before the page is given the
  // channel.
  channel->grant_status = GrantStatus::kRejected;
  channel->review_response = "這一期已經額滿了，下個月歡迎再來。";
  OpenPage(manager, channel);
}

// The rule is written to the channel before the form receives it, which lets one function serve
// both the question and the serial sample.
void OpenJoinRequest(UIManager& manager, JoinRule rule) {
  const RefPtr<Channel> channel = MakeChannel(false);
  channel->auth_type = rule;
  ShowModal<JoinChannelUI>(manager, [&](auto& form) { form.SetChannel(channel); });
}

// The list is not handed its serials, so they have to be in the store before it is shown.
void OpenSerials(UIManager& manager) {
  for (int i = 0; i < 30; ++i) {
    const auto serial = MakeRef<JoinSerial>();
    // Steps of 7919 keep the codes distinct and their numbers six digits long: i = 0 gives
    // K7QD482913, i = 1 gives K7QD490832 and i = 29 gives K7QD712564.
    serial->id = serial->code = "K7QD" + std::to_string(482913 + i * 7919);
    // i % 8 is zero for 0, 8, 16 and 24, so four of the thirty serials are used and the others are
    // not.
    serial->status = i % 8 ? SerialStatus::kUnused : SerialStatus::kUsed;
    GetSampleStore().join_serials.Add(serial);
  }
  ShowModal<JoinSerialUI>(manager, [](auto& list) { list.ShowSerials(false); });
}

// The applicant is returned without being added to the store. The answer spans two lines and comes
// with a picture, so a screen has to find room for both.
RefPtr<Subscriber> MakeApplicant() {
  const auto applicant = MakeRef<Subscriber>();
  applicant->name = "林美惠";
  applicant->join_answer = "剛讀完一本講現金流量表的書，\n想找人一起討論。";
  applicant->join_image.image_path = "img/community_coffee.png";
  applicant->join_image.bitmap = BitmapCache::Get().Find(applicant->join_image.image_path);
  return applicant;
}

void OpenMembers(UIManager& manager) {
  ShowScreen<MemberListUI>(manager, [](auto& list) { list.SetChannel(MakeChannel(true)); });
  // The rows differ in what they carry: one has grant_status 0, one is muted, one is a proxy, two
  // are unlocked, and the last has a very long name.
  AnswerSampleCall("searchUsers", R"("user_list":[
      {"uid":"5","name":"林美惠","grant_status":0},
      {"uid":"1000000001","name":"許庭瑜","grant_status":1},
      {"uid":"2","name":"陳建宏","grant_status":1,"is_proxy":1,"is_unlock":1},
      {"uid":"3","name":"阿凱","grant_status":1,"is_muted":1},
      {"uid":"4","name":"每天都在看盤的小魚和她的三隻貓還有一隻狗","grant_status":1,"is_unlock":1}])");
}

void OpenSearch(UIManager& manager) {
  // Called only for the stored channel. The first search result below carries nothing but this
  // channel's id, so its name and picture have to come from the store.
  MakeChannel(false);
  auto& search = ShowScreen<SearchChannelUI>(manager, [](auto&) {});
  // The search is started the way a user would do it: the text is filled in, the button is
  // clicked, and then the call is answered.
  search.Require<KW_Edit>("TextEdit")->SetText("股");
  search.Require("SearchButton")->OnClick();
  AnswerSampleCall("searchChannels", R"("channel_list":[{"id":"20240318"},
      {"id":"2","name":"股海新手村","text":"從開戶開始，一步一步來。","subscribe_count":86},
      {"id":"3","name":"存股筆記","text":"只聊長期投資。","subscribe_count":12,"is_public":0}])");
}

void OpenOptions(UIManager& manager) {
  const auto room = MakeRef<ChatSession>();
  room->id = "1";
  for (const char* text :
       {"今晚讀第 4 章", "第 4 章的投影片放在<b>教材</b>裡了，<br>有問題可以先留言。", "收到"}) {
    const auto chat = MakeRef<Chat>();
    // The list size before adding serves as the id, which gives 0, 1 and 2.
    chat->id = std::to_string(room->chat_list.size());
    chat->text = text;
    chat->sender->name = "陳建宏";
    chat->create_time = LocalTimeNow();
    room->chat_list.Add(chat);
  }
  const auto prepare = [&](ChannelOptionUI& menu) {
    menu.SetSession(MakeChannel(true), room);
    // A second channel with the same data is made just to ask which functions apply. Each of them
    // gets an action that does nothing, except kVotes, which is left without one.
    for (const ChannelFunction function :
         GetChannelFunctions(MakeChannel(true).get(), room.get())) {
      if (function != ChannelFunction::kVotes) menu.SetAction(function, [] {});
    }
  };
  ShowModal<ChannelOptionUI>(manager, prepare);
}

void OpenNotifications(UIManager& manager) {
  ShowScreen<NotificationListUI>(manager, [](auto&) {});
  // The three rows have different types and run from newest to oldest. Only the last has a status,
  // and its long text starts with a mention.
  AnswerSampleCall("getNotificationList", R"("list":[
      {"id":"1","type":2,"name":"林美惠","text":"想加入社群","create_time":"2025/3/4 9:00:00"},
      {"id":"2","type":18,"name":"Quorli","text":"送你 100 枚金幣，謝謝你一直都在。","create_time":"2025/3/3 9:00:00"},
      {"id":"3","type":16,"status":1,"name":"陳建宏","create_time":"2025/3/2 9:00:00",
       "text":"@許庭瑜 下週六的讀書會改到晚上八點，地點一樣在巷口的咖啡店，記得先讀完第五章。"}])");
}

const SampleRegistration kSamples({
    {"channeleditui", [](UIManager& m) { OpenPage(m, MakeChannel(false)); }},
    {"channeleditui_join", [](UIManager& m) { OpenPage(m, MakeChannel(false), true); }},
    {"channeleditui_rejected", OpenRejected},
    {"channeleditui_edit", [](UIManager& m) { OpenPage(m, MakeChannel(true)).SetEditMode(true); }},
    {"channeleditui_new", [](UIManager& m) { LoadWallpaperPresets(), OpenPage(m, nullptr); }},
    {"joinchannelui", [](UIManager& m) { OpenJoinRequest(m, JoinRule::kQuestion); }},
    {"joinchannelui_serial", [](UIManager& m) { OpenJoinRequest(m, JoinRule::kSerial); }},
    {"channelshareui",
     [](UIManager& m) {
       // The card takes the id and name as plain text, so no channel has to be in the store.
       ShowModal<ChannelShareUI>(m, [](auto& card) { card.SetChannel("20240318", "存股小島"); });
     }},
    {"joinserialui", OpenSerials},
    {"reviewjoinerui",
     [](UIManager& m) {
       ShowModal<ReviewJoinerUI>(
           m, [](auto& card) { card.SetJoiner(MakeChannel(true), MakeApplicant()); });
     }},
    {"reviewjoinerui_long",
     [](UIManager& m) {
       const RefPtr<Subscriber> applicant = MakeApplicant();
       // The answer already has two lines, so this makes 302, far more than a card can show at
       // once. It is done before the modal is made, which is why the applicant is built outside
       // the lambda.
       for (int i = 0; i < 300; ++i) applicant->join_answer += "\n好";
       ShowModal<ReviewJoinerUI>(m,
                                 [&](auto& card) { card.SetJoiner(MakeChannel(true), applicant); });
     }},
    {"editavatarui",
     [](UIManager& m) {
       ShowModal<EditAvatarUI>(m, [](auto& card) { card.SetChannel(MakeApplicant()); });
     }},
    {"wallpaperlistui",
     [](UIManager& m) {
       // MakeChannel loads the presets for other samples; this one makes no channel and has to
       // load them itself.
       LoadWallpaperPresets();
       ShowModal<WallpaperListUI>(m, [](auto& sheet) { sheet.SetCurrent(2); });
     }},
    {"memberlistui", OpenMembers},
    {"searchchannelui", OpenSearch},
    {"channeloptionui", OpenOptions},
    {"notificationlistui", OpenNotifications},
});

}  // namespace
}  // namespace quorli
