/*
 * Fits one box, used again and again, to each question. ShowText sets the text, picks its font
 * size and changes the label's height, and PlaceBox then centres the result. After that the
 * default button gets its look and the focus. Between questions the box remembers whether the
 * buttons' looks are swapped, how high the label was at first and when it was last closed.
 */
#include "app/core/dialogs/message_box_ui.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "app/core/screen/translate_layout.h"
#include "kit/base/clock.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

constexpr const char* kLayout = "cmessageboxui.xml";
constexpr float kLargestShare = 0.7f;  // of the window's height
constexpr int kSmallestFont = 12;

std::string BreakLines(std::string_view text) {
  constexpr std::string_view kBreak = "<br>";
  std::string lines;
  // Each pass moves the text before a break over, so the rest, or a whole text without breaks, is
  // added after the loop.
  for (size_t end; (end = text.find(kBreak)) != text.npos;
       text.remove_prefix(end + kBreak.size())) {
    lines += text.substr(0, end);
    lines += '\n';
  }
  return lines += text;
}

}  // namespace

bool CMessageBoxUI::Open() { return LoadProject(kLayout); }

void CMessageBoxUI::BindControls(ContextObjects& context) {
  TranslateLayout(project(), kLayout);
  context.anchor = project().FindObject("BgPanel");
  context.ok = project().FindObject("OkButton");
  context.cancel = project().FindObject("CancelButton");
  context.yes = project().FindObject("YesButton");
  context.no = project().FindObject("NoButton");
  text_ = project().Find<KW_Label>("TextLabel");
  // FitFont starts from this font for each question.
  font_ = text_->font();
  if (const KW_Control* background = project().Find("BasePanel")) project().Pin(*background);
  // A click on anything but a button takes the focus away, and Enter would answer no more.
  for (const auto& object : project().objects()) {
    if (object->type() == ControlType::kBitButton) continue;
    object->control().on_click = [this] { FocusDefaultButton(); };
  }
}

void CMessageBoxUI::OnResize(int width, int height) {
  fit_.Apply(project(), {width, height});
  // Measured once, after the first fit and before a question has changed the label; 0 means not
  // yet measured. It is the least height that ShowText allows.
  if (smallest_text_ == 0) smallest_text_ = text_->height();
  PlaceBox();
}

// Makes the box alone the client area, so that it is the box that gets centred. This must run
// again whenever the box has changed its size.
void CMessageBoxUI::PlaceBox() {
  const Rect& box = context().anchor->control().bounds();
  SetAnchorPoint(box.left, box.top);
  SetClientSize(box.width(), box.height());
  SetAlign(Align::kCenter, Align::kCenter);
}

void CMessageBoxUI::OnVisibleChanged(bool visible) {
  if (visible) ShowText();
  MessageBoxUI::OnVisibleChanged(visible);
  if (!visible) {
    closed_at_ = ClockMilliseconds();
    return;
  }
  HighlightDefaultButton();
  FocusDefaultButton();
  // Its buttons stand where the last question was answered, and say the same.
  KW_Desktop& desktop = manager().desktop();
  // True if there was no input after the last closing: closed at 510, an input at 500 counts and
  // one at 900 doesn't. The initial -1 keeps the first question out.
  const bool follows_another = desktop.input_time() <= closed_at_;
  if (follows_another && request().buttons != MessageButtons::kOk) desktop.ExpectSurprise();
}

// What Enter answers looks like it.
void CMessageBoxUI::HighlightDefaultButton() {
  // A swap undoes the one before it, so it may happen only when the default moves to the other
  // button. The flag starts as false because the layout highlights yes.
  if (highlights_no_ == request().defaults_to_no) return;
  highlights_no_ = request().defaults_to_no;
  auto& yes = *project().Find<KW_BitButton>("YesButton");
  auto& no = *project().Find<KW_BitButton>("NoButton");
  std::swap(yes.glyph(), no.glyph());
  std::swap(yes.down_glyph(), no.down_glyph());
  std::swap(yes.enter_glyph(), no.enter_glyph());
  const KW_Font font = yes.font();
  yes.SetFont(no.font());
  no.SetFont(font);
}

// So that Enter answers.
void CMessageBoxUI::FocusDefaultButton() {
  // The last visible button keeps the focus, so yes or no comes before ok.
  for (KW_Object* object :
       {context().ok, request().defaults_to_no ? context().no : context().yes}) {
    KW_Control& button = object->control();
    button.SetFocusable(true);
    if (button.visible()) button.SetFocus();
  }
}

void CMessageBoxUI::ShowText() {
  text_->SetCaption(BreakLines(request().text));
  const auto largest_box =
      static_cast<int>(kLargestShare * static_cast<float>(manager().GetScreenSize().height));
  // On a screen 1000 high the box may have 700. If it now has 300 with a label of 100, the text
  // gets 700 - 200 = 500.
  const int room = largest_box - (client_size().height - text_->height());
  FitFont(room);
  // A text that is too high even in the smallest font gets just the room. The difference below is
  // negative after a longer question, and the box shrinks again.
  const int height = std::min(text_->GetTextHeight(), room);
  GrowControl(project(), *text_, height - text_->height(), smallest_text_);
  PlaceBox();
}

// A text that is too long for the largest box is drawn smaller.
void CMessageBoxUI::FitFont(int room) {
  KW_Font font = font_;
  // The label may still have the smaller font of the last question, which would spoil the
  // measuring.
  text_->SetFont(font);
  while (text_->GetTextHeight() > room && font.size > kSmallestFont) {
    --font.size;
    text_->SetFont(font);
  }
}

bool CMessageBoxUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return false;
  SetVisible(false);
  return true;
}

}  // namespace quorli
