#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

#include "app/backend/records/content.h"
#include "app/backend/records/names.h"
#include "app/backend/records/record.h"
#include "app/backend/records/user.h"

namespace quorli {

// A post on the board of a channel. Replies name the post that they answer as their root.
class Post : public Record<Post, ContentData> {
 public:
  void AfterRead(const DocNode& node);
  bool IsHidden() const { return hidden || blocked; }

  std::string channel_id;
  int32_t like_count = 0;
  bool liked = false;
  bool hidden = false;  // withheld by the server
  bool bookmarked = false;
  bool locked = false;  // withheld from who has not paid
  bool is_cut = false;  // and so are its end and its file here
  bool sharable = false;
  int32_t reported = 0;
  int32_t seq = 0;         // of the parts of a long post
  int32_t part_count = 0;  // that are sent after a new one
  std::string tag_id;
  RefPtr<UserDataLite> poster = MakeRef<UserDataLite>();
  std::vector<LikeCount> like_types;
  std::string edition;  // of all its parts

  bool blocked = false;  // the user doesn't want to see it
};

// A topic of a channel's forum, or a reply to one.
class Topic : public Record<Topic, ContentData> {
 public:
  std::string channel_id;
  int32_t child_count = 0;
  int32_t like_count = 0;
  bool liked = false;
  bool read = false;
  bool is_own = false;     // by the user, whoever has changed it since
  bool is_edited = false;  // and may have said something else when others answered
  RefPtr<UserDataLite> sender = MakeRef<UserDataLite>();
  std::vector<LikeCount> like_types;

  GCArray<Topic> replies;
};

// A chat or post that the user keeps.
class Keep : public Record<Keep, ContentData> {
 public:
  std::string channel_id;
  std::string channel_name;
  bool read_only = false;  // its file isn't to be saved
};

// Something to read, hear or watch that is paid for with coins.
class NimbraMedia : public Record<NimbraMedia, ContentData> {
 public:
  std::string title;
  std::string creator_name;
  std::string creator_image;
  bool is_unlock = false;
  int32_t point = 0;  // its price
};

class VoteOption : public Record<VoteOption> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string event_id;
  std::string text;
  int32_t votes = 0;
  bool user_voted = false;
};

class VoteEvent : public Record<VoteEvent> {
 public:
  const std::string& identity() const { return id; }

  bool IsOpen() const;

  std::string id;
  std::string channel_id;
  std::string creator;
  std::string name;
  std::tm create_time{};
  std::tm expired_time{};
  std::tm start_time{};
  std::tm end_time{};
  bool multi_vote = false;
  bool notif_status = false;
  int32_t edition = 0;  // of the question and its options
  GCArray<VoteOption> options;
};

}  // namespace quorli
