#include "kit/base/search_text.h"

#include "kit/base/text_convert.h"

namespace quorli {

std::string FoldForSearch(std::string_view text) {
  constexpr char16_t kWideBlank = u'\u3000', kFirstWide = u'！', kLastWide = u'～';
  std::u16string wide = LocalToWide(text);
  for (char16_t& c : wide) {
    if (c == kWideBlank) c = u' ';
    if (c >= kFirstWide && c <= kLastWide) c -= kFirstWide - u'!';
    if (c == u'臺') c = u'台';
  }
  return LowerAscii(TrimBlanks(WideToLocal(wide)));
}

}  // namespace quorli
