/*
 * Builds chat rooms in memory and opens them in states such as locked, muted or full of shared
 * pictures. SampleRoom resets the shared store, adds one channel and fills one session; Show then
 * hands both to a new ChatSessionUI. Each opener keeps its SampleRoom as a local, so after it
 * returns the channel and session live on only through references held elsewhere. OpenMentions
 * builds on OpenChat and goes on working with the screen it returns.
 */
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/rich_edit.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// A room with messages of every kind.
class SampleRoom {
 public:
  // Channels and shared strips left by an earlier sample are cleared first. The channel and room
  // are declared further down but have initializers of their own, so they exist before this body
  // runs.
  SampleRoom() {
    GameCenter& store = GetSampleStore();
    store.channels.Clear();
    store.share_strip_channels.clear();
    channel->id = "7";
    channel->name = "存股小島";
    channel->creator = "2";
    store.channels.Add(channel);
    room->channel_id = "7";
    room->id = "70";
  }

  // The message is complete when it enters the room, and the returned reference lets callers
  // adjust it afterwards. It stays valid as long as the room holds the message.
  Chat& Add(const std::string& uid, const std::string& name, const std::string& text) {
    const auto chat = MakeRef<Chat>("7");
    // The first message gets id 100, the next 101, and so on, so an id is the message's index plus
    // 100.
    chat->id = std::to_string(100 + room->chat_list.size());
    chat->text = text;
    chat->sender = GetSampleStore().GetUserLite(uid, "7");
    chat->sender->name = name;
    // The first message is dated 60,000 seconds ago, or 16 hours 40 minutes, and each later one a
    // minute after it. That keeps times in the order of the list and in the past for up to 1000
    // messages.
    chat->create_time = AddSeconds(LocalTimeNow(), 60 * (room->chat_list.size() - 1000));
    room->AddChat(chat);
    return *chat;
  }
  void AddPicture(const std::string& uid, const std::string& picture, const std::string& root) {
    Chat& chat = Add(uid, "阿凱", "");
    chat.type = ContentType::kPicture;
    chat.image_path = picture;
    // image_path keeps the bare name while the bitmap is found by its full path: "wallpaper_sea"
    // becomes "img/wallpapers/wallpaper_sea.png".
    chat.bitmap = BitmapCache::Get().Find("img/wallpapers/" + picture + ".png");
    chat.root_id = root;
  }

  const RefPtr<Channel> channel = MakeRef<Channel>();
  const RefPtr<ChatSession> room = MakeRef<ChatSession>();
};

ChatSessionUI& Show(UIManager& manager, const SampleRoom& sample) {
  auto& chat = manager.Create<ChatSessionUI>(SessionType::kChannelRoom);
  chat.SetChannel(sample.channel);
  chat.SetChatSession(sample.room);
  chat.Open();
  return chat;
}

void OpenLockedChat(UIManager& manager) {
  SampleRoom sample;
  sample.channel->price = 99;
  sample.Add("2", "許庭瑜", "這週的重點都在圖裡");
  sample.AddPicture("2", "wallpaper_city", "");
  sample.Add("2", "許庭瑜", "").type = ContentType::kPicture;  // the server withholds it
  Show(manager, sample);
}

void OpenChatWithShares(UIManager& manager) {
  SampleRoom sample;
  // Set after SampleRoom is built, because its constructor clears the strip.
  GetSampleStore().share_strip_channels = {sample.channel->id};
  for (const char* name : {"sea", "city", "dusk", "snow", "desk", "hills"}) {
    // Names that start with d, dusk and desk, come from user 1000000001; the other four come from
    // user 3.
    sample.AddPicture(name[0] == 'd' ? "1000000001" : "3", std::string("wallpaper_") + name, "");
  }
  // Runs before the notice below is added, so the six pictures are shared and the notice is not.
  for (const RefPtr<Chat>& chat : sample.room->chat_list) chat->shared = true;
  sample.room->pinned_chat_id = sample.Add("2", "許庭瑜", "把你的桌面分享上來吧").id;
  Show(manager, sample);
}

void OpenMutedChat(UIManager& manager) {
  SampleRoom sample;
  sample.room->is_muted = true;
  Chat& notice = sample.Add("2", "許庭瑜", "這週先只發公告");
  // The room already holds the notice, and this makes a second RefPtr from its plain address. That
  // works only if the reference count is kept inside the object.
  sample.Add("3", "阿凱", "收到，謝謝！").reply_chat = RefPtr(&notice);
  sample.Add("4", "路人", "加我好友領飆股").reported = 1;
  Show(manager, sample);
}

ChatSessionUI& OpenChat(UIManager& manager) {
  SampleRoom sample;
  sample.Add("4", "每天早上六點準時分享投資心得的阿明老師和他的助理", "早安");
  sample.AddPicture("3", "wallpaper_sea", "");
  // Index 1 is the picture just added. Its id becomes the root of the next two, which ties the
  // three together.
  const std::string root = sample.room->chat_list.At(1)->id;
  for (const char* picture : {"wallpaper_city", "wallpaper_dusk"}) {
    sample.AddPicture("3", picture, root);
  }
  sample.AddPicture("1000000001", "wallpaper_sea", "");
  // Index 4 is the second sea picture, after the greeting and the group of three. The four
  // pictures that follow take it as their root.
  const std::string own = sample.room->chat_list.At(4)->id;
  for (const char* picture : {"wallpaper_city", "none", "wallpaper_snow", "wallpaper_desk"}) {
    sample.AddPicture("1000000001", picture, own);
  }
  // Index 2 is the city picture, the first one tied to the root at index 1.
  sample.room->RemoveChat(sample.room->chat_list.At(2)->id);
  sample.room->chat_list.At(2)->text = GetText(Text::DeletedMessage);
  const std::string link = "<a href=\"https://a.example\">https://a.example/share/island</a>";
  const std::string linked = sample.Add("2", "許庭瑜", "大家可以看看 " + link).id;
  Chat& preview = sample.Add("2", "許庭瑜", "存股小島<br>每週六晚上一起讀一章財報書。");
  preview.type = ContentType::kCaption;
  // The caption is tied to the message with the link in the same way as pictures are tied to their
  // first one.
  preview.root_id = linked;
  preview.image_path = "x";
  preview.bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_hills.png");

  sample.room->pinned_chat_id = linked;
  return Show(manager, sample);
}

// The list of members is a child of the room, which opens it when "@" is typed.
void OpenMentions(UIManager& manager) {
  ChatInputUI& input = OpenChat(manager).FindPart<Composer>()->input();
  input.SetTypingMode(true);
  // The "@" has to come before the answer, since it opens the list that searches for users.
  input.Require<KW_RichEdit>("ChatEdit")->InsertText("@");
  AnswerSampleCall("searchUsers", R"("user_list":[
      {"uid":"3","name":"阿凱","grant_status":1},{"uid":"4","name":"許庭瑜","grant_status":1}])");
}

const SampleRegistration kSamples({{"chatsessionui", OpenChat},
                                   {"mentionlistui", OpenMentions},
                                   {"chatsessionui_locked", OpenLockedChat},
                                   {"chatsessionui_shares", OpenChatWithShares},
                                   {"chatsessionui_muted", OpenMutedChat}});

}  // namespace
}  // namespace quorli
