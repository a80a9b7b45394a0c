/*
 * Keeps weak references to screens and, when one of them is shown or hidden, does the same to the
 * others or hides them to make room. A closed member stays in the list as an empty reference and
 * is left out on reading, so closing needs no call here.
 */
#include "kit/ui/screen/ui_group.h"

#include <algorithm>

#include "kit/ui/screen/ui.h"

namespace quorli {

void UIGroup::Add(UI& screen) {
  if (!Contains(screen)) members_.emplace_back(&screen);
}

bool UIGroup::Remove(UI& screen) {
  return std::erase_if(members_, [&](const UIRef& member) { return member.get() == &screen; }) > 0;
}

bool UIGroup::Contains(const UI& screen) const {
  return std::any_of(members_.begin(), members_.end(),
                     [&](const UIRef& member) { return member.get() == &screen; });
}

std::vector<UI*> UIGroup::GetMembers() const {
  std::vector<UI*> members;
  for (const UIRef& member : members_) {
    if (member) members.push_back(member.get());
  }
  return members;
}

void UIGroup::ApplyBehaviors(UI& screen, bool shown) const {
  if (shown && !(behaviors_ & kShowTogether)) {
    if (behaviors_ & kExclusive) ReplaceShown(screen);
    return;
  }
  if (!shown && !(behaviors_ & kHideTogether)) return;
  for (UI* member : GetMembers()) member->SetVisible(shown);
}

void UIGroup::ReplaceShown(UI& incoming) const {
  for (UI* member : GetMembers()) {
    if (member == &incoming || !member->IsVisible()) continue;
    // A refusal hides the newcomer again; members that the loop hid before it stay hidden.
    if (!member->OnGroupReplace(incoming)) {
      incoming.SetVisible(false);
      return;
    }
    member->SetVisible(false);
  }
}

}  // namespace quorli
