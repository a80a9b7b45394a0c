/*
 * Keeps a list of sounding tracks, each with a volume and a rate of change. Play opens the new
 * track before it sends the others off, and Update, given the seconds that have passed, moves the
 * volumes and drops what has faded out.
 */
#include "app/core/music_manager.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

CMusicManager* g_music_manager = nullptr;

}  // namespace

CMusicManager* GetMusicManager() { return g_music_manager; }

CMusicManager::CMusicManager() { g_music_manager = this; }

CMusicManager::~CMusicManager() { g_music_manager = nullptr; }

bool CMusicManager::Play(const std::string& file, float fade_seconds, bool loop) {
  if (loop && file == looping_file_) return true;
  const std::optional<std::string> music = ReadWholeFile(file);
  std::unique_ptr<MusicTrack> track =
      music ? MusicOutput::GetInstance().Open(*music, loop) : nullptr;
  if (!track) {
    DebugLog("There is no music %s", file.c_str());
    return false;
  }
  Stop(fade_seconds);
  // Only after Stop, which clears the name.
  looping_file_ = loop ? file : "";
  const bool fades = fade_seconds > 0;
  track->SetVolume(fades ? 0 : 1);
  // A fade of 2 seconds starts at volume 0 and gains 0.5 per second.
  pieces_.push_back({std::move(track), fades ? 0.0f : 1.0f, fades ? 1 / fade_seconds : 0});
  return true;
}

void CMusicManager::Stop(float fade_seconds) {
  looping_file_.clear();
  if (fade_seconds <= 0) pieces_.clear();
  // Without a fade the list is empty by now, so this never divides by zero.
  for (Piece& piece : pieces_) piece.change = -1 / fade_seconds;
}

void CMusicManager::Update(float seconds) {
  for (Piece& piece : pieces_) {
    if (piece.change == 0) continue;
    piece.volume = std::clamp(piece.volume + piece.change * seconds, 0.0f, 1.0f);
    piece.track->SetVolume(piece.volume);
    if (piece.volume == 1 && piece.change > 0) piece.change = 0;
  }
  std::erase_if(pieces_, [](const Piece& piece) { return piece.change < 0 && piece.volume == 0; });
}

}  // namespace quorli
