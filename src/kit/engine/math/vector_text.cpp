/*
 * Reads and writes vectors, quaternions and colours as plain runs of numbers, by chaining the
 * kit's readers and writers for single values.
 */
#include "kit/engine/math/vector_text.h"

#include <initializer_list>

namespace quorli {
namespace {

std::string_view ReadFloats(std::string_view text, std::initializer_list<float*> targets) {
  // Each call hands on the rest of the text, so the order of the targets is the order in the text.
  for (float* target : targets) text = ReadValue(text, *target);
  return text;
}

}  // namespace

std::string_view ReadTextVector3(std::string_view text, Vector3& v) {
  return ReadFloats(text, {&v.x, &v.y, &v.z});
}

std::string_view ReadTextVector4(std::string_view text, Vector4& v) {
  return ReadFloats(text, {&v.x, &v.y, &v.z, &v.w});
}

std::string_view ReadValue(std::string_view text, Quaternion& q) {
  return ReadFloats(text, {&q.x, &q.y, &q.z, &q.w});
}

std::string_view ReadValue(std::string_view text, Color& c) {
  return ReadFloats(text, {&c.r, &c.g, &c.b, &c.a});
}

std::string_view ReadTextColor(std::string_view text, uint32_t& value) {
  // Picks the overload for one whole number, whereas a Color takes four floats.
  return ReadValue(text, value);
}

std::string& AppendTextVector3(std::string& text, const Vector3& value) {
  for (const float component : {value.x, value.y, value.z}) AppendValue(text, component);
  return text;
}

std::string& AppendTextVector4(std::string& text, const Vector4& value) {
  // The first call returns the same string, so w lands right behind z.
  return AppendValue(AppendTextVector3(text, value.xyz()), value.w);
}

}  // namespace quorli
