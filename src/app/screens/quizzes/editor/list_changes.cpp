#include "app/screens/quizzes/editor/list_changes.h"

#include "app/core/list/custom_list_ui.h"
#include "app/core/refusal_text.h"
#include "texts/quizzes.h"

namespace quorli {

void AwaitDeletion(CustomListBase& list, const CallHandle& call) {
  list.Await(call, [&list](const Reply& reply) {
    if (!reply.ok()) return list.Tell(ExplainFailure(reply, Text::StudyItemNotDeleted));
    list.ShowNotice(Text::StudyItemDeleted);
    list.RefreshItems();
  });
}

void AwaitNewOrder(CustomListBase& list, const CallHandle& call) {
  list.Await(call, [&list](const Reply& reply) {
    if (!reply.ok()) list.ShowNotice(ExplainFailure(reply, Text::StudyOrderNotSaved));
    list.RefreshItems();
  });
}

}  // namespace quorli
