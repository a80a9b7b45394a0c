#pragma once

#include "app/backend/api_request.h"
#include "app/backend/records/content.h"

namespace quorli {

// The fields of a call that sends a chat, post or material: what it says stands between the others.
inline ApiParams WithContent(ApiParams params, const ContentData& draft, const ApiParams& more) {
  params.insert(params.end(), {{"type", draft.type},
                               {"text", draft.text},
                               {"image_url", draft.image_path},
                               {"content_url", draft.content},
                               {"content_size", draft.size},
                               {"duration", draft.duration}});
  params.insert(params.end(), more.begin(), more.end());
  return params;
}

}  // namespace quorli
