#include "app/screens/quizzes/editor/list_changes.h"

#include "app/core/list/custom_list_ui.h"
#include "texts/quizzes.h"

namespace quorli {

void AwaitDeletion(CustomListBase& list, const CallHandle& call) {
  list.Await(call, [&list](const Reply& reply) {
    if (!reply.ok()) return list.Tell(Text::StudyItemNotDeleted);
    list.ShowNotice(Text::StudyItemDeleted);
    list.RefreshItems();
  });
}

void AwaitNewOrder(CustomListBase& list, const CallHandle& call) {
  list.Await(call, [&list](const Reply& reply) {
    if (!reply.ok()) list.ShowNotice(Text::StudyOrderNotSaved);
    list.RefreshItems();
  });
}

}  // namespace quorli
