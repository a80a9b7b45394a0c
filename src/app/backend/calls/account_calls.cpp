// The user's account and profile.

#include "app/backend/calls/account_calls.h"

#include "app/backend/game_center.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

using enum UIEventId;

// An answer without a payee leaves the store as it is. Otherwise a new record takes the old one's
// place, so no field of the former payee survives when the answer lacks it.
void TakePayee(GameCenter& store, const DocNode& answer) {
  const DocNode* node = answer.Find("payee");
  if (!node) return;
  store.payee = MakeRef<Payee>();
  store.payee->ReadNode(*node);
}

}  // namespace

// Only a signature goes along, since whoever has forgotten the password has no session. The
// event's data is a string from the start, so its type is the same when no answer comes.
CallHandle findPassword(GameCenter& store, const std::string& email) {
  return store.Ask(
      {"findPassword", kSignature | kChange | kAnyState, kFindPasswordAnswered, std::string()},
      {{"email", email}}, [](Answer& answer) {
        std::string phone_number;
        // With kAnyState this runs for a refusal too; the number then stays empty unless the
        // answer has one.
        answer.node.ReadField("phone_number", phone_number);
        answer.data = phone_number;
      });
}

// The text for a failure is set beforehand, so the screens have something to show even when no
// answer comes to replace it.
CallHandle resetNimbraPassword(GameCenter& store, const std::string& email) {
  return store.Ask({"resetNimbraPassword", kSignature | kChange | kAnyState, kNoticeRequested,
                    GetText(Text::NewPasswordNotSent, "")},
                   {{"email", email},
                    {"device_id", store.host().device_id},
                    {"device_token", store.push_notif_token},
                    {"device_type", kDeviceType}},
                   [](Answer& answer) {
                     std::string message;
                     answer.node.ReadField("message", message);
                     // The server's message is used only in the text for a failure.
                     answer.data = answer.Succeeded() ? GetText(Text::NewPasswordSent)
                                                      : GetText(Text::NewPasswordNotSent, message);
                   });
}

CallHandle verifyPhone(GameCenter& store, const std::string& otp, const std::string& phone_number,
                       const std::string& code, bool allow_email) {
  // The event carries the step, so that its receiver can tell the three uses apart: 0 asks for a
  // code, 1 checks one, and 2 allows e-mail. The last wins even when a code is given.
  const int step = allow_email ? 2 : code.empty() ? 0 : 1;
  // The uid and the token are ordinary parameters here, because kSession would take them from a
  // session that doesn't exist yet.
  return store.Ask({"verifyPhone", kSignature | kChange, kVerifyPhoneAnswered, step},
                   {{"uid", store.GetUid()},
                    {"otp", otp},
                    {"phone_number", phone_number},
                    {"verify_code", code},
                    {"allow_email", allow_email}});
}

CallHandle getUserData(GameCenter& store, const std::string& target_uid) {
  // The checksum is missing from the traits because it stands in the parameter list, before
  // "target_uid". With kMember it would come after the call's own parameters.
  return store.Ask({"getUserData", kMembersOnly | kSession | kSignature, kUserDataChanged},
                   {kChecksum, {"target_uid", target_uid}}, [=, &store](Answer& answer) {
                     const DocNode* node = answer.node.Find("user");
                     if (!node) return;
                     // The user's own profile is read into the store, and the event's data stays
                     // empty. Somebody else's goes only into the data, as a new record, so it
                     // can't overwrite the user's own.
                     if (target_uid.empty() || target_uid == store.GetUid()) {
                       store.user.ReadNode(*node);
                     } else {
                       const auto other = MakeRef<UserData>();
                       other->ReadNode(*node);
                       answer.data = other;
                     }
                   });
}

CallHandle modifyUserData(GameCenter& store, const UserData& draft,
                          const std::string& picture_path) {
  // These are the traits of kMember without the checksum. The form has parts even when no picture
  // is given, in which case "image" is left out. The texts are all sent, even empty ones, so the
  // draft has to be complete and not just hold what was changed.
  return store.Ask({"modifyUserData", kMembersOnly | kSession | kSignature | kChange | kMultipart,
                    kModifyUserDataAnswered},
                   {{"name", draft.name},
                    {"phone", draft.phone},
                    {"email", draft.email},
                    {"city", draft.city},
                    {"district", draft.district},
                    {"address", draft.address},
                    {"zipcode", draft.zipcode},
                    {"gender", draft.gender},
                    ApiParam::Picture("image", picture_path)},
                   [&store](Answer& answer) {
                     // The store takes the profile as the server returns it, not the draft. When
                     // the answer has none, the old one stays, and the user's entry is updated
                     // from that.
                     if (const DocNode* node = answer.node.Find("user")) store.user.ReadNode(*node);
                     store.UpdateOwnEntry();
                   });
}

// The request names some things differently from the record.
CallHandle setPayeeData(GameCenter& store, const Payee& payee, const UserData& profile) {
  // The account type decides which name is sent: a person's recipient or a company's title. For
  // any other type, neither the type nor a name is in the request.
  ApiParams params;
  if (payee.account_type == PayeeType::kPerson) {
    params = {{"accountType", payee.account_type}, {"recipient", payee.recipient}};
  } else if (payee.account_type == PayeeType::kCompany) {
    params = {{"accountType", payee.account_type}, {"companyTitle", payee.company_title}};
  }
  // The three images are sent as text, by their paths in the record; no file is read here, unlike
  // with ApiParam::Picture. The address and the e-mail come from the profile, since they are taken
  // from there and not from the payee.
  params.insert(params.end(), {{"tax_id", payee.tax_id},
                               {"bank_name", payee.bank_name},
                               {"bank_account", payee.bank_account},
                               {"branch_name", payee.branch_name},
                               {"swift_code", payee.swift_code},
                               {"accountNumber", payee.account_number},
                               {"healthyType", payee.has_health_insurance},
                               {"idImage", payee.id_image.image_path},
                               {"healthyCardImage", payee.health_insurance_image.image_path},
                               {"bankImage", payee.account_image.image_path},
                               {"contact", payee.contact},
                               {"city", profile.city},
                               {"district", profile.district},
                               {"zipcode", profile.zipcode},
                               {"address", profile.address},
                               {"email", profile.email}});
  return store.Ask({"setPayeeData", kMember | kChange, kSetPayeeDataAnswered}, params,
                   [&store](Answer& answer) { TakePayee(store, answer.node); });
}

CallHandle getPayeeInfo(GameCenter& store) {
  return store.Ask({"getPayeeInfo", kMember, kPayeeInfoAnswered}, {}, [&store](Answer& answer) {
    // A successful answer without a payee means that there is none, so the old one is dropped
    // first. After setPayeeData it would stay. When the call fails, this doesn't run, and the
    // store keeps what it had.
    store.payee = nullptr;
    TakePayee(store, answer.node);
  });
}

}  // namespace quorli
