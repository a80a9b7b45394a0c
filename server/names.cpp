#include "server/names.h"

#include <unicode/translit.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <regex>
#include <unordered_map>

#include "kit/base/search_text.h"
#include "kit/base/text_convert.h"
#include "platform/foreign_text.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// Some letters are drawn as a dot or a stroke. A name of these alone would hardly be seen.
bool IsPlainToSee(const std::u16string& character) {
  constexpr uint32_t kSeen = U_GC_L_MASK | U_GC_N_MASK;
  UChar32 c = 0;
  U16_GET(character.data(), 0, 0, character.size(), c);
  return (U_GET_GC_MASK(c) & kSeen & ~U_GC_LM_MASK) != 0 &&
         std::ranges::any_of(ReplaceLookalikes(character), [](char16_t seen) {
           return U16_IS_SURROGATE(seen) || (U_GET_GC_MASK(seen) & kSeen) != 0;
         });
}

// Few see the difference between forms of the same Chinese character.
std::u16string ReplaceTraditionalForms(const std::u16string& text) {
  UErrorCode status = U_ZERO_ERROR;
  static const icu::Transliterator* const converter =
      icu::Transliterator::createInstance("Hant-Hans", UTRANS_FORWARD, status);
  icu::UnicodeString simplified(text.data(), static_cast<int32_t>(text.size()));
  converter->transliterate(simplified);
  std::u16string usual(simplified.getBuffer(), static_cast<size_t>(simplified.length()));
  // Forms of surnames and first names that it doesn't know, each before the usual one.
  static constexpr std::u16string_view kForms =
      u"髙高徳德淸清靑青増增衞卫鄕乡曽曾峯峰縁缘呉吴羙美歩步恵惠寛宽栄荣斎斋姸妍薫熏薰熏玆兹渟婷⺩"
      u"王";
  for (char16_t& c : usual) {
    const size_t form = kForms.find(c);
    if (form != kForms.npos && form % 2 == 0) c = kForms[form + 1];
  }
  return usual;
}

// No list of lookalikes is complete. So a foreign letter may stand for any of the program's own
// name, and another sign for a round or straight one. Words of other languages agree in fewer plain
// ones. It has to begin a word, so that signs may stand behind "liquor". Signs between the letters
// don't hide the name either.
bool LooksLikeProgram(std::string_view name) {
  constexpr int kFewestPlain = 3;
  constexpr char kForeignLetter = 'L', kForeignSign = '\1';  // neither is in appearances
  static const std::string program = GetAppearance("Quorli");
  std::string seen;
  const std::u16string wide = LocalToWide(GetAppearance(name));
  for (size_t i = 0; i < wide.size();) {
    UChar32 c = 0;
    U16_NEXT(wide.data(), i, wide.size(), c);
    const bool is_narrow = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH) != U_EA_WIDE;
    const char foreign = u_isalpha(c) && is_narrow ? kForeignLetter : kForeignSign;
    seen += c < 0x80 ? static_cast<char>(c) : foreign;
  }
  static const std::regex kSpelled(
      "(^|[^a-zL])q[^a-zL]*u[^a-zL]*o[^a-zL]*r[^a-zL]*i[^a-zL]*i($|[^a-zL])");
  if (std::regex_search(seen, kSpelled)) return true;
  for (size_t start = 0; start + program.size() <= seen.size(); ++start) {
    int plain = 0, foreign = 0;
    for (size_t i = 0; i < program.size(); ++i) {
      const char c = seen[start + i], own = program[i];
      plain += c == own;
      foreign += c == kForeignLetter || (c == kForeignSign && (own == 'o' || own == 'i'));
    }
    const bool begins_word = start == 0 || !u_isalpha(seen[start - 1]);
    if (plain + foreign == std::ssize(program) &&
        (foreign == 0 || (begins_word && plain >= kFewestPlain))) {
      return true;
    }
  }
  return false;
}

}  // namespace

std::string TidyName(std::string_view name) {
  constexpr UChar32 kEmptyBraille = 0x2800, kJoiner = 0x200D, kEmojiSelector = 0xFE0F;
  constexpr UChar32 kFirstTag = 0xE0020;  // of a flag
  constexpr UChar32 kWideBlank = 0x3000;
  constexpr char16_t kKeycap = 0x20E3;
  bool is_visible = false, is_emoji = false;
  const std::u16string wide = LocalToWide(name);
  std::u16string tidy;
  for (size_t i = 0; i < wide.size();) {
    const size_t start = i;
    UChar32 c = 0;
    U16_NEXT(wide.data(), i, wide.size(), c);
    if (u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) || c == kEmptyBraille) {
      const bool is_part = c == kJoiner || c == kEmojiSelector || c >= kFirstTag;
      const bool is_in_keycap = c == kEmojiSelector && i < wide.size() && wide[i] == kKeycap;
      if (!(is_emoji && is_part) && !is_in_keycap) continue;
    } else {
      is_emoji = c > 0xFF && u_hasBinaryProperty(c, UCHAR_EMOJI);
      is_visible = is_visible || is_emoji || IsPlainToSee(wide.substr(start, i - start));
    }
    const bool is_odd_blank = u_isUWhiteSpace(c) && c != kWideBlank;
    tidy += is_odd_blank ? u" " : wide.substr(start, i - start);
  }
  return is_visible ? WideToLocal(tidy) : "";
}

bool IsName(std::string_view text, size_t max_size) {
  return text.empty() ||
         (IsPlainLine(text, max_size) && TidyName(text) == text && !LooksLikeProgram(text));
}

std::string GetAppearance(std::string_view name) {
  const std::u16string wide =
      ReplaceTraditionalForms(ReplaceLookalikes(LocalToWide(FoldForSearch(name))));
  // Neither accents nor what is hardly seen make it another one.
  constexpr uint32_t kUnseen = U_GC_M_MASK | U_GC_Z_MASK | U_GC_C_MASK;
  std::u16string seen;
  for (size_t i = 0; i < wide.size();) {
    const size_t start = i;
    UChar32 c = 0;
    U16_NEXT(wide.data(), i, wide.size(), c);
    const bool is_seen =
        (U_GET_GC_MASK(c) & kUnseen) == 0 && !u_hasBinaryProperty(c, UCHAR_EMOJI_MODIFIER);
    if (c == ' ' || is_seen) seen.append(wide, start, i - start);
  }
  std::string appearance = LowerAscii(WideToLocal(seen));
  std::ranges::replace(appearance, 'l', 'i');  // a capital i is both
  return appearance;
}

bool Resembles(std::string_view name, std::string_view other) {
  // Long lists ask for few names again and again.
  const auto find = [](std::string_view text) -> const std::string& {
    constexpr size_t kMostKnown = 10'000;
    thread_local std::unordered_map<std::string, std::string> known;
    if (known.size() > kMostKnown) known.clear();
    const auto [place, is_new] = known.try_emplace(std::string(text));
    if (is_new) {
      const std::u16string seen = LocalToWide(GetAppearance(text));
      std::u16string letters = seen;
      std::erase_if(letters, [](char16_t c) {
        return (U_GET_GC_MASK(c) & (U_GC_Z_MASK | U_GC_P_MASK | U_GC_S_MASK)) != 0;
      });
      place->second = WideToLocal(letters.empty() ? seen : letters);
    }
    return place->second;
  };
  constexpr size_t kShortest = 6;  // two Chinese characters. Less is a part of too many names
  const std::string seen = find(name), &wanted = find(other);
  return wanted.size() < kShortest ? seen == wanted : seen.find(wanted) != std::string::npos;
}

std::string QuoteName(std::string_view name) { return "「" + NestQuotes(name) + "」"; }

}  // namespace quorli
