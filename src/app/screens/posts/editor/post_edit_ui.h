#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/form_sections.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/posts/editor/attachment_grid.h"
#include "app/screens/stock/stock_opener.h"

namespace quorli {

class EditPhotoUI;
class GIFListUI;
class HashTagListUI;
class KW_CheckBox;

// Writes or changes a post. It ends with kOk when the post is in the outbox.
//
//   editor_->NewPost(channel);
//   SlideOutTo(*editor_);
class PostEditUI final : public CustomUI {
 public:
  // Without a channel, the user chooses among those that they manage when they publish.
  void NewPost(RefPtr<Channel> channel);
  // Returns false when the list doesn't have that post.
  bool EditPost(const PostList& list, const std::string& id);
  PostDraft BuildPost() const;

  const char* GetClassName() const override { return "PostEditUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;

 private:
  void BindAttachments();
  // Those that are stored, and then what the user has added.
  void ShowAttachments(const PostList& list, const Post& post, std::vector<Attachment> added = {});
  void FetchAttachments();
  std::string GetDescription() const;
  void FitDescription();
  void PickTag();
  void SetTag(const std::string& id);
  void ShowPicture(const Attachment& attachment);
  void Publish();

  RefPtr<Channel> channel_;
  RefPtr<UserDataLite> author_;
  // As they were when the editor was opened. The post is null for a new one.
  RefPtr<Post> post_;
  std::vector<RefPtr<Post>> parts_;
  std::string tag_id_;

  KW_RichEdit* description_ = nullptr;
  KW_CheckBox* lock_switch_ = nullptr;
  KW_CheckBox* download_switch_ = nullptr;
  FormSections sections_;
  std::unique_ptr<AttachmentGrid> attachments_;
  ChannelPicker channel_picker_{*this};
  StockOpener stocks_{*this};
  LazyScreen<EditPhotoUI> viewer_{*this};
  LazyScreen<GIFListUI> gifs_{*this};
  LazyScreen<HashTagListUI> tags_{*this};
};

}  // namespace quorli
