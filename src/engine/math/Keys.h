#pragma once

/// Key-frame lists: what every animator stores and evaluates.

#include <algorithm>
#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Quat.h"
#include "engine/math/Vector.h"

template <class T>
struct Key {
  T value{};
  float frame = 0;
};

/// Keys in order of frame; several may share one. `Value` is what a key stores and `Result` is
/// what evaluation yields. They differ where a key holds a reference to the object it stands for.
/// A new pair of types needs only an `Interp(const Value&, const Value&, float, Result&)`.
template <class Value, class Result = Value>
class Keys : public std::vector<Key<Value>> {
 public:
  using std::vector<Key<Value>>::vector;

  /// The keys around a frame. On a key or outside the range, both are that key or the nearest one,
  /// and the fraction is 0. Both are null for an empty list.
  struct Bracket {
    const Key<Value>* prev = nullptr;
    const Key<Value>* next = nullptr;
    float fraction = 0;
  };

  Bracket BracketAt(float frame) const {
    if (this->empty()) return {};
    if (!(frame > this->front().frame)) return {&this->front(), &this->front()};
    if (frame >= this->back().frame) return {&this->back(), &this->back()};
    return Bisect(frame);
  }

  /// The search without the clamping: outside the range it gives the first or last pair, with a
  /// fraction beyond 0 to 1. The list must not be empty.
  Bracket Bisect(float frame) const {
    const Key<Value>* low = &this->front();
    const Key<Value>* high = &this->back();
    while (high - low > 1) {
      const Key<Value>* middle = low + (high - low) / 2;
      if (frame == middle->frame) return {middle, middle};
      (frame > middle->frame ? low : high) = middle;
    }
    const float span = high->frame - low->frame;
    if (span != 0) return {low, high, (frame - low->frame) / span};
    return frame > high->frame ? Bracket{high, high} : Bracket{low, low};
  }

  /// An empty list leaves `out` as it is.
  void AtFrame(float frame, Result& out) const {
    const auto [prev, next, fraction] = BracketAt(frame);
    if (prev) Interp(prev->value, next->value, fraction, out);
  }

  /// Inserts a key after those at the same frame or, with `replace`, overwrites the one that
  /// evaluation would find there. Returns its index.
  int Add(const Value& value, float frame, bool replace) {
    if (const Key<Value>* found = BracketAt(frame).prev;
        replace && found && found->frame == frame) {
      const int index = IndexOf(found);
      (*this)[index].value = value;
      return index;
    }
    const auto place = std::partition_point(this->begin(), this->end(),
                                            [&](const auto& key) { return key.frame <= frame; });
    return IndexOf(&*this->insert(place, Key<Value>{value, frame}));
  }

  int IndexOf(const Key<Value>* key) const { return static_cast<int>(key - this->data()); }

  /// 0 for an empty list.
  float FirstFrame() const { return this->empty() ? 0 : this->front().frame; }
  float LastFrame() const { return this->empty() ? 0 : this->back().frame; }
};
