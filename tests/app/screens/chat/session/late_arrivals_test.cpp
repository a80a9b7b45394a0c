// Pictures come later than the messages that they belong to, and nobody knows their sizes before.

#include <memory>
#include <random>
#include <set>
#include <vector>

#include "kit/graphics/bitmap.h"
#include "tests/app/screens/chat/session/session_fixture.h"
#include "tests/support/test_window.h"

namespace quorli {
namespace {

// Others write texts and send pictures in any order, while the user opens the room or the board,
// reads up and down in it, and turns to other windows.
class LateArrivalsTest : public ChatTest, public testing::WithParamInterface<int> {
 protected:
  // The body runs after the members are initialised, so screen_ exists by now. Two requests are
  // submitted and failed at once, and LetPictureArrive later hands them out as ready-made
  // failures.
  LateArrivalsTest() {
    stage_.manager().Create<ClipboardMenuUI>().Open(/*activate=*/false);
    for (const auto& [request, code] : {std::pair(refused_, 404), std::pair(broken_, 0)}) {
      server_.Submit(request);
      server_.Fail("picture", code);
    }
    // It is submitted but neither answered nor failed, so a picture that carries it counts as
    // still on its way.
    server_.Submit(download_);
    screen_.SetChannel(channel_);
  }

  // Odd seeds test a board and even ones a room, which makes twenty of each with the range below.
  bool IsBoard() const { return GetParam() % 2 == 1; }
  // Gives 0 to count - 1, so count must be positive. A plain remainder repeats the same run with
  // any standard library, which the standard distributions don't promise.
  int Pick(int count) { return static_cast<int>(random_() % count); }

  // --- What others do ---
  void Say(ContentType type, const std::string& root = "") {
    const std::string id = GetId(++last_);
    const auto fill = [&](auto& message) {
      message.id = id;
      message.type = type;
      message.root_id = root;
      // Ten minutes lie between two messages, so 144 of them fill a day and a long run passes from
      // one day into the next.
      message.create_time = AddSeconds(first_day_, 600 * last_);
      if (type == ContentType::kText || type == ContentType::kCaption || Pick(5) == 0) {
        // The line with number 0 is always written, so the text is never empty. A 2 from Pick
        // gives 明天, 明天, 北門 on three lines.
        for (int line = Pick(6); line >= 0; --line) message.text += line > 0 ? "明天<br>" : "北門";
      }
      if (type == ContentType::kText) return;
      message.image_path = "https://a.example/" + id + ".png";
      message.request = download_;
      message.reported = Pick(10) == 0;
      // Texts have returned before this, so what LetPictureArrive draws from has a picture to wait
      // for.
      awaited_.emplace_back(&message);
    };
    if (IsBoard()) {
      const auto post = MakeRef<Post>();
      fill(*post);
      post->channel_id = "7";
      post->poster = store_.GetUserLite("2", "7");
      channel_->post_list.Add(post);
    } else {
      const auto chat = MakeRef<Chat>("7");
      fill(*chat);
      chat->seq = last_;
      chat->sender = store_.GetUserLite("2", "7");
      room_->AddChat(chat);
    }
  }
  // A text, a picture, several of them, or a link with its preview.
  void SaySomething() {
    constexpr ContentType kPictures[] = {ContentType::kPicture, ContentType::kPicture,
                                         ContentType::kVideo, ContentType::kAnimation};
    // 0 to 3 is a plain text, 4 a text with a link preview, 5 to 8 a single picture, and 9 a
    // picture that up to three more follow.
    const int kind = Pick(10);
    Say(kind < 5 ? ContentType::kText : kPictures[Pick(std::size(kPictures))]);
    // Taken after Say has raised last_ and before the followers raise it again, so they all name
    // the first message as their root.
    const std::string root = GetId(last_);
    if (kind == 4) Say(ContentType::kCaption, root);
    for (int i = Pick(4); kind == 9 && i > 0; --i) Say(ContentType::kPicture, root);
  }
  void LetNewsArrive() {
    // Counts down to 0 inclusive, so one to four calls of SaySomething come before a single event
    // tells the screen.
    for (int news = Pick(4); news >= 0; --news) SaySomething();
    IsBoard() ? stage_.manager().PostEvent(UIEventId::kPostListChanged, 1)
              : stage_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  }
  void AnswerWithWhatIsKnown() {
    // Names just the posts that the channel already holds, so the answer to the board's request
    // brings nothing new.
    std::string posts;
    for (const RefPtr<Post>& post : channel_->post_list) {
      posts += (posts.empty() ? R"({"id":")" : R"(,{"id":")") + post->id + "\"}";
    }
    AnswerAll("getPostList", "\"post_list\":[" + posts + "]");
    AnswerAll("getChatList");
  }
  // Of any shape. Some never come, and some break on their way and come later.
  void LetPictureArrive() {
    if (awaited_.empty()) return;
    // Chosen from anywhere in the list, so pictures come in another order than their messages.
    const auto next = awaited_.begin() + Pick(static_cast<int>(awaited_.size()));
    // 0 is refused for good, 1 breaks but stays in awaited_ and may be drawn again, and 2 to 7
    // bring a bitmap of random size.
    const int fate = Pick(8);
    (*next)->request = fate == 0 ? refused_ : fate == 1 ? broken_ : nullptr;
    if (fate == 1) return;
    if (fate > 1) {
      // The messages hold bare pointers, so the bitmaps are owned here. The unique_ptr keeps their
      // addresses when the vector grows.
      bitmaps_.push_back(std::make_unique<Bitmap>());
      bitmaps_.back()->SetDisplaySize({100 + Pick(900), 100 + Pick(1500)});
      (*next)->bitmap = bitmaps_.back().get();
    }
    awaited_.erase(next);
  }

  // --- What the user sees ---
  // The texts that are in view from their beginning to their end, and where.
  std::vector<std::pair<std::string, int>> GetTextsInView() const {
    const KW_Control& panel = *screen_.Require("ItemPanel");
    std::vector<std::pair<std::string, int>> texts;
    for (const MessageItem& row : screen_.list().items()) {
      // The shape is measured from the top of its row, so the place of the row is added before it
      // is compared with the panel.
      const Rect text = row.shape.text.MovedBy(0, screen_.list().GetPlace(row).top);
      const bool is_whole = text.top >= panel.top() && text.bottom <= panel.bottom();
      if (text.height() > 0 && is_whole) texts.emplace_back(row.record->id, text.top);
    }
    return texts;
  }
  // What they were led to, or else the uppermost text: nobody reads a picture that is still to
  // come.
  std::string FindWhatIsRead() const {
    for (const MessageItem& row : screen_.list().GetItemsInView()) {
      // Until ComeBack() says that the user has moved, the first unread message is what the list
      // was opened at.
      const bool is_start = row.is_first_unread && !has_moved_;
      const std::string& id = row.record->id;
      if (is_start || (id == looked_up_ && GetTop(id) >= 0)) return id;
    }
    const auto texts = GetTextsInView();
    return texts.empty() ? "" : texts.front().first;
  }
  int GetTop(const std::string& id) const {
    const MessageItem* const row = screen_.list().Find(id);
    return row ? screen_.list().GetPlace(*row).top + row->shape.text.top : 0;
  }
  const std::string& GetReadMark() const {
    return IsBoard() ? channel_->last_read_post : room_->last_read_chat;
  }

  // Runs one frame and notes the texts that are wholly in view while the window is in front. Then
  // each text between the old read mark and the present one must have been noted at some time.
  void Look() {
    stage_.Wait(0.016f);
    if (window_.is_active && !window_.is_covered) {
      for (const auto& [id, top] : GetTextsInView()) seen_.insert(id);
    }
    for (const MessageItem& row : screen_.list().items()) {
      const std::string& id = row.record->id;
      // Ids have the same length, so comparing them as strings follows their order. Pictures
      // without words are left out, because seen_ collects texts.
      if (row.shape.text.height() == 0 || id <= read_before_ || id > GetReadMark()) continue;
      ASSERT_TRUE(seen_.contains(id)) << id << " counts as read";
    }
  }
  void Look(int frames) {
    // A failed ASSERT leaves just the function that it stands in, so the loop has to ask for
    // itself whether to go on.
    for (; frames > 0 && !HasFatalFailure(); --frames) Look();
  }
  void LookUntilRest() {
    // One frame comes first, because a movement may begin in it that IsMoving() can't tell of
    // before.
    do {
      Look();
    } while (screen_.GetScrollCtrl().IsMoving() && !HasFatalFailure());
  }
  void ComeBack() {
    window_.is_active = has_moved_ = true;
    window_.is_covered = false;
    LookUntilRest();
  }
  void LookWhileSomethingArrives(bool is_news) {
    ASSERT_NO_FATAL_FAILURE(LookUntilRest());
    const MessageList& list = screen_.list();
    // Must be worked out before the news comes, since the arrival changes both answers. A room
    // that stands at its end scrolls on to the news, so its texts may leave the view.
    const bool follows_others = is_news && !IsBoard() && (list.IsAtEnd() || list.HasSeenNews());
    const auto before = GetTextsInView();
    const std::string read = FindWhatIsRead();
    const int place = GetTop(read);
    is_news ? LetNewsArrive() : LetPictureArrive();
    ASSERT_NO_FATAL_FAILURE(Look());
    if (follows_others) return;
    const auto after = GetTextsInView();
    for (const auto& [id, top] : before) {
      const auto same = std::ranges::find(after, id, &std::pair<std::string, int>::first);
      ASSERT_NE(same, after.end()) << id << " was pushed out of view";
    }
    // At either end there may be nothing left to scroll by, so the exact place is not demanded
    // there. The texts must still be in view.
    const bool is_held = !screen_.list().IsAtTop() && !screen_.list().IsAtEnd();
    if (is_held) ASSERT_EQ(GetTop(read), place) << read;
  }

  // The parameter is the seed, so a failing case can be run again by its number with the same
  // course of events.
  std::mt19937 random_{static_cast<unsigned>(GetParam())};
  TestWindow window_;
  int last_ = 0;
  std::string read_before_;
  bool has_moved_ = false;  // the user, since the list was opened
  std::string looked_up_;
  std::set<std::string> seen_;
  const RefPtr<HTTPRequest> download_ = MakeRef<HTTPRequest>("https://a.example/picture");
  const RefPtr<HTTPRequest> refused_ = MakeRef<HTTPRequest>("https://a.example/picture");
  const RefPtr<HTTPRequest> broken_ = MakeRef<HTTPRequest>("https://a.example/picture");
  std::vector<RefPtr<ContentData>> awaited_;
  std::vector<std::unique_ptr<Bitmap>> bitmaps_;
  // Must be declared before screen_, which is made as its child, because members are initialised
  // in the order of their declaration.
  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& screen_ = IsBoard() ? static_cast<ChatSessionUI&>(MakeChild<BoardUI>(page_))
                                     : MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

// Sets up read and unread messages, then plays sixty random actions. The checks are in Look() and
// LookWhileSomethingArrives(), which run between the actions and compare the list with what was in
// view before.
TEST_P(LateArrivalsTest, WhatOneReadsStaysAndNothingIsReadUnseen) {
  for (int i = Pick(20); i >= 0; --i) SaySomething();
  read_before_ = GetId(last_);
  for (int i = Pick(12); i > 0; --i) SaySomething();
  channel_->last_read_post = room_->last_read_chat = read_before_;
  // The number is the distance from the id of message 0: 1015 less 1000 gives 15.
  room_->last_read_seq = std::stoi(read_before_) - std::stoi(GetId(0));
  room_->RecountUnread();
  if (!IsBoard()) screen_.SetChatSession(room_);
  page_.SlideOutTo(screen_);
  Look(30);
  AnswerWithWhatIsKnown();
  Do("hover=300,300");
  for (int i = 0; i < 60 && !HasFatalFailure(); ++i) {
    // One in ten scrolls, one jumps to a message or changes the window, one brings news, and the
    // other seven bring pictures.
    const int action = Pick(10);
    if (action == 0) {
      ComeBack();
      Do(Pick(2) ? "wheel=3" : "wheel=-3");
      Look(30);
    } else if (action == 1 && Pick(2)) {
      ComeBack();
      looked_up_ =
          screen_.list().items()[Pick(std::ranges::ssize(screen_.list().items()))].record->id;
      screen_.ShowChat(looked_up_, /*jump=*/Pick(2));
    } else if (action == 1) {
      // Both are drawn apart, so a window may be active and yet covered. ComeBack() ends either
      // state.
      window_.is_active = Pick(2);
      window_.is_covered = Pick(2);
    } else {
      LookWhileSomethingArrives(/*is_news=*/action == 2);
      Look(Pick(20));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Any, LateArrivalsTest, testing::Range(0, 40));

}  // namespace
}  // namespace quorli
