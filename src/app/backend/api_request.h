#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <string>
#include <string_view>

#include "kit/base/doc_node.h"
#include "kit/base/http_request.h"

namespace quorli {

// The server's addresses. The host in them is only a name: the connection is told at the start
// which server stands behind it.
std::string GetApiBaseUrl();
// Of a call, ".../api/signIn.do"; of all calls for an empty name.
std::string BuildApiUrl(std::string_view call);

// What the server's ids are made of.
inline constexpr std::string_view kUrlIdCharacters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

// A parameter of a call, in the form that the server reads.
struct ApiParam {
  ApiParam(std::string_view name, std::string_view value) : name(name), value(value) {}
  ApiParam(std::string_view name, const std::string& value) : name(name), value(value) {}
  ApiParam(std::string_view name, const char* value) : name(name), value(value) {}
  ApiParam(std::string_view name, bool value) : name(name), value(value ? "1" : "0") {}
  ApiParam(std::string_view name, int32_t value) : name(name), value(std::to_string(value)) {}
  ApiParam(std::string_view name, float value);           // 1.500000
  ApiParam(std::string_view name, const std::tm& value);  // empty when it was never set

  std::string_view name;
  std::string value;
};

// What a request carries besides its own parameters.
enum Signing : uint8_t {
  kUnsigned = 0,
  kSession = 1,    // "uid" and "otp": who asks
  kChecksum = 2,   // "chsm": over all values, with a key that only the user and the server know
  kSignature = 4,  // "sig": the answer repeats it
  kSigned = kSession | kChecksum | kSignature,
};
constexpr Signing operator|(Signing a, Signing b) { return Signing(uint8_t(a) | uint8_t(b)); }

// "sig", another one for each request.
void AddSignature(HTTPRequest& request);

// What came back for a request.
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
};
using AnswerHandler = std::function<void(Answer&)>;

}  // namespace quorli
