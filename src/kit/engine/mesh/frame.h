#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "kit/engine/math/matrix.h"

namespace quorli {

// Whether two names of frames, bones or tracks are the same; they ignore case.
bool IsSameBoneName(std::string_view a, std::string_view b);

// A named transform in the tree of a mesh. A frame owns its first child and its next sibling.
class Frame {
 public:
  explicit Frame(std::string frame_name = {}, const Matrix& local_matrix = {})
      : name(std::move(frame_name)), local(local_matrix), world(local_matrix) {}
  ~Frame();
  Frame(const Frame&) = delete;
  Frame& operator=(const Frame&) = delete;

  Frame* parent() const { return parent_; }
  Frame* first_child() const { return first_child_.get(); }
  Frame* next_sibling() const { return next_sibling_.get(); }
  Frame& root() { return parent_ ? parent_->root() : *this; }

  // Appends a frame that has no parent to the children, and returns it.
  Frame& AddChild(std::unique_ptr<Frame> child);
  // Takes this frame and its descendants out of the tree. Null for a root.
  std::unique_ptr<Frame> Detach();
  // A copy of this frame and its descendants, as a tree of its own.
  std::unique_ptr<Frame> CloneHierarchy() const;

  // Visits this frame, then its following siblings with their descendants, then its own
  // descendants. A callback that returns false skips both for that frame.
  void ForEach(const std::function<bool(Frame&)>& callback);
  // The frames that ForEach visits; for a root, the whole tree.
  int Count();
  // These search the descendants in the order of ForEach.
  Frame* FindById(int wanted_id);
  Frame* FindByName(std::string_view wanted_name);
  // Also tests this frame itself.
  Frame* FindInTree(std::string_view wanted_name);

  // Recomputes the world matrices of this frame and its descendants.
  void UpdateWorld();

  int id = 0;
  std::string name;
  Matrix local;  // Relative to the parent.
  Matrix world;  // As of the last UpdateWorld.

 private:
  Frame* FindDescendant(const std::function<bool(const Frame&)>& matches);

  std::unique_ptr<Frame> next_sibling_;
  std::unique_ptr<Frame> first_child_;
  Frame* last_child_ = nullptr;
  Frame* parent_ = nullptr;
};

}  // namespace quorli
