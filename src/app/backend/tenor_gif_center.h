#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kit/base/gc_array.h"
#include "kit/base/http_request.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class Bitmap;

// The client of the GIF search service: its categories and the results of the last search, both
// kept between runs. Main thread only.
class TenorGIF_Center {
 public:
  class ImageData : public RefCountable {
   public:
    const std::string& identity() const { return image_url; }
    // Fills `bitmap`, the first frame. True while the file is being downloaded.
    bool Fetch();
    // A failed download is tried again after this.
    void ReleaseBitmap();
    std::string GetCachePath() const;

    std::string image_url;
    Bitmap* bitmap = nullptr;  // owned by the BitmapCache

   private:
    RefPtr<HTTPRequest> download_;
  };

  class Category : public ImageData {
   public:
    void ReadNode(const DocNode& node);
    void WriteNode(DocNode& node) const;

    std::string path;
    std::string searchterm;
  };

  class Item : public ImageData {
   public:
    void ReadNode(const DocNode& node) { node.ReadField("url", image_url); }
    void WriteNode(DocNode& node) const { node.WriteField("url", image_url); }
  };

  // The address has no slash at its end.
  TenorGIF_Center(HTTPConnection& connection, std::string address, std::string key);
  ~TenorGIF_Center();

  bool LoadCache(const std::string& path);
  bool SaveCache() const;

  // Both are refused while a request of their kind is pending. A failure leaves the list as it is.
  CallHandle RequestCategories();
  CallHandle Search(const std::string& tag, int limit);
  // Lets pending requests fail.
  void CancelRequests();

  GCArray<Category> categories;
  GCArray<Item> items;

 private:
  using AnswerReader = std::function<void(const DocNode& answer)>;
  RefPtr<HTTPRequest> MakeRequest(const char* path) const;
  CallHandle Submit(const RefPtr<HTTPRequest>& request, RefPtr<HTTPRequest>& pending,
                    AnswerReader read);

  HTTPConnection& connection_;
  const std::string address_;
  const std::string key_;
  std::string cache_path_;
  RefPtr<HTTPRequest> categories_request_;
  RefPtr<HTTPRequest> search_request_;
  const std::shared_ptr<bool> alive_ = std::make_shared<bool>();  // answers hold it weakly
};

// Null while there is none.
TenorGIF_Center* GetGIFCenter();

}  // namespace quorli
