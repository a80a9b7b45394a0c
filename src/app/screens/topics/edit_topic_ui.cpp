/*
 * Fills the dialog from a topic, keeps its height in step with the text, and sends the result.
 * SetTopic takes a snapshot of the fields through BuildTopic, and Submit builds the topic again
 * the same way, so that SaveChanges gets both states. Whether the picture panel is shown decides
 * if the topic has a picture at all.
 */
#include "app/screens/topics/edit_topic_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/post.h"
#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/look.h"
#include "texts/topics.h"

namespace quorli {

void EditTopicUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("TopicEdit");
  edit_ = Require<KW_RichEdit>("TopicEdit");
  edit_->on_text_changed = [this] { FitTextEdit(); };
  sections_.Bind(*this, context.anchor->control(), {"PicturePanel"});
  Require("ImagePanel")->on_after_draw = [this] { DrawPicture(); };
  picture_.on_picked = [this] { ShowPicture(true); };
  OnClick("PicButton", [this] { picture_.Pick(); });
  // Hiding the panel is what removes the picture of an edited topic: clearing the field alone
  // would bring the old one back.
  OnClick("DeletePanel", [this] {
    picture_.Clear();
    ShowPicture(false);
  });
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("NoButton", [this] { Dismiss(); });
  AddInput([this] { return std::to_string(sections_.IsShown("PicturePanel")); });
  WhenLeft([this] { picture_.Clear(); });
}

// An edited topic keeps its picture whether that has been loaded or not.
void EditTopicUI::SetTopic(RefPtr<Channel> channel, RefPtr<Topic> edited, RefPtr<Topic> root) {
  channel_ = std::move(channel);
  edited_ = std::move(edited);
  root_ = std::move(root);
  const int32_t title = edited_ ? Text::EditTopic : root_ ? Text::Reply : Text::NewTopic;
  Require<KW_Label>("TitleLabel")->SetCaption(GetText(title));
  edit_->SetText(edited_ ? StripMarkup(edited_->text) : "");
  edit_->SetCaret(edit_->text().size());
  ShowPicture(edited_ && !edited_->image_path.empty());
  // BuildTopic reads the id, root and picture from opened_, so the edited topic goes in first. The
  // second step replaces it with what the fields make of it, and therefore must follow SetText and
  // ShowPicture.
  opened_ = edited_ ? *edited_ : Topic();
  opened_ = BuildTopic();
}

void EditTopicUI::OnResize(int width, int height) {
  DialogUI::OnResize(width, height);
  if (IsVisible()) FitTextEdit();
}

void EditTopicUI::ShowPicture(bool shown) {
  sections_.Show("PicturePanel", shown);
  FitTextEdit();
}

// The dialog grows with its text until it fills the window. Then the text scrolls.
void EditTopicUI::FitTextEdit() {
  constexpr int kMinLines = 4;
  const int line = edit_->line_height();
  const int around = Require("BgPanel")->height() - edit_->height();
  // One line is left free. With a window of 600, 200 around the text and lines of 20, at most 19
  // lines fit.
  const int lines_that_fit = (Require("BasePanel")->height() - around) / line - 1;
  const int lines = std::min(edit_->line_count(), lines_that_fit);
  GrowPanel(*edit_, lines * line - edit_->height(), kMinLines * line);
}

void EditTopicUI::DrawPicture() const {
  // A newly picked picture goes before the topic's own. While neither is there, a plain colour
  // fills the place.
  Bitmap* const picture = picture_.IsSet() || !edited_ ? picture_.bitmap() : edited_->bitmap;
  DrawRoundImage(Require("ImagePanel")->bounds(), 0, picture,
                 picture ? look::kWhite : look::kRowLine, kCardCorner);
}

Topic EditTopicUI::BuildTopic() const {
  Topic topic;
  topic.id = opened_.id;
  topic.root_id = root_ ? root_->id : opened_.root_id;
  // The field was filled with stripped text, so the former markup is handed over along with the
  // new text.
  topic.text = MarkupEdited(TrimBlanks(edit_->text()), edited_ ? edited_->text : "");
  if (!sections_.IsShown("PicturePanel")) return topic;
  topic.type = picture_.IsSet() ? ContentType::kPicture : opened_.type;
  topic.image_path = picture_.IsSet() ? picture_.image_url() : opened_.image_path;
  topic.content = picture_.IsSet() ? picture_.content_url() : opened_.content;
  return topic;
}

void EditTopicUI::Submit() {
  if (!CheckForm({{!TrimBlanks(edit_->text()).empty(), Text::TopicIsEmpty}})) return;
  // The topic is built only after the upload, as it takes the picture's addresses from picture_.
  // If saving fails, the dialog stays open with its text.
  picture_.Upload([this] {
    Await(SaveChanges(channel_, opened_, BuildTopic()), [this](const Reply& reply) {
      if (!reply.ok()) return Tell(ExplainFailure(reply, Text::TopicNotSent));
      FinishWith(DialogResult::kOk);
      SetVisible(false);
    });
  });
}

}  // namespace quorli
