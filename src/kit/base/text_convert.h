#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

namespace quorli {

// All text in the program is UTF-8. UTF-16 is met only in JSON escapes, in files with its
// byte-order mark and in what some peers send: an emoji there may be two surrogates, each written
// as three bytes of its own. The conversions accept that form, and Utf8CharLength counts it as one
// character.

// UTF-8 to UTF-16 and back for whole texts up to their first NUL. What is malformed becomes the
// replacement mark (U+FFFD), so that one bad byte doesn't hide a whole message.
std::u16string LocalToWide(std::string_view text);
std::string WideToLocal(std::u16string_view wide);

// False at the first malformed sequence; `out` then holds what came before it.
bool Utf8ToWide(std::string_view text, std::u16string* out);

// One encoded sequence for each 16-bit unit, so a surrogate pair becomes six bytes. Peers expect
// it.
std::string WideToUtf8(std::u16string_view wide);

// Little-endian units; false at a low surrogate without a high one before it.
bool Utf16ToWide(std::string_view bytes, std::u16string* out);

// True when Utf8ToWide takes the whole text.
bool IsUtf8(std::string_view text);

size_t Utf8BomLength(std::string_view text);
size_t Utf16BomLength(std::string_view text);

// Bytes of the character at the start of the text as people see it: an emoji with its modifiers and
// everything joined to it is one, and so is a flag. 0 for an invalid sequence or an empty text.
size_t Utf8CharLength(std::string_view text);

// Bytes of the UTF-16 character at the start: 2, 4 for a pair, or 0.
size_t Utf16CharLength(std::u16string_view units);

// The same as Utf8CharLength for the character that starts at `position`; 0 at the end.
size_t CharLengthAt(std::string_view text, size_t position);

// Characters as people count them, up to the end or the first invalid byte.
size_t CountChars(std::string_view text);

// Texts that others see as C strings end there.
inline std::string_view UpToNul(std::string_view text) { return text.substr(0, text.find('\0')); }

inline bool IsHighSurrogate(char32_t code) { return code >= 0xD800 && code <= 0xDBFF; }
inline bool IsLowSurrogate(char32_t code) { return code >= 0xDC00 && code <= 0xDFFF; }

// The text with A to Z as small letters and everything else as it is, for names that ignore case.
std::string LowerAscii(std::string_view text);

// The text without control characters, which nobody types, but with its tabs and line breaks.
std::string WithoutControls(std::string_view text);

// The text without spaces, tabs and line breaks at its ends.
inline std::string_view TrimBlanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// The name of the file at that path. In old archives names are Big5.
std::string FileNameToText(const std::string& path);

// What a person has typed, as markup that shows just that. Whatever people have written goes
// through it before it enters markup.
std::string EscapeHtml(std::string_view text);

// A text that is to stand within 「」: its own quotes become 『』.
std::string NestQuotes(std::string_view text);

}  // namespace quorli
