#pragma once

namespace quorli {

class CustomUI;

// Whether the server offers any part of the quiz section.
bool AreQuizzesOffered();
// Opens the section from a page of the main frame, by way of its menu when there is a choice.
void OpenQuizzes(CustomUI& page);

}  // namespace quorli
