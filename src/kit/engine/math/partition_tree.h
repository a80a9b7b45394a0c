#pragma once

#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "kit/engine/math/bounds.h"

namespace quorli {

template <typename T>
struct PartitionNode {
  int split_axis = 0;  // Along which this node was cut from its parent: 0 for X, 2 for Z.
  BoundingBox box;     // Encloses all that the node and its children hold.
  std::unique_ptr<PartitionNode> children[2];
  std::vector<T*> objects;  // Only leaves hold any.
};

// The engine's spatial index: a binary tree of boxes over borrowed objects, built once and queried
// often. It cuts the ground plane only, along X and Z in turn.
//
// A visitor is called as bool(const PartitionNode<T>&), parents first. Returning false skips that
// node's children, not the rest of the tree.
template <typename T>
class PartitionTree {
 public:
  using Node = PartitionNode<T>;

  // Replaces the tree. `bounds_of` is called as BoundingBox(T&). Objects that enter the tree are
  // set to null in `objects`; those outside the root box stay. Returns the number of nodes.
  template <typename BoundsOf>
  int Build(std::span<T*> objects, int leaf_capacity, const BoundingBox& root_box,
            BoundsOf bounds_of, int depth_budget) {
    root_ = std::make_unique<Node>();
    root_->box = root_box;
    return BuildNode(*root_, objects, leaf_capacity, bounds_of, depth_budget);
  }

  void Clear() { root_.reset(); }
  const Node* root() const { return root_.get(); }

  // Every node, also those without objects.
  template <typename Visitor>
  void VisitAll(Visitor visit) const {
    const auto look = [&](const Node& node) { return visit(node); };
    Walk(root_.get(), look);
  }

  // These call the visitor for the nodes that hold objects and whose box passes the test.
  template <typename BoxTest, typename Visitor>
  void VisitWhere(BoxTest test, Visitor visit) const {
    VisitAll(
        [&](const Node& node) { return test(node.box) && (node.objects.empty() || visit(node)); });
  }
  template <typename Visitor>
  void VisitBox(const BoundingBox& query, Visitor visit) const {
    VisitWhere([&](const BoundingBox& box) { return box.Overlaps(query); }, visit);
  }
  template <typename Visitor>
  void VisitSphere(Vector3 center, float radius, Visitor visit) const {
    VisitWhere([&](const BoundingBox& box) { return box.OverlapsSphere(center, radius); }, visit);
  }
  template <typename Visitor>
  void VisitSegment(Vector3 start, Vector3 end, Visitor visit) const {
    VisitWhere([&](const BoundingBox& box) { return box.IntersectsSegment(start, end); }, visit);
  }
  template <typename Visitor>
  void VisitSegmentXZ(Vector3 start, Vector3 end, Visitor visit) const {
    VisitWhere([&](const BoundingBox& box) { return box.IntersectsSegmentXZ(start, end); }, visit);
  }

 private:
  static constexpr float kCutOverlap = 0.1f;

  template <typename Visitor>
  static void Walk(Node* node, Visitor& visit) {
    if (!node || !visit(*node)) return;
    for (const auto& child : node->children) Walk(child.get(), visit);
  }

  template <typename BoundsOf>
  static int BuildNode(Node& node, std::span<T*> offered, int capacity, BoundsOf& bounds_of,
                       int budget) {
    if (offered.empty() || capacity <= 0) return 0;
    std::vector<T*> claimed;
    BoundingBox claimed_box;
    for (T*& object : offered) {
      if (!object) continue;
      const BoundingBox box = bounds_of(*object);
      if (!node.box.Overlaps(box)) continue;
      claimed_box.Merge(box);
      claimed.push_back(std::exchange(object, nullptr));
    }
    if (claimed.empty()) return 1;

    int node_count = 1;
    if (std::ssize(claimed) > capacity && budget >= 2) {
      // An object that overlaps both halves goes to the first, which is offered it first.
      for (int side = 0; side < 2; ++side) {
        auto child = MakeHalf(node, side);
        const int count = BuildNode(*child, std::span(claimed), capacity, bounds_of, budget - 1);
        if (child->objects.empty() && !child->children[0] && !child->children[1]) continue;
        node_count += count;
        node.children[side] = std::move(child);
      }
    } else {
      node.objects = std::move(claimed);
    }
    node.box = claimed_box;
    return node_count;
  }

  static std::unique_ptr<Node> MakeHalf(const Node& parent, int side) {
    auto half = std::make_unique<Node>();
    const int axis = half->split_axis = parent.split_axis == 0 ? 2 : 0;
    const float middle = parent.box.center()[axis];
    half->box = parent.box;
    if (side == 0) {
      half->box.max[axis] = middle + kCutOverlap;
    } else {
      half->box.min[axis] = middle - kCutOverlap;
    }
    return half;
  }

  std::unique_ptr<Node> root_;
};

}  // namespace quorli
