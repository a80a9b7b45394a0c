/*
 * Fetches GIF categories and search results as JSON and keeps them in two lists that can be saved
 * to a file and loaded again. A request passes through Submit, which parses the answer on a worker
 * and then hands it to a reader on the main thread; the reader refills the list and posts an
 * event. One pending request of each kind is held in a member, which also serves as the guard
 * against a second. Images are fetched separately, record by record, when Fetch is called.
 */
#include "app/backend/tenor_gif_center.h"

#include <utility>

#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/remote_image.h"
#include "platform/service.h"

namespace quorli {
namespace {

// Set by the constructor; with several centres the last one made is found here.
TenorGIF_Center* g_center = nullptr;

// Null unless the service has answered with JSON.
std::shared_ptr<DocNode> CheckAnswer(const HTTPRequest& request) {
  // Shared, since the parsed answer travels from the worker to the main thread inside a callback
  // that has to be copyable.
  auto answer = std::make_shared<DocNode>();
  const bool is_done = request.status() == HTTPRequest::Status::kDone;
  return is_done && ParseJson(request.reply, answer.get()) ? answer : nullptr;
}

}  // namespace

TenorGIF_Center* GetGIFCenter() { return g_center; }

// --- Records ---

std::string TenorGIF_Center::ImageData::GetCachePath() const {
  // The digest turns an address of any length and characters into a valid file name, and the same
  // address leads to the same file.
  return RemoteImageCachePath(Md5Hex(image_url) + ".gif");
}

bool TenorGIF_Center::ImageData::Fetch() {
  const auto is_downloading = [this] { return download_ && download_->IsPending(); };
  // Nothing is started while there is a bitmap or a pending download, so this can be called every
  // frame.
  if (!bitmap && !is_downloading()) GetRemoteImage(image_url, GetCachePath(), &bitmap, &download_);
  return is_downloading();
}

void TenorGIF_Center::ImageData::ReleaseBitmap() {
  bitmap = nullptr;
  download_ = nullptr;
}

void TenorGIF_Center::Category::ReadNode(const DocNode& node) {
  node.ReadField("path", path);
  node.ReadField("image", image_url);
  node.ReadField("searchterm", searchterm);
}

void TenorGIF_Center::Category::WriteNode(DocNode& node) const {
  node.WriteField("path", path);
  node.WriteField("image", image_url);
  node.WriteField("searchterm", searchterm);
}

// --- The centre ---

TenorGIF_Center::TenorGIF_Center(HTTPConnection& connection, std::string address, std::string key)
    : connection_(connection), address_(std::move(address)), key_(std::move(key)) {
  g_center = this;
}

TenorGIF_Center::~TenorGIF_Center() {
  // A newer centre may have taken the place already, and must stay.
  if (g_center == this) g_center = nullptr;
}

bool TenorGIF_Center::LoadCache(const std::string& path) {
  // Kept before loading, so that SaveCache has its path even on a first run, when there is no file
  // yet. Call this before SaveCache.
  cache_path_ = path;
  DocNode cache;
  if (!cache.Load(path)) return false;
  if (const DocNode* list = cache.Find("categories")) categories.ReadNode(*list);
  if (const DocNode* list = cache.Find("items")) items.ReadNode(*list);
  return true;
}

bool TenorGIF_Center::SaveCache() const {
  DocNode cache("gifcenter");
  categories.WriteNode(cache.AddChild("categories"));
  items.WriteNode(cache.AddChild("items"));
  return cache.Save(cache_path_, DocNode::Form::kXmlWithUtf8Mark);
}

CallHandle TenorGIF_Center::RequestCategories() {
  // The empty handle tells the caller that nothing was started.
  if (categories_request_) return {};
  const RefPtr<HTTPRequest> request = MakeRequest("/v1/categories");
  request->SetParam("key", key_);
  request->SetParam("locale", "tw");
  return Submit(request, categories_request_, [this](const DocNode& answer) {
    // Reached only with a parsed answer, so a failed request doesn't empty the list.
    categories.Clear();
    for (const DocNode& tag : answer.children()) {
      // Each element of the "tags" array is a child of that name: an array of two gives two
      // categories.
      if (tag.name() != "tags") continue;
      const auto category = MakeRef<Category>();
      category->ReadNode(tag);
      categories.Add(category);
    }
    PostServiceEvent(UIEventId::kGifCategoriesAnswered);
  });
}

CallHandle TenorGIF_Center::Search(const std::string& tag, int limit) {
  if (search_request_) return {};
  const RefPtr<HTTPRequest> request = MakeRequest("/v1/search");
  request->SetParam("tag", tag);
  request->SetParam("media_filter", "minimal");
  request->SetParam("limit", std::to_string(limit));
  request->SetParam("key", key_);
  return Submit(request, search_request_, [this](const DocNode& answer) {
    items.Clear();
    for (const DocNode& result : answer.children()) {
      const DocNode* const media = result.name() == "results" ? result.Find("media") : nullptr;
      const DocNode* const gif = media ? media->Find("tinygif") : nullptr;
      // A result without the small format is left out, so the list may be shorter than the limit.
      if (!gif) continue;
      const auto item = MakeRef<Item>();
      item->ReadNode(*gif);
      items.Add(item);
    }
    PostServiceEvent(UIEventId::kGifSearchAnswered);
  });
}

void TenorGIF_Center::CancelRequests() {
  // The loop runs over copies of the references, so a request stays alive here even if its member
  // is reset meanwhile.
  for (const RefPtr<HTTPRequest>& request : {categories_request_, search_request_}) {
    if (request) connection_.Cancel(*request);
  }
}

RefPtr<HTTPRequest> TenorGIF_Center::MakeRequest(const char* path) const {
  return MakeRef<HTTPRequest>(address_ + path, HTTPRequest::Method::kGet);
}

// The answer is parsed on the worker, and read into the lists on the main thread.
CallHandle TenorGIF_Center::Submit(const RefPtr<HTTPRequest>& request, RefPtr<HTTPRequest>& pending,
                                   AnswerReader read) {
  const CallHandle call = CallHandle::Begin();
  // The callback refers to a member through pending, so it must test alive before touching it.
  // Both the test and the centre's destruction belong to the main thread, so the centre can't
  // vanish between the two.
  auto finish = [alive = std::weak_ptr(alive_), &pending, call, read](const DocNode* answer) {
    if (alive.expired()) return;
    // Cleared before reading, so that whoever reacts to the new list can already start the next
    // request.
    pending = nullptr;
    if (answer) read(*answer);
    call.Finish({.state = answer != nullptr});
  };
  request->SetCallback([finish = std::move(finish)](HTTPRequest& finished) mutable {
    RunOnMainThread(
        [finish = std::move(finish), answer = CheckAnswer(finished)] { finish(answer.get()); });
  });
  pending = request;
  if (connection_.Submit(request)) return call;
  // Undone when the connection refuses the request; otherwise the guard would turn down all later
  // ones of this kind.
  pending = nullptr;
  return {};
}

}  // namespace quorli
