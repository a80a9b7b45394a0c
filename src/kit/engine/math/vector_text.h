#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kit/base/value_text.h"
#include "kit/engine/math/quaternion.h"
#include "kit/engine/math/vector.h"

namespace quorli {

// The readers take blank-separated numbers from the front of the text and return the rest of it.
// When numbers are missing the rest is empty, and the components past the end keep their values.
std::string_view ReadTextVector3(std::string_view text, Vector3& value);
std::string_view ReadTextVector4(std::string_view text, Vector4& value);
// One unsigned decimal number, such as a PackedColor.
std::string_view ReadTextColor(std::string_view text, uint32_t& value);

// A blank separates the numbers from what the text already holds.
std::string& AppendTextVector3(std::string& text, const Vector3& value);
std::string& AppendTextVector4(std::string& text, const Vector4& value);

// The same as overloads of the kit's value texts, so that generic code finds them.
inline std::string_view ReadValue(std::string_view text, Vector3& value) {
  return ReadTextVector3(text, value);
}
inline std::string_view ReadValue(std::string_view text, Vector4& value) {
  return ReadTextVector4(text, value);
}
std::string_view ReadValue(std::string_view text, Quaternion& value);
std::string_view ReadValue(std::string_view text, Color& value);

inline std::string& AppendValue(std::string& text, const Vector3& value) {
  return AppendTextVector3(text, value);
}
inline std::string& AppendValue(std::string& text, const Vector4& value) {
  return AppendTextVector4(text, value);
}
inline std::string& AppendValue(std::string& text, const Quaternion& q) {
  return AppendTextVector4(text, {q.x, q.y, q.z, q.w});
}
inline std::string& AppendValue(std::string& text, const Color& c) {
  return AppendTextVector4(text, {c.r, c.g, c.b, c.a});
}

}  // namespace quorli
