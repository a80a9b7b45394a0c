/*
 * Brings a picture or film from the file dialog to the server, by way of a scaled copy in the
 * media folder. Take makes the copy, Upload sends it and keeps the addresses that come back, and
 * FollowUpload runs in each frame to end a wait that gets nowhere. The upload and the user's wait
 * for it are separate: wait_ can end while upload_ goes on, and a later Upload joins it. Whatever
 * makes an earlier wait obsolete counts turn_ up, by which its handler knows that it is late.
 */
#include "app/core/picture_field.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "app/backend/calls/upload_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/custom_ui.h"
#include "kit/base/clock.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "platform/image_file_dialog.h"
#include "platform/media_folder.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {
namespace {

std::unique_ptr<Bitmap> ReadPicture(const std::string& path, int longest_side) {
  std::optional<PixelBuffer> pixels = LoadImageFile(path, {longest_side, longest_side});
  auto copy = std::make_unique<Bitmap>();
  if (!pixels || !copy->CreateFromPixels(LimitPixels(std::move(*pixels), longest_side))) {
    return nullptr;
  }
  return copy;
}

}  // namespace

PictureField::PictureField(CustomUI& screen, int longest_side)
    : screen_(screen), longest_side_(longest_side) {
  screen.AddInput([this] { return path(); });
  screen.EachFrame([this](float) { FollowUpload(); });
  screen.WhenLeft([this] { EndUpload(); });
}

PictureField::~PictureField() { Clear(); }

// Whoever looks for another film doesn't want to save the one that is being uploaded. That goes on,
// since they may find none.
void PictureField::Pick() {
  ++turn_;
  // The turn was counted up before this, so the handler in Upload returns without telling of a
  // failure. upload_ stays.
  if (wait_) std::exchange(wait_, {}).Finish({});
  is_picking_ = true;
  screen_.PickFiles({.videos = takes_videos}, [this](const std::vector<PickedFile>& files) {
    // Clear resets the flag, so a dialog that was still open then has no effect.
    if (std::exchange(is_picking_, false)) OnFilePicked(files.front());
  });
}

void PictureField::OnFilePicked(const PickedFile& file) {
  if (file.kind == PickedFile::Kind::kVideo && takes_videos) {
    Take(file.second_path, file.path);
  } else if (file.kind == PickedFile::Kind::kPicture) {
    // A file that can't be read skips the editor and goes to Take, which tells the user.
    if (edit && ReadImageInfo(file.path)) return edit(file.path);
    Take(file.path);
  }
}

void PictureField::Take(const std::string& path, const std::string& video_path) {
  std::unique_ptr<Bitmap> copy = ReadPicture(path, longest_side_);
  if (!copy) return screen_.ShowNotice(Text::PhotoUnreadable);
  const std::string file = MakeMediaPath("photo", copy->has_alpha() ? ".png" : ".jpg");
  if (!copy->SaveToFile(file)) return screen_.ShowNotice(Text::NothingCanBeSaved);
  // The new copy is read and saved by now. Clearing earlier would lose the old picture when one of
  // these steps fails.
  Clear();
  bitmap_ = std::move(copy);
  video_path_ = video_path;
  if (on_picked) on_picked();
}

void PictureField::Clear() {
  // The path comes from the bitmap, so the file has to go first.
  if (bitmap_) std::remove(bitmap_->path().c_str());
  is_picking_ = false;
  bitmap_ = nullptr;
  EndUpload();
  video_path_.clear();
  image_url_.clear();
  content_url_.clear();
}

void PictureField::EndUpload() {
  // The handler in Upload reads upload_, which is null after this. The new turn makes it return
  // before that.
  ++turn_;
  if (upload_ && GetGameCenter()) StopUpload(*GetGameCenter(), *upload_);
  upload_ = nullptr;
  if (wait_) std::exchange(wait_, {}).Finish({});
}

std::string PictureField::path() const { return bitmap_ ? bitmap_->path() : ""; }

std::optional<int> PictureField::GetFilmProgress() const {
  return wait_ && !video_path_.empty() ? std::optional(upload_->progress) : std::nullopt;
}

void PictureField::Upload(std::function<void()> then, ScreenText failure) {
  if (!NeedsUpload()) return then();
  // An upload that is still under way is used again; after a failure a new one begins.
  if (!upload_ || upload_->failed) {
    upload_ = uploadFiles(*GetGameCenter(), path(), video_path_, is_temporary);
  }
  if (!upload_) return screen_.Tell(ExplainFailure({}, failure));
  wait_ = CallHandle::Begin();
  wait_start_ = ClockSeconds();
  if (video_path_.empty()) {
    PostServiceEvent(UIEventId::kBusyChanged, 1);
    wait_.Then([](const Reply&) { PostServiceEvent(UIEventId::kBusyChanged, 0); });
  }
  screen_.Await(wait_, [=, this, turn = ++turn_](const Reply& reply) {
    if (turn != turn_) return;
    wait_ = {};
    if (reply.ok()) {
      content_url_ = upload_->content_url;
      image_url_ = upload_->image_url.empty() ? content_url_ : upload_->image_url;
    }
    // A wait that was given up ends here too: its empty reply has set no address, so the failure
    // is told.
    image_url_.empty() ? screen_.Tell(ExplainFailure(reply, failure)) : then();
  });
  upload_->call.Then([wait = wait_](const Reply& reply) { wait.Finish(reply); });
}

// On a slow line the end of a file is under way for long after it was handed over. While the server
// answers something else, the line isn't dead.
void PictureField::FollowUpload() {
  constexpr double kSecondsToWait = 15;
  if (!wait_) return;
  GameCenter& store = *GetGameCenter();
  const double now = ClockSeconds();
  store.CheckLine(*upload_);
  double last_sign = std::max(wait_start_, upload_->moved_at);
  if (!upload_->begins_again) last_sign = std::max(last_sign, store.heard_at());
  // With a wait since 100, progress at 104 and an answer of the server at 110, this gives up at
  // 125; when the upload begins again, the answer doesn't count, and it is 119.
  if (now - last_sign >= kSecondsToWait) std::exchange(wait_, {}).Finish({});
}

}  // namespace quorli
