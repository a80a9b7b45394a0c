#include "app/backend/api_request.h"

#include <cstdio>

#include "kit/base/date_time.h"

namespace quorli {

std::string GetApiBaseUrl() { return "https://server.quorli.invalid/QuorleApi/"; }

std::string BuildApiUrl(std::string_view call) {
  std::string url = GetApiBaseUrl() + "api/";
  if (!call.empty()) url.append(call).append(".do");
  return url;
}

ApiParam::ApiParam(std::string_view name, float value) : name(name) {
  char text[64];
  std::snprintf(text, sizeof text, "%f", value);
  this->value = text;
}

ApiParam::ApiParam(std::string_view name, const std::tm& value)
    : name(name), value(IsTimeSet(value) ? WriteDateTime(value) : "") {}

void AddSignature(HTTPRequest& request) {
  static uint32_t last = 0;
  char text[16];
  std::snprintf(text, sizeof text, "%08x", ++last);
  request.SetParam("sig", text);
}

const std::string& Answer::Sent(std::string_view name) const {
  static const std::string none;
  const std::string* value = request->GetParam(name);
  return value ? *value : none;
}

}  // namespace quorli
