#pragma once

#include <functional>
#include <string>

#include "kit/base/http_request.h"
#include "kit/graphics/bitmap.h"

namespace quorli {

// Pictures that the server names by address: downloaded once, then drawn from their files. Their
// textures are built by a worker of its own, whose GL context shares them with the window's.
struct ImageDownloaderHost {
  HTTPConnection* connection = nullptr;  // borrowed
  std::string folder;                    // for the downloads, and nothing else
  std::string memory_folder = {};        // the same, when the disk takes no more
  std::function<void()> on_downloaded;   // any thread; a download has ended, well or badly
};
void InitImageDownloader(ImageDownloaderHost host);
// The function makes the worker's context current there. Until then the main thread builds all
// textures.
void StartTextureWorker(std::function<bool()> make_context_current);
void ShutdownImageDownloader();

// From now on the image worker makes the bitmap's textures, once it can; draws go on without.
void BuildTexturesOnWorker(Bitmap& bitmap);
// The bitmap of a photo's file, with textures made that way; null when there is none.
Bitmap* FindPhoto(const std::string& file);
// Has a texture made that suits what the bitmap needs now. It is drawn with the old one meanwhile.
void RenewTexture(Bitmap& bitmap);

// The local file for an address, or for another name that must not clash with any: it is made from
// a digest, and has the ending of the address.
std::string RemoteImageCachePath(const std::string& address);
// Whether RemoteImageCachePath may have returned this path.
bool IsRemoteImageCachePath(const std::string& path);

enum class RemoteImageMode {
  kCached,      // download only what is not there
  kAlwaysLoad,  // don't look at the file
  kRefresh,     // use the file, and download a fresh copy as well
};

// Called every frame until the bitmap is there; the first call starts the download. One that broke
// on its way begins again after a while. What the server has refused isn't asked for again until
// the caller drops the request.
// True when the bitmap was filled and nothing more is to be done.
bool GetRemoteImage(const std::string& address, const std::string& cache_file, Bitmap** bitmap,
                    RefPtr<HTTPRequest>* request, RemoteImageMode mode = RemoteImageMode::kCached);

// Takes a picture off this machine, also one that is still on its way.
void RemoveRemoteImage(const std::string& address);

}  // namespace quorli
