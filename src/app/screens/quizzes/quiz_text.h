#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

class Quiz;
class QuizBank;

// The beginning of a plain text as one line of markup, with an ellipsis where it is cut.
std::string MakeExcerpt(std::string_view text, size_t max_chars = 40);

// Its difficulty and the number of its questions.
std::string DescribeBank(const QuizBank& bank);

std::vector<std::string> GetOptionTexts(const Quiz& question);
// "1. first", "2. second"
std::vector<std::string> NumberOptions(std::vector<std::string> options);

}  // namespace quorli
