#pragma once

#include <cstdint>
#include <ctime>
#include <string>

#include "app/backend/records/record.h"
#include "kit/base/http_request.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class Bitmap;

// A record with a picture, which is fetched when somebody first wants to see it.
class ImageData : public RefCountable {
 public:
  ImageData() = default;
  // A copy loads its own picture.
  ImageData(const ImageData& other) : RefCountable(other), image_path(other.image_path) {}
  ImageData& operator=(const ImageData& other);
  ~ImageData() override = default;

  // Fills `bitmap`. True while the picture is on its way: ask again after kImageDownloaded.
  virtual bool LoadImage();
  // Forgets the loaded picture, or the failure to load it.
  virtual void ReleaseImage();
  virtual void SetImagePath(const std::string& path);

  std::string image_path;
  Bitmap* bitmap = nullptr;  // owned by the BitmapCache
  RefPtr<HTTPRequest> request;
};

enum class ContentType : int32_t {
  kText = 0,
  kSticker = 1,
  kPicture = 2,
  kVoice = 3,
  kVideo = 4,
  kFile = 5,  // or a link
  kVote = 6,  // the text is the vote's id
  kAnimation = 7,
  kCaption = 8,
};

// The content of a chat, a post, a topic or a kept item. The rows of the screens derive from it
// too.
class ContentData : public Record<ContentData, ImageData> {
 public:
  const std::string& identity() const { return id; }

  void AfterRead(const DocNode& node);

  // A video without a picture shows that of its video site.
  bool LoadImage() override;

  std::string id;
  std::string root_id;  // of what this answers, belongs to or copies; empty at the top level
  std::tm create_time{};
  ContentType type = ContentType::kText;
  std::string text;      // with a few HTML tags; see member_markup.h
  std::string content;   // address of the medium
  int32_t size = 0;      // bytes
  int32_t duration = 0;  // milliseconds
  std::string call_key;  // under which the user has sent it; empty for what others wrote

  bool is_seen = false;  // the user has had it in view, which may be before they have read up to it

 protected:
  // For chats and posts. What they don't show isn't there: others could quote or forward it unseen.
  void DropHiddenText();
};

// The progress and the result of an upload.
class UploadState : public RefCountable {
 public:
  std::string image_url;
  std::string content_url;
  int32_t progress = 0;       // percent
  int64_t farthest = 0;       // bytes, in all tries
  double moved_at = 0;        // when it came so far, by ClockSeconds
  bool begins_again = false;  // and hasn't come as far as before
  bool failed = false;
  std::string key;                              // of its requests
  const CallHandle call = CallHandle::Begin();  // finished when it has ended, well or badly
};

}  // namespace quorli
