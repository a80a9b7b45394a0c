/*
 * Decides what a tap does from the entry's state first and from what was hit second. OnTap sends
 * it on to the picture viewer, a player, a link, or an offer to buy or send again, all shown
 * through the one screen. played_voice_ ties the shared audio player to this list, so that hiding
 * the screen stops only a sound started here.
 */
#include "app/screens/kept/kept_taps.h"

#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/core/links.h"
#include "app/core/refusal_text.h"
#include "app/core/send_again.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "platform/audio_player.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"
#include "texts/chat.h"
#include "texts/kept.h"

namespace quorli {
namespace {

enum class BuyRefusal { kTooFewCoins = 5 };

}  // namespace

KeptTaps::KeptTaps(CustomUI& screen) : screen_(screen) {
  screen.WhenHidden([this] {
    // The address is forgotten in any case, but playback stops only if the player still has that
    // file; a sound begun elsewhere plays on.
    const std::string played = std::exchange(played_voice_, "");
    if (played.empty() || AudioPlayer::GetInstance().GetFilePath() != played) return;
    AudioPlayer::GetInstance().StopPlayback();
  });
}

void KeptTaps::OnTap(const KeptCell& cell, const KeptHit& hit,
                     const std::vector<const KeptEntry*>& shown) {
  const KeptEntry& entry = cell.entry();
  // The order matters: an unsent entry answers only once it has failed, and a locked one gives its
  // reason or price before a tile or link could open.
  if (const RefPtr<OutgoingMessage> unsent = cell.GetUnsent()) {
    if (unsent->HasFailed()) OfferSendingAgain(unsent);
  } else if (entry.is_locked) {
    entry.price > 0 ? OfferUnlocking(entry) : screen_.ShowNotice(entry.GetLockReason());
  } else if (hit.tile) {
    Open(*hit.tile, shown);
  } else if (!hit.link.empty()) {
    // A file's text is its name, so a link there opens the file itself.
    if (entry.type() != ContentType::kFile) return FollowLink(entry, hit.link);
    OpenFile(*entry.record, entry.opens_outside, !entry.is_read_only);
  }
}

// What others have sent may only name web addresses, never files of this machine. Pictures that
// lead elsewhere, such as those of previews, don't say so here.
void KeptTaps::Open(const KeptEntry& entry, const std::vector<const KeptEntry*>& shown) {
  if (entry.type() == ContentType::kPicture) return ViewPictures(entry, shown);
  const std::string& address = entry.record->content;
  if (!IsWebAddress(address)) return;
  if (entry.type() == ContentType::kVideo) {
    VideoPlayDialog::GetInstance().PlayMedia(address);
  } else if (entry.type() == ContentType::kFile) {
    OpenFile(*entry.record, entry.opens_outside, !entry.is_read_only);
  } else if (entry.type() != ContentType::kVoice) {
    return;
  } else if (IsPlaying(entry)) {
    // A second tap on a playing voice stops it.
    AudioPlayer::GetInstance().StopPlayback();
  } else {
    played_voice_ = address;
    AudioPlayer::GetInstance().PlayAddress(address);
  }
}

void KeptTaps::FollowLink(const KeptEntry& entry, const std::string& link) {
  // The first opener to accept the link ends the search; a link that none takes and that is no web
  // address does nothing.
  if (stocks_.OpenLink(link) || open_class_link_(link)) return;
  if (IsWebAddress(link)) OpenLink(link, entry.opens_outside);
}

void KeptTaps::ViewPictures(const KeptEntry& first, const std::vector<const KeptEntry*>& shown) {
  std::vector<MediaPaths> pages;
  int start = 0;
  for (const KeptEntry* entry : shown) {
    const std::optional<MediaPaths> page = GetMediaPaths(*entry->record);
    if (!page || entry->is_locked || entry->outgoing) continue;
    // The start counts viewable pages, not entries: with a locked picture, A and B shown, a tap on
    // B starts at 1. Entries are compared by address, so `first` must be one of those in `shown`,
    // or the viewer starts at 0.
    if (entry == &first) start = static_cast<int>(pages.size());
    pages.push_back(*page);
  }
  if (pages.empty()) return;
  viewer_->SetImages(std::move(pages), start);
  viewer_->SetTool(PhotoTool::kView);
  screen_.ShowDialog(*viewer_);
}

void KeptTaps::OpenChannel(const RefPtr<Channel>& channel) {
  channel_page_->SetChannel(channel);
  screen_.SlideOutTo(*channel_page_);
}

void KeptTaps::OfferUnlocking(const KeptEntry& entry) {
  screen_.ConfirmLoss(
      GetText(Text::AskUnlock, entry.price), [this, price = entry.price, id = entry.record->id] {
        screen_.Await(buyNimbraMedia(*GetGameCenter(), price, id), [=, this](const Reply& reply) {
          if (reply.ok()) return on_unlocked(id);
          if (reply.Is(BuyRefusal::kTooFewCoins)) return screen_.Tell(Text::TooFewCoinsToUnlock);
          screen_.Tell(ExplainFailure(reply, Text::NotBought));
        });
      });
}

void KeptTaps::OfferSendingAgain(const RefPtr<OutgoingMessage>& message) {
  screen_.ShowMenu(
      {{Text::SendMaterialAgain, [message] { SendAgain(*message); }},
       {Text::DropMaterial, [message] { GetGameCenter()->outbox().Cancel(*message); }}},
      Text::NotSent);
}

}  // namespace quorli
