#pragma once

#include <utility>

#include "app/backend/records/quiz.h"
#include "app/core/list/item_info.h"
#include "app/screens/quizzes/quiz_text.h"

namespace quorli {

// A bank as a row: its name, and below it its difficulty and length.
struct QuizBankItem : ItemInfo {
  explicit QuizBankItem(RefPtr<QuizBank> record) : bank(std::move(record)) {
    text = MakeExcerpt(bank->name);
    left_text = DescribeBank(*bank);
  }
  const RefCountable* GetRecord() const override { return bank.get(); }

  RefPtr<QuizBank> bank;
};

}  // namespace quorli
