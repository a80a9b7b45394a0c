/*
 * Keeps a tree of transforms in which parents own their children through a linked row, with a
 * last-child pointer for quick appending. Searches and counting all run through ForEach. World
 * matrices change only in UpdateWorld, so call it after altering local matrices or links.
 */
#include "kit/engine/mesh/frame.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace quorli {

bool IsSameBoneName(std::string_view a, std::string_view b) {
  // Only ASCII letters are folded; other bytes must match exactly.
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

// One sibling after the other: in a long row, each destroying the next would exhaust the stack.
Frame::~Frame() {
  while (next_sibling_) next_sibling_ = std::move(next_sibling_->next_sibling_);
}

Frame& Frame::AddChild(std::unique_ptr<Frame> child) {
  child->parent_ = this;
  std::unique_ptr<Frame>& link = last_child_ ? last_child_->next_sibling_ : first_child_;
  link = std::move(child);
  return *(last_child_ = link.get());
}

std::unique_ptr<Frame> Frame::Detach() {
  if (!parent_) return nullptr;
  Frame& parent = *std::exchange(parent_, nullptr);
  Frame* before = nullptr;
  std::unique_ptr<Frame>* link = &parent.first_child_;
  for (; link->get() != this; link = &before->next_sibling_) before = link->get();
  if (parent.last_child_ == this) parent.last_child_ = before;
  // The next sibling moves into this frame's place. In a row A, B, C, detaching B links A to C and
  // returns B without siblings.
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
  std::vector<Frame*> row;
  for (Frame* frame = this; frame && callback(*frame); frame = frame->next_sibling()) {
    row.push_back(frame);
  }
  // Children are visited from the end of the row: A, B, C with one child each gives A, B, C, then
  // C's, B's and A's child.
  for (; !row.empty(); row.pop_back()) {
    if (Frame* child = row.back()->first_child()) child->ForEach(callback);
  }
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
    // Returning false ends only the current row; outer calls still try theirs, so the first match
    // must be protected.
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
  // Uses the parent's stored matrix, which must be current when only a branch is updated.
  world = parent_ ? local * parent_->world : local;
  for (Frame* child = first_child(); child; child = child->next_sibling()) child->UpdateWorld();
}

}  // namespace quorli
