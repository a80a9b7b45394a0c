// Files on their way to the server, or to the storage that it names for large ones.

#include "app/backend/calls/upload_calls.h"

#include <filesystem>
#include <utility>

#include "app/backend/game_center.h"
#include "kit/base/clock.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_convert.h"
#include "platform/film_metadata.h"
#include "platform/service.h"

namespace quorli {
namespace {

// The record follows what a worker has sent.
HTTPRequest::UploadProgress ShowProgress(const RefPtr<UploadState>& upload) {
  // The callback holds a reference to the record, so the record outlives the caller for as long as
  // the request can still report.
  return [upload](HTTPRequest&, int64_t sent, int64_t total) {
    // Without a known total there is no percentage, and a total of 0 would divide by zero below.
    if (total <= 0) return;
    RunOnMainThread([=] {
      // A request that starts over reports fewer bytes than before. If 700 of 1000 had gone and a
      // new try reports 200, `begins_again` is set, while `farthest` and `moved_at` stay as they
      // are until more than 700 have gone.
      upload->begins_again = sent <= upload->farthest;
      if (!upload->begins_again) {
        upload->farthest = sent;
        upload->moved_at = ClockSeconds();
      }
      // Multiplied first, in 64 bits, since the integer division would otherwise give 0 until the
      // end: 450 of 1000 gives 45.
      const auto percent = static_cast<int32_t>(sent * 100 / total);
      // Reports come far more often than the percentage changes, so an equal one posts no event.
      if (std::exchange(upload->progress, percent) == percent) return;
      PostServiceEvent(UIEventId::kUploadProgressed, percent, upload);
    });
  };
}

// `failed` is set before the event and before the call finishes, so whoever hears of either finds
// the record settled.
void EndUpload(const RefPtr<UploadState>& upload, int64_t state) {
  upload->failed = state != Answer::kDone;
  PostServiceEvent(UIEventId::kUploadFinished, state, upload);
  upload->call.Finish({state});
}

// Returns false when nothing was sent, and then the caller has to end the upload. After true, the
// answer's handler ends it.
bool UploadToStorage(GameCenter& store, const RefPtr<UploadState>& upload, const std::string& path,
                     bool as_file, const DocNode& ticket) {
  const auto get = [&](std::string_view key) {
    std::string text;
    ticket.ReadField(key, text);
    return text;
  };
  const std::string token = get("token");
  const auto request =
      MakeRef<HTTPRequest>(get("api"), HTTPRequest::Method::kPost, HTTPRequest::Body::kMultipart);
  request->SetParam("uploadType", get("uploadType"));
  request->SetParam("name", get("name"));
  request->header_text = "Authorization: Bearer " + token;
  auto blanks = as_file ? std::vector<HTTPRequest::FileRange>() : FindFilmMetadata(path);
  if (token.empty() || !request->AddFile("", path, /*append=*/false, std::move(blanks))) {
    return false;
  }
  request->SetUploadProgressCallback(ShowProgress(upload));
  // The record names the storage's address while the file is on its way, and gets the server's one
  // back below if the request can't be sent.
  const std::string server_url = std::exchange(upload->content_url, get("target_url"));
  // The first request has left its own numbers here. Without the reset, the large file would seem
  // to begin again until it passed them.
  upload->farthest = upload->progress = 0;
  // Both requests go under `upload->key`, the one that StopUpload names.
  const bool is_sent = store.SendOnce(request, upload->key, [=](Answer& answer) {
    // A valid answer without an "id" ends with 0, and so as failed; an invalid one passes its own
    // state on.
    const int refusal = answer.is_valid ? 0 : answer.state;  // such as a file that is too large
    EndUpload(upload, answer.node.Find("id") ? Answer::kDone : refusal);
  });
  if (!is_sent) upload->content_url = server_url;
  return is_sent;
}

}  // namespace

RefPtr<UploadState> uploadFiles(GameCenter& store, const std::string& picture_path,
                                const std::string& file_path, bool is_temporary, bool as_file) {
  // The same path given twice means that there is only the picture to send.
  const std::string large_file = file_path == picture_path ? "" : file_path;
  // Others see a file's own name only if it is sent as a file.
  const std::string own_name = FileNameToText(large_file);
  const std::string ending = std::filesystem::path(own_name).extension();
  // "trip.mp4" goes as "file.mp4", or under its own name with `as_file`. Without a large file the
  // name stays empty.
  const std::string name = as_file || own_name.empty() ? own_name : "file" + ending;
  const auto upload = MakeRef<UploadState>();
  upload->key = MakeCallKey();
  const CallHandle sent =
      store.Ask({.name = "uploadFiles",
                 .traits = kMembersOnly | kSession | kSignature | kMultipart | kOnce,
                 .key = upload->key,
                 .on_progress = ShowProgress(upload)},
                {{"is_temp", is_temporary},
                 ApiParam::Picture("image", picture_path),
                 ApiParam::IfAny("gcp_filename", name)},
                [upload](Answer& answer) {
                  answer.node.ReadField("image_url", upload->image_url);
                  answer.node.ReadField("content_url", upload->content_url);
                  // This is the end of the first request only; UploadToStorage sets it back to 0
                  // for a large file.
                  upload->progress = 100;
                  // Hands the ticket to the handler below, which can't go on with a large file
                  // without it.
                  if (const DocNode* ticket = answer.node.Find("gcp_data")) answer.data = *ticket;
                });
  if (!sent) return nullptr;
  sent.Then([=, &store](const Reply& reply) {
    if (!reply.ok() || large_file.empty()) return EndUpload(upload, reply.state);
    const auto* const ticket = reply.Data<DocNode>();
    // Ends the upload only if the second request never began, so that it isn't ended twice.
    if (!ticket || !UploadToStorage(store, upload, large_file, as_file, *ticket))
      EndUpload(upload, 0);
  });
  return upload;
}

void StopUpload(GameCenter& store, const UploadState& upload) {
  store.StopChange(upload.key, [](const Reply&) {});
}

}  // namespace quorli
