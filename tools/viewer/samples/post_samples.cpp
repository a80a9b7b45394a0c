/*
 * Opens the posts board, the post editor, the tag list and the likers list on one prepared
 * channel. Constructing a SampleBoard puts that channel into the shared store, with four tags and
 * three posts; the samples then adjust it and pass its data to a screen. The likers sample also
 * answers its call after opening.
 */
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/posts/editor/post_edit_ui.h"
#include "app/screens/posts/likes/post_like_list_ui.h"
#include "app/screens/posts/tags/hash_tag_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// A channel of the user's with tags, and a post with pictures and a file.
class SampleBoard {
 public:
  SampleBoard() {
    LoadEmojiPresets();
    channel->id = "7";
    channel->name = "巷口讀書會";
    channel->creator = GetSampleStore().GetUid();
    GetSampleStore().channels.Add(channel);
    for (const char* text : {"這個月的書", "摘句", "一個長到按鈕裡面放不下的標籤名稱", "閒聊"}) {
      const auto tag = MakeRef<HashTag>();
      // Tags get ids "0" to "3", so the post's tag_id "0" below is the first tag.
      tag->id = std::to_string(channel->hashtag_list.size());
      tag->text = text;
      channel->hashtag_list.Add(tag);
    }
    Post& post = Add("週日的聚會照片來了，講義也放在下面。");
    post.tag_id = "0";
    post.bookmarked = post.liked = true;
    post.like_count = 12;
    // Pairs of like type and count; 6 + 4 + 2 gives the like_count of 12.
    post.like_types = {{1, 6}, {2, 4}, {4, 2}};
    SetPicture(post, "wallpaper_desk");
    SetPicture(Add("", post.id), "wallpaper_garden");
    Post& file = Add("第 4 章講義.pdf", post.id);
    file.type = ContentType::kFile;
    file.size = 482'000;
  }

  Post& Add(const std::string& text, const std::string& root_id = "") {
    const auto post = MakeRef<Post>();
    // Ids start at "100", so the constructor's posts are "100" to "102" and the next one added is
    // "103".
    post->id = std::to_string(100 + channel->post_list.size());
    post->root_id = root_id;
    post->channel_id = channel->id;
    post->text = text;
    post->poster = GetSampleStore().GetUserLite("2", channel->id);
    post->poster->name = "許庭瑜";
    post->create_time = AddSeconds(LocalTimeNow(), -3600);
    channel->post_list.Add(post);
    // The reference stays valid as more posts come in, because the list holds the post by RefPtr.
    return *post;
  }
  static void SetPicture(Post& post, const std::string& picture) {
    post.type = ContentType::kPicture;
    post.image_path = picture;
    post.bitmap = BitmapCache::Get().Find("img/wallpapers/" + picture + ".png");
  }
  void Show(UIManager& manager) const {
    auto& board = manager.Create<BoardUI>();
    board.SetChannel(channel);
    board.Open();
  }

  // Initialized before the constructor body runs, which already uses it. The const covers the
  // pointer only, so the channel itself can still be changed.
  const RefPtr<Channel> channel = MakeRef<Channel>();
};

void OpenBoard(UIManager& manager) {
  SampleBoard sample;
  // The constructor ends at "102", so only the post added next lies beyond the last read one.
  sample.channel->last_read_post = "102";
  sample.channel->pinned_post_id = sample.Add("下個月讀《慢慢致富》，記得先借書。").id;
  sample.Show(manager);
}

void OpenLockedBoard(UIManager& manager) {
  SampleBoard sample;
  sample.channel->creator = "2";
  sample.channel->price = 99;
  sample.Add("加我好友領飆股").reported = 1;
  // Locks the three posts from the constructor and leaves the reported one open.
  for (const RefPtr<Post>& post : sample.channel->post_list) post->locked = !post->reported;
  sample.Show(manager);
}

void OpenEditor(UIManager& manager) {
  const SampleBoard sample;
  auto& editor = MakeScreen<PostEditUI>(manager);
  editor.EditPost(sample.channel->post_list, "100");
  editor.SetVisible(true);
}

void OpenTags(UIManager& manager) {
  auto& tags = manager.Create<HashTagListUI>();
  // The temporary board is gone after this statement; the store's channel list keeps the channel
  // alive.
  tags.SetChannel(SampleBoard().channel, HashTagListUI::Mode::kEdit);
  tags.Open();
}

void OpenLikers(UIManager& manager) {
  const RefPtr<Post> post = SampleBoard().channel->post_list.At(0);
  // The counts are cut down to match the answer below: two likers of type 1 and one of type 2.
  post->like_count = 3;
  post->like_types = {{1, 2}, {2, 1}};
  auto& likers = manager.Create<PostLikeListUI>();
  likers.SetPost(post);
  likers.Open();
  AnswerSampleCall("getPostLikerList", R"("liker_list":[{"uid":"3","name":"阿凱","like_type":1},
      {"uid":"4","name":"小美","like_type":2},{"uid":"5","name":"林老師","like_type":1}])");
}

const SampleRegistration kSamples({{"chatsessionui_posts", OpenBoard},
                                   {"chatsessionui_locked_posts", OpenLockedBoard},
                                   {"posteditui", OpenEditor},
                                   {"hashtaglistui", OpenTags},
                                   {"postlikelistui", OpenLikers}});

}  // namespace
}  // namespace quorli
