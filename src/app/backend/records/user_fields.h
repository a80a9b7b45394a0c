/*
 * Ties the user-related records to text keys, with one kFields specialization per record type. An
 * entry joins a key, a pointer to member and, for some, a flag such as kSaved or kShared, so code
 * that walks a tuple can handle a record without naming its members. The compiler checks the
 * member pointers but not the keys: a mistyped key still compiles and just names another field.
 */
#pragma once

#include <tuple>

#include "app/backend/records/content_fields.h"
#include "app/backend/records/record_fields.h"
#include "app/backend/records/user.h"

namespace quorli {

// A full specialization isn't inline by itself, so the keyword is needed for several source files
// to include this header. The specialization also has to be declared before kFields<UserData> is
// first used.
template <>
inline constexpr auto kFields<UserData> = std::tuple{
    Field{"uid", &UserData::uid, kSaved},
    Field{"name", &UserData::name, kSaved},
    Field{"photo", &UserData::photo, kSaved},
    Field{"thumbnail", &UserData::thumbnail, kSaved},
    Field{"is_verified", &UserData::is_verified, kSaved},
    Field{"is_nimbra_member", &UserData::is_nimbra_member, kSaved},
    Field{"is_read_fishing", &UserData::is_read_fishing, kSaved},
    Field{"coins", &UserData::coins, kSaved},
    Field{"rods", &UserData::rods, kSaved},
    Field{"gender", &UserData::gender, kSaved},
    Field{"phone", &UserData::phone, kSaved},
    Field{"email", &UserData::email, kSaved},
    Field{"city", &UserData::city, kSaved},
    Field{"district", &UserData::district, kSaved},
    Field{"address", &UserData::address, kSaved},
    Field{"zipcode", &UserData::zipcode, kSaved},
};

// Coins, phone and postal address, which UserData lists, have no entry here, so walking this tuple
// can't reach them.
template <>
inline constexpr auto kFields<UserDataLite> = std::tuple{
    Field{"uid", &UserDataLite::uid, kShared},
    Field{"name", &UserDataLite::name, kShared},
    Field{"thumbnail", &UserDataLite::thumbnail, kShared},
    Field{"email", &UserDataLite::email, kShared},
};

// The last two entries carry no flag, unlike the eight before them. The key avatar belongs to
// channel_thumbnail.
template <>
inline constexpr auto kFields<Subscriber> = std::tuple{
    Field{"channel_id", &Subscriber::channel_id, kSaved},
    Field{"is_unlock", &Subscriber::is_unlock, kSaved},
    Field{"is_muted", &Subscriber::is_muted, kSaved},
    Field{"grant_status", &Subscriber::grant_status, kSaved},
    Field{"is_proxy", &Subscriber::is_proxy, kSaved},
    Field{"bypass_pay", &Subscriber::bypass_pay, kSaved},
    Field{"join_answer", &Subscriber::join_answer, kSaved},
    Field{"join_image", &Subscriber::join_image, kSaved},
    Field{"nickname", &Subscriber::nickname},
    Field{"avatar", &Subscriber::channel_thumbnail},
};

template <>
inline constexpr auto kFields<PostLiker> = std::tuple{
    Field{"liker_uid", &PostLiker::uid},
    Field{"like_type", &PostLiker::like_type},
};

template <>
inline constexpr auto kFields<VoteResult> = std::tuple{
    Field{"user_id", &VoteResult::uid, kSaved},
    Field{"option_id", &VoteResult::option_id, kSaved},
};

// The keys mix two spellings, and bank_account and accountNumber lead to different members, so
// unifying the style would change which fields are matched.
template <>
inline constexpr auto kFields<Payee> = std::tuple{
    Field{"recipient", &Payee::recipient, kSaved},
    Field{"tax_id", &Payee::tax_id, kSaved},
    Field{"bank_name", &Payee::bank_name, kSaved},
    Field{"bank_account", &Payee::bank_account, kSaved},
    Field{"branch_name", &Payee::branch_name, kSaved},
    Field{"swift_code", &Payee::swift_code, kSaved},
    Field{"accountNumber", &Payee::account_number, kSaved},
    Field{"idImage", &Payee::id_image, kSaved},
    Field{"healthInsuranceImage", &Payee::health_insurance_image, kSaved},
    Field{"contact", &Payee::contact, kSaved},
    Field{"accountImage", &Payee::account_image, kSaved},
    Field{"accountType", &Payee::account_type, kSaved},
    Field{"status", &Payee::status, kSaved},
    Field{"healthInsuranceFlag", &Payee::has_health_insurance, kSaved},
    Field{"companyTitle", &Payee::company_title},
};

}  // namespace quorli
