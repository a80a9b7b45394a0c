#include "platform/linux/desktop/image_file_dialog_imp.h"

#include <gio/gio.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <ranges>
#include <system_error>

#include "kit/base/date_time.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "kit/graphics/image_file.h"
#include "platform/film_metadata.h"
#include "platform/linux/media/video_frame.h"
#include "platform/media_folder.h"

namespace quorli {
namespace {

constexpr Size kPreviewSize{64, 64};  // enough to see whether a picture can be read

// By content: phones name their files as they like.
std::string GetContentType(const std::string& path) {
  GFile* const file = g_file_new_for_path(path.c_str());
  GFileInfo* const info = g_file_query_info(file, G_FILE_ATTRIBUTE_STANDARD_CONTENT_TYPE,
                                            G_FILE_QUERY_INFO_NONE, nullptr, nullptr);
  g_object_unref(file);
  if (!info) return "";
  const std::string type = g_file_info_get_content_type(info);
  g_object_unref(info);
  return type;
}

// A picture of the video; empty when none can be made.
std::string MakePreview(const std::string& video) {
  const std::optional<PixelBuffer> frame = GrabVideoFrame(video);
  const std::string path = MakeMediaPath("video", ".jpg");
  return frame && SaveImageFile(path, *frame) ? path : "";
}

// What is shown is what is sent, whatever is saved under that name meanwhile: so are screenshots.
void TakeCopy(std::string& photo) {
  const std::string name = SplitPath(photo).file;
  const std::string copy =
      MakeMediaPath("photo", name.substr(std::min(name.rfind('.'), name.size())));
  std::error_code error;
  if (std::filesystem::copy_file(photo, copy, error)) photo = copy;
}

// The program's own files are named by numbers, and mean nothing to people.
std::string SuggestName(const std::string& picture_file) {
  const std::string name = SplitPath(picture_file).file;
  const std::tm now = LocalTimeNow();
  return GetText(Text::PictureFileName, now.tm_year + 1900, now.tm_mon + 1, now.tm_mday,
                 now.tm_hour, now.tm_min, now.tm_sec) +
         name.substr(std::min(name.rfind('.'), name.size()));
}

void TellDamaged(const std::vector<std::string>& names) {
  constexpr size_t kMostNames = 3;
  std::string list;
  for (const std::string& name : names | std::views::take(kMostNames)) {
    list += (list.empty() ? "「" : "、「") + name + "」";
  }
  PostServiceEvent(UIEventId::kNoticeRequested, 0,
                   GetText(Text::PhotosUnreadable, list + (names.size() > kMostNames ? "…" : "")));
}

}  // namespace

void ImageFileDialogImp::PickMedia() {
  FileQuestion question{.allow_several = allow_several_,
                        .content_types = {"image/png", "image/jpeg"}};
  if (include_videos_) question.content_types.push_back("video/mp4");
  const auto on_chosen = [this, types = question.content_types](
                             const std::vector<std::string>& paths) { TakeMedia(paths, types); };
  chooser_.Ask(question, on_chosen);
}

void ImageFileDialogImp::TakeMedia(const std::vector<std::string>& paths,
                                   const std::vector<std::string>& content_types) {
  std::vector<PickedFile> files;
  for (const std::string& path : paths) {
    const std::string type = GetContentType(path);
    const bool is_film = type.starts_with("video/");
    // The dialog also takes names that it hides, when they are typed. And any film may be called
    // .mp4, but others would tell where it was made.
    if (std::ranges::find(content_types, type) == content_types.end() ||
        (is_film && !IsKnownFilm(path))) {
      DebugLog("%s is not what was asked for, but %s", path.c_str(), type.c_str());
    } else if (is_film) {
      files.push_back({PickedFile::Kind::kVideo, path, ""});
    } else {
      files.push_back({PickedFile::Kind::kPicture, path, ""});
    }
  }
  if (files.size() < paths.size()) {
    PostNotice(include_videos_ ? Text::OnlyPicturesAndFilms : Text::OnlyPictures);
  }
  if (files.empty()) return;
  workers_->Submit([this, files = std::move(files)]() mutable {
    std::vector<std::string> damaged;
    std::erase_if(files, [&](const PickedFile& file) {
      if (file.kind != PickedFile::Kind::kPicture || LoadImageFile(file.path, kPreviewSize)) {
        return false;
      }
      damaged.push_back(SplitPath(file.path).file);
      return true;
    });
    for (PickedFile& file : files) {
      if (file.kind == PickedFile::Kind::kPicture) TakeCopy(file.path);
      file.second_path = file.kind == PickedFile::Kind::kVideo ? MakePreview(file.path) : file.path;
    }
    RunOnMainThread([this, damaged = std::move(damaged), files = std::move(files)] {
      if (!damaged.empty()) TellDamaged(damaged);
      if (!files.empty()) OnPicked(files);
    });
  });
}

void ImageFileDialogImp::PickAnyFile() {
  chooser_.Ask({}, [this](const std::vector<std::string>& paths) {
    OnPicked({{PickedFile::Kind::kAnyFile, paths.front(), ""}});
  });
}

bool ImageFileDialogImp::SaveImage(const std::string& picture_file) {
  // It is read now, since the next picture may replace the file while the user chooses.
  std::optional<std::string> picture = ReadWholeFile(picture_file);
  if (!picture) {
    PostNotice(Text::FileNotSaved);
    return false;
  }
  const FileQuestion question{.is_for_saving = true, .name = SuggestName(picture_file)};
  return chooser_.Ask(question, [this, picture = std::move(*picture)](
                                    const std::vector<std::string>& paths) {
    workers_->Submit([picture, path = paths.front()] {
      const bool is_saved = SaveFileAtomically(path, picture);
      RunOnMainThread([is_saved] { PostNotice(is_saved ? Text::FileSaved : Text::FileNotSaved); });
    });
  });
}

}  // namespace quorli
