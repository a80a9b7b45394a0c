#include "app/screens/chat/compose/chat_message_draft.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

// The name of a file comes to others as markup.
TEST(ChatMessageDraftTest, KeepsFileNamesAsTheyAre) {
  const ChatMessageDraft draft =
      MakeDraft({{PickedFile::Kind::kAnyFile, "/home/me/<b>1&2.pdf", ""}});
  EXPECT_EQ(draft.kind, ContentType::kFile);
  EXPECT_EQ(draft.text, "&lt;b&gt;1&amp;2.pdf");
}

}  // namespace
}  // namespace quorli
