/*
 * Turns sections of the community's texts into a channel's posts and topics, with their
 * attachments, replies, likes and kept copies. Authors and times are read at once, but the rows
 * are written by events that SeedContext::Run calls later in order of time. The events refer to
 * the context, which must outlive them, and hold their own copies of the section and strings. In
 * each group of rows the main one is written first, because its id is the root of the others.
 */
#include "server/seed/post_seeder.h"

#include <memory>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// The section's own text and picture.
NewChat ReadBody(SeedContext& context, const Section& section, const std::string& author) {
  NewChat body{.sender = author};
  for (const std::string& line : section.lines) {
    // Attachments and replies share the list of lines with the body; they become rows of their
    // own.
    if (line.starts_with('+') || line.starts_with('>')) continue;
    body.text += (body.text.empty() ? "" : "<br>") + line;
  }
  if (!section.Get("photo").empty()) context.Attach("photo", section.Get("photo"), &body);
  return body;
}

// Adds the content's values to those given, and returns the id of the new row.
std::string Insert(Database& data, std::string_view statement, const NewChat& content,
                   Values values) {
  // A key that is there already keeps its value, and the map is a copy of the caller's. So
  // SeedPost can pass the same map again and again: it has no "id" there, and each row gets a new
  // one.
  values.insert({{"id", data.NewId()},
                 {"who", content.sender},
                 {"type", std::to_string(content.type)},
                 {"text", content.text},
                 {"image", content.image},
                 {"content", content.content},
                 {"size", std::to_string(content.size)},
                 {"duration", std::to_string(content.duration)}});
  data.Change(statement, values);
  return values.at("id");
}

constexpr char kInsertPost[] =
    "INSERT INTO post (id, channel_id, root_id, poster, create_time, type, text, image, "
    "content, size, duration, locked, sharable, seq, tag_id) VALUES (:id, :channel, :root, :who, "
    "@time, @type, :text, :image, :content, @size, @duration, @locked, NOT @locked, "
    "@seq, :tag)";
constexpr char kInsertTopic[] =
    "INSERT INTO topic (id, channel_id, root_id, sender, create_time, type, text, image) "
    "VALUES (:id, :channel, :root, :who, @time, @type, :text, :image)";

void AddLikes(SeedContext& context, const std::string& id, const Section& section) {
  int count = 0;
  for (const std::string& key : SplitWords(section.Get("likes"), ' ')) {
    // Every third like is of type 2, so five keys give 1, 1, 2, 1, 1.
    context.data.Change(
        "INSERT INTO liking VALUES (:id, :uid, @type)",
        {{"id", id}, {"uid", context.FindPerson(key)}, {"type", ++count % 3 ? "1" : "2"}});
  }
}

void KeepPost(SeedContext& context, const std::string& post) {
  std::string root;
  // Finds the post and its attachments. The post comes first because it was inserted first and ids
  // grow.
  for (const std::string& part : context.data.FindTexts(
           "SELECT id FROM post WHERE :post IN (id, root_id) ORDER BY id", {{"post", post}})) {
    const std::string id = context.data.NewId();
    context.data.Change(
        "INSERT INTO keep SELECT :id, :you, :root, create_time + 300, type, text, image, content, "
        "size, duration, channel_id, NOT sharable FROM post WHERE id = :part",
        {{"id", id}, {"you", context.FindPerson(kYou)}, {"root", root}, {"part", part}});
    // The first copy is stored with an empty root, and the copies of the attachments then point to
    // it.
    if (root.empty()) root = id;
  }
}

}  // namespace

void SeedPost(SeedContext& context, const std::string& channel, const std::string& tag,
              const Section& section) {
  std::string_view head = section.title;
  // Each call takes its part off the head, so the order counts: "mei 3d 20:15" gives the author,
  // then the time.
  const std::string author = context.FindPerson(TakeWord(&head));
  context.AddEvent(TakeTime(&head), [=, &context](int64_t time) {
    Database& data = context.data;
    Values values{{"channel", channel},
                  {"tag", tag},
                  {"time", std::to_string(time)},
                  {"locked", section.Is("locked") ? "1" : "0"}};
    const std::string id = Insert(data, kInsertPost, ReadBody(context, section, author), values);
    // From here on the map serves the attachments and the updates below, which need the post's id.
    values["root"] = id;
    int position = 0;
    for (const std::string& line : section.lines) {
      if (!line.starts_with('+')) continue;
      // Attachments count from 1 in the order of their lines.
      values["seq"] = std::to_string(++position);
      Insert(data, kInsertPost, context.ReadAttachment(line, author), values);
    }
    AddLikes(context, id, section);
    if (section.Is("pinned")) {
      data.Change("UPDATE channel SET pinned_post_id = :root WHERE id = :channel", values);
    }
    if (section.Is("bookmarked")) {
      data.Change("INSERT INTO bookmark SELECT id, poster FROM post WHERE id = :root", values);
    }
    // Has to follow the attachments, since KeepPost copies the rows that it finds in the table.
    if (section.Is("kept")) KeepPost(context, id);
  });
}

void SeedTopic(SeedContext& context, const std::string& channel, const Section& section) {
  std::string_view head = section.title;
  const std::string author = context.FindPerson(TakeWord(&head));
  // Shared, because replies are added before the topic has an id and read it when they run. A
  // reply's time must not be earlier than the topic's, or its root is empty; at the same time the
  // topic still goes first, as it was added first.
  const auto root = std::make_shared<std::string>();  // known once the first event has run
  context.AddEvent(TakeTime(&head), [=, &context](int64_t time) {
    *root = Insert(context.data, kInsertTopic, ReadBody(context, section, author),
                   {{"channel", channel}, {"time", std::to_string(time)}});
    AddLikes(context, *root, section);
  });
  for (const std::string& line : section.lines) {
    if (!line.starts_with('>')) continue;
    std::string_view rest = TrimBlanks(std::string_view(line).substr(1));
    const int64_t when = TakeTime(&rest);
    const std::string sender = context.FindPerson(TakeWord(&rest));
    // The rest is only a view into the caller's section, so the event takes a string of its own.
    context.AddEvent(when, [=, &context, words = std::string(rest)](int64_t time) {
      Insert(context.data, kInsertTopic, {.sender = sender, .text = context.Markup(words)},
             {{"channel", channel}, {"root", *root}, {"time", std::to_string(time)}});
    });
  }
}

}  // namespace quorli
