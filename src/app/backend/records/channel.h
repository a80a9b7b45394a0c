#pragma once

#include <cstdint>
#include <ctime>
#include <string>

#include "app/backend/records/content.h"
#include "app/backend/records/names.h"
#include "app/backend/records/record.h"
#include "app/backend/records/user.h"

namespace quorli {

enum class PayType : int32_t { kPeriodic = 1, kOnce = 2 };
// What somebody needs to join.
enum class JoinRule : int32_t {
  kQuestion = 0,  // an answer and a picture, which a manager reviews
  kPassword = 1,
  kSerial = 2,
};
enum class ReviewStatus : int32_t { kPending = 0, kApproved = 1, kRejected = 2, kSuspended = 3 };

// What managers do with a member.
enum class MemberAction : int32_t {
  kMute = 1,
  kUnmute = 2,
  kRemove = 3,
  kMakeManager = 4,
  kRemoveManager = 5,
  kMakeOwner = 6,
};

// A label by which a channel's posts and chats are found.
class HashTag : public Record<HashTag> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string channel_id;
  std::string text;
  float seq = 0;
};

// An app of somebody else with whose products a channel can be paid.
class ExAppInfo : public Record<ExAppInfo, ImageData> {
 public:
  const std::string& identity() const { return id; }

  std::string id;  // a small decimal number
  std::string product_id;
  std::string app_name;
  std::string fb_link;
};

class ExAppProduct : public Record<ExAppProduct> {
 public:
  int32_t app_id = 0;
  std::string sale_type;
  std::string sale_name;
};

enum class SerialStatus : int32_t { kUnused = 0, kUsed = 1 };

// A code that lets one person into a channel.
class JoinSerial : public Record<JoinSerial> {
 public:
  const std::string& identity() const { return id; }

  std::string id;
  std::string channel_id;
  std::string code;
  std::tm create_time{};
  SerialStatus status = SerialStatus::kUnused;
};

class Channel : public Record<Channel, ImageData> {
 public:
  Channel();
  Channel(const Channel& other);
  Channel& operator=(const Channel& other);
  ~Channel() override;

  const std::string& identity() const { return id; }

  bool IsCreatedByUser() const;
  bool IsManagedByUser() const;
  // Whether its managers decide about everybody who wants to join.
  bool ReviewsApplicants() const {
    return !is_public && auth_type != JoinRule::kPassword && auth_type != JoinRule::kSerial;
  }
  // Whether the user has asked to join, and has to wait for an answer.
  bool IsAskedToWait() const {
    return grant_status == GrantStatus::kPending && ReviewsApplicants();
  }
  // Whether the user has to pay before reading on.
  bool NeedsPayment() const;
  Standing GetStanding() const;

  std::string id;
  std::string name;
  std::string text;
  std::string creator;
  std::tm create_time{};
  int32_t subscribe_count = 0;
  int32_t price = 0;
  PayType pay_type = PayType::kPeriodic;
  int32_t entry_limit = 0;  // 0 is none
  std::string last_read_post;
  bool notif_status = false;
  bool is_public = true;
  bool is_searchable = true;
  bool is_hidden = false;
  bool auth_bypass_pay = false;  // who asks to join need not pay
  bool is_muted = false;         // the user may not write
  GrantStatus grant_status = GrantStatus::kPending;
  bool is_unlock = false;   // the user has paid
  bool is_proxy = false;    // the user is a manager
  bool bypass_pay = false;  // the user need not pay
  std::tm pin_time{};       // set when the user has pinned the channel
  JoinRule auth_type = JoinRule::kQuestion;
  ReviewStatus review_status = ReviewStatus::kPending;
  std::string review_response;
  std::string welcome_msg;
  std::string join_quiz;
  std::string pinned_post_id;
  std::string combo_schedule_name;
  int32_t combo_schedule_price = 0;
  int32_t wallpaper = 0;
  std::string nimbra_channel_id;
  std::string discount_schedule_id;
  RefPtr<UserDataLite> owner = MakeRef<UserDataLite>();
  GCArray<HashTag> hashtag_list;
  std::string join_passwd;  // answered to managers only, and never saved
  PostList post_list;       // ascending by id
  GCArray<ExAppProduct> exapp_products;

  GCArray<Topic> topics;  // their replies are in them
  GCArray<UserDataLite> blocked_users;
  int32_t serials_total = 0;
  int32_t serials_used = 0;
};

}  // namespace quorli
