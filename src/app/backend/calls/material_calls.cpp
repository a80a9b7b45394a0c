// What classes show: their pages, links and files.

#include "app/backend/calls/material_calls.h"

#include "app/backend/calls/content_params.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/schedule.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle getMaterialList(GameCenter& store, Schedule& schedule, const Page& page) {
  const bool keep = !page.first_id.empty() || !page.last_id.empty();
  return store.Fill(schedule.materials,
                    {"getMaterialList", kSession | kSignature, kMaterialListChanged},
                    {{"schedule_sn", schedule.id},
                     {"max_count", page.max_count},
                     ApiParam::IfAny("first_sn", page.first_id),
                     ApiParam::IfAny("last_sn", page.last_id)},
                    [=, &store, owner = RefPtr(&schedule)](Answer& answer) {
                      owner->materials.MergeFromNode(answer.node, "list", keep);
                      owner->materials.SortById(/*ascending=*/true);
                      store.outbox().TakeOutArrived(OutboxAddress::OfMaterials(*owner));
                    });
}

CallHandle sendMaterial(GameCenter& store, const Schedule& schedule, const Material& draft,
                        const std::string& key) {
  return store.Ask({"sendMaterial", kMember | kOnce, kSendMaterialAnswered, {}, key},
                   WithContent({{"schedule_sn", schedule.id}}, draft,
                               {{"seq", draft.seq},
                                ApiParam::IfAny("material_sn", draft.id),
                                ApiParam::IfAny("root_sn", draft.root_id)}),
                   [&store](Answer& answer) {
                     const DocNode* node = answer.node.Find("material");
                     const RefPtr<Schedule> known =
                         store.schedules.FindById(answer.Sent("schedule_sn"));
                     if (!node || !known) return;
                     const RefPtr<Material> material = known->materials.Take(*node);
                     material->sender = store.UpdateOwnEntry();
                     answer.data = material->id;
                     answer.node.ReadField("total_count", known->material_count);
                     if (answer.is_repeated) {
                       store.outbox().TakeOutArrived(OutboxAddress::OfMaterials(*known));
                     }
                   });
}

CallHandle removeMaterial(GameCenter& store, const std::string& material_id) {
  if (material_id.empty()) return {};
  return store.Ask({"removeMaterial", kMember | kChange, kRemoveMaterialAnswered, false},
                   {{"material_sn", material_id}}, [=, &store](Answer& answer) {
                     for (const RefPtr<Schedule>& schedule : store.schedules) {
                       const RefPtr<Material> removed = schedule->materials.RemoveById(material_id);
                       if (!removed) continue;
                       answer.node.ReadField("total_count", schedule->material_count);
                       answer.data = removed->root_id.empty();
                       return;
                     }
                   });
}

}  // namespace quorli
