// How rooms and their participants travel between the clients.
#include "kit/base/documents/json.h"
#include "kit/base/string_list.h"
#include "platform/janus_rtc.h"

namespace quorli {
namespace {

// A room without this node leaves the user as it was.
void ReadUser(const DocNode& room, std::string_view name, JanusRTC::UserLite& user) {
  const DocNode* node = room.Find(name);
  if (!node) return;
  node->ReadField("uid", user.uid);
  node->ReadField("name", user.name);
  node->ReadField("image", user.image);
}

void WriteUser(DocNode& room, std::string_view name, const JanusRTC::UserLite& user) {
  DocNode& node = room.AddChild(name);
  node.WriteField("uid", user.uid);
  node.WriteField("name", user.name);
  node.WriteField("image", user.image);
}

// A list that is present replaces the whole set, while a missing one leaves it alone. The value
// "b,a,b" gives a and b.
void ReadIds(const DocNode& room, std::string_view name, std::set<std::string>& ids) {
  const DocNode* node = room.Find(name);
  if (!node) return;
  const std::vector<std::string> list = SplitText(node->value(), ',');
  ids = {list.begin(), list.end()};
  // Neither an empty value nor a stray comma leaves an empty id in the set.
  ids.erase("");
}

// Empty sets as well, or the others would never hear that the last one was removed.
void WriteIds(DocNode& room, std::string_view name, const std::set<std::string>& ids) {
  // Nothing marks a comma inside an id, so an id must not hold one. The set is sorted, so the same
  // ids give the same text.
  room.WriteField(name, JoinText({ids.begin(), ids.end()}, ','));
}

}  // namespace

// Text that can't be parsed returns false before any member is touched.
bool JanusRTC::AudioRoom::FromJson(std::string_view json) {
  DocNode node;
  if (!ParseJson(json, &node)) return false;
  node.ReadField("name", name);
  ReadUser(node, "host", host);
  ReadUser(node, "guest", guest);
  ReadIds(node, "proxy_ids", proxy_ids);
  ReadIds(node, "guest_ids", guest_ids);
  return true;
}

// The field names have to stay the same as in FromJson, because other clients read them.
std::string JanusRTC::AudioRoom::ToJson() const {
  DocNode node;
  node.WriteField("name", name);
  WriteUser(node, "host", host);
  WriteUser(node, "guest", guest);
  WriteIds(node, "proxy_ids", proxy_ids);
  WriteIds(node, "guest_ids", guest_ids);
  return WriteJson(node);
}

bool JanusRTC::Participant::FromJson(std::string_view json) {
  DocNode node;
  if (!ParseJson(json, &node)) return false;
  node.ReadField("name", name);
  node.ReadField("image", image);
  node.ReadField("handsup", has_hand_up);
  return true;
}

std::string JanusRTC::Participant::ToJson() const {
  DocNode node;
  node.WriteField("name", name);
  node.WriteField("image", image);
  // The flag travels as the text "1" or "0", and is written in both cases, so that a lowered hand
  // is told as well.
  node.WriteField("handsup", has_hand_up ? "1" : "0");
  return WriteJson(node);
}

}  // namespace quorli
