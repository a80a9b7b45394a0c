// What the user keeps, and what there is to read, hear and watch.

#include "app/backend/calls/keep_calls.h"

#include "app/backend/game_center.h"
#include "app/backend/records/post.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle getKeepList(GameCenter& store, int32_t max_count, const std::string& last_id) {
  return store.Fill(store.keeps, {"getKeepList", kMember, kKeepListAnswered},
                    {{"max_keeps", max_count}, ApiParam::IfAny("last_keep_sn", last_id)},
                    [=, &store](Answer& answer) {
                      store.keeps.MergeFromNode(answer.node, "keep_list",
                                                /*keep=*/!last_id.empty());
                      SortLatestFirst(store.keeps, &Keep::create_time);
                    });
}

CallHandle addKeep(GameCenter& store, const std::string& target_id, bool is_chat,
                   bool with_replies) {
  return store.Ask({"addKeep", kMember | kChange, kAddKeepAnswered},
                   {{"type", is_chat}, {"target_sn", target_id}, {"add_child", with_replies}},
                   [&store](Answer& answer) {
                     store.keeps.MarkChanged();
                     store.keeps.MergeFromNode(answer.node, "keep", /*keep=*/true);
                   });
}

CallHandle removeKeep(GameCenter& store, const std::string& keep_id) {
  return store.Ask({"removeKeep", kMember | kChange, kRemoveKeepAnswered}, {{"keep_sn", keep_id}},
                   [=, &store](Answer&) {
                     store.keeps.MarkChanged();
                     store.keeps.RemoveIf([&](const Keep& keep) {
                       return keep.id == keep_id || keep.root_id == keep_id;
                     });
                   });
}

CallHandle queryMultiMediaList(GameCenter& store, const std::string& category, int32_t page,
                               int32_t page_size) {
  return store.FillFor(
      store.media, category,
      {"queryMultiMediaList", store.SessionIfAny() | kChecksum | kSignature, kKeepListAnswered},
      {{"categoryId", category}, {"page", page}, {"pageSize", page_size}},
      [=, &store](Answer& answer) {
        store.media.MergeFromNode(answer.node, "nimbra_list", /*keep=*/page > 1);
      });
}

}  // namespace quorli
