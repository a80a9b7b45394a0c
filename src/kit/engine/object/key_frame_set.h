#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kit/base/value_text.h"

// Needs nothing else of the engine, so that 2D screens can animate with it too.

namespace quorli {

enum class KeyInterpolation : int32_t { kStep = 0, kLinear = 1, kSpline = 2 };

// A set of keys whose value type is known only at run time: the values pass as text.
class BaseKeyFrameSet {
 public:
  virtual ~BaseKeyFrameSet() = default;

  virtual std::unique_ptr<BaseKeyFrameSet> Clone() const = 0;
  virtual void Clear() = 0;
  virtual void SetKeyFromText(float time, std::string_view text) = 0;
  // Removes the key at exactly this time.
  virtual bool RemoveKey(float time) = 0;
  virtual std::string ValueText(float time) const = 0;
  // The value of a key as text, and its time.
  virtual std::string KeyText(int index, float* time) const = 0;
  virtual int Count() const = 0;
  // The time of the last key.
  virtual float Duration() const = 0;

  KeyInterpolation interpolation = KeyInterpolation::kLinear;
};

// A value over time. T is int32_t, float, or a struct of floats such as Vector2<float>.
//
//   KeyFrameSet<Vector2<float>> pulse;
//   pulse.SetKey(0, {1, 0});
//   pulse.SetKey(0.5f, {2, 10});
//   const auto [scale, offset] = pulse.ValueAt(seconds);
template <typename T>
class KeyFrameSet final : public BaseKeyFrameSet {
 public:
  // Replaces a key of the same time.
  void SetKey(float time, const T& value) {
    const auto place = std::ranges::lower_bound(keys_, time, {}, &Key::time);
    if (place != keys_.end() && place->time == time) {
      place->value = value;
    } else {
      keys_.insert(place, {time, value});
      cursor_ = 0;
    }
  }

  // Before the first key and after the last, the value stays. A step takes effect just after its
  // key's time.
  T ValueAt(float time) const {
    if (keys_.empty()) return T{};
    if (time >= keys_.back().time) return keys_.back().value;
    if (time <= keys_[cursor_].time) cursor_ = 0;
    while (keys_[cursor_].time < time) ++cursor_;
    if (cursor_ == 0) return keys_.front().value;

    const Key& to = keys_[cursor_];
    const Key& from = keys_[--cursor_];
    if (interpolation == KeyInterpolation::kStep) return from.value;
    const float f = (time - from.time) / (to.time - from.time);
    const Numbers p1 = Split(from.value);
    const Numbers p2 = Split(to.value);
    const Numbers p0 = Split(keys_[cursor_ > 0 ? cursor_ - 1 : 0].value);
    const Numbers p3 = Split(keys_[std::min(cursor_ + 2, keys_.size() - 1)].value);
    Numbers result;
    for (size_t i = 0; i < result.size(); ++i) result[i] = Mix(p0[i], p1[i], p2[i], p3[i], f);
    return std::bit_cast<T>(result);
  }

  std::unique_ptr<BaseKeyFrameSet> Clone() const override {
    return std::make_unique<KeyFrameSet>(*this);
  }

  void Clear() override {
    keys_.clear();
    cursor_ = 0;
  }

  void SetKeyFromText(float time, std::string_view text) override {
    Numbers numbers = Split(T{});
    for (Number& number : numbers) text = ReadValue(text, number);
    SetKey(time, std::bit_cast<T>(numbers));
  }

  bool RemoveKey(float time) override {
    cursor_ = 0;
    return std::erase_if(keys_, [time](const Key& key) { return key.time == time; }) > 0;
  }

  std::string ValueText(float time) const override { return ToText(ValueAt(time)); }

  std::string KeyText(int index, float* time) const override {
    *time = keys_[index].time;
    return ToText(keys_[index].value);
  }

  int Count() const override { return static_cast<int>(keys_.size()); }
  float Duration() const override { return keys_.empty() ? 0 : keys_.back().time; }

 private:
  using Number = std::conditional_t<std::is_integral_v<T>, T, float>;
  using Numbers = std::array<Number, sizeof(T) / sizeof(Number{})>;

  struct Key {
    float time;
    T value;
  };

  static Numbers Split(const T& value) { return std::bit_cast<Numbers>(value); }

  static std::string ToText(const T& value) {
    std::string text;
    for (const Number number : Split(value)) AppendValue(text, number);
    return text;
  }

  // Between p1 and p2; the spline is Catmull-Rom's.
  Number Mix(float p0, float p1, float p2, float p3, float f) const {
    const float value = interpolation == KeyInterpolation::kLinear
                            ? p1 + (p2 - p1) * f
                            : ((1 - f / 2) * f - 0.5f) * f * p0 +
                                  ((1.5f * f - 2.5f) * f * f + 1) * p1 +
                                  ((2 - 1.5f * f) * f + 0.5f) * f * p2 + (f - 1) / 2 * f * f * p3;
    if constexpr (std::is_integral_v<T>) {
      constexpr float kLargest = 2147483520;  // the last float that fits
      return value < kLargest ? static_cast<T>(std::max(value, -kLargest)) : INT32_MAX;
    } else {
      return value;
    }
  }

  std::vector<Key> keys_;      // by time
  mutable size_t cursor_ = 0;  // where the last search ended: playing forward visits each key once
};

}  // namespace quorli
