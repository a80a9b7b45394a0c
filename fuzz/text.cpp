// Texts from servers and peers on their way through conversions, values and word wrap.
#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "kit/base/digest.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"
#include "kit/base/value_text.h"

namespace quorli {
namespace {

// Unlike assert, this also stops a build with NDEBUG.
void Require(bool condition) {
  if (!condition) std::abort();
}

template <typename T>
void ReadAndWrite(std::string_view text) {
  T value = {};
  // The text may be no value at all. Whatever is in value afterwards must survive being written
  // and read.
  ReadValue(text, value);
  const std::string written = ValueText(value);
  T again = {};
  Require(ReadValue(written, again).empty());
  // Compares texts, since a NaN never equals itself and std::tm has no comparison.
  Require(ValueText(again) == written);
}

void Try(std::string_view text) {
  // The first conversion may change broken bytes, so only its result has to come back unchanged.
  const std::string valid = WideToLocal(LocalToWide(text));
  std::u16string wide;
  Require(Utf8ToWide(valid, &wide) && WideToLocal(wide) == valid);
  Require(Utf8ToWide(WideToUtf8(wide), &wide) && WideToLocal(wide) == valid);
  if (Utf16ToWide(text, &wide)) WideToLocal(wide);
  Require(Base64Decode(Base64Encode(text)) == text);
  Require(Base64UrlDecode(Base64UrlEncode(text)) == text);

  ReadAndWrite<int32_t>(text);
  ReadAndWrite<uint32_t>(text);
  ReadAndWrite<int64_t>(text);
  ReadAndWrite<float>(text);
  ReadAndWrite<bool>(text);
  ReadAndWrite<std::tm>(text);
  ReadAndWrite<Vector2<float>>(text);

  StringList lines;
  lines.SetText(text, StringList::LineEnds::kKeep);
  const std::string before = lines.GetText();
  // At 10 for each character, a line has room for five. The breaks this adds must not show in
  // GetText.
  lines.WrapLines(50,
                  [](std::string_view line) { return static_cast<int>(CountChars(line)) * 10; });
  Require(lines.GetText() == before);
}

}  // namespace
}  // namespace quorli

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  quorli::Try({reinterpret_cast<const char*>(data), size});
  return 0;
}
