#pragma once

namespace quorli {

// Why the server has refused a call: reply.Is(NewAccountRefusal::kAddressTaken). Refusals that only
// one feature meets are named in that feature's folder.

enum class CommonRefusal {
  kNotAllowed = 10,
  kGone = 11,
  kInvalid = 12,
  kOutdated = 13,  // others have saved the record since it was fetched
  kTooMany = 429,  // tries: later it works
};
enum class NewAccountRefusal { kAddressTaken = 3 };
enum class FindPasswordRefusal { kUnknownAddress = 3, kNoPhone = 5 };
enum class ModifyUserDataRefusal { kInvalidValue = 3 };
enum class SendChatRefusal { kMuted = 5 };
enum class BindAccountRefusal {
  kBadToken = 4,
  kAddressTaken = 5,
  kMoreNeeded = 6,
  kAlreadyBound = 7,
};

// By the server or what stands in front of it: no picture or file of that size is taken now.
enum class UploadRefusal { kTooLarge = 413 };

}  // namespace quorli
