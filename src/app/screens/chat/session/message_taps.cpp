/*
 * Handles taps on voices, films and files, and on links within a text. Whatever it doesn't handle
 * returns false. The address of the last voice started here is kept, so that leaving the screen
 * stops that one and nothing else.
 */
#include "app/screens/chat/session/message_taps.h"

#include <utility>

#include "app/core/links.h"
#include "app/screens/chat/messages/line_limit.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "platform/audio_player.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"

namespace quorli {

MessageTaps::MessageTaps(ChatSessionUI& screen) : SessionPart(screen) {
  screen.WhenHidden([this] { Reset(); });
}

void MessageTaps::Reset() {
  const std::string played = std::exchange(played_voice_, "");
  // The player is shared, and something else may have been started since, so it is stopped only
  // while it still has this voice's address.
  if (played.empty() || AudioPlayer::GetInstance().GetFilePath() != played) return;
  AudioPlayer::GetInstance().StopPlayback();
}

// What others have sent may only name web addresses, never files of this machine.
bool MessageTaps::OnTap(const MessageHit& hit) {
  const MessageItem& item = *hit.GetPressed();
  const MessageRecord& record = item.record;
  // This stands before all the branches, so that none of them gets an address that isn't on the
  // web.
  if (item.is_locked || !IsWebAddress(record->content)) return false;
  const bool is_on_body = hit.part == MessagePart::kText || hit.part == MessagePart::kPicture;
  if (hit.part == MessagePart::kVoice) {
    PlayOrStop(item);
  } else if (is_on_body && record->type == ContentType::kVideo) {
    VideoPlayDialog::GetInstance().PlayMedia(record->content);
  } else if (is_on_body && record->type == ContentType::kFile) {
    OpenFile(*record, record.IsSharable(), record.IsSharable());
  } else {
    return false;
  }
  return true;
}

void MessageTaps::PlayOrStop(const MessageItem& voice) {
  // A second tap on a voice that plays stops it.
  if (voice.IsPlaying()) return AudioPlayer::GetInstance().StopPlayback();
  played_voice_ = voice.record->content;
  AudioPlayer::GetInstance().PlayAddress(played_voice_);
}

bool MessageTaps::OnLink(MessageItem& item, const std::string& link) {
  // The unfolding link is tested first, or a tap on it in a message of type kFile would open the
  // file. Any other link in such a message opens the file, whatever it names.
  if (link.starts_with(kMoreLink)) {
    screen_.list().Expand(item);
    return true;
  }
  const bool outside = item.record.IsSharable();
  if (item.record->type == ContentType::kFile) return OpenFile(*item.record, outside, outside);
  return IsWebAddress(link) && OpenLink(link, outside);
}

}  // namespace quorli
