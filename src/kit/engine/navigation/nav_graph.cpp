/*
 * Keeps a graph as a vector of slots, each with a node and its outgoing links, and finds ways
 * through it. A node's index is its place in that vector, so a removal marks the slot and drops
 * the links that touch it, and no other index shifts. Write puts the nodes before the links, and
 * Read relies on that order to check both ends of a link. Both Load and Save change the remembered
 * path only after they have succeeded.
 */
#include "kit/engine/navigation/nav_graph.h"

#include <algorithm>
#include <queue>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/mesh/binary_stream.h"

namespace quorli {

bool NavGraph::Load(const std::string& path) {
  const FileDirectoryScope scope(path);
  const std::optional<std::string> bytes = ReadWholeFile(scope.file_name());
  if (!bytes) DebugLog("NavGraph: %s can't be read.", path.c_str());
  if (!bytes || !Read(*bytes)) return false;
  path_ = GetWorkingDirectory() + scope.file_name();
  return true;
}

bool NavGraph::Save(const std::string& path) {
  if (path.empty() || !SaveFileAtomically(path, Write())) return false;
  path_ = path;
  return true;
}

bool NavGraph::Read(std::string_view bytes) {
  constexpr size_t kNodeSize = 12;
  constexpr size_t kLinkSize = 8;

  BinaryReader in(bytes);
  const size_t node_count = in.Read<uint32_t>();
  const size_t link_count = in.Read<uint32_t>();
  // Three nodes and four links, for example, need 3 * 12 + 4 * 8 = 68 bytes after the counts.
  // Testing this first keeps the loops from filling vectors for counts that the bytes can't back.
  // Spare bytes at the end are accepted.
  bool valid = node_count * kNodeSize + link_count * kLinkSize <= in.remaining();
  std::vector<Slot> slots;
  for (int i = 0; valid && slots.size() < node_count; ++i) {
    const NavGraphNode node{in.Read<int32_t>(), in.Read<GroundPoint>()};
    valid = node.index == i || node.index == NavGraphNode::kRemoved;
    slots.push_back({node});
  }
  for (size_t i = 0; valid && i < link_count; ++i) {
    const NavGraphLink link{in.Read<int32_t>(), in.Read<int32_t>()};
    // A negative index turns into a huge size_t, so one comparison covers both ends of the range.
    // It has to pass before the link's slot is touched.
    valid = std::max<size_t>(link.from, link.to) < node_count;
    if (valid) slots[link.from].links.push_back(link);
  }
  if (!valid || !in.ok()) {
    DebugLog("NavGraph: the file is damaged.");
    return false;
  }
  slots_ = std::move(slots);
  return true;
}

std::string NavGraph::Write() const {
  BinaryWriter out;
  out.Write<int32_t>(node_count());
  out.Write<int32_t>(LinkCount());
  for (const Slot& slot : slots_) out.Write(slot.node);
  for (const Slot& slot : slots_) {
    for (const NavGraphLink& link : slot.links) out.WriteArray(std::array{link.from, link.to});
  }
  return out.bytes();
}

int NavGraph::AddNode(const NavGraphNode& node) {
  // Overwriting keeps the slot's links and can bring a removed node back. Any other index,
  // kRemoved included, gives way to the next place: with three slots, a node that says 7 becomes
  // node 3, and the call returns 4.
  if (IsSlot(node.index)) {
    slots_[node.index].node = node;
  } else {
    slots_.push_back({{node_count(), node.position}});
  }
  return node_count();
}

bool NavGraph::RemoveNode(int index) {
  if (!IsSlot(index)) return false;
  slots_[index].node.index = NavGraphNode::kRemoved;
  RemoveDanglingLinks();
  return true;
}

const NavGraphNode* NavGraph::GetNode(int index) const {
  return IsSlot(index) ? &slots_[index].node : nullptr;
}

int NavGraph::ValidNodeCount() const {
  return std::ranges::count_if(
      slots_, [](const Slot& slot) { return slot.node.index != NavGraphNode::kRemoved; });
}

void NavGraph::AddLink(const NavGraphLink& link) {
  if (!IsPresent(link.from) || !IsPresent(link.to)) return;
  // Each direction is checked by itself, so a link that is there keeps its cost and only a lacking
  // one is added. A link from a node to itself is stored once, because the second check already
  // finds it.
  if (HasNoLink(link.from, link.to)) slots_[link.from].links.push_back(link);
  if (!is_directed_ && HasNoLink(link.to, link.from)) {
    slots_[link.to].links.push_back({link.to, link.from, link.cost});
  }
}

void NavGraph::EraseLink(int from, int to) {
  std::vector<NavGraphLink>& links = slots_[from].links;
  const auto link = std::ranges::find(links, to, &NavGraphLink::to);
  if (link != links.end()) links.erase(link);
}

bool NavGraph::RemoveLink(int from, int to) {
  if (!IsSlot(from) || !IsSlot(to)) return false;
  EraseLink(from, to);
  if (!is_directed_) EraseLink(to, from);
  return true;
}

const NavGraphLink* NavGraph::GetLink(int from, int to) const {
  if (!IsSlot(from)) return nullptr;
  const auto link = std::ranges::find(slots_[from].links, to, &NavGraphLink::to);
  return link == slots_[from].links.end() ? nullptr : &*link;
}

void NavGraph::SetLinkCost(int from, int to, float cost) {
  if (const NavGraphLink* link = GetLink(from, to)) const_cast<NavGraphLink*>(link)->cost = cost;
}

int NavGraph::LinkCount() const {
  int count = 0;
  for (const Slot& slot : slots_) count += slot.links.size();
  return count;
}

void NavGraph::ClearLinks() {
  for (Slot& slot : slots_) slot.links.clear();
}

void NavGraph::RemoveDanglingLinks() {
  for (Slot& slot : slots_) {
    std::erase_if(slot.links, [&](const NavGraphLink& link) {
      return !IsPresent(link.from) || !IsPresent(link.to);
    });
  }
}

std::vector<int> NavGraph::NodesByDistance(GroundPoint point) const {
  std::vector<NavGraphNode> nodes;
  for (const Slot& slot : slots_) nodes.push_back(slot.node);
  std::ranges::stable_sort(
      nodes, {}, [&](const NavGraphNode& node) { return Distance(point, node.position); });
  std::vector<int> indices;
  for (const NavGraphNode& node : nodes) indices.push_back(node.index);
  return indices;
}

// An A* search: the queue orders nodes by the distance walked so far plus the straight distance to
// the goal. That estimate never exceeds the rest of the way, so a node is final when it first
// comes up. From a start at (0, 0) to a goal at (3, 4), a node at (3, 0) enters with 3 + 4 = 7.
bool NavGraph::FindPath(int start, int goal, std::vector<int>& path) const {
  path.clear();
  if (!IsSlot(start) || !IsSlot(goal)) return false;
  const auto distance = [&](int a, int b) {
    return Distance(slots_[a].node.position, slots_[b].node.position);
  };

  struct Visit {
    int previous = -1;
    float cost = 0;
    bool is_final = false;
  };
  std::vector<Visit> visits(slots_.size());
  // A node whose cost falls enters again; its older entry is skipped when it comes up.
  using Entry = std::pair<float, int>;
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
  open.emplace(0, start);
  while (!open.empty() && !visits[goal].is_final) {
    const int node = open.top().second;
    open.pop();
    if (std::exchange(visits[node].is_final, true)) continue;
    for (const NavGraphLink& link : slots_[node].links) {
      Visit& next = visits[link.to];
      const float cost = visits[node].cost + distance(node, link.to);
      // A previous of -1 means that the node wasn't reached yet. Without that test, its initial
      // cost of 0 would look unbeatable.
      if (next.is_final || (next.previous >= 0 && next.cost <= cost)) continue;
      next = {node, cost};
      open.emplace(cost + distance(link.to, goal), link.to);
    }
  }
  // The start is final before any link is followed, so it keeps its -1 and ends this walk. A goal
  // that wasn't reached has -1 too, and then the path counts only if the goal is the start.
  for (int node = goal; node >= 0; node = visits[node].previous) path.push_back(node);
  std::ranges::reverse(path);
  return path.front() == start;
}

}  // namespace quorli
