#include "engine/char/skeleton/CharPollable.h"

#include <algorithm>
#include <unordered_set>

#include "engine/char/skeleton/CharWeightable.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

struct Node {
  RndPollable* poll = nullptr;
  std::unordered_set<const Vtn::Object*> reads;
  std::list<Vtn::Object*> changes;
  bool visited = false;

  bool WaitsFor(const Node& other) const {
    return std::ranges::any_of(
        other.changes, [this](const Vtn::Object* object) { return reads.contains(object); });
  }
};

/// Besides what it declares, each part reads and changes itself, and reads its weight.
Node Describe(RndPollable* poll) {
  Node node{.poll = poll};
  auto* part = dynamic_cast<CharPollable*>(poll);
  if (!part) return node;

  std::list<Vtn::Object*> reads{part};
  node.changes.push_back(part);
  part->PollDeps(reads, node.changes);
  if (auto* weighted = dynamic_cast<CharWeightable*>(part))
    reads.push_back(weighted->WeightOwner());
  for (Vtn::Object* object : reads) {
    if (object) node.reads.insert(object);
    for (auto* trans = dynamic_cast<RndTransformable*>(object); trans;
         trans = trans->TransParent()) {
      node.reads.insert(trans);
    }
  }
  return node;
}

void Visit(Node& node, std::vector<Node>& nodes, std::vector<RndPollable*>& sorted) {
  if (std::exchange(node.visited, true)) return;
  for (Node& other : nodes) {
    const bool mutualAndLater = &other > &node && other.WaitsFor(node);
    if (!other.visited && !mutualAndLater && node.WaitsFor(other)) Visit(other, nodes, sorted);
  }
  sorted.push_back(node.poll);
}

}  // namespace

std::vector<RndPollable*> SortByPollDeps(const std::vector<RndPollable*>& polls) {
  std::vector<Node> nodes;
  for (RndPollable* poll : polls) nodes.push_back(Describe(poll));
  std::vector<RndPollable*> sorted;
  for (Node& node : nodes) Visit(node, nodes, sorted);
  return sorted;
}
