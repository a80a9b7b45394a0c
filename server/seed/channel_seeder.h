#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "server/areas/areas.h"
#include "server/seed/seed_context.h"

namespace quorli {

// Seeds a channel and its content from its file. Must live until
// SeedContext::Run returns.
class ChannelSeeder {
 public:
  ChannelSeeder(SeedContext& context, const std::vector<Section>& sections);

 private:
  void AddMembers(const Section& about, int64_t created);
  void AddMember(const std::string& uid, int64_t time, const Section& about,
                 const char* grant = "1");
  void AddCrowd(const Section& about, int64_t time);
  void AddOffers(const Section& about);
  void AddSection(const Section& section);

  void AddDailyChats(const Section& section);
  void AddLinkToChannel(NewChat chat);
  void AddChatLine(const std::string& room, std::string_view line);
  // Returns false if the line adds no chat (a ballot).
  bool FillChat(const std::string& kind, const std::string& what, NewChat* chat);
  std::string OpenVote(const std::string& kind, const std::string& what, const NewChat& chat);
  void NotifyNewcomer(const NewChat& chat);
  void MarkRead(const std::string& room, const std::string& unread);

  void AddNotice(std::string_view line);
  void AddCards(const Section& section);

  SeedContext& context_;
  Database& data_;
  std::string id_, name_, room_, owner_;
  std::string vote_;                          // the last one
  std::map<std::string, std::string> tags_;   // ids by text
  std::map<std::string, std::string> chats_;  // each person's last one, by uid
};

}  // namespace quorli
