#include "platform/linux/services.h"

#include <stdlib.h>

#include "platform/linux/absent_services.h"
#include "platform/linux/desktop/app_notification_imp.h"
#include "platform/linux/desktop/clipboard_imp.h"
#include "platform/linux/desktop/image_file_dialog_imp.h"
#include "platform/linux/http/trusted_certificates.h"
#include "platform/linux/janus_rtc_imp.h"
#include "platform/linux/media/audio_player_imp.h"
#include "platform/linux/media/audio_recorder_imp.h"
#include "platform/linux/media/music_output_imp.h"
#include "platform/linux/media/video_play_dialog_imp.h"
#include "platform/linux/web/fb_friend_fetcher_imp.h"
#include "platform/linux/web/web_view_dialog_imp.h"
#include "platform/media_folder.h"
#include "platform/registry_key.h"
#include "platform/user_folders.h"

namespace quorli {

void InstallPlatformServices() {
  // Before other threads read variables: web pages play live streams only with the first. Without
  // the second, a film would wait forever for the rest of an HTTP/2 line that has been cut.
  setenv("WEBKIT_GST_ENABLE_HLS_SUPPORT", "1", /*overwrite=*/true);
  setenv("SOUP_FORCE_HTTP1", "1", /*overwrite=*/true);
  // Without it, WebKit would put sockets into the user's home, whose path may be too long for them.
  setenv("XDG_RUNTIME_DIR", GetMemoryPath().c_str(), /*overwrite=*/false);
  // GTK's windows lie over the main one, which is one of X11.
  unsetenv("GDK_BACKEND");
  if (const auto certificates = RegistryKey().ReadText("ca_file")) TrustCertificates(*certificates);
  ClearMediaFolder();
  SetClipboard(std::make_unique<ClipboardImp>());
  CallOnRemoveServices([] { SetClipboard(nullptr); });
  AppNotification::Install(std::make_unique<AppNotificationImp>());
  ImageFileDialog::Install(std::make_unique<ImageFileDialogImp>());
  WebViewDialog::Install(std::make_unique<WebViewDialogImp>());
  FBFriendFetcher::Install([](HTTPConnection& connection, SocialProvider provider) {
    return std::make_unique<FBFriendFetcherImp>(connection, std::move(provider));
  });
  AudioPlayer::Install(std::make_unique<AudioPlayerImp>());
  AudioRecorder::Install(std::make_unique<AudioRecorderImp>());
  MusicOutput::Install(std::make_unique<MusicOutputImp>());
  VideoPlayDialog::Install(std::make_unique<VideoPlayDialogImp>());
  JanusRTC::Install(std::make_unique<JanusRTCImp>());
  InternetState::Install(std::make_unique<InternetStateImp>());
  SoftKeyboard::Install(std::make_unique<SoftKeyboardImp>());
  CameraDialog::Install(std::make_unique<CameraDialogImp>());
  LiveStreamingDialog::Install(std::make_unique<LiveStreamingDialogImp>());
}

}  // namespace quorli
