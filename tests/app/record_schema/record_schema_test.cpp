// This program links only kit/base, as the server does.

#include "app/backend/records/record_schema.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/item_fields.h"
#include "app/backend/records/quiz_fields.h"
#include "app/backend/records/schedule_fields.h"

namespace quorli {
namespace {

// A missing key gives back a default FieldSchema, so the expectations on it fail instead of
// reading past the end of the table.
FieldSchema Find(std::span<const FieldSchema> schema, std::string_view key) {
  const auto found = std::ranges::find(schema, key, &FieldSchema::key);
  return found == schema.end() ? FieldSchema() : *found;
}

TEST(RecordSchemaTest, DescribesInheritedFieldsAndRecordsInside) {
  const auto chat = Schema<Chat>();
  EXPECT_EQ(chat.front().key, "id");
  EXPECT_EQ(Find(chat, "create_time").kind, FieldKind::kTime);
  EXPECT_TRUE(Find(chat, "reported").use & kPersonal);
  EXPECT_FALSE(Find(chat, "text").use & kPersonal);
  const FieldSchema quoted = Find(chat, "reply_chat");
  ASSERT_EQ(quoted.kind, FieldKind::kRecord);
  // Compares addresses, not contents: a chat quoted inside a chat is described by the very table
  // it came from.
  EXPECT_EQ(quoted.inner().data(), chat.data());
  EXPECT_EQ(Find(Find(chat, "sender").inner(), "uid").kind, FieldKind::kText);
}

TEST(RecordSchemaTest, SecretsAreForAnswersAlone) {
  // Tested for equality, not for one bit as above, so a further flag beside kAnswer would fail
  // here.
  EXPECT_EQ(Find(Schema<Channel>(), "join_passwd").use, kAnswer);
  for (const std::string_view key : {"upload_url", "upload_key", "account", "passwd"}) {
    // Makes sure the key exists, since Find answers an unknown one with a default schema.
    EXPECT_EQ(Find(Schema<Schedule>(), key).key, key);
    EXPECT_EQ(Find(Schema<Schedule>(), key).use, kAnswer);
  }
}

}  // namespace
}  // namespace quorli
