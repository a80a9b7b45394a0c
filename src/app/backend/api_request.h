#pragma once

#include <any>
#include <cstdint>
#include <ctime>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/http_request.h"
#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

struct ListFilling;

// The server's addresses. The host in them is only a name: the connection is told at the start
// which server stands behind it.
std::string GetApiBaseUrl();
// Returns a call's address, ".../api/signIn.do"; the common prefix for an empty name.
std::string BuildApiUrl(std::string_view call);

// What the server's ids are made of.
inline constexpr std::string_view kUrlIdCharacters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

// The server's code for a desktop computer.
inline constexpr const char* kDeviceType = "a";

// Larger files aren't sent over and over, unless the user wants it.
inline constexpr int64_t kLargeFile = 20'000'000;

// Flags that say how a call is signed and sent.
enum CallTraits : uint16_t {
  kPlain = 0,
  // What the request carries besides its own parameters.
  kSession = 1,    // "uid" and "otp", before them: who asks
  kChecksum = 2,   // "chsm", after them: over all values, with a key that only the user knows
  kSignature = 4,  // "sig", the last one: the answer repeats it
  kSigned = kSession | kChecksum | kSignature,

  kMembersOnly = 8,  // refused unless the user is signed in
  kMember = kMembersOnly | kSigned,
  kBusy = 16,           // shows the spinner
  kAnyState = 32,       // the answer changes the store whatever its state
  kMultipart = 64,      // sent as a form with parts, even without a file
  kInBackground = 128,  // nobody waits for it
  // A change: it is made once, however often the call has to be sent until an answer comes.
  kOnce = 256,
  kAwaited = 512,  // the user waits for it, spinner or not, and is told when that takes long
  kChange = kOnce | kBusy,
};
constexpr CallTraits operator|(CallTraits a, CallTraits b) {
  return CallTraits(uint16_t(a) | uint16_t(b));
}

struct ApiCall {
  std::string_view name;
  CallTraits traits = kMember;
  UIEventId event{};   // tells the screens that the answer has come, with its state; 0 for none
  std::any data = {};  // of the event, unless the answer brings better
  // For changes: the key under which the server remembers its answer. One is made when it is empty.
  std::string key = {};
  // What the change sets, when the user may set it anew before the answer is there. An older one
  // isn't sent again then, since it would undo the newer.
  std::string subject = {};
  HTTPRequest::UploadProgress on_progress = {};
  // The list that the answer is read into. An answer from before the list's last change would undo
  // that, so the call is made again. Its handle ends after so many tries in any case.
  ListFilling* list = nullptr;
  int tries = 5;
};

// Returns a new key for a change, which no other change ever has.
std::string MakeCallKey();

// A parameter of a call, in the form that the server reads.
class ApiParam {
 public:
  ApiParam(std::string_view name, std::string_view value) : name_(name), value_(value) {}
  ApiParam(std::string_view name, const std::string& value) : name_(name), value_(value) {}
  ApiParam(std::string_view name, const char* value) : name_(name), value_(value) {}
  ApiParam(std::string_view name, bool value) : name_(name), value_(value ? "1" : "0") {}
  ApiParam(std::string_view name, int32_t value) : name_(name), value_(std::to_string(value)) {}
  ApiParam(std::string_view name, float value, int decimals = 6);
  ApiParam(std::string_view name, const std::tm& value);  // empty when it was never set
  template <class Enum>
    requires std::is_enum_v<Enum>
  ApiParam(std::string_view name, Enum value) : ApiParam(name, static_cast<int32_t>(value)) {}
  // A part of the signing that stands here and not in its usual place.
  ApiParam(CallTraits part) : kind_(Kind::kOptional), part_(part) {}

  // These are left out when they are empty.
  static ApiParam IfAny(std::string_view name, const std::string& value) {
    return ApiParam(name, value, Kind::kOptional);
  }
  // Prices move: a call with another one still asks for the same purchase.
  static ApiParam Price(std::string_view name, float price, int decimals = 6) {
    ApiParam param(name, price, decimals);
    param.kind_ = Kind::kPrice;
    return param;
  }
  static ApiParam Picture(std::string_view field, const std::string& path) {
    return ApiParam(field, path, Kind::kPicture);
  }

  CallTraits part() const { return part_; }
  // For telling whether two calls ask for the same.
  std::string ToText() const;
  // False when it is a file that can't be read.
  bool AddTo(HTTPRequest& request) const;

 private:
  enum class Kind { kText, kOptional, kPrice, kPicture };
  ApiParam(std::string_view name, const std::string& value, Kind kind)
      : name_(name), value_(value), kind_(kind) {}

  std::string name_;
  std::string value_;
  Kind kind_ = Kind::kText;
  CallTraits part_ = kPlain;
};
using ApiParams = std::vector<ApiParam>;

// Adds a "sig" that is unique to the request.
void AddSignature(HTTPRequest& request);

// The server's response to a request.
struct Answer {
  // The request's value for that parameter; empty when it had none.
  const std::string& Sent(std::string_view name) const;
  bool Succeeded() const { return is_valid && state == kDone; }

  static constexpr int kDone = 1;
  static constexpr int kSessionOver = 2;

  RefPtr<HTTPRequest> request;
  DocNode node;
  int state = 0;          // as the server says; 0 when nothing came that can be read
  bool is_valid = false;  // it answers this request, and the user who sent it
  // The server has given this answer before, so it may be outdated.
  bool is_repeated = false;
  // No answer has come, and the request is sent again while the user goes on waiting.
  bool is_awaited = false;
  std::any data;  // for the call's event
};
using AnswerHandler = std::function<void(Answer&)>;

}  // namespace quorli
