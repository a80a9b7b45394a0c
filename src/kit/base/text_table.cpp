/*
 * Fills printf-like texts with typed arguments and finds such texts by number in a table of
 * presets. GetText looks a text up and hands it to FormatText, which finds the places in it, gives
 * them their arguments and then copies the text with each argument where its place stood. The type
 * that an argument holds is checked before the letter of its place, so a letter that doesn't suit
 * it can't make snprintf read a value of another type. Two globals without a lock hold the user's
 * language and region.
 */
#include "kit/base/text_table.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <iterator>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Places after the tenth show as they are written, since the search stops there and FormatText
// copies the remaining text.
constexpr size_t kMaxPlaces = 10;
constexpr std::string_view kFloatConversions = "aAeEfFgG";
// Length letters such as l and h are missing here: in "%ld" the l falls into the style and the d
// ends the place.
constexpr std::string_view kConversions = "%diouxXcsaAeEfFgG";
// Static, because places keep a pointer to it.
constexpr TextArgument kPercentSign = std::string_view("%");

bool g_chinese_locale = true;
std::string g_region_code = "tw";

// A piece of a text that an argument takes the place of: "%d", "%1:s", "%02d".
struct Place {
  size_t begin;
  size_t end;
  // Counts from 0. Places without a number of their own count up among themselves, percent signs
  // included.
  int number;
  std::string_view style;  // flags, width, precision, length letters
  char conversion;
  // Null when there is nothing to show; otherwise it points into the caller's list or at
  // kPercentSign.
  const TextArgument* argument;
};

size_t FindPlaces(std::string_view text, std::span<Place, kMaxPlaces> places) {
  size_t count = 0;
  int next_number = 0;
  for (size_t end = 0; count < kMaxPlaces;) {
    const size_t begin = text.find('%', end);
    if (begin == text.npos) break;
    size_t style = begin + 1;
    const std::string_view rest = text.substr(style);
    const bool is_numbered = rest.size() > 1 && rest[0] >= '0' && rest[0] <= '9' && rest[1] == ':';
    if (is_numbered) style += 2;
    // Whatever stands before the next conversion letter becomes the style, even what printf
    // wouldn't know. Without such a letter the percent sign stays plain text.
    const size_t conversion = text.find_first_of(kConversions, style);
    if (conversion == text.npos) break;
    end = conversion + 1;
    places[count++] = {.begin = begin,
                       .end = end,
                       .number = is_numbered ? rest[0] - '0' : next_number++,
                       .style = text.substr(style, conversion - style),
                       .conversion = text[conversion],
                       .argument = nullptr};
  }
  return count;
}

// The arguments belong to the numbers that the text uses, in ascending order. Only the first place
// of a number shows its argument; a percent sign needs none.
void TakeArguments(std::span<Place> places, std::span<const TextArgument> arguments) {
  // In "%1:s %0:d" the second place has number 0 and takes the first argument. In "%d%% %d" the
  // percent sign has number 1 and takes nothing from the list, so number 2 gets the second
  // argument.
  auto next = arguments.begin();
  for (size_t number = 0; number < places.size(); ++number) {
    const auto place = std::ranges::find(places, static_cast<int>(number), &Place::number);
    if (place == places.end()) continue;
    if (place->conversion == '%') {
      place->argument = &kPercentSign;
    } else if (next != arguments.end()) {
      place->argument = &*next++;
    }
  }
}

// What printf understands of a style: flags, then a width and a precision of up to three digits,
// which keeps a number shorter than kMaxPrinted.
std::string PrintfFormat(std::string_view style, std::string_view conversion) {
  // A style of "05.2l" with the conversion "f" gives "%05.2f". Leftovers such as l or * are
  // dropped, so snprintf expects just the one value that it is passed.
  std::string format = "%";
  const auto take = [&](std::string_view allowed, size_t at_most) {
    const size_t length = std::min({style.find_first_not_of(allowed), style.size(), at_most});
    format += style.substr(0, length);
    style.remove_prefix(length);
  };
  constexpr std::string_view kDigits = "0123456789";
  take("-+ #0", 5);
  take(kDigits, 3);
  if (style.starts_with('.')) {
    take(".", 1);
    take(kDigits, 3);
  }
  return format.append(conversion);
}

// The longest case is "%.999f" with the lowest double: a sign, 309 digits, the point and 999
// decimals make 1310 characters.
constexpr size_t kMaxPrinted = 1400;

// T must be the type that printf expects for the conversion, so callers cast the value first.
template <typename T>
void AppendPrinted(std::string_view style, std::string_view conversion, T value, std::string* out) {
  char buffer[kMaxPrinted];
  const std::string format = PrintfFormat(style, conversion);
  const int length = std::snprintf(buffer, sizeof(buffer), format.c_str(), value);
  // snprintf answers the length that the text needs, not what it wrote, so this relies on the
  // buffer being large enough. An error is negative and adds nothing.
  if (length > 0) out->append(buffer, length);
}

void AppendInteger(const Place& place, int64_t value, std::string* out) {
  const char c = place.conversion;
  if (kFloatConversions.find(c) != std::string_view::npos) {
    AppendPrinted(place.style, {&c, 1}, static_cast<double>(value), out);
  } else if (c == 's' || (place.style.empty() && (c == 'd' || c == 'i'))) {
    // The lowest int64_t takes 20 characters. A style before "s" has no effect on an integer: 7 in
    // "%3s" gives "7".
    char buffer[24];
    out->append(buffer, std::to_chars(buffer, std::end(buffer), value).ptr);
  } else if (c == 'd' || c == 'i') {
    AppendPrinted(place.style, "lld", static_cast<long long>(value), out);
  } else if (c == 'c') {
    // Zero and values outside ASCII add nothing.
    if (value > 0 && value < 0x80) AppendPrinted(place.style, "c", static_cast<int>(value), out);
  } else {
    // Negative values that fit into 32 bits show as 32-bit ones: -1 in "%x" gives ffffffff, not
    // sixteen digits. Lower values keep all 64 bits.
    const bool is_small = value >= INT32_MIN && value < 0;
    const unsigned long long bits = is_small ? static_cast<uint32_t>(value) : value;
    AppendPrinted(place.style, std::string("ll") + c, bits, out);
  }
}

// The place must have an argument. Texts ignore the style, and a double whose letter isn't a
// floating one is written by ValueText: 2.5 in "%d" gives 2.5.
void AppendArgument(const Place& place, std::string* out) {
  if (const auto* text = std::get_if<std::string_view>(place.argument)) {
    out->append(*text);
  } else if (const auto* integer = std::get_if<int64_t>(place.argument)) {
    AppendInteger(place, *integer, out);
  } else {
    const double number = std::get<double>(*place.argument);
    if (kFloatConversions.find(place.conversion) != std::string_view::npos) {
      AppendPrinted(place.style, {&place.conversion, 1}, number, out);
    } else {
      out->append(ValueText(number));
    }
  }
}

}  // namespace

PresetDB<StringPreset>& StringPresets() {
  // Never deleted, so the table can still be used while other statics are destroyed at exit.
  static auto& table = *new PresetDB<StringPreset>;
  return table;
}

bool LoadStringPresets(bool reload) { return StringPresets().Load("string.txt", reload); }

std::string FormatText(std::string_view text, std::span<const TextArgument> arguments) {
  std::array<Place, kMaxPlaces> all_places;
  // The array starts uninitialised, so only the places that were found may be read. Their styles
  // are views into the text.
  const std::span places = std::span(all_places).first(FindPlaces(text, all_places));
  TakeArguments(places, arguments);

  std::string result;
  result.reserve(text.size() + 16 * places.size());
  size_t copied = 0;
  for (const Place& place : places) {
    result += text.substr(copied, place.begin - copied);
    // Moves on before the check for an argument, so that a place without one vanishes from the
    // result.
    copied = place.end;
    if (!place.argument) continue;
    // Must be asked before the argument is added. Only a quote that opens directly before the
    // argument counts.
    const bool is_quoted = result.ends_with("「");
    std::string argument;
    AppendArgument(place, &argument);
    result += is_quoted ? NestQuotes(argument) : argument;
  }
  return result += text.substr(copied);
}

std::string GetText(int32_t number, std::span<const TextArgument> arguments) {
  const StringPreset* const preset = StringPresets().Find(number);
  return preset ? FormatText(preset->text, arguments) : std::string();
}

void SetChineseLocale(bool chinese) { g_chinese_locale = chinese; }
bool IsChineseLocale() { return g_chinese_locale; }

void SetRegionCode(std::string_view code) { g_region_code = LowerAscii(code); }
const std::string& GetRegionCode() { return g_region_code; }

std::string FormatByteSize(int64_t bytes) {
  if (bytes < 0) return "";  // not known
  // Largest first, as the first unit that is reached wins: 1572864 is below 1 << 30 but above 1 <<
  // 20, which gives "1.5MB". 1023 reaches none and becomes "1023 Bytes".
  constexpr std::pair<double, std::string_view> kUnits[] = {
      {1 << 30, "%.1fGB"}, {1 << 20, "%.1fMB"}, {1 << 10, "%.1fKB"}};
  for (const auto& [size, format] : kUnits) {
    const TextArgument amount = bytes / size;
    if (bytes >= size) return FormatText(format, {&amount, 1});
  }
  return std::to_string(bytes) + " Bytes";
}

}  // namespace quorli
