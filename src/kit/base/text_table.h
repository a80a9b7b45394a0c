#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "kit/base/presets/preset_db.h"
#include "texts/common.h"

namespace quorli {

// One text that the user sees. The build joins the files of assets/texts/strings into their table.
class StringPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 104;
  void Serialize(PresetRow& row) override { row.Field("Text", text); }

  std::string text;
};

PresetDB<StringPreset>& StringPresets();
bool LoadStringPresets(bool reload = false);

using TextArgument = std::variant<int64_t, double, std::string_view>;

template <typename T>
TextArgument MakeTextArgument(const T& value) {
  if constexpr (std::is_convertible_v<const T&, std::string_view>) {
    return std::string_view(value);
  } else if constexpr (std::is_floating_point_v<T>) {
    return static_cast<double>(value);
  } else {
    return static_cast<int64_t>(value);
  }
}

// Fills a text as printf does, with these differences: "%1:s" takes the second argument wherever it
// stands, texts are inserted whole, and at most ten places are filled. A place whose argument is
// missing stays empty, and one that asks for another kind of value shows what it gets.
std::string FormatText(std::string_view text, std::span<const TextArgument> arguments);

// The text of a number with its arguments filled in; empty when there is no such text.
//
//   GetText(Text::DailyReward, coins, rods)
std::string GetText(int32_t number, std::span<const TextArgument> arguments);
template <typename... Arguments>
std::string GetText(int32_t number, const Arguments&... arguments) {
  const std::array<TextArgument, sizeof...(Arguments)> list{MakeTextArgument(arguments)...};
  return GetText(number, std::span<const TextArgument>(list));
}

template <int kArguments, typename... Arguments>
std::string GetText(TextId<kArguments> text, const Arguments&... arguments) {
  static_assert(sizeof...(Arguments) == kArguments, "the text takes another number of arguments");
  return GetText(text.number, arguments...);
}

// Whether the user reads Chinese. English captions and pictures stand in for it otherwise.
void SetChineseLocale(bool chinese);
bool IsChineseLocale();
// The user's country, kept in lower case: "tw".
void SetRegionCode(std::string_view code);
const std::string& GetRegionCode();

// "1.5MB"
std::string FormatByteSize(int64_t bytes);

}  // namespace quorli
