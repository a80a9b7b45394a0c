/*
 * Sets up a channel board against a scripted server. A test adjusts the shared channel, opens the
 * board, which asks for tags and posts, and feeds it answers built from small JSON helpers.
 */
#pragma once

#include <string>

#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/posts/board/post_board.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tests/app/screens/page_fixture.h"
#include "texts/chat.h"
#include "texts/posts.h"

namespace quorli {

// The board of somebody else's channel, which has the tags "news" and "notes".
class BoardTest : public PageTest {
 protected:
  BoardTest() {
    LoadEmojiPresets();
    stage_.manager().Create<ClipboardMenuUI>().Open(/*activate=*/false);
    channel_->id = "7";
    channel_->name = "茶會";
    channel_->creator = "2";
    channel_->grant_status = GrantStatus::kMember;
    store_.channels.Add(channel_);
    board_.SetChannel(channel_);
  }

  // Changes the channel without telling the board, so it counts from the next time the creator is
  // looked at.
  void BeOwner() { channel_->creator = store_.GetUid(); }
  // The members of a post, for a list in an answer.
  static std::string Json(int id, const std::string& members) {
    return R"({"channel_id":"7","poster":{"uid":"2","name":"Ting"},"id":")" + std::to_string(id) +
           "\"," + members + "}";
  }
  // Texts(100, 101) gives two posts, "post 100" and "post 101", joined by a comma. A single post
  // is thus a plain object.
  static std::string Texts(int first, int last) {
    std::string posts;
    for (int id = first; id <= last; ++id) {
      posts += (id > first ? "," : "") + Json(id, R"("text":"post )" + std::to_string(id) + "\"");
    }
    return posts;
  }
  void AnswerPosts(const std::string& posts) {
    Answer("getPostList", R"("post_list":[)" + posts + "]");
  }
  void AnswerTags() {
    Answer("getHashTagList",
           R"("list":[{"id":"t1","text":"news","seq":1},{"id":"t2","text":"notes","seq":2}])");
  }
  void OpenBoard(const std::string& posts) {
    Enter(board_);
    AnswerTags();
    AnswerPosts(posts);
  }

  PostCards& cards() const { return board_.FindPart<PostBoard>()->cards(); }
  // Clicks a button of the first card's header, or with `in_footer` of its footer.
  void ClickOnCard(const char* control, bool in_footer = false) {
    const Rect button = board_.Require(control)->bounds();
    const Rect model = board_.Require("PostPanel")->bounds();
    const MessageItem& item = cards().items().front();
    const Rect card = item.shape.bubble.MovedBy(0, cards().GetPlace(item).top);
    const int shift = in_footer ? card.bottom - model.bottom : card.top - model.top;
    Click(std::to_string(button.left + 10) + "," + std::to_string(button.top + shift + 10));
  }

  // The store and the board get this same object, so tests can change it and read it directly.
  const RefPtr<Channel> channel_ = MakeRef<Channel>();
  BoardUI& board_ = MakeChild<BoardUI>(page_);
};

}  // namespace quorli
