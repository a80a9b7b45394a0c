#include "kit/graphics/remote_image.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/async_task.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/render_device.h"

namespace quorli {
namespace {

struct Download {
  std::string cache_file;
  RefPtr<HTTPRequest> request;
};

struct ImageDownloader {
  ImageDownloaderHost host;
  std::vector<Download> downloads;
  std::atomic<bool> has_context = false;
  TaskScheduler worker;
};

// Belongs to the main thread, like every function here that uses it.
std::unique_ptr<ImageDownloader> downloader;

// On the worker's only thread, before anything else.
void MakeContextCurrent(ImageDownloader& owner) {
  owner.has_context = owner.host.make_context_current();
  if (!owner.has_context) DebugLog("The image worker has no context; the main thread does it all");
}

void BuildTexture(const std::string& path, Size needed_size, Bitmap::TextureDelivery deliver) {
  std::shared_ptr<Texture2D> texture;
  if (const auto pixels = LoadImageFile(path, needed_size)) {
    texture = GetRenderDevice()->CreateTexture();
    if (!texture->Upload(*pixels)) texture = nullptr;
  }
  RunOnMainThread([deliver = std::move(deliver), texture] { deliver(texture); });
}

void BuildTextureOnWorker(Bitmap& bitmap) {
  if (bitmap.IsTextureExpected()) return;
  const bool needs_file = bitmap.pixels().IsEmpty();
  if (!needs_file || !downloader || !GetRenderDevice() ||
      !downloader->worker.Submit(std::bind_front(
          BuildTexture, bitmap.path(), bitmap.NeededTextureSize(), bitmap.ExpectTexture()))) {
    bitmap.CreateTexture();
  }
}

Bitmap* FindRemoteBitmap(const std::string& cache_file) {
  Bitmap* bitmap = BitmapCache::Get().Find(cache_file);
  if (bitmap && downloader && downloader->has_context) {
    bitmap->restore_callback = BuildTextureOnWorker;
  }
  return bitmap;
}

// On the thread of the transfer. An error page or half a picture never takes the place of a file.
void KeepDownload(HTTPRequest& request, const std::string& cache_file) {
  if (request.status() != HTTPRequest::Status::kDone) return;
  const std::string reply = std::move(request.reply);
  if (!IsPicture(AsImageBytes(reply))) {
    DebugLog("%s is no picture", request.url.c_str());
    return;
  }
  const bool is_new = ReadWholeFile(cache_file) != reply;
  if (is_new && SaveFileAtomically(cache_file, reply)) {
    RunOnMainThread([cache_file] { BitmapCache::Get().OnFileChanged(cache_file); });
  }
}

// Rows that show the same picture share its download.
RefPtr<HTTPRequest> StartDownload(const std::string& address, const std::string& cache_file) {
  std::vector<Download>& downloads = downloader->downloads;
  std::erase_if(downloads, [](const Download& old) { return !old.request->IsPending(); });
  for (const Download& running : downloads) {
    if (running.cache_file == cache_file && running.request->url == address) return running.request;
  }
  auto request = MakeRef<HTTPRequest>(address, HTTPRequest::Method::kGet);
  request->in_background = true;
  request->SetCallback(
      [cache_file, on_downloaded = downloader->host.on_downloaded](HTTPRequest& request) {
        KeepDownload(request, cache_file);
        on_downloaded();
      });
  downloads.push_back({cache_file, request});
  downloader->host.connection->Submit(request);
  return request;
}

// Safe in a file name, whatever the address holds.
std::string SafeEnding(const std::string& address) {
  constexpr size_t kLongest = 5;
  const std::string path = address.substr(0, address.find_first_of("?#"));
  const size_t dot = path.find_last_of("./");
  if (dot == std::string::npos || path[dot] != '.') return {};
  const std::string ending = LowerAscii(std::string_view(path).substr(dot));
  const bool is_safe =
      ending.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789", 1) == std::string::npos;
  return is_safe && ending.size() > 1 && ending.size() <= kLongest ? ending : "";
}

}  // namespace

void InitImageDownloader(ImageDownloaderHost host) {
  ShutdownImageDownloader();
  if (!host.folder.empty() && !host.folder.ends_with('/')) host.folder += '/';
  std::error_code error;
  std::filesystem::create_directories(host.folder, error);
  if (error) DebugLog("No folder for pictures: %s", error.message().c_str());
  downloader = std::make_unique<ImageDownloader>();
  downloader->host = std::move(host);
  downloader->worker.Start(1);
  if (downloader->host.make_context_current) {
    downloader->worker.Submit([&owner = *downloader] { MakeContextCurrent(owner); });
  }
}

void ShutdownImageDownloader() {
  if (downloader) downloader->worker.Stop();
  downloader = nullptr;
}

std::string RemoteImageCachePath(const std::string& address) {
  const std::string folder = downloader ? downloader->host.folder : "";
  return folder + Md5Hex(address) + SafeEnding(address);
}

bool IsRemoteImageCachePath(const std::string& path) {
  if (!downloader || downloader->host.folder.empty()) return false;
  const std::string& folder = downloader->host.folder;
  return path.starts_with(folder) && IsAssetName(path.substr(folder.size()));
}

bool GetRemoteImage(const std::string& address, const std::string& cache_file, Bitmap** bitmap,
                    RefPtr<HTTPRequest>* request, RemoteImageMode mode) {
  if (address.empty()) return false;
  const bool is_downloaded = request->IsSet() && (*request)->status() == HTTPRequest::Status::kDone;
  if (is_downloaded || mode != RemoteImageMode::kAlwaysLoad) {
    if (Bitmap* found = FindRemoteBitmap(cache_file)) {
      *bitmap = found;
      if (is_downloaded || mode == RemoteImageMode::kCached) return true;
    }
  }
  if (!request->IsSet() && downloader && downloader->host.connection) {
    *request = StartDownload(address, cache_file);
  }
  return false;
}

void RemoveRemoteImage(const std::string& address) {
  if (!downloader || address.empty()) return;
  const std::string cache_file = RemoteImageCachePath(address);
  for (const Download& download : downloader->downloads) {
    const bool is_on_way = download.cache_file == cache_file && download.request->IsPending();
    if (is_on_way) downloader->host.connection->Cancel(*download.request);
  }
  std::remove(cache_file.c_str());
}

}  // namespace quorli
