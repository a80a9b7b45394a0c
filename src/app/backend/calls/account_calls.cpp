// The user's account and profile.

#include "app/backend/game_center.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::bindAccount(AuthType type, const std::string& email,
                                   const std::string& token) {
  if (const CallHandle running = bind_account_.Get()) return running;
  const CallHandle call = Ask(
      {"bindAccount", kSigned | kBusy | kAnyState, kBindAccountAnswered},
      {{"auth_type", type}, {"email", email}, {"token", token}},
      [this](Answer& answer) { answer.node.ReadField("is_nimbra_member", user.is_nimbra_member); });
  bind_account_ = call;
  return call;
}

CallHandle GameCenter::findPassword(const std::string& email) {
  return Ask({"findPassword", kSignature | kBusy | kAnyState, kFindPasswordAnswered, std::string()},
             {{"email", email}}, [](Answer& answer) {
               std::string phone_number;
               answer.node.ReadField("phone_number", phone_number);
               answer.data = phone_number;
             });
}

CallHandle GameCenter::resetNimbraPassword(const std::string& email) {
  return Ask({"resetNimbraPassword", kSignature | kBusy | kAnyState, kNoticeRequested,
              GetText(Text::NewPasswordNotSent, "")},
             {{"email", email},
              {"device_id", host_.device_id},
              {"device_token", push_notif_token},
              {"device_type", kDeviceType}},
             [](Answer& answer) {
               std::string message;
               answer.node.ReadField("message", message);
               answer.data = answer.Succeeded() ? GetText(Text::NewPasswordSent)
                                                : GetText(Text::NewPasswordNotSent, message);
             });
}

CallHandle GameCenter::modifyPassword(const std::string& new_password) {
  return Ask({"modifyPassword", kMember | kBusy, kModifyPasswordAnswered},
             {{"new_pwd", new_password}},
             [=, this](Answer&) { saved_login_.password = new_password; });
}

CallHandle GameCenter::verifyPhone(const std::string& phone_number, const std::string& code,
                                   bool allow_email) {
  const int step = allow_email ? 2 : code.empty() ? 0 : 1;
  return Ask({"verifyPhone", kSignature | kBusy, kVerifyPhoneAnswered, step},
             {{"uid", GetUid()},
              {"phone_number", phone_number},
              {"verify_code", code},
              {"allow_email", allow_email}});
}

CallHandle GameCenter::getUserData(const std::string& target_uid) {
  return Ask({"getUserData", kMembersOnly | kSession | kSignature, kUserDataChanged},
             {kChecksum, {"target_uid", target_uid}}, [=, this](Answer& answer) {
               const DocNode* node = answer.node.Find("user");
               if (!node) return;
               if (target_uid.empty() || target_uid == GetUid()) {
                 user.ReadNode(*node);
               } else {
                 const auto other = MakeRef<UserData>();
                 other->ReadNode(*node);
                 answer.data = other;
               }
             });
}

CallHandle GameCenter::modifyUserData(const UserData& draft, const std::string& picture_path) {
  return Ask({"modifyUserData", kMembersOnly | kSession | kSignature | kBusy | kMultipart,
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
             [this](Answer& answer) {
               if (const DocNode* node = answer.node.Find("user")) user.ReadNode(*node);
               UpdateOwnEntry();
             });
}

RefPtr<UserDataLite> GameCenter::UpdateOwnEntry() {
  RefPtr<UserDataLite> entry = GetUserLite(GetUid(), "");
  entry->CopyFrom(user);
  return entry;
}

// The request names some things differently from the record.
CallHandle GameCenter::setPayeeData(const Payee& payee, const UserData& profile) {
  ApiParams params;
  if (payee.account_type == PayeeType::kPerson) {
    params = {{"accountType", payee.account_type}, {"recipient", payee.recipient}};
  } else if (payee.account_type == PayeeType::kCompany) {
    params = {{"accountType", payee.account_type}, {"companyTitle", payee.company_title}};
  }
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
  return Ask({"setPayeeData", kMember | kBusy, kSetPayeeDataAnswered}, params,
             [this](Answer& answer) { TakePayee(answer.node); });
}

CallHandle GameCenter::getPayeeInfo() {
  return Ask({"getPayeeInfo", kMember, kPayeeInfoAnswered}, {}, [this](Answer& answer) {
    payee = nullptr;
    TakePayee(answer.node);
  });
}

void GameCenter::TakePayee(const DocNode& answer) {
  const DocNode* node = answer.Find("payee");
  if (!node) return;
  payee = MakeRef<Payee>();
  payee->ReadNode(*node);
}

// Not a call: the pictures lie elsewhere, and anybody may see them.
RefPtr<HTTPRequest> GameCenter::RequestStockChart(const std::string& chart_path,
                                                  const std::string& file_path, bool busy) {
  if (chart_path.empty()) return nullptr;
  const auto request =
      MakeRef<HTTPRequest>(host_.stock_chart_url + chart_path, HTTPRequest::Method::kGet);
  request->output_path = file_path;
  Send(request, busy, [](Answer& answer) { PostEvent(kStockChartAnswered, 0, answer.request); });
  return request;
}

}  // namespace quorli
