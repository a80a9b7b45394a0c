#include "app/screens/channels/joining/join_channel_ui.h"

#include "app/backend/calls/channel_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/one_line.h"
#include "app/core/screen/form_ui.h"
#include "app/screens/channels/joining/channel_joining.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/channels.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// A channel's password isn't masked: it may be Chinese, and masked fields have no input method.
int32_t GetRequest(const Channel& channel) {
  if (channel.auth_type == JoinRule::kPassword) return Text::PasswordToJoin;
  if (channel.auth_type == JoinRule::kSerial) return Text::SerialToJoin;
  return channel.join_quiz.empty() ? Text::IntroduceToJoin : Text::AnswerToJoin;
}

}  // namespace

void JoinChannelUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  sections_.Bind(*this, *Require("BgPanel"), {"LinePanel", "AnswerPanel", "PicturePanel"});
  line_ = Require<KW_Edit>("Edit");
  answer_ = Require<KW_RichEdit>("RichEdit");
  LinkFields({line_}, [this] { Send(); });
  picture_.is_temporary = true;
  picture_.on_picked = [this] { ShowPicture(); };
  KW_Control* const image = Require("ImagePanel");
  image->on_after_draw = [this, image] {
    DrawRoundImage(image->bounds(), 0, picture_.bitmap(), look::kWhite, kCardCorner);
  };
  OnClick("PicButton", [this] { picture_.Pick(); });
  OnClick("DeletePanel", [this] {
    picture_.Clear();
    ShowPicture();
  });
  OnClick("OKButton", [this] { Send(); });
}

void JoinChannelUI::ShowPicture() {
  sections_.Show("PicturePanel", picture_.IsSet());
  FitLongText();
}

bool JoinChannelUI::AsksQuestion() const {
  return channel_->auth_type != JoinRule::kPassword && channel_->auth_type != JoinRule::kSerial;
}

KW_EditBase& JoinChannelUI::GetField() const {
  if (AsksQuestion()) return *answer_;
  return *line_;
}

void JoinChannelUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  picture_.Clear();
  line_->SetText("");
  answer_->Clear();
  if (!visible) return;
  ShowPicture();
  sections_.Show("LinePanel", !AsksQuestion());
  sections_.Show("AnswerPanel", AsksQuestion());
  std::string text = GetText(GetRequest(*channel_));
  if (AsksQuestion() && !channel_->join_quiz.empty()) {
    text += "\n" + GetText(Text::JoinQuestion, MakeLine(channel_->join_quiz, 300));
  }
  SetLongText(*Require<KW_HTMLViewer>("QuestionHTML"), EscapeHtml(text));
  SetScrollBar(Require<KW_Scrollbar>("ScrollBar"), ScrollArea::kWindow);
}

void JoinChannelUI::OnActivate(bool active) {
  DialogUI::OnActivate(active);
  if (active) GetField().SetFocus();
}

void JoinChannelUI::Send() {
  if (!CheckForm({{!GetField().text().empty(), Text::EnterJoinAnswer}})) return;
  picture_.Upload([this] {
    // A pasted serial often brings blanks along.
    std::string answer = GetField().text();
    if (channel_->auth_type == JoinRule::kSerial) answer = std::string(TrimBlanks(answer));
    Await(joinChannel(*GetGameCenter(), channel_->id, answer, picture_.image_url()),
          [this](const Reply& reply) {
            if (!reply.ok()) return Tell(DescribeJoinRefusal(reply));
            FinishWith(DialogResult::kOk);
            SetVisible(false);
          });
  });
}

}  // namespace quorli
