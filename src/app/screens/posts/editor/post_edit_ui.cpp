/*
 * Runs the form in which a post is written or changed. NewPost clears it and EditPost fills it
 * from an existing post; one of them has to come before the screen is shown, as they set the
 * author it displays. Whether post_ is set decides in Publish between updating that post and
 * publishing a new one to each chosen channel. Attachments from files, the clipboard, GIFs and
 * stock charts all go into the grid, and BuildPost gathers them with the text and settings into
 * one draft.
 */
#include "app/screens/posts/editor/post_edit_ui.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/post.h"
#include "app/backend/refusals.h"
#include "app/core/markup_links.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "app/screens/gifs/gif_list_ui.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "app/screens/posts/tags/hash_tag_list_ui.h"
#include "app/stock/stock_center.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/posts.h"

namespace quorli {
namespace {

// The server refuses more, and by then the text would have left the editor.
constexpr size_t kMaxTextBytes = 60'000;

}  // namespace

void PostEditUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("DescEdit");
  sections_.Bind(*this, context.anchor->control(), {"LockPanel", "TagPanel"});
  description_ = Require<KW_RichEdit>("DescEdit");
  description_->on_text_changed = [this] { FitDescription(); };
  lock_switch_ = Require<KW_CheckBox>("LockButton");
  download_switch_ = Require<KW_CheckBox>("DownloadButton");
  OnClick("TagButton", [this] { PickTag(); });
  // Reads author_ at each call, since every post opened may bring another one.
  ShowPictureOn(*Require<KW_BitPanel>("PhotoPanel"), [this] { return author_->avatar; });
  Listen(UIEventId::kImageDownloaded, [this] { author_->LoadAvatar(); });
  AddInput([this] { return tag_id_; });
  BindAttachments();
}

void PostEditUI::BindAttachments() {
  attachments_ = std::make_unique<AttachmentGrid>(*this);
  attachments_->on_tap = [this](const Attachment& attachment) { ShowPicture(attachment); };
  // The handlers below outlive this function, so each keeps its own copy of `add`.
  const auto add = [this](const std::vector<PickedFile>& files) {
    attachments_->Add(MakeDraft(files));
  };
  OnClick("PicButton", [=, this] { PickFiles({.several = true, .videos = true}, add); });
  OnClick("FileButton", [=, this] { PickFiles({.any_file = true}, add); });
  Handle(UIEventId::kPicturePasted, [=, this](const UIEvent&) {
    PastePicture([add](const std::string& file) { add({{.path = file, .second_path = file}}); });
    return true;
  });
  OnClick("GifButton", [this] {
    ShowDialog(*gifs_, [this] {
      ChatMessageDraft gif(ContentType::kAnimation);
      gif.content = gifs_->picked_file();
      attachments_->Add(gif);
    });
  });
  stocks_.on_share = [this](const ChatMessageDraft& chart) { attachments_->Add(chart); };
  OnClick("StockButton", [this] { stocks_.Pick(); });
  Require("StockButton")->SetVisible(HasStockService());
}

// --- Which post ---

void PostEditUI::NewPost(RefPtr<Channel> channel) {
  GameCenter& store = *GetGameCenter();
  channel_ = std::move(channel);
  post_ = nullptr;
  parts_.clear();
  author_ = store.GetOwnEntry(channel_ ? channel_->id : "");
  Require<KW_Label>("ChannelLabel")
      ->SetCaption(channel_ ? channel_->name : GetText(Text::ChannelsChosenLater));
  // Nobody subscribes to a free channel. The post stays locked, in case it costs something later.
  sections_.Show("LockPanel", !channel_ || channel_->price > 0);
  sections_.Show("TagPanel", bool(channel_));
  // SetTag looks in channel_, which therefore has to be set by now.
  SetTag("");
  description_->SetText("");
  attachments_->SetItems({});
  lock_switch_->SetChecked(true);
  download_switch_->SetChecked(false);
}

bool PostEditUI::EditPost(const PostList& list, const std::string& id) {
  const RefPtr<Post> post = list.FindById(id);
  // Returns before anything is touched, so a missing post leaves the form as it was.
  if (!post) return false;
  NewPost(GetGameCenter()->channels.FindById(post->channel_id));
  // A copy keeps the state from which the editing started, even if the list's post is updated
  // meanwhile.
  post_ = MakeRef<Post>(*post);
  author_ = post->poster;
  lock_switch_->SetChecked(post->locked);
  download_switch_->SetChecked(post->sharable);
  SetTag(post->tag_id);
  // A file's text is its name, which isn't a description to edit.
  if (post->type != ContentType::kFile) description_->SetText(StripMarkup(post->text));
  description_->SetCaret(description_->text().size());

  ShowAttachments(list, *post);
  return true;
}

// The order is the post's own attachment, its parts, then the added ones. parts_ gets copies for
// UpdatePost, which needs them as they were apart from what the user does in the grid.
void PostEditUI::ShowAttachments(const PostList& list, const Post& post,
                                 std::vector<Attachment> added) {
  std::vector<Attachment> items;
  // A post of text alone has nothing to show here.
  if (!post.image_path.empty() || !post.content.empty()) items.push_back(Attachment::Of(post));
  parts_.clear();
  for (const RefPtr<Post>& part : GetPostParts(list, post.id)) {
    items.push_back(Attachment::Of(*part));
    parts_.push_back(MakeRef<Post>(*part));
  }
  std::ranges::move(added, std::back_inserter(items));
  attachments_->SetItems(std::move(items));
}

// As others have left them. What the user has written or added stays, and so does what it was based
// on.
void PostEditUI::FetchAttachments() {
  const auto board = MakeRef<Channel>();  // of its own, since that of the screen may be filtered
  board->id = post_->channel_id;
  const PostQuery all_since{.page = {.max_count = 0, .first_id = post_->id}};
  // The call gets a bare pointer, and the handler's copy of `board` keeps the channel alive until
  // the reply.
  Await(getPostList(*GetGameCenter(), board.get(), all_since), [=, this](const Reply& reply) {
    const RefPtr<Post> now = board->post_list.FindById(post_->id);
    const auto is_file = [](const Post& post) { return post.type == ContentType::kFile; };
    // The form stays as it is when the fetch fails, when the post is gone, or when either version
    // is a file.
    if (!reply.ok() || !now || is_file(*now) || is_file(*post_)) return;
    // Like those that were added, the one that the post itself carries has no id.
    std::vector<Attachment> added = attachments_->items();
    // What remains are the user's own additions. Items with an id come back with the fetched
    // parts, and the post's own attachment is known by having no local file and the paths of
    // post_. This has to happen while post_ is still the old version.
    std::erase_if(added, [this](const Attachment& item) {
      const ContentData& content = *item.content;
      const bool is_of_post = item.picture_file.empty() && item.file.empty() &&
                              content.image_path == post_->image_path &&
                              content.content == post_->content;
      return is_of_post || !content.id.empty();
    });
    // The fetched post becomes the new base for saving, while `opened` still gives the old text
    // and settings.
    const RefPtr<Post> opened = std::exchange(post_, MakeRef<Post>(*now));
    ShowAttachments(board->post_list, *now, std::move(added));
    const auto keep_settings = [&](Post& post) {
      post.tag_id = opened->tag_id;
      post.locked = opened->locked;
      post.sharable = opened->sharable;
    };
    // GetDescription hands this text to MarkupEdited along with the editor's, so it must be the
    // one the user started from, not what somebody else has written since.
    post_->text = opened->text;
    keep_settings(*post_);
    // The parts carry the same settings, so they too are put back to those the form was opened
    // with.
    for (const RefPtr<Post>& part : parts_) keep_settings(*part);
  });
}

std::string PostEditUI::GetDescription() const {
  const bool had_text = post_ && post_->type != ContentType::kFile;
  // The editor holds the text without its markup, so the original goes along. For a file it is
  // empty, because its name was never put into the editor.
  return MarkupEdited(description_->text(), had_text ? post_->text : "");
}

PostDraft PostEditUI::BuildPost() const {
  return {GetDescription(), attachments_->items(), lock_switch_->checked(),
          download_switch_->checked(), tag_id_};
}

// --- The screen ---

std::optional<PageBars> PostEditUI::GetBars() {
  return PageBars{
      post_ ? Text::EditPost : Text::WritePost,
      {{OptionButton::kAction, [this] { Publish(); }, post_ ? Text::Save : Text::Publish}}};
}

void PostEditUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  author_->LoadAvatar();
  Require<KW_Label>("NameLabel")->SetCaption(author_->name);
  // OnResize does nothing while the screen is hidden, so the fitting is made up for here.
  FitDescription();
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  // Coming back from another screen, such as the tag list, keeps the place in the form.
  if (!IsReturning()) bar->SetValue(bar->min());
}

void PostEditUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (!IsVisible()) return;
  FitDescription();
  attachments_->LayOut();
}

void PostEditUI::FitDescription() {
  constexpr int kMinLines = 4;
  const int line = description_->line_height();
  const int wanted = description_->line_count() * line;
  // A change in height may move the caret's line out of view, so it is brought back, but only
  // then.
  if (GrowPanel(*description_, wanted - description_->height(), kMinLines * line) != 0) {
    KeepFocusVisible(/*force=*/true);
  }
}

// --- What the user does ---

void PostEditUI::PickTag() {
  tags_->SetChannel(channel_, HashTagListUI::Mode::kPick);
  tags_->chosen_tag_id = tag_id_;
  // The present tag may have been renamed or deleted there.
  SlideOutTo(*tags_, [this](DialogResult result) {
    SetTag(result == DialogResult::kOk ? tags_->chosen_tag_id : tag_id_);
  });
}

void PostEditUI::SetTag(const std::string& id) {
  const RefPtr<HashTag> tag = channel_ ? channel_->hashtag_list.FindById(id) : nullptr;
  // An id that the channel doesn't know becomes no tag, so a deleted one isn't sent with the post.
  tag_id_ = tag ? tag->id : "";
  Require<KW_Label>("TagLabel")->SetCaption(tag ? "#" + tag->text : GetText(Text::NoTag));
}

void PostEditUI::ShowPicture(const Attachment& attachment) {
  // Files, and pictures that haven't arrived yet, have nothing to view.
  if (!attachment.content->bitmap) return;
  viewer_->SetImage(attachment.content->bitmap->path(), "");
  viewer_->SetTool(PhotoTool::kView);
  ShowDialog(*viewer_);
}

// The channels are asked for here, so that the post isn't lost when the user chooses none.
void PostEditUI::Publish() {
  const PostDraft draft = BuildPost();
  // Either a text or an attachment is enough. The limit is on the bytes of the final markup, so a
  // text with many non-Latin letters reaches it with fewer characters.
  if (!CheckForm({{!draft.text.empty() || !draft.attachments.empty(), Text::PostIsEmpty},
                  {draft.text.size() <= kMaxTextBytes, Text::PostIsTooLong}})) {
    return;
  }
  if (post_) {
    return Await(UpdatePost(*post_, parts_, draft), [this](const Reply& reply) {
      // Only success closes the form; after a refusal the user's text is still there.
      if (reply.ok()) return SlideBack(DialogResult::kOk);
      const bool shows_others = reply.Is(CommonRefusal::kOutdated) && !reply.Data<std::string>();
      Tell(ExplainFailure(reply), [=, this] {
        // Fetching waits until the message is closed. The next attempt then starts from the post
        // as it is on the server.
        if (shows_others) FetchAttachments();
      });
    });
  }
  // The picker answers after this function has returned, so the draft is captured by value.
  const auto publish = [this, draft](const ChannelPicker::Channels& channels) {
    for (const RefPtr<Channel>& channel : channels) PublishPost(*channel, draft);
    SlideBack(DialogResult::kOk);
  };
  // A known channel takes the same path as picked ones, as a list of one.
  if (channel_) return publish({channel_});
  channel_picker_.Pick(Text::PublishWhere, GetGameCenter()->GetManagedChannels(), publish);
}

}  // namespace quorli
