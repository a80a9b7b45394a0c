#pragma once

#include "app/backend/game_center.h"

namespace quorli {

// The store behind the samples. Somebody is signed in, and the server answers nothing by itself.
GameCenter& GetSampleStore();

// Answers a call that a screen has made with success, and with these members of a JSON object.
void AnswerSampleCall(const std::string& call, const std::string& members = "");

// The next sample begins with a new store.
void DropSampleStore();

}  // namespace quorli
