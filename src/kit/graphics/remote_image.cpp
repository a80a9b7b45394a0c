/*
 * Fetches pictures over HTTP, keeps them as files and has their textures built off the main
 * thread. GetRemoteImage looks for the file's bitmap in BitmapCache and otherwise starts a
 * download. The download's callback checks the reply, writes it through PictureStore and tells the
 * cache on the main thread, so that a later call can find it. Textures take another path: a
 * bitmap's restore callback orders them from the worker, which uploads them and hands them back on
 * the main thread. InitImageDownloader has to come before StartTextureWorker, which needs the
 * downloader to exist.
 */
#include "kit/graphics/remote_image.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <unordered_map>
#include <vector>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/files/cache_folder.h"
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

constexpr size_t kMaxPictureFile = 20'000'000;
constexpr int64_t kMaxOnDisk = 500'000'000;
constexpr int64_t kMaxInMemory = 100'000'000;

// Where the downloads are kept. Any thread.
class PictureStore {
 public:
  // Paths are made by plain joining, so both folders get their separator here. The memory folder
  // is made later, when Save first needs it.
  PictureStore(const std::string& folder, const std::string& memory_folder)
      : disk_(WithSeparator(folder), kMaxOnDisk),
        memory_(WithSeparator(memory_folder), kMaxInMemory) {
    MakeFolder(disk_);
  }
  void FreeMemory() {
    std::error_code error;
    if (uses_memory_) std::filesystem::remove_all(memory_.path(), error);
  }

  // Where the file of that name is, or would be.
  std::string GetPath(const std::string& name) const {
    const std::string on_disk = disk_.path() + name;
    // The disk goes first. Once something was saved in memory, a name without a file on disk maps
    // to the memory folder, even if it is in neither.
    const bool is_in_memory = uses_memory_ && ReadFileStamp(on_disk) == FileStamp();
    return is_in_memory ? memory_.path() + name : on_disk;
  }
  bool IsPath(const std::string& path) const {
    return std::ranges::any_of(std::array{&disk_.path(), &memory_.path()}, [&](const auto* folder) {
      // Any path starts with an empty string, so a missing memory folder has to be left out.
      return !folder->empty() && path.starts_with(*folder) &&
             IsAssetName(path.substr(folder->size()));
    });
  }
  // Returns where it lies now, or nothing.
  std::string Save(const std::string& path, const std::string& content) {
    // Just the name counts: a picture whose path lies in the memory folder is still tried on disk
    // first.
    const std::string name = SplitPath(path).file;
    if (disk_.Save(name, content)) return disk_.path() + name;
    if (memory_.path().empty()) return "";
    MakeFolder(memory_);
    if (!memory_.Save(name, content)) return "";
    // Set after the file is written, so that GetPath doesn't lead there before the first one
    // exists.
    uses_memory_ = true;
    return memory_.path() + name;
  }

 private:
  // An empty path stays empty: as "/" it would name the root, and pass for a memory folder in Save
  // and IsPath.
  static std::string WithSeparator(const std::string& path) {
    return path.empty() || path.ends_with('/') ? path : path + '/';
  }
  static void MakeFolder(const CacheFolder& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder.path(), error);
    if (error) DebugLog("No folder for pictures: %s", error.message().c_str());
  }

  CacheFolder disk_;
  CacheFolder memory_;
  // Set by whichever thread saves, read by the main thread in GetPath.
  std::atomic<bool> uses_memory_ = false;
};

struct Download {
  std::string cache_file;
  RefPtr<HTTPRequest> request;
};

struct ImageDownloader {
  ImageDownloaderHost host;
  std::shared_ptr<PictureStore> store;  // downloads may end later
  std::vector<Download> downloads;
  // Filled by GetRemoteImage, because the cache reports a missing file by its path alone and
  // DownloadAgain needs the address.
  std::unordered_map<std::string, std::string> addresses;  // by their files
  std::unordered_map<std::string, double> broken;          // when, by their files
  std::atomic<bool> has_context = false;
  TaskScheduler worker;
  // Decodes them one after the other, so that they hold up no others.
  std::shared_ptr<TaskScheduler> huge_pictures = std::make_shared<TaskScheduler>();
};

// Belongs to the main thread, like every function here that uses it.
std::unique_ptr<ImageDownloader> downloader;

// Delivers in any case, with null when there are no pixels or the upload fails, so that the bitmap
// doesn't wait for a texture that won't come.
void UploadTexture(const std::optional<PixelBuffer>& pixels,
                   const Bitmap::TextureDelivery& deliver) {
  std::shared_ptr<Texture2D> texture;
  if (pixels) {
    texture = GetRenderDevice()->CreateTexture();
    if (!texture->Upload(*pixels)) texture = nullptr;
  }
  RunOnMainThread([=] { deliver(texture); });
}

// False when the main thread has to do it.
bool OrderTexture(Bitmap& bitmap) {
  // Pixels that are already in memory need no decoding, so their upload is left to the main
  // thread.
  const bool is_read = !bitmap.pixels().IsEmpty();
  if (is_read || !downloader || !downloader->has_context || !GetRenderDevice()) return false;
  const bool is_slow = bitmap.needs_all_pixels || IsHugePicture(bitmap.pixel_size());
  const Bitmap::PixelSource read_pixels = bitmap.GetTextureSource();
  const Bitmap::TextureDelivery deliver = bitmap.ExpectTexture();
  TaskScheduler& worker = downloader->worker;
  if (!is_slow) return worker.Submit([=] { UploadTexture(read_pixels(), deliver); });
  // Two steps: the slow queue reads the pixels, then the worker, which has the GL context, uploads
  // them. The reference to the worker holds because shutdown stops this queue first.
  return downloader->huge_pictures->Submit([=, &worker] {
    const auto pixels = std::make_shared<const std::optional<PixelBuffer>>(read_pixels());
    worker.Submit([=] { UploadTexture(*pixels, deliver); });
  });
}

void BuildTextureOnWorker(Bitmap& bitmap) {
  if (!bitmap.IsTextureExpected() && !OrderTexture(bitmap)) bitmap.CreateTexture();
}

Bitmap* FindRemoteBitmap(const std::string& cache_file) {
  Bitmap* bitmap = FindPhoto(cache_file);
  if (bitmap) CacheFolder::MarkUsed(cache_file);
  return bitmap;
}

// On a worker. An error page or half a picture never takes the place of a file.
void KeepDownload(const std::string& address, const std::string& reply,
                  const std::string& cache_file, PictureStore& store) {
  if (!IsPicture(AsImageBytes(reply))) {
    DebugLog("%s is no picture", address.c_str());
    return;
  }
  // A refresh often brings the same bytes; then nothing is written and the cache needn't reload.
  if (ReadWholeFile(cache_file) == reply) return;
  const std::string file = store.Save(cache_file, reply);
  // The file may lie in the memory folder now, so the cache gets the path from Save and not the
  // one asked for.
  if (!file.empty()) RunOnMainThread([file] { BitmapCache::Get().OnFileChanged(file); });
}

// Rows that show the same picture share its download.
RefPtr<HTTPRequest> StartDownload(const std::string& address, const std::string& cache_file) {
  std::vector<Download>& downloads = downloader->downloads;
  std::erase_if(downloads, [](const Download& old) { return !old.request->IsPending(); });
  for (const Download& running : downloads) {
    // The address has to match too, since the caller chooses the cache file and may use it for
    // another picture.
    if (running.cache_file == cache_file && running.request->url == address) return running.request;
  }
  auto request = MakeRef<HTTPRequest>(address, HTTPRequest::Method::kGet);
  request->in_background = true;
  request->is_from_others = true;
  request->patience = std::chrono::seconds(20);
  request->max_reply_size = kMaxPictureFile;
  // Copies of all it needs: this runs on another thread, perhaps after the downloader is gone.
  request->SetCallback([cache_file, store = downloader->store,
                        huge_pictures = downloader->huge_pictures,
                        on_downloaded = downloader->host.on_downloaded](HTTPRequest& request) {
    if (request.status() != HTTPRequest::Status::kDone) return on_downloaded();
    const auto reply = std::make_shared<const std::string>(std::move(request.reply));
    // Runs right here for ordinary pictures. Huge ones go to their own queue, or are kept here as
    // well if it takes no more. The caller is told after the file was dealt with.
    const auto keep = [=, address = request.url] {
      KeepDownload(address, *reply, cache_file, *store);
      on_downloaded();
    };
    // The thread of the transfer has other answers to read.
    if (!IsHugePicture(AsImageBytes(*reply)) || !huge_pictures->Submit(keep)) keep();
  });
  downloads.push_back({cache_file, request});
  downloader->host.connection->Submit(request);
  return request;
}

// What broke on its way is asked for again after a while; what the server refuses isn't.
bool IsDueAgain(const std::string& cache_file, const HTTPRequest& request) {
  constexpr double kPause = 10;  // seconds
  // Whole division: 404 / 100 is 4 and final, 503 / 100 is 5 and may be tried again.
  const bool is_refused = request.http_code / 100 == 4;
  if (request.status() != HTTPRequest::Status::kFailed || is_refused) return false;
  const double now = ClockSeconds();
  // The first call after a failure just notes the time. Noted at 100, a call at 105 waits and one
  // at 110 erases the entry and returns true, so the next failure begins a new pause.
  const auto [broken, is_new] = downloader->broken.emplace(cache_file, now);
  if (is_new || now - broken->second < kPause) return false;
  downloader->broken.erase(broken);
  return true;
}

// It has given way to others while somebody still held its bitmap.
void DownloadAgain(const std::string& cache_file) {
  // Files that were not asked for by address, or were removed since, are not found here and stay
  // missing.
  const auto known = downloader->addresses.find(cache_file);
  if (known != downloader->addresses.end()) StartDownload(known->second, cache_file);
}

// Safe in a file name, whatever the address holds.
std::string SafeEnding(const std::string& address) {
  // Counts the dot, so ".jpeg" just fits.
  constexpr size_t kLongest = 5;
  const std::string path = address.substr(0, address.find_first_of("?#"));
  // Searching for the slash as well keeps to the last part of the path: "a.PNG?w=2" gives ".png",
  // but "v1.2/photo" stops at the slash and gives nothing.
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
  downloader = std::make_unique<ImageDownloader>();
  // Reads the folders before the next line moves the host away.
  downloader->store = std::make_shared<PictureStore>(host.folder, host.memory_folder);
  downloader->host = std::move(host);
  downloader->worker.Start(1);
  downloader->huge_pictures->Start(1);
  BitmapCache::Get().on_file_missing = DownloadAgain;
}

void StartTextureWorker(std::function<bool()> make_context_current) {
  // Queued like any other task, so the context becomes current on the worker's own thread. Until
  // it has run, has_context is false and OrderTexture declines.
  downloader->worker.Submit(
      [&owner = *downloader, make_context_current = std::move(make_context_current)] {
        owner.has_context = make_context_current();
        if (owner.has_context) return;
        DebugLog("The image worker has no context; the main thread does it all");
      });
}

void ShutdownImageDownloader() {
  BitmapCache::Get().on_file_missing = nullptr;
  if (!downloader) return;
  // Before the worker, because its tasks submit uploads there. Both have to stand still before the
  // downloader they refer to is destroyed.
  downloader->huge_pictures->Stop();
  downloader->worker.Stop();
  downloader->store->FreeMemory();
  downloader = nullptr;
}

void BuildTexturesOnWorker(Bitmap& bitmap) { bitmap.restore_callback = BuildTextureOnWorker; }

Bitmap* FindPhoto(const std::string& file) {
  Bitmap* bitmap = BitmapCache::Get().Find(file);
  if (bitmap) BuildTexturesOnWorker(*bitmap);
  return bitmap;
}

void RenewTexture(Bitmap& bitmap) {
  // If the order is taken, the old texture stays until the new one is delivered; otherwise it is
  // replaced at once.
  if (OrderTexture(bitmap)) return;
  bitmap.ReleaseTexture();
  bitmap.CreateTexture();
}

std::string RemoteImageCachePath(const std::string& address) {
  // The digest covers the whole address, so "a.png?w=2" and "a.png?w=3" get different files.
  // Without a downloader the result is a bare name with no folder.
  const std::string name = Md5Hex(address) + SafeEnding(address);
  return downloader ? downloader->store->GetPath(name) : name;
}

bool IsRemoteImageCachePath(const std::string& path) {
  return downloader && downloader->store->IsPath(path);
}

bool GetRemoteImage(const std::string& address, const std::string& cache_file, Bitmap** bitmap,
                    RefPtr<HTTPRequest>* request, RemoteImageMode mode) {
  if (address.empty()) return false;
  if (downloader) downloader->addresses[cache_file] = address;
  const bool is_downloaded = request->IsSet() && (*request)->status() == HTTPRequest::Status::kDone;
  // With kAlwaysLoad the file is ignored until the caller's own request is done.
  if (is_downloaded || mode != RemoteImageMode::kAlwaysLoad) {
    if (Bitmap* found = FindRemoteBitmap(cache_file)) {
      *bitmap = found;
      // With kRefresh the bitmap is filled but the answer stays false, so the caller keeps calling
      // until the fresh copy has come.
      if (is_downloaded || mode == RemoteImageMode::kCached) return true;
    }
  }
  if (!downloader || !downloader->host.connection) return false;
  // A request that is done but left no usable picture isn't due again, so this goes on returning
  // false without another download.
  if (!request->IsSet() || IsDueAgain(cache_file, **request)) {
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
  // Otherwise DownloadAgain could fetch the picture back when the cache misses its file.
  downloader->addresses.erase(cache_file);
  std::remove(cache_file.c_str());
}

}  // namespace quorli
