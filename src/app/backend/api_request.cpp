/*
 * Turns what a call wants to say into an HTTP request: the address from the call's name, and typed
 * values into text parameters or file parts. Each ApiParam holds its value as text from the start,
 * and its kind decides later whether AddTo sends it, leaves it out or reads a file, and whether
 * ToText counts it when two calls are compared. Signatures and change keys are made here too.
 */
#include "app/backend/api_request.h"

#include <charconv>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <random>

#include "app/backend/records/server_time.h"
#include "kit/base/date_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/image_file.h"

namespace quorli {

std::string GetApiBaseUrl() { return "https://server.quorli.invalid/QuorleApi/"; }

std::string BuildApiUrl(std::string_view call) {
  std::string url = GetApiBaseUrl() + "api/";
  if (!call.empty()) url.append(call).append(".do");
  return url;
}

// The longest float has 39 digits before the point, so 64 characters hold it with the usual 6
// decimals. With 2 decimals, 1.5 becomes "1.50".
ApiParam::ApiParam(std::string_view name, float value, int decimals) : name_(name) {
  char text[64];
  const auto end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals);
  value_.assign(text, end.ptr);
}

ApiParam::ApiParam(std::string_view name, const std::tm& value)
    : name_(name), value_(IsTimeSet(value) ? WriteServerTime(value) : "") {}

namespace {

// All members can save it, so it goes without what the camera wrote into it.
bool AddPicture(HTTPRequest& request, const std::string& name, const std::string& path) {
  std::optional<std::string> file = ReadWholeFile(path);
  if (!file) return false;
  request.AddFileContent(name, path, RemoveMetadata(std::move(*file)));
  return true;
}

}  // namespace

std::string ApiParam::ToText() const {
  if (kind_ == Kind::kPrice) return "";
  std::string text = name_ + '=' + value_ + '\n';
  std::error_code error;
  if (kind_ == Kind::kPicture) {  // the file may hold another picture by now
    // With the error argument, a missing file gives a fixed time here and doesn't throw.
    const auto time = std::filesystem::last_write_time(value_, error);
    text += std::to_string(time.time_since_epoch().count());
  }
  return text;
}

bool ApiParam::AddTo(HTTPRequest& request) const {
  // A plain text is sent even when it is empty, so the server sees the parameter; the other kinds
  // are left out.
  if (kind_ != Kind::kText && value_.empty()) return true;
  if (kind_ == Kind::kPicture) return AddPicture(request, name_, value_);
  // Copied texts may hold control characters, which servers refuse.
  request.SetParam(name_, WithoutControls(value_));
  return true;
}

void AddSignature(HTTPRequest& request) {
  static uint32_t last = 0;
  char text[16];
  std::snprintf(text, sizeof text, "%08x", ++last);
  request.SetParam("sig", text);
}

std::string MakeCallKey() {
  std::random_device random;
  std::string key;
  for (int i = 0; i < 4; ++i) {
    char text[16];
    // The padding keeps the key at 32 characters, even when a draw is small.
    std::snprintf(text, sizeof text, "%08x", random());
    key += text;
  }
  return key;
}

const std::string& Answer::Sent(std::string_view name) const {
  static const std::string none;
  const std::string* value = request->GetParam(name);
  return value ? *value : none;
}

}  // namespace quorli
