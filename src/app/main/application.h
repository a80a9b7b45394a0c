#pragma once

#include <future>
#include <memory>

#include "app/backend/game_center.h"
#include "app/backend/iap_manager.h"
#include "app/backend/tenor_gif_center.h"
#include "app/core/input/screen_input.h"
#include "app/core/input/text_focus.h"
#include "app/core/music_manager.h"
#include "app/main/desktop_news.h"
#include "app/stock/stock_center.h"
#include "kit/base/tasks/async_task.h"
#include "kit/graphics/text/shape_font.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/linux/http/http_connection_imp.h"
#include "platform/window_client.h"

namespace quorli {

// What a program that hosts this one hands over. The desktop starts with none of it.
struct StartOptions {
  AuthType auth_type = AuthType::kMember;
  std::string uid;  // with a token, this user is signed in without being asked
  std::string token;
  bool hosted = false;
};

// The program: makes everything in order, runs it frame by frame, and takes it down again.
class Application final : public WindowClient {
 public:
  void Init(MainWindow& window) override;
  void Start() override { Start(StartOptions()); }
  void Start(const StartOptions& options);
  bool MayClose() override;
  void Shutdown() override;

  bool Tick() override;
  void OnShown(double processor_seconds) override;
  bool IsIdle() const override;
  void Pause() override;
  void Resume() override;
  void Resize(Size size) override;
  void Invalidate() override;

  // Keys and text reach the focused control at the start of the next frame.
  void PostKeyDown(KeyCode key, bool again) override;
  void PostKeyUp(KeyCode key) override;
  void PostText(std::string text) override;

  void PointerDown(int pointer, Point position, int clicks) override;
  void PointerMove(int pointer, Point position) override;
  void PointerUp(int pointer, Point position) override;
  void PointerHover(Point position) override;
  void DoubleClick(Point position) override;
  void TripleClick(Point position) override;
  void LongPress() override;
  void MouseWheel(Point position, int delta) override;

  bool SendCommand(UIEventId id, int64_t value, std::any data) override;
  void OpenSession(std::string id) override;
  // Shows what a link names: "join/..." a channel, "text/..." and "image/..." something for a chat.
  // It waits until somebody is signed in.
  void OpenDeepLink(std::string link);
  // Where the server sends notifications; an empty token ends them. The desktop has none.
  void SetPushNotifToken(std::string token);

 private:
  void Connect();
  void InitStore();
  void InitGifs();
  void InitStockCenter();
  void InitGraphics(MainWindow& window);
  void OpenWhatIsWanted();
  void WaitWhile(const std::function<bool()>& is_under_way);
  float TakeFrameSeconds();
  // Where that point of the window is in the screens.
  static Point FromWindow(Point position);
  bool Draw();

  std::unique_ptr<HTTPConnectionImp> connection_;
  TaskScheduler tasks_;
  std::future<std::unique_ptr<ShapeFont>> font_;
  std::unique_ptr<DesktopNews> news_;
  std::unique_ptr<GameCenter> store_;
  std::unique_ptr<TenorGIF_Center> gifs_;
  std::unique_ptr<PLIX_Center> stocks_;
  std::unique_ptr<UIManager> ui_;
  std::unique_ptr<ScreenInput> input_;
  std::unique_ptr<TextFocus> text_focus_;
  std::unique_ptr<CMusicManager> music_;
  std::unique_ptr<IAP_Manager> shop_;
  std::string wanted_session_;  // to be opened as soon as there is a way
  std::string wanted_link_;
  UIRef link_offered_to_;
  float design_scale_ = 1;
  bool leaves_unsent_ = false;  // as the user has said
  bool paused_ = false;
  bool has_drawn_ = false;
  double last_frame_ = 0;  // by ClockSeconds; 0 before the first frame
};

}  // namespace quorli
