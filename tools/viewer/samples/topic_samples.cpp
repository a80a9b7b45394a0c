/*
 * Registers the topic list, one topic with its replies, and the topic editor. All three take their
 * data from a SampleForum, which builds a channel, adds it to the sample store and keeps the topic
 * with the picture at hand. The screens are given that channel and topic first and are made
 * visible afterwards.
 */
#include "app/screens/topics/edit_topic_ui.h"
#include "app/screens/topics/topic_content_ui.h"
#include "app/screens/topics/topic_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// A long topic, and one with a picture and replies.
class SampleForum {
 public:
  // The members are initialised before this body runs, so channel and last_id_ can be used here at
  // once.
  SampleForum() {
    channel->id = "7";
    GetSampleStore().channels.Add(channel);
    std::string text;
    for (int i = 0; i < 6; ++i) text += "下個月想讀小說還是繼續散文？歡迎大家推薦。";
    Add(channel->topics, "林老師", text);
    topic = Add(channel->topics, "小美", "大家會在書上畫線嗎？我都另外抄在筆記本裡。");
    topic->image_path = "desk";
    topic->bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_desk.png");
    topic->liked = topic->read = true;
    topic->like_count = 5;
    topic->child_count = 2;
    // Replies are tied to their topic by root_id. There are two, which child_count above has to
    // match.
    Add(topic->replies, "沛沛", "我折書角，被我姊念了好多年")->root_id = topic->id;
    Add(topic->replies, "阿嬤", "我夾發票，順便對獎。上次還真的中了兩百塊，又多買了一本。")
        ->root_id = topic->id;
    topic->is_edited = topic->replies.At(1)->is_edited = true;
  }

  const RefPtr<Channel> channel = MakeRef<Channel>();
  RefPtr<Topic> topic;

 private:
  RefPtr<Topic> Add(GCArray<Topic>& list, const std::string& name, const std::string& text) {
    const auto added = MakeRef<Topic>();
    // Topics and replies share one counter: the long topic is "1", the one with the picture "2",
    // and its replies "3" and "4".
    added->id = std::to_string(++last_id_);
    added->sender->name = name;
    added->text = text;
    added->create_time = LocalTimeNow();
    list.Add(added);
    return added;
  }

  int last_id_ = 0;
};

void OpenTopics(UIManager& manager) {
  ShowScreen<TopicListUI>(manager,
                          [](TopicListUI& list) { list.SetChannel(SampleForum().channel); });
}

void OpenThread(UIManager& manager) {
  const SampleForum sample;
  auto& thread = MakeScreen<TopicContentUI>(manager);
  thread.SetTopic(sample.channel, sample.topic);
  thread.SetVisible(true);
}

void OpenEditor(UIManager& manager) {
  const SampleForum sample;
  auto& editor = MakeScreen<EditTopicUI>(manager);
  editor.SetTopic(sample.channel, sample.topic, nullptr);
  editor.SetVisible(true);
}

const SampleRegistration kSamples({{"topiclistui", OpenTopics},
                                   {"topiccontentui", OpenThread},
                                   {"edittopicui", OpenEditor}});

}  // namespace
}  // namespace quorli
