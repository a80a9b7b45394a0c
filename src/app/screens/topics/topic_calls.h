#pragma once

#include "app/backend/calls/topic_calls.h"
#include "app/backend/game_center.h"
#include "app/core/list/custom_list_ui.h"
#include "app/core/refusal_text.h"
#include "kit/base/text_table.h"

namespace quorli {

inline constexpr float kSecondsBetweenTopics = 15;

// Topics know only one kind of like. The lists follow kLikeTopicAnswered. A refused one may be
// gone.
inline void LikeTopic(CustomListBase& screen, const Topic& topic) {
  screen.Await(likeTopic(*GetGameCenter(), topic, 0), [&screen](const Reply& reply) {
    if (reply.ok()) return;
    screen.ShowNotice(ExplainFailure(reply));
    screen.AskServer();
  });
}

}  // namespace quorli
