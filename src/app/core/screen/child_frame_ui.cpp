/*
 * Switches between pages that are screens of their own, by a strip of buttons above them. Clicks
 * and kChildPageRequested events both end in SelectPage, which marks the button, hides the other
 * pages and activates the chosen one. In each frame Update keeps the strip in front and moves the
 * page sideways with the frame. selected_ is an index into both buttons_ and pages_, so the two
 * must have the same order.
 */
#include "app/core/screen/child_frame_ui.h"

#include <algorithm>
#include <string>

#include "kit/ui/controls/button.h"

namespace quorli {
namespace {

constexpr Color kSelected{1, 1, 1, 1};
constexpr Color kOthers{1, 1, 1, 0.5f};

}  // namespace

void ChildFrameUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  strip_ = project().Find("TopPanel");
  for (int i = 0; i < GetPageCount(); ++i) {
    auto* const button = project().Find<KW_Button>("PageButton" + std::to_string(i + 1));
    button->on_click = [this, i] { SelectPage(i); };
    buttons_.push_back(button);
  }
}

void ChildFrameUI::SelectPage(int index) {
  selected_ = index;
  // A hidden frame just notes the index; OnVisibleChanged calls this again with it.
  if (!IsVisible()) return;
  for (size_t i = 0; i < buttons_.size(); ++i) {
    const bool is_selected = static_cast<int>(i) == index;
    buttons_[i]->SetDown(is_selected);
    buttons_[i]->SetTextColor(is_selected ? kSelected : kOthers);
  }
  CustomUI* const page = pages_[index];
  for (CustomUI* other : std::vector(pages_)) {
    // Compares pages and not indices, since two buttons may share a page, which must not be hidden
    // then.
    if (other != page) other->SetVisible(false);
  }
  page->SetActive(true);
  RaiseStrip();
}

// Pages scroll beneath it.
void ChildFrameUI::RaiseStrip() {
  const auto& order = manager().desktop().controls();
  KW_Control* below = &pages_[selected_]->project().objects().back()->control();
  // What lies in front comes first in the desktop's list. A strip that is found before the page's
  // last control needs no raising.
  if (std::ranges::find(order, strip_) < std::ranges::find(order, below)) return;
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    // With a strip from 0 to 80, a control from 10 to 70 is raised with it and one that ends at 90
    // is not.
    if (control.top() < strip_->top() || control.bottom() > strip_->bottom()) continue;
    control.PlaceInFrontOf(*below);
    below = &control;
  }
}

void ChildFrameUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (!IsVisible()) return;
  RaiseStrip();
  // It is a screen of its own, and has to be taken along when this one slides.
  CustomUI& page = *pages_[selected_];
  page.SetPosition(GetPosition().x, page.GetPosition().y);
}

void ChildFrameUI::OnVisibleChanged(bool visible) {
  if (visible) SelectPage(selected_);
}

std::optional<int> ChildFrameUI::GetPageTop(const UI& child) const {
  // A child that is no page, such as a dialog, gets nothing. GetFrame in CustomUI tells the two
  // apart by this.
  if (std::ranges::find(pages_, &child) == pages_.end()) return std::nullopt;
  return strip_->bottom();
}

int ChildFrameUI::FindPage(const UIEvent& event) const {
  const auto* const name = event.Data<std::string>();
  if (!name || name->empty()) return static_cast<int>(event.value);
  const auto page = std::ranges::find_if(
      pages_, [&](const CustomUI* page) { return page->GetClassName() == *name; });
  // An unknown name gives the number of pages, which OnEvent finds out of range and ignores.
  return static_cast<int>(page - pages_.begin());
}

bool ChildFrameUI::OnEvent(const UIEvent& event) {
  if (IsVisible() && event.id == UIEventId::kChildPageRequested) {
    const int page = FindPage(event);
    if (page >= 0 && page < static_cast<int>(pages_.size())) SelectPage(page);
    return true;
  }
  return CustomUI::OnEvent(event);
}

}  // namespace quorli
