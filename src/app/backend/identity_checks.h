#pragma once

#include <string_view>

namespace quorli {

// Whether what the user has typed can be right.
bool IsValidEmail(std::string_view text);
// Of a phone anywhere: 8 to 15 digits, and what people write between them.
bool IsValidPhoneNumber(std::string_view text);
// Latin letters and digits, at least one of each.
bool IsValidPassword(std::string_view text);
// Of 8 to 16 characters.
bool HasPasswordLength(std::string_view text);
// Of a person in Taiwan: a letter and nine digits.
bool IsValidNationalId(std::string_view text);
// Of a company in Taiwan: eight digits.
bool IsValidBusinessTaxId(std::string_view text);

}  // namespace quorli
