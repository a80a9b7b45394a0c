/*
 * Checks typed text by its form alone, without asking a server. Addresses are split at the at sign
 * and the dots, while the two Taiwanese numbers are tested by a weighted sum of their digits,
 * which must end in 0.
 */
#include "app/backend/identity_checks.h"

#include <algorithm>
#include <cstddef>

namespace quorli {
namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsLetterOrDigit(char c) { return IsLetter(c) || IsDigit(c); }

// Parts between dots, of which there may be one or more, and none is empty.
template <class Test>
bool AllParts(std::string_view text, const Test& test) {
  // With "a.b" the first round tests "a" and cuts off "a.", and the second finds no dot and ends
  // with "b". A dot at either end or two in a row leave an empty part, which fails.
  while (true) {
    const size_t dot = text.find('.');
    const std::string_view part = text.substr(0, dot);
    if (part.empty() || !std::ranges::all_of(part, test)) return false;
    if (dot == std::string_view::npos) return true;
    text.remove_prefix(dot + 1);
  }
}

}  // namespace

bool IsValidEmail(std::string_view text) {
  // A second at sign would end up in the host, where in_host refuses it.
  const size_t at = text.find('@');
  if (at == std::string_view::npos) return false;
  const std::string_view person = text.substr(0, at);
  const std::string_view host = text.substr(at + 1);
  const size_t dot = host.rfind('.');
  if (dot == std::string_view::npos) return false;
  const auto in_name = [](char c) {
    return IsLetterOrDigit(c) || c == '_' || c == '-' || c == '+';
  };
  const auto in_host = [](char c) { return IsLetterOrDigit(c) || c == '-'; };
  const std::string_view top = host.substr(dot + 1);
  return AllParts(person, in_name) && AllParts(host, in_host) && top.size() >= 2 &&
         std::ranges::all_of(top, IsLetter);
}

bool IsValidPhoneNumber(std::string_view text) {
  const auto digits = std::ranges::count_if(text, IsDigit);
  return digits >= 8 && digits <= 15 && text.find_first_not_of("0123456789+-() #") == text.npos;
}

bool IsValidPassword(std::string_view text) {
  return std::ranges::all_of(text, IsLetterOrDigit) && std::ranges::any_of(text, IsLetter) &&
         std::ranges::any_of(text, IsDigit);
}

bool HasPasswordLength(std::string_view text) { return text.size() >= 8 && text.size() <= 16; }

bool IsValidNationalId(std::string_view text) {
  constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVXYWZIO";
  constexpr int kWeights[] = {8, 7, 6, 5, 4, 3, 2, 1, 1};
  if (text.size() != 10) return false;
  const char letter = text[0] >= 'a' && text[0] <= 'z' ? text[0] - 'a' + 'A' : text[0];
  const size_t place = kLetters.find(letter);
  if (place == std::string_view::npos || !std::ranges::all_of(text.substr(1), IsDigit))
    return false;
  const int code = 10 + static_cast<int>(place);
  // F stands at place 5, so its code is 15 and adds 1 + 5 * 9 = 46. The order of kLetters matters,
  // as it isn't alphabetical throughout.
  int sum = code / 10 + code % 10 * 9;
  for (size_t i = 0; i < std::size(kWeights); ++i) sum += (text[i + 1] - '0') * kWeights[i];
  return sum % 10 == 0;
}

bool IsValidBusinessTaxId(std::string_view text) {
  constexpr int kWeights[] = {1, 2, 1, 2, 1, 2, 4, 1};
  if (text.size() != std::size(kWeights) || !std::ranges::all_of(text, IsDigit)) return false;
  int sum = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const int product = (text[i] - '0') * kWeights[i];
    // A product of two digits adds both: 8 * 2 = 16 gives 7.
    sum += product / 10 + product % 10;
  }
  // A seventh digit of 7 gives 28, whose digits add up to 10; that may count as 10 or as 1.
  return sum % 10 == 0 || (text[6] == '7' && sum % 10 == 9);
}

}  // namespace quorli
