#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

class Quiz;
class QuizBank;

// What the server takes for a question, an explanation or a response.
inline constexpr size_t kMostQuizTextBytes = 10'000;
inline constexpr size_t kExcerptChars = 40;

// The beginning of a plain text as one line, with an ellipsis where it is cut. For message boxes.
std::string Shorten(std::string_view text, size_t max_chars = kExcerptChars);
// The same as markup, for rows.
std::string MakeExcerpt(std::string_view text, size_t max_chars = kExcerptChars);

// Its difficulty and the number of its questions.
std::string DescribeBank(const QuizBank& bank);

std::vector<std::string> GetOptionTexts(const Quiz& question);
// "1. first", "2. second"
std::vector<std::string> NumberOptions(std::vector<std::string> options);

}  // namespace quorli
