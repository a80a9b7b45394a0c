// What the user keeps, and what there is to read, hear and watch.

#include "app/backend/game_center.h"
#include "app/backend/records/post.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getKeepList(int32_t max_count, const std::string& last_id) {
  return Fill(keeps, {"getKeepList", kMember, kKeepListAnswered},
              {{"max_keeps", max_count}, ApiParam::IfAny("last_keep_sn", last_id)},
              [=, this](Answer& answer) {
                keeps.MergeFromNode(answer.node, "keep_list", /*keep=*/!last_id.empty());
                SortLatestFirst(keeps, &Keep::create_time);
              });
}

CallHandle GameCenter::addKeep(const std::string& target_id, bool is_chat, bool with_replies) {
  return Ask({"addKeep", kMember | kBusy, kAddKeepAnswered},
             {{"type", is_chat}, {"target_sn", target_id}, {"add_child", with_replies}},
             [this](Answer& answer) {
               keeps.MarkChanged();
               keeps.MergeFromNode(answer.node, "keep", /*keep=*/true);
             });
}

CallHandle GameCenter::removeKeep(const std::string& keep_id) {
  return Ask({"removeKeep", kMember | kBusy, kRemoveKeepAnswered}, {{"keep_sn", keep_id}},
             [=, this](Answer&) {
               keeps.MarkChanged();
               keeps.RemoveIf(
                   [&](const Keep& keep) { return keep.id == keep_id || keep.root_id == keep_id; });
             });
}

CallHandle GameCenter::queryMultiMediaList(const std::string& category, int32_t page,
                                           int32_t page_size) {
  return FillFor(
      media, category,
      {"queryMultiMediaList", SessionIfAny() | kChecksum | kSignature, kKeepListAnswered},
      {{"categoryId", category}, {"page", page}, {"pageSize", page_size}},
      [=, this](Answer& answer) {
        media.MergeFromNode(answer.node, "nimbra_list", /*keep=*/page > 1);
      });
}

}  // namespace quorli
