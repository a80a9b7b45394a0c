#pragma once

#include <webkit2/webkit2.h>

#include <functional>
#include <limits>
#include <string>
#include <utility>

#include "kit/base/text_table.h"
#include "platform/linux/desktop/early_presses.h"
#include "platform/linux/desktop/file_chooser.h"

namespace quorli {

// To be asked before anything else here. False without an X display, or without WebKit.
bool CanShowPages();

// Forgets everything with its last reference, which the caller gets.
WebKitWebContext* MakePrivateWebContext();

// A web page as a GTK widget. It goes to web addresses only: mail links open the mail program, and
// files that it can't show are offered for saving. New windows open in its place. Nothing of it is
// drawn outside of the widget.
//
// The page may be destroyed in any of its callbacks.
class WebPage {
 public:
  // Pages of one context share their cookies. Without one, that is the program's own, which keeps
  // them in the writable folder.
  explicit WebPage(WebKitWebContext* context = nullptr);
  ~WebPage();
  WebPage(const WebPage&) = delete;
  WebPage& operator=(const WebPage&) = delete;

  // For the container that shows it.
  GtkWidget* widget() const { return layers_; }

  void Load(const std::string& address);
  // False at the beginning of its history. Asked again, it leads there whatever the page does.
  bool GoBack();
  // Where the shown page comes from: a host, or the scheme of an address without one.
  const std::string& origin() const { return origin_; }
  // What the page calls itself, which may be anything.
  std::string GetTitle() const;

  // Takes what the page posts, as JSON. To be called once, before the page is loaded.
  void ListenForMessages(std::function<void(const std::string& message)> on_message);

  // Asked before every step, also for a redirect.
  std::function<bool(const std::string& address)> is_allowed;
  // The title or the origin.
  std::function<void()> on_title_changed;
  // It has asked or told the user something again.
  std::function<void()> on_talkative;
  // Whether the user has pressed something since the last call. A page can do as much as it likes
  // by itself, but nothing outside of it more than once for each press.
  bool TakePress() { return std::exchange(is_pressed_, false); }
  // It may not any more.
  void Silence() { is_silent_ = true; }
  // Without it, a page that can't be loaded gives way to one that offers to try again.
  std::function<void()> on_load_failed;
  void OnLoadFailed(const std::string& address, TextId<0> reason);
  void OnShown();
  void OnSeen();
  // Offers a file for saving: one for each click, and one for each address that the program opens.
  void OfferDownload(const std::string& address, const std::string& name);

 private:
  // Below 1, the page is still on its way for the user.
  void SetOpacity(double opacity);
  void LookBusy(int64_t milliseconds);
  void Cover();
  void AskForPicture();
  static gboolean OnDraw(GtkWidget* view, cairo_t*, gpointer page);
  static gboolean OnInput(GtkWidget*, GdkEvent*, gpointer page);
  static gboolean OnOptions(WebKitWebView* view, WebKitOptionMenu* menu, GdkEvent*,
                            GdkRectangle* field, gpointer page);
  static gboolean OnDialog(WebKitWebView*, WebKitScriptDialog* dialog, gpointer page);
  static gboolean OnFileChooser(WebKitWebView*, WebKitFileChooserRequest* request, gpointer page);

  static constexpr int kAnywhere = std::numeric_limits<int>::max();

  WebKitWebView* const view_;
  GtkWidget* const layers_;   // the view, and above it
  GtkWidget* const spinner_;  // while the page is on its way
  // Before the shown page is seen. When it came while one was awaited, that isn't its own.
  int pictures_to_come_ = 0;
  guint brightening_ = 0;  // the timer that ends LookBusy
  std::function<void(const std::string& message)> on_message_;
  std::string origin_;
  EarlyPresses early_presses_{true};  // since the last change of the host
  FileChooser chooser_;
  // Where going back must lead next at the latest, counted from the beginning of the history.
  int latest_back_ = kAnywhere;
  bool may_offer_ = false;
  bool is_pressed_ = false;
  bool has_talked_ = false;
  bool is_silent_ = false;
};

}  // namespace quorli
