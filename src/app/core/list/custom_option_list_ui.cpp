/*
 * Runs a sheet of options that slides in at the bottom and leaves with a result. Becoming visible
 * forgets the last choice, lays out the rows, fits the height and only then starts the slide. A
 * tap stores the option in chosen_ and hands it to OnOptionChosen, which by default marks it alone
 * and confirms. Confirm and Cancel meet in CloseWith, which sets the result and slides the sheet
 * out, and the handler given to WhenLeft then runs the option's action. Taps and closing are
 * ignored during a slide.
 */
#include "app/core/list/custom_option_list_ui.h"

#include <algorithm>

#include "app/core/screen/main_frame_ui.h"
#include "kit/base/search_text.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/scrollbar.h"

namespace quorli {
namespace {

// In heights of the sheet a second.
constexpr float kUpSpeed = 4;
// At these speeds the sheet takes a quarter of a second to come up and half a second to go down.
constexpr float kDownSpeed = 2;

}  // namespace

void CustomOptionListUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  SetFlag(kTopMost, true);
  title_ = project().Find<KW_Label>("TitleLabel");
  // T follows from the pointer that is passed in. A control that the layout lacks leaves null
  // there, and one that exists is hidden, as it only serves for drawing rows.
  const auto find_template = [this]<typename T>(T** control, const char* name) {
    *control = project().Find<T>(name);
    if (*control) (*control)->Hide();
  };
  find_template(&item_panel_, "ItemPanel");
  find_template(&image_, "ImagePanel");
  find_template(&label_, "ItemLabel");
  find_template(&line_, "SeperatorPanel");
  find_template(&check_, "CheckPanel");
  KW_Scrollbar* bar;
  find_template(&bar, "ScrollBar");

  list_ = std::make_unique<ItemList>(
      ItemList::Controls{
          .panel = &context.anchor->control(), .item = item_panel_, .text = nullptr, .bar = bar},
      GetScrollCtrl());
  list_->draw_item = [this](ListItem& item, const ItemPainter& painter) {
    DrawOption(static_cast<OptionItem&>(item), painter);
  };
  list_->on_tap = [this](ListItem& item, int part) {
    // A tap while the sheet slides out would otherwise replace chosen_ after the result was set,
    // and the wrong action would run.
    if (IsSliding()) return;
    chosen_.Assign(&static_cast<OptionItem&>(item));
    OnOptionChosen(*chosen_);
  };
  for (const char* name : {"BackButton", "BasePanel"}) {
    if (KW_Control* control = project().Find(name)) control->on_click = [this] { Cancel(); };
  }
  WhenLeft([this] {
    const RefPtr<OptionItem> chosen = chosen_;  // its action may fill the sheet anew
    // The result is checked as well, because an OnOptionChosen that doesn't confirm leaves chosen_
    // set when the user cancels later.
    if (result() == DialogResult::kOk && chosen && chosen->action) chosen->action();
  });
}

// --- Options ---

void CustomOptionListUI::SetTitle(std::string_view title) {
  if (title_) title_->SetCaption(title);
}

const std::string& CustomOptionListUI::GetTitle() const {
  // Static, since the function returns a reference that has to outlive the call.
  static const std::string kNone;
  return title_ ? title_->caption() : kNone;
}

OptionItem& CustomOptionListUI::AddOption(std::string text, std::string key, bool chosen) {
  return AddOption(MakeRef<OptionItem>(std::move(text), std::move(key), chosen));
}

OptionItem& CustomOptionListUI::AddAction(ScreenText text, std::function<void()> action,
                                          bool chosen) {
  OptionItem& option = AddOption(std::move(text.text), {}, chosen);
  option.action = std::move(action);
  return option;
}

OptionItem& CustomOptionListUI::AddOption(RefPtr<OptionItem> option) {
  return static_cast<OptionItem&>(*list_->items().emplace_back(std::move(option)));
}

void CustomOptionListUI::ClearOptions() {
  list_->Clear();
  chosen_ = nullptr;
  // A visible sheet keeps its scroll position when it is filled anew; a hidden one starts from the
  // top next time.
  if (IsVisible()) return;
  if (auto* const bar = project().Find<KW_Scrollbar>("ScrollBar")) bar->SetValue(bar->min());
}

void CustomOptionListUI::LayoutOptions() {
  IndentTexts();
  const int height = item_panel_->height() + GetExtraRowHeight();
  for (OptionItem& option : options()) option.height = height;
  list_->SetFooter(GetFooterHeight());
  list_->Place();
  list_->LoadPictures();
}

// Without pictures the texts begin where those would.
void CustomOptionListUI::IndentTexts() {
  if (!image_) return;
  // With a picture at 16 and a label at 72 in the layout, label_indent_ is 56: texts begin at 72
  // with pictures and at 16 without. The right edge stays, so the label gets wider.
  const int left = image_->left() + (ShowsImages() ? label_indent_ : 0);
  for (KW_Control* control : {static_cast<KW_Control*>(label_), line_}) {
    if (control) control->SetBounds({left, control->top(), control->right(), control->bottom()});
  }
}

void CustomOptionListUI::Filter(std::string_view text, bool match_case) {
  const auto fold = [match_case](std::string_view value) {
    return match_case ? std::string(value) : FoldForSearch(value);
  };
  const std::string wanted = fold(text);
  for (OptionItem& option : options()) {
    // Assigned afresh for each option, so a shorter text brings back what a longer one left out.
    // An empty text is found in every option.
    option.visible = fold(option.text).find(wanted) != std::string::npos;
  }
}

void CustomOptionListUI::DrawOption(OptionItem& option, const ItemPainter& painter) {
  painter.DrawBackground(item_panel_);
  if (list_->items().back() != &option) painter.Draw(line_);
  if (ShowsImages()) painter.DrawPicture(image_, option.GetPicture());
  painter.DrawText(label_, option.text);
  DrawMark(option, painter);
}

void CustomOptionListUI::DrawMark(OptionItem& option, const ItemPainter& painter) {
  if (option.chosen) painter.Draw(check_);
}

void CustomOptionListUI::OnOptionChosen(OptionItem& option) {
  for (OptionItem& other : options()) other.chosen = &other == &option;
  Confirm();
}

// --- The sheet ---

void CustomOptionListUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  // Read only once, because FitHeight changes the panel's height later. Zero means that it hasn't
  // been read yet.
  if (full_height_ == 0) {
    full_height_ = context().anchor->control().height();
    if (image_) label_indent_ = label_->left() - image_->left();
  }
  if (IsVisible()) FitHeight();
}

void CustomOptionListUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  // Forgotten on opening and not on closing, so that the opener can still read the choice
  // afterwards.
  chosen_ = nullptr;
  LayoutOptions();
  FitHeight();
  Appear();
}

void CustomOptionListUI::Appear() { Slide(SlideDirection::kInFromBottom, kUpSpeed); }

void CustomOptionListUI::Disappear() { Slide(SlideDirection::kOutToBottom, kDownSpeed); }

void CustomOptionListUI::FitHeight() {
  KW_Control& sheet = context().anchor->control();
  int height = IsModal() ? full_height_ : MainFrameUI::GetPageRect().height();
  if (FitHeightToOptions()) {
    const int head = item_panel_->top() - sheet.top();
    // With a head of 50, rows of 180 in all and a footer of 40, the sheet becomes 270 high. Rows
    // of 720 would need 810, so a limit of 600 applies.
    height = std::min(height, head + list_->Place() + GetFooterHeight());
  }
  sheet.SetHeight(height);
  SetClientSize(sheet.width(), height);
  // Placed again because the panel has its final height only now. The position comes last, as
  // GetDefaultPosition reckons with the new client size.
  list_->Place();
  MoveToDefaultPosition();
}

Point CustomOptionListUI::GetDefaultPosition() const {
  const int bottom =
      IsModal() ? manager().GetScreenSize().height : MainFrameUI::GetPageRect().bottom;
  // The lower edge sits on the bottom: on a screen 800 high, a modal sheet of 270 starts at 530.
  return {CustomUI::GetDefaultPosition().x, bottom - client_size().height};
}

void CustomOptionListUI::CloseWith(DialogResult result) {
  if (IsSliding()) return;
  // The result comes before the slide, since the WhenLeft handler reads it.
  FinishWith(result);
  Disappear();
}

void CustomOptionListUI::Update(float seconds) {
  CustomUI::Update(seconds);
  list_->Update(seconds);
}

bool CustomOptionListUI::OnEvent(const UIEvent& event) {
  if (IsVisible() && event.id == UIEventId::kImageDownloaded) list_->LoadPictures();
  if (IsVisible() && IsEnabled() && event.id == UIEventId::kBackRequested) {
    Cancel();
    // The event ends here even during a slide, when Cancel does nothing.
    return true;
  }
  return CustomUI::OnEvent(event);
}

}  // namespace quorli
