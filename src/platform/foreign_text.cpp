#include "platform/foreign_text.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/uspoof.h>

#include <algorithm>

#include "kit/base/text_convert.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

bool IsBlank(UChar32 c) {
  constexpr std::u32string_view kBlankLetters = U"\u115F\u1160\u2800\u3164\uFFA0";
  // Some fonts have a blank for letters that don't exist. New emojis aren't among these.
  return u_isUWhiteSpace(c) || u_isISOControl(c) || kBlankLetters.find(c) != kBlankLetters.npos ||
         (U_IS_BMP(c) && u_charType(c) == U_UNASSIGNED);
}

// Whether it has no width of its own, like the accent of a letter. Many can't be seen at all.
bool IsPart(UChar32 c) {
  constexpr UChar32 kObject = 0xFFFC;
  return (U_GET_GC_MASK(c) & (U_GC_M_MASK | U_GC_CF_MASK)) != 0 || c == kObject ||
         u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

// Like 2330.TW.
bool IsStockCode(std::string_view word) {
  const size_t digits = std::min(word.find_first_not_of("0123456789"), word.size());
  return digits >= 4 && (word.substr(digits) == ".TW" || word.substr(digits) == ".TWO");
}

// The letters and signs that people see, whatever they are written with and whatever stands unseen
// between them.
icu::UnicodeString ReadAsSeen(const std::string& text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::UnicodeString plain = icu::Normalizer2::getNFKCCasefoldInstance(error)->normalize(
      icu::UnicodeString::fromUTF8(text), error);
  std::u16string replaced;
  for (int i = 0, end = 0; i < plain.length(); i = end) {
    end = plain.moveIndex32(i, 1);
    const std::u16string letter(plain.getBuffer() + i, end - i);
    const bool is_plain = letter[0] < 0x80;  // a zero would become an o
    replaced += is_plain ? letter : ReplaceLookalikes(letter);
  }
  icu::UnicodeString seen;
  for (size_t i = 0; i < replaced.size();) {
    UChar32 c = 0;
    U16_NEXT(replaced.data(), i, replaced.size(), c);
    if (!IsBlank(c) && !IsPart(c)) seen += c;
  }
  return seen;
}

// Whether people could read it as an address or a file.
bool LooksLikeAddress(const std::string& word) {
  constexpr char16_t kRing = u'˳';  // so "。" is seen
  const icu::UnicodeString letters = ReadAsSeen(word);
  for (int i = 0; i < letters.length(); ++i) {
    const bool is_dot = letters[i] == u'.' ? letters[i - 1] != u'.'
                                           : letters[i] == kRing && u_isalnum(letters[i - 1]);
    if (is_dot && u_isalpha(letters[i + 1]) && u_isalpha(letters[i + 2])) return true;
  }
  return letters.indexOf(u"://") >= 0;
}

}  // namespace

std::u16string ReplaceLookalikes(const std::u16string& text) {
  UErrorCode status = U_ZERO_ERROR;
  static const USpoofChecker* const checker = uspoof_open(&status);
  std::u16string skeleton(text.size() * 20, u'\0');  // the longest one takes 18 places
  skeleton.resize(uspoof_getSkeleton(checker, 0, text.data(), static_cast<int32_t>(text.size()),
                                     skeleton.data(), static_cast<int32_t>(skeleton.size()),
                                     &status));
  return skeleton;
}

std::string HideAddresses(std::string_view text) {
  std::string shown, word;
  const auto end_word = [&] {
    shown += LooksLikeAddress(word) && !IsStockCode(word) ? "…" : word;
    word.clear();
  };
  while (!text.empty()) {
    const bool is_blank = text.front() == ' ' || text.front() == '\n';
    const size_t length = is_blank ? 1 : MeasureChineseLetter(text);
    if (length > 0) end_word();
    (length > 0 ? shown : word) += text.substr(0, std::max<size_t>(length, 1));
    text.remove_prefix(std::max<size_t>(length, 1));
  }
  end_word();
  return shown;
}

}  // namespace quorli
