#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kit/engine/math/ground_plane.h"

namespace quorli {

struct NavGraphNode {
  static constexpr int32_t kRemoved = -1;

  int32_t index = kRemoved;
  GroundPoint position = {};
};

struct NavGraphLink {
  int32_t from = 0;
  int32_t to = 0;
  float cost = 1;
};

// Waypoints on the ground, and which of them can be walked between. A removed node keeps its slot.
// Every operation refuses an index that names no slot.
class NavGraph {
 public:
  // In a graph that isn't directed, links come and go in pairs.
  explicit NavGraph(bool directed) : is_directed_(directed) {}

  // A file that fails leaves the graph as it was.
  bool Load(const std::string& path);
  bool Save(const std::string& path);
  // The file: the numbers of nodes and links, the nodes, and the links without their costs.
  bool Read(std::string_view bytes);
  std::string Write() const;
  const std::string& path() const { return path_; }
  void Clear() { slots_.clear(); }

  // Overwrites the slot that the node names, or else appends one. Returns the number of slots.
  int AddNode(const NavGraphNode& node);
  bool RemoveNode(int index);
  const NavGraphNode* GetNode(int index) const;
  int node_count() const { return slots_.size(); }
  int ValidNodeCount() const;

  // Does nothing when the link is there, or one of its nodes isn't.
  void AddLink(const NavGraphLink& link);
  bool RemoveLink(int from, int to);
  const NavGraphLink* GetLink(int from, int to) const;
  bool HasNoLink(int from, int to) const { return !GetLink(from, to); }
  void SetLinkCost(int from, int to, float cost);
  int LinkCount() const;
  void ClearLinks();
  void RemoveDanglingLinks();

  // The index of every slot's node, nearest first.
  std::vector<int> NodesByDistance(GroundPoint point) const;
  // The shortest way by distance; costs don't count. Without one, the path holds only the goal.
  bool FindPath(int start, int goal, std::vector<int>& path) const;

 private:
  struct Slot {
    NavGraphNode node;
    std::vector<NavGraphLink> links = {};
  };

  bool IsSlot(int index) const { return static_cast<size_t>(index) < slots_.size(); }
  bool IsPresent(int index) const {
    return IsSlot(index) && slots_[index].node.index != NavGraphNode::kRemoved;
  }
  void EraseLink(int from, int to);

  const bool is_directed_;
  std::vector<Slot> slots_;
  std::string path_;
};

}  // namespace quorli
