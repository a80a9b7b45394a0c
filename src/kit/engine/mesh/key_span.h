#pragma once

#include <algorithm>
#include <vector>

namespace quorli {

// The two keys of an animation track that a time lies between, and how far it is from the first to
// the second. Before the first key and after the last, both are that key.
template <typename Key>
struct KeySpan {
  const Key& from;
  const Key& to;
  float share;
};

// The track must have a key. Tracks are shared by objects that play them at different times, so
// there is no cursor to keep: each call bisects.
template <typename Key>
KeySpan<Key> FindKeySpan(const std::vector<Key>& keys, float time) {
  if (time >= keys.back().time) return {keys.back(), keys.back(), 0};
  if (!(time > keys.front().time)) return {keys.front(), keys.front(), 0};
  const auto to = std::ranges::lower_bound(keys.begin() + 1, keys.end() - 1, time, {}, &Key::time);
  const Key& from = to[-1];
  return {from, *to, (time - from.time) / (to->time - from.time)};
}

}  // namespace quorli
