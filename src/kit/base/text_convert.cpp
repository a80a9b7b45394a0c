/*
 * Converts between UTF-8 and UTF-16, measures characters as people see them, and cleans or escapes
 * text. Nearly all the UTF-8 reading goes through DecodeSequence, which takes one sequence and
 * reports length 0 when it can't; each caller decides whether that ends its work, becomes a
 * replacement mark or is copied as it stands. DecodeSequence lets surrogate halves through, and
 * DecodeCodePoint joins two of them for the measuring of characters. The functions share no state.
 */
#include "kit/base/text_convert.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <cstdint>
#include <filesystem>

namespace quorli {
namespace {

constexpr char32_t kJoiner = 0x200D;
constexpr char16_t kReplacementMark = 0xFFFD;

bool IsContinuation(char byte) { return (byte & 0xC0) == 0x80; }

struct CodePoint {
  char32_t code = 0;
  size_t length = 0;  // bytes; 0 when the text is empty or begins with a malformed sequence
};

// One encoded sequence, half of a surrogate pair included. Overlong forms pass.
CodePoint DecodeSequence(std::string_view text) {
  if (text.empty()) return {};
  const uint8_t lead = text[0];
  if (lead < 0x80) return {lead, 1};

  // The lead byte's high bits give the length. A continuation byte in this place, or one from 0xF8
  // up, gives 0.
  const size_t length = (lead & 0xE0) == 0xC0   ? 2
                        : (lead & 0xF0) == 0xE0 ? 3
                        : (lead & 0xF8) == 0xF0 ? 4
                                                : 0;
  if (length == 0 || text.size() < length) return {};
  // Leaves the payload bits of the lead byte. For E2 82 AC the mask is 0x0F and leaves 2; the next
  // bytes add six bits each, giving 0x82 and then 0x20AC.
  char32_t code = lead & (0x7F >> length);
  for (size_t i = 1; i < length; ++i) {
    if (!IsContinuation(text[i])) return {};
    code = code << 6 | (text[i] & 0x3F);
  }
  return {code, length};
}

// The same, with a pair of surrogates taken as the one character that it stands for.
CodePoint DecodeCodePoint(std::string_view text) {
  const CodePoint first = DecodeSequence(text);
  if (!IsHighSurrogate(first.code)) return first;
  // The bytes ED A0 BD ED B8 80 decode to D83D and DE00, which make 0x1F600 with a length of 6. A
  // malformed first sequence has code 0 and was returned above.
  const CodePoint second = DecodeSequence(text.substr(first.length));
  if (!IsLowSurrogate(second.code)) return first;
  return {0x10000 + ((first.code - 0xD800) << 10) + (second.code - 0xDC00),
          first.length + second.length};
}

void AppendUtf8(char32_t code, std::string* out) {
  const auto continuation = [code](int shift) -> char { return 0x80 | (code >> shift & 0x3F); };
  if (code < 0x80) {
    *out += static_cast<char>(code);
  } else if (code < 0x800) {
    *out += {static_cast<char>(0xC0 | code >> 6), continuation(0)};
  } else if (code < 0x10000) {
    *out += {static_cast<char>(0xE0 | code >> 12), continuation(6), continuation(0)};
  } else {
    *out +=
        {static_cast<char>(0xF0 | code >> 18), continuation(12), continuation(6), continuation(0)};
  }
}

// False for a code point that UTF-16 can't express.
bool AppendUtf16(char32_t code, std::u16string* out) {
  // Four bytes can encode values up to 0x1FFFFF, so this must be checked after decoding.
  if (code > 0x10FFFF) return false;
  // Surrogate halves are appended unchanged, so a pair that came as two sequences of three bytes
  // ends up as an ordinary UTF-16 pair.
  if (code < 0x10000) {
    *out += static_cast<char16_t>(code);
  } else {
    *out += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
    *out += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
  }
  return true;
}

// Vowels, accents, variation selectors and the like belong to the character before them.
bool IsMark(char32_t code) {
  // Includes the Hangul vowels and final consonants, which join the syllable before them.
  constexpr uint32_t kMarks =
      U_MASK(U_GCB_EXTEND) | U_MASK(U_GCB_SPACING_MARK) | U_MASK(U_GCB_V) | U_MASK(U_GCB_T);
  constexpr char32_t kFirst = 0x300;
  if (code < kFirst) return false;
  const auto character = static_cast<UChar32>(code);
  return U_MASK(u_getIntPropertyValue(character, UCHAR_GRAPHEME_CLUSTER_BREAK)) & kMarks;
}

bool IsSkinTone(char32_t code) { return code >= 0x1F3FB && code <= 0x1F3FF; }

bool IsPictograph(char32_t code) {
  return u_hasBinaryProperty(static_cast<UChar32>(code), UCHAR_EXTENDED_PICTOGRAPHIC);
}

// Two of them make a flag.
bool IsRegionalIndicator(char32_t code) { return code >= 0x1F1E6 && code <= 0x1F1FF; }

}  // namespace

std::u16string LocalToWide(std::string_view text) {
  text = UpToNul(text);
  std::u16string wide;
  wide.reserve(text.size());
  while (!text.empty()) {
    const CodePoint next = DecodeSequence(text);
    size_t length = next.length;
    // A malformed sequence becomes one mark together with the continuation bytes after it: E2 82
    // 41 gives U+FFFD and "A". At least one byte is taken, so the loop moves on.
    if (length == 0 || !AppendUtf16(next.code, &wide)) {
      wide += kReplacementMark;
      length = 1;
      while (length < text.size() && IsContinuation(text[length])) ++length;
    }
    text.remove_prefix(length);
  }
  return wide;
}

std::string WideToLocal(std::u16string_view wide) {
  wide = wide.substr(0, wide.find(u'\0'));
  std::string text;
  text.reserve(wide.size());
  for (size_t i = 0; i < wide.size(); ++i) {
    char32_t code = wide[i];
    // A pair becomes one code point, and `++i` skips its second half. A half on its own can't be
    // written as valid UTF-8 and becomes the replacement mark.
    if (IsHighSurrogate(code) && i + 1 < wide.size() && IsLowSurrogate(wide[i + 1])) {
      code = 0x10000 + ((code - 0xD800) << 10) + (wide[++i] - 0xDC00);
    } else if (IsHighSurrogate(code) || IsLowSurrogate(code)) {
      code = kReplacementMark;
    }
    AppendUtf8(code, &text);
  }
  return text;
}

bool Utf8ToWide(std::string_view text, std::u16string* out) {
  out->clear();
  out->reserve(text.size());
  while (!text.empty()) {
    const CodePoint next = DecodeSequence(text);
    if (next.length == 0 || !AppendUtf16(next.code, out)) return false;
    text.remove_prefix(next.length);
  }
  return true;
}

std::string WideToUtf8(std::u16string_view wide) {
  std::string text;
  text.reserve(wide.size());
  for (const char16_t unit : wide) AppendUtf8(unit, &text);
  return text;
}

bool Utf16ToWide(std::string_view bytes, std::u16string* out) {
  out->clear();
  out->reserve(bytes.size() / 2);
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    // The bytes go through uint8_t because a signed char from 0x80 up would fill the high bits. An
    // odd byte at the end is ignored.
    const char16_t unit = static_cast<uint8_t>(bytes[i]) | static_cast<uint8_t>(bytes[i + 1]) << 8;
    // Only the low half is checked: a high one that nothing follows is accepted.
    if (IsLowSurrogate(unit) && (out->empty() || !IsHighSurrogate(out->back()))) return false;
    *out += unit;
  }
  return true;
}

bool IsUtf8(std::string_view text) {
  while (true) {
    while (!text.empty() && static_cast<uint8_t>(text[0]) < 0x80) text.remove_prefix(1);
    if (text.empty()) return true;
    const CodePoint next = DecodeSequence(text);
    if (next.length == 0 || next.code > 0x10FFFF) return false;
    text.remove_prefix(next.length);
  }
}

std::string WithoutControls(std::string_view text) {
  std::string rest;
  rest.reserve(text.size());
  while (!text.empty()) {
    const CodePoint next = DecodeSequence(text);
    const size_t length = std::max<size_t>(next.length, 1);
    const bool is_blank = next.code == '\n' || next.code == '\r' || next.code == '\t';
    // Tests the decoded code, not the bytes, since 0x80 to 0x9F also occur as continuation bytes
    // within ordinary characters.
    const bool is_control = next.code < ' ' || (next.code >= 0x7F && next.code < 0xA0);
    // A malformed byte has code 0 and would pass for a control character; the length test keeps it
    // in the text.
    if (is_blank || next.length == 0 || !is_control) rest += text.substr(0, length);
    text.remove_prefix(length);
  }
  return rest;
}

std::string FileNameToText(const std::string& path) {
  const std::string name = std::filesystem::path(path).filename();
  if (IsUtf8(name)) return name;
  std::string text;
  // toUTF8String appends to `text` and returns a reference to it, so the result is a copy.
  return icu::UnicodeString(name.data(), static_cast<int32_t>(name.size()), "Big5")
      .toUTF8String(text);
}

size_t Utf8BomLength(std::string_view text) { return text.starts_with("\xEF\xBB\xBF") ? 3 : 0; }

size_t Utf16BomLength(std::string_view text) { return text.starts_with("\xFF\xFE") ? 2 : 0; }

// Each pass takes a base character, a second regional indicator if there are two, and the marks
// that follow. A joiner with a pictograph behind it starts another pass: two emoji of 4 bytes with
// a joiner of 3 between them give 11. The limit is tested before a step, so the result may end
// slightly above it. A malformed start adds nothing and returns 0.
size_t Utf8CharLength(std::string_view text) {
  // No emoji is longer. Marks without end would make a character wider than any line.
  constexpr size_t kLongest = 48;
  size_t length = 0;
  while (true) {
    const CodePoint base = DecodeCodePoint(text.substr(length));
    length += base.length;
    CodePoint next = DecodeCodePoint(text.substr(length));
    const auto take_next = [&] {
      length += next.length;
      next = DecodeCodePoint(text.substr(length));
    };
    // Takes one partner only, so four indicators in a row count as two flags.
    if (IsRegionalIndicator(base.code) && IsRegionalIndicator(next.code)) take_next();
    // Skin tones count as marks in Unicode's data, but after an ASCII character they stand as
    // characters of their own.
    const bool takes_tones = base.code >= 0x80;
    while (length < kLongest && IsMark(next.code) && (takes_tones || !IsSkinTone(next.code))) {
      take_next();
    }
    if (next.code != kJoiner || length >= kLongest) return length;
    // The joiner belongs to the character before it even when no pictograph follows.
    take_next();
    if (!IsPictograph(next.code)) return length;
  }
}

size_t Utf16CharLength(std::u16string_view units) {
  if (units.empty()) return 0;
  if (!IsHighSurrogate(units[0]) && !IsLowSurrogate(units[0])) return 2;
  return IsHighSurrogate(units[0]) && units.size() > 1 && IsLowSurrogate(units[1]) ? 4 : 0;
}

size_t CharLengthAt(std::string_view text, size_t position) {
  return position < text.size() ? Utf8CharLength(text.substr(position)) : 0;
}

size_t CountChars(std::string_view text) {
  size_t count = 0;
  // A length of 0 means the end or a malformed sequence, and both end the count.
  while (const size_t length = Utf8CharLength(text)) {
    text.remove_prefix(length);
    ++count;
  }
  return count;
}

std::string LowerAscii(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) {
    // Bytes of longer sequences lie outside A to Z, so they stay as they are.
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return lower;
}

std::string EscapeHtml(std::string_view text) {
  std::string escaped;
  escaped.reserve(text.size());
  for (const char c : text) {
    switch (c) {
      case '&':
        escaped += "&amp;";
        break;
      case '"':
        escaped += "&quot;";
        break;
      case '<':
        escaped += "&lt;";
        break;
      case '>':
        escaped += "&gt;";
        break;
      case '\n':
        escaped += "<br>";
        break;
      // Dropped so that a "\r\n" gives a single <br>.
      case '\r':
        break;
      default:
        escaped += c;
    }
  }
  return escaped;
}

std::string NestQuotes(std::string_view text) {
  // In UTF-16 each of these quotes is one unit and can be replaced in place. The detour also cuts
  // the text at its first NUL and turns malformed bytes into replacement marks.
  std::u16string wide = LocalToWide(text);
  std::ranges::replace(wide, u'「', u'『');
  std::ranges::replace(wide, u'」', u'』');
  return WideToLocal(wide);
}

}  // namespace quorli
