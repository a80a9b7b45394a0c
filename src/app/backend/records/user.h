#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <tuple>

#include "app/backend/records/content.h"
#include "app/backend/records/record.h"
#include "kit/base/http_request.h"

namespace quorli {

class Bitmap;

enum class Gender : int32_t { kNone = 0, kMale = 1, kFemale = 2 };

// The signed-in user; one object for the whole run.
class UserData : public Record<UserData> {
 public:
  // As UserDataLite::LoadAvatar.
  bool LoadAvatar(bool again = false);
  void ReleaseAvatar();

  std::string uid;
  std::string name;
  std::string photo;
  std::string thumbnail;
  bool is_verified = false;       // by phone
  bool is_nimbra_member = false;  // bound to a member account
  bool is_read_fishing = false;
  int32_t coins = 0;
  int32_t rods = 0;
  Gender gender = Gender::kNone;
  std::string phone;
  std::string email;
  std::string city;
  std::string district;
  std::string address;
  std::string zipcode;

  Bitmap* avatar = nullptr;  // owned by the BitmapCache
  RefPtr<HTTPRequest> avatar_request;

 private:
  std::string loaded_photo_;
};

// A person as lists show them. People may look different in each channel.
class UserDataLite : public Record<UserDataLite> {
 public:
  const std::string& identity() const { return uid; }

  // Fills `avatar`. True while it is being downloaded: ask again after kImageDownloaded. With
  // `again`, a loaded picture is fetched anew.
  bool LoadAvatar(bool again = false);
  void ReleaseAvatar();
  void CopyFrom(const UserData& user);

  std::string uid;
  std::string name;
  std::string thumbnail;
  std::string email;

  std::string channel_id;
  Gender gender = Gender::kNone;
  Bitmap* avatar = nullptr;  // owned by the BitmapCache
  RefPtr<HTTPRequest> avatar_request;

 private:
  std::string loaded_thumbnail_;
  std::optional<int64_t> fetched_at_;  // when the download began, in ClockMilliseconds
};

// The avatars of people without a picture.
Bitmap* GetDefaultAvatar();
Bitmap* GetDefaultAvatarLite();

// The one record of that user in that channel, with what the node says of them.
RefPtr<UserDataLite> ReadUserLite(const DocNode& node, const std::string& channel_id,
                                  RecordScope scope);

enum class GrantStatus : int32_t { kPending = 0, kMember = 1, kRejected = 2, kRemoved = 3 };

// All that decides what the user sees and may do in a channel: who owns it, and whether the user
// manages it, is muted, is in and has to pay.
using Standing = std::tuple<std::string, bool, bool, GrantStatus, bool>;

// A member of a channel, or somebody who wants to be one, as its managers see them.
class Subscriber : public Record<Subscriber, UserDataLite> {
 public:
  void AfterRead(const DocNode& node);

  bool is_unlock = false;  // has paid
  bool is_muted = false;   // may not write
  GrantStatus grant_status = GrantStatus::kPending;
  bool is_proxy = false;    // a manager
  bool bypass_pay = false;  // need not pay
  std::string join_answer;
  ImageData join_image;
  // In this channel; they take the place of the name and the thumbnail.
  std::string nickname;
  std::string channel_thumbnail;
};

// Somebody who reacted to a post or a topic.
class PostLiker : public Record<PostLiker, UserDataLite> {
 public:
  int32_t like_type = 0;
};

// What somebody voted for.
class VoteResult : public Record<VoteResult, UserDataLite> {
 public:
  std::string option_id;
};

enum class PayeeType : int32_t { kNone = 0, kPerson = 1, kCompany = 2 };
inline constexpr int32_t kPayeeNotSubmitted = -1;

// The account to which a channel's income is paid.
class Payee : public Record<Payee> {
 public:
  std::string recipient;
  std::string tax_id;
  std::string bank_name;
  std::string bank_account;
  std::string branch_name;
  std::string swift_code;
  std::string account_number;
  ImageData id_image;
  ImageData health_insurance_image;
  std::string contact;
  ImageData account_image;  // the bank book
  PayeeType account_type = PayeeType::kNone;
  int32_t status = kPayeeNotSubmitted;
  bool has_health_insurance = false;
  std::string company_title;
};

}  // namespace quorli
