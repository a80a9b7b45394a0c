#include "app/main/application.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <random>
#include <thread>
#include <utility>

#include "app/backend/api_request.h"
#include "app/backend/outbox.h"
#include "app/backend/product_preset.h"
#include "app/backend/records/chat.h"
#include "app/backend/video_link.h"
#include "app/core/effects/main_area.h"
#include "app/core/links.h"
#include "app/core/overlays/background_ui.h"
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/core/redraw.h"
#include "app/core/screen/find_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/snapshot.h"
#include "app/main/server_address.h"
#include "app/main/social_providers.h"
#include "app/screens/account/intro_ui.h"
#include "app/screens/account/login_select_ui.h"
#include "app/screens/screen_routes.h"
#include "app/stock/stock_preset.h"
#include "kit/base/clock.h"
#include "kit/base/files/atomic_file.h"
#include "kit/base/files/file_system.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/base/random.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "kit/graphics/animated_image.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/graphics/remote_image.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/layout/layout_fit.h"
#include "kit/ui/look.h"
#include "platform/app_notification.h"
#include "platform/image_file_dialog.h"
#include "platform/internet_state.h"
#include "platform/linux/http/private_network.h"
#include "platform/main_window.h"
#include "platform/protected_text.h"
#include "platform/registry_key.h"
#include "platform/user_folders.h"
#include "platform/video_play_dialog.h"
#include "platform/web_view_dialog.h"
#include "texts/account.h"
#include "texts/common.h"

namespace quorli {
namespace {

constexpr int kWorkers = 5;

// A table that can't be read is in the log, and the program goes on without it.
void LoadPresets() {
  LoadStringPresets();
  LoadKeyStringPresets();
  LoadFileMappingPresets();
  LoadZipCodePresets();
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  LoadProductPresets();
  LoadWallpaperPresets();
  LoadStockPresets();
}

void ClearPresets() {
  StringPresets().Clear();
  KeyStringPresets().Clear();
  FileMappingPresets().Clear();
  ZipCodePresets().Clear();
  EmojiCategoryPresets().Clear();
  EmojiPresets().Clear();
  ProductPresets().Clear();
  WallpaperPresets().Clear();
  StockPresets().Clear();
}

// They are always there, from the back to the front.
void OpenBaseScreens(UIManager& manager) {
  auto& background = manager.Create<BackgroundUI>();
  background.Open(/*activate=*/false);
  background.SetVisible(true);
  manager.Create<ClipboardMenuUI>().Open(/*activate=*/false);
  manager.Create<LoadingUI>().Open(/*activate=*/false);
  manager.Create<NoticeUI>().Open(/*activate=*/false);
}

// With a full disk, every attempt to save the settings or the unsent messages would say so.
void TellOnceThatNothingIsSaved() {
  SetSaveFailureHandler([](const std::string& path) {
    static std::atomic<bool> is_told = false;
    const auto is_in = [&](const std::string& folder) {
      std::error_code error;
      return path.starts_with(folder) ||
             path.starts_with(std::filesystem::weakly_canonical(folder, error).string());
    };
    if (!is_in(GetWritablePath()) && !is_in(GetSettingsPath())) return;
    if (!is_told.exchange(true)) RunOnMainThread([] { PostNotice(Text::NothingCanBeSaved); });
  });
}

// What the settings name may also lie in the private network.
void LetOthersUseServices() {
  for (const char* name : {"api_server", "gif_server", "video_site", "video_thumbnails",
                           "facebook_profile", "google_profile"}) {
    const std::string service = RegistryKey().ReadText(name).value_or("");
    if (!service.empty()) LetOthersUse(GetServerBase(service));
  }
}

}  // namespace

void Application::Init(MainWindow& window) {
  // Read meanwhile. Not before the window is there: the thread reads the environment, which the
  // main thread still changes until then.
  font_ = std::async(std::launch::async, CreateShapeFont);
  TellOnceThatNothingIsSaved();
  SeedRandom(std::random_device()());
  SetChineseLocale(true);
  SetRegionCode("TW");
  LoadPresets();

  Connect();
  InitStore();
  InitStockCenter();
  ui_ = std::make_unique<UIManager>();
  input_ = std::make_unique<ScreenInput>(*ui_);
  InitGifs();
  InitGraphics(window);
  text_focus_ = std::make_unique<TextFocus>(ui_->desktop());
  text_focus_->on_caret_moved = [&window](const Rect& caret) {
    window.SetTextInputRect(GetRenderDevice()->ToWindow(caret));
  };
  text_focus_->use_input_method = [&window](bool use) { window.UseInputMethod(use); };
  OpenBaseScreens(*ui_);
  music_ = std::make_unique<CMusicManager>();
  shop_ = std::make_unique<IAP_ManagerImp>();
}

void Application::Connect() {
  connection_ = std::make_unique<HTTPConnectionImp>();
  LetOthersUseServices();
  const std::string server = RegistryKey().ReadText("api_server").value_or("");
  if (!server.empty()) connection_->SetRewrite(GetApiBaseUrl(), GetServerBase(server));
  std::string uploads = GetApiBaseUrl() + "upload/";
  connection_->RewriteUrl(&uploads);
  SetEmojiServer(uploads);
  connection_->SetScheduler(tasks_);
  tasks_.Start(kWorkers);
  AppNotification::GetInstance().SetConnection(*connection_);
  ImageFileDialog::GetInstance().SetWorkers(tasks_);
  FBFriendFetcher::SetUp(*connection_, GetSocialProviders(*connection_));
}

void Application::InitStore() {
  const RegistryKey settings;
  const AppNotification& computer = AppNotification::GetInstance();
  news_ = std::make_unique<DesktopNews>();
  store_ = std::make_unique<GameCenter>(GameCenter::Host{
      .connection = *connection_,
      .chat_server = GetChatServer(settings.ReadText("chat_server").value_or(""),
                                   settings.ReadText("api_server").value_or("")),
      .ca_file = settings.ReadText("ca_file").value_or(""),
      .device_id = computer.GetDeviceId(),
      .device_model = computer.GetPlatformName(),
      .system_version = computer.GetSystemVersion(),
      .stock_chart_url = settings.ReadText("stock_chart_url").value_or(""),
      .protect = ProtectText,
      .unprotect = UnprotectText,
      .remind = [this](const std::vector<Reminder>& reminders) { news_->SetReminders(reminders); },
  });
  store_->LoadState(GetWritablePath() + "/gamecenter.xml");
  WebViewDialog::GetInstance().SetNavigationFilter(AppFilterWebNavigation);
  VideoPlayDialog::GetInstance().SetPageResolver(GetVideoPage);
}

void Application::InitGifs() {
  const RegistryKey settings;
  std::string server = settings.ReadText("gif_server").value_or("");
  if (server.empty()) server = settings.ReadText("api_server").value_or("");
  if (server.empty()) server = GetApiBaseUrl();
  gifs_ = std::make_unique<TenorGIF_Center>(*connection_, GetServerRoot(server),
                                            settings.ReadText("gif_key").value_or(""));
  gifs_->LoadCache(GetWritablePath() + "/gifcenter.xml");
}

void Application::InitStockCenter() {
  const auto read = [](const char* name) { return RegistryKey().ReadText(name).value_or(""); };
  stocks_ = std::make_unique<PLIX_Center>(PLIX_Center::Host{
      .connection = *connection_,
      .server = read("stock_server"),
      .feed = read("quote_feed"),
      .app_id = read("stock_app_id"),
      .app_secret = read("stock_app_secret"),
      .ca_file = read("ca_file"),
      .is_reachable = [] { return InternetState::GetInstance().IsReachable(); },
  });
}

void Application::InitGraphics(MainWindow& window) {
  SetRenderDevice(CreateRenderDeviceGLES2());
  GetRenderDevice()->CreateResources();
  GetRenderDevice()->SetShapeFont(font_.get());
  InitImageDownloader({
      .connection = connection_.get(),
      .folder = GetWritablePath() + "/download",
      .memory_folder = GetMemoryPath(),
      .on_downloaded = [this] { ui_->PostEvent(UIEventId::kImageDownloaded); },
  });
  const Rect client = window.GetClientRect();
  const Size size{client.width(), client.height()};
  design_scale_ = GetDesignScale(size);
  SetDesignScale(design_scale_);
  ScaleEmojiSizes(design_scale_, design_scale_);
  Resize(size);
}

void Application::Start(const StartOptions& options) {
  MainFrameUI::SetRoutes(MakeScreenRoutes());
  store_->hosted = options.hosted;
  const bool was_here_before = !store_->GetUid().empty() && store_->read_nimbra_eula;
  if (!options.uid.empty() && !options.token.empty()) {
    auto& screen = ui_->Create<LoginSelectUI>();
    screen.Open(/*activate=*/false);
    screen.SetSigningIn(true);
    store_->signIn(options.auth_type, options.uid, options.token);
    screen.SetActive(true);
  } else if (was_here_before) {
    OpenSignIn(/*show_register=*/false);
  } else {
    // Its answer says whether the server knows the names of changes. The next call may register.
    store_->appBuild();
    ui_->Create<IntroUI>().Open();
  }
  auto* const first_screen = dynamic_cast<HandlerUI*>(ui_->active());
  if (first_screen && RegistryKey().ReadText("api_server").value_or("").empty()) {
    first_screen->Tell(Text::ServerMissing);
  }
  AppRequestRedraw();
}

void Application::SetPushNotifToken(std::string token) {
  store_->push_notif_token = std::move(token);
  store_->setPushNotifToken(/*clear=*/store_->push_notif_token.empty());
}

// Whoever uses something goes before it does.
void Application::Shutdown() {
  if (paused_) store_->SaveState();  // since the window was minimised
  Pause();
  // What the user has read just now is told the server.
  WaitWhile([this] { return store_->IsSendingReadMarks(); });
  stocks_->DisconnectAll();
  connection_->CancelAll();
  tasks_.Stop();
  DropMainThreadWork();
  shop_.reset();
  music_.reset();
  ui_.reset();
  ShutdownImageDownloader();
  FlushAnimatedImageCache();
  gifs_.reset();
  stocks_.reset();
  store_.reset();
  news_.reset();
  connection_.reset();
  ShutdownEffects();
  ClearPresets();
  BitmapCache::Get().Purge();
  SetRenderDevice(nullptr);
  ResetFileSystem();
}

// Whoever closes the window doesn't wait long.
void Application::WaitWhile(const std::function<bool()>& is_under_way) {
  constexpr int64_t kPatience = 1000;
  const int64_t start = ClockMilliseconds();
  while (is_under_way() && ClockMilliseconds() - start < kPatience) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    DrainMainThreadWork();
  }
}

bool Application::Tick() {
  DrainMainThreadWork();
  const float real_seconds = TakeFrameSeconds();
  const float seconds = paused_ ? 0 : real_seconds;
  ui_->Update(seconds);
  text_focus_->Update();
  if (ui_->TakeHandled()) AppRequestRedraw();
  store_->Update(real_seconds);  // also while the window is minimised, for the news
  news_->Update(real_seconds);
  if (MainFrameUI::Get()) stocks_->Login();
  stocks_->Tick(seconds);
  music_->Update(seconds);
  OpenWhatIsWanted();
  if (paused_ || !TakeRedraw() || !Draw()) return false;
  if (!std::exchange(has_drawn_, true)) {
    // The first picture doesn't wait for what only later ones need.
    RunOnMainThread([] { StartTextureWorker(GetMainWindow()->CreateSharedContext()); });
  }
  return true;
}

float Application::TakeFrameSeconds() {
  const double now = ClockSeconds();
  const double last = std::exchange(last_frame_, now);
  return last == 0 ? 0 : static_cast<float>(now - last);
}

bool Application::Draw() {
  RenderDevice& device = *GetRenderDevice();
  BitmapCache::Get().BeginFrame();
  device.Clear(PackColor(look::kPage));
  device.Begin2D();
  ui_->DrawDesktop();
  input_->DrawFocus();
  const bool is_drawn = device.End2D();
  SaveSnapshot();
  return is_drawn;
}

void Application::OnShown(double processor_seconds) { RestAfterFrame(processor_seconds); }

bool Application::IsIdle() const { return IsWindowAtRest(); }

void Application::Pause() {
  if (paused_) return;
  paused_ = true;
  store_->OnPause();
  store_->SaveState();
  gifs_->SaveCache();
  PauseEffects();
  BitmapCache::Get().ReleaseTextures();
  GetRenderDevice()->ReleaseResources();
}

void Application::Resume() {
  if (!paused_) return;
  paused_ = false;
  GetRenderDevice()->CreateResources();
  ResumeEffects();
  store_->OnResume();
  stocks_->OnResume();
  AppRequestRedraw();
}

// Screens are laid out at one scale from the start to the end, and all together are shown larger or
// smaller.
void Application::Resize(Size size) {
  RenderDevice& device = *GetRenderDevice();
  device.SetScreenSize(size.width, size.height);
  device.SetZoom(GetDesignScale(size) / design_scale_);
  ui_->Resize(device.GetViewport().width(), device.GetViewport().height());
  AppRequestRedraw();
}

Point Application::FromWindow(Point position) {
  const float zoom = GetRenderDevice()->GetZoom();
  return {static_cast<int>(static_cast<float>(position.x) / zoom),
          static_cast<int>(static_cast<float>(position.y) / zoom)};
}

void Application::Invalidate() {
  GetRenderDevice()->Invalidate();
  AppRequestRedraw();
}

void Application::PostKeyDown(KeyCode key, bool again) {
  AppRequestRedraw();
  input_->KeyDown(key, again);
}

void Application::PostKeyUp(KeyCode key) {
  AppRequestMotion();
  input_->KeyUp(key);
}

void Application::PostText(std::string text) {
  AppRequestRedraw();
  input_->Text(text);
}

void Application::PointerDown(int pointer, Point position, int clicks) {
  AppRequestRedraw();
  input_->PointerDown(pointer, FromWindow(position), clicks);
}

void Application::PointerMove(int pointer, Point position) {
  AppRequestRedraw();
  input_->PointerMove(pointer, FromWindow(position));
}

void Application::PointerUp(int pointer, Point position) {
  AppRequestRedraw();
  input_->PointerUp(pointer, FromWindow(position));
}

void Application::PointerHover(Point position) {
  AppRequestMotion();
  input_->Hover(FromWindow(position));
}

void Application::DoubleClick(Point position) {
  AppRequestRedraw();
  input_->DoubleClick(FromWindow(position));
}

void Application::TripleClick(Point position) {
  AppRequestRedraw();
  input_->TripleClick(FromWindow(position));
}

void Application::LongPress() {
  AppRequestRedraw();
  input_->LongPress();
}

void Application::MouseWheel(Point position, int delta) {
  AppRequestRedraw();
  input_->MouseWheel(FromWindow(position), delta);
}

bool Application::MayClose() {
  AppRequestRedraw();
  CustomUI* const form = FindUnsavedForm(*ui_);
  if (form) return form->Discard([] { GetMainWindow()->Close(); }), false;
  MainFrameUI* const frame = MainFrameUI::Get();
  if (!frame || leaves_unsent_) return true;
  const Outbox& outbox = store_->outbox();
  const bool is_uploading = std::ranges::any_of(outbox.messages(), &OutgoingMessage::IsUploading);
  // On an ordinary line, a text is there before anybody could answer a question.
  if (!is_uploading) WaitWhile([&] { return outbox.IsSending(); });
  const bool is_awaited = store_->IsAnswerAwaited();
  if (!is_awaited && !outbox.IsSending()) return true;
  const int32_t question = is_awaited     ? Text::AskCloseWhileAwaited
                           : is_uploading ? Text::AskCloseWhileUploading
                                          : Text::AskCloseWhileSending;
  frame->ConfirmLoss(question, [this] {
    leaves_unsent_ = true;
    GetMainWindow()->Close();
  });
  return false;
}

bool Application::SendCommand(UIEventId id, int64_t value, std::any data) {
  AppRequestRedraw();
  return input_->SendCommand(id, value, std::move(data));
}

// --- Coming from outside ---

void Application::OpenSession(std::string id) {
  wanted_session_ = std::move(id);
  AppRequestRedraw();
}

void Application::OpenDeepLink(std::string link) {
  WebViewDialog::GetInstance().Close();
  wanted_link_ = std::move(link);
  link_offered_to_ = {};
  AppRequestRedraw();
}

void Application::OpenWhatIsWanted() {
  if (!MainFrameUI::Get()) return;
  // A link that no screen takes is kept, and offered again to the next main frame.
  if (!wanted_link_.empty() && link_offered_to_.get() != MainFrameUI::Get()) {
    link_offered_to_ = MainFrameUI::Get();
    if (ui_->SendEvent({.id = UIEventId::kDeepLinkOpened, .data = wanted_link_}))
      wanted_link_.clear();
  }
  if (wanted_session_.empty()) return;
  const RefPtr<ChatSession> session = store_->chat_sessions.FindById(wanted_session_);
  if (!session) return;  // the list may still be on its way
  wanted_session_.clear();
  OpenChatRoom(session);
}

}  // namespace quorli
