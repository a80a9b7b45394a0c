/*
 * Turns quiz records and their texts into short strings for rows, message boxes and menus.
 */
#include "app/screens/quizzes/quiz_text.h"

#include <algorithm>

#include "app/backend/records/quiz.h"
#include "app/core/markup_links.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "texts/quizzes.h"

namespace quorli {

std::string Shorten(std::string_view text, size_t max_chars) {
  size_t size = 0;
  // Counts characters but adds up bytes, so the cut falls between characters and not inside one of
  // several bytes.
  for (size_t i = 0; i < max_chars && size < text.size(); ++i) size += CharLengthAt(text, size);
  std::string line(text.substr(0, size));
  std::ranges::replace(line, '\n', ' ');
  return line + (size < text.size() ? "…" : "");
}

std::string MakeExcerpt(std::string_view text, size_t max_chars) {
  // Escaped after the cut; the other way round, the cut could split an entity such as &amp; and
  // its letters would count as characters.
  return EscapeHtml(Shorten(text, max_chars));
}

std::string DescribeBank(const QuizBank& bank) {
  return GetText(Text::QuizBankDetails, bank.GetDifficultyText(), bank.question_count);
}

std::vector<std::string> GetOptionTexts(const Quiz& question) {
  std::vector<std::string> texts;
  for (const RefPtr<QuizOption>& option : question.options) texts.push_back(option->text);
  return texts;
}

std::vector<std::string> NumberOptions(std::vector<std::string> options) {
  for (size_t i = 0; i < options.size(); ++i) {
    options[i] = GetText(Text::NumberedOption, i + 1, options[i]);
  }
  return options;
}

}  // namespace quorli
