#include "kit/engine/mesh/frame.h"

#include <algorithm>
#include <utility>

namespace quorli {

bool IsSameBoneName(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

Frame& Frame::AddChild(std::unique_ptr<Frame> child) {
  std::unique_ptr<Frame>* link = &first_child_;
  while (*link) link = &(*link)->next_sibling_;
  child->parent_ = this;
  *link = std::move(child);
  return **link;
}

std::unique_ptr<Frame> Frame::Detach() {
  if (!parent_) return nullptr;
  std::unique_ptr<Frame>* link = &std::exchange(parent_, nullptr)->first_child_;
  while (link->get() != this) link = &(*link)->next_sibling_;
  return std::exchange(*link, std::move(next_sibling_));
}

std::unique_ptr<Frame> Frame::CloneHierarchy() const {
  auto copy = std::make_unique<Frame>(name, local);
  copy->id = id;
  copy->world = world;
  for (const Frame* child = first_child(); child; child = child->next_sibling()) {
    copy->AddChild(child->CloneHierarchy());
  }
  return copy;
}

void Frame::ForEach(const std::function<bool(Frame&)>& callback) {
  if (!callback(*this)) return;
  if (next_sibling_) next_sibling_->ForEach(callback);
  if (first_child_) first_child_->ForEach(callback);
}

int Frame::Count() {
  int count = 0;
  ForEach([&](Frame&) { return ++count > 0; });
  return count;
}

Frame* Frame::FindDescendant(const std::function<bool(const Frame&)>& matches) {
  if (!first_child_) return nullptr;
  Frame* found = nullptr;
  first_child_->ForEach([&](Frame& frame) {
    if (!found && matches(frame)) found = &frame;
    return !found;
  });
  return found;
}

Frame* Frame::FindById(int wanted_id) {
  return FindDescendant([&](const Frame& frame) { return frame.id == wanted_id; });
}

Frame* Frame::FindByName(std::string_view wanted_name) {
  return FindDescendant(
      [&](const Frame& frame) { return IsSameBoneName(frame.name, wanted_name); });
}

Frame* Frame::FindInTree(std::string_view wanted_name) {
  return IsSameBoneName(name, wanted_name) ? this : FindByName(wanted_name);
}

void Frame::UpdateWorld() {
  world = parent_ ? local * parent_->world : local;
  for (Frame* child = first_child(); child; child = child->next_sibling()) child->UpdateWorld();
}

}  // namespace quorli
