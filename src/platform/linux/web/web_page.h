#pragma once

#include <webkit2/webkit2.h>

#include <cstdint>
#include <functional>
#include <limits>
#include <string>

#include "kit/base/text_table.h"
#include "platform/linux/desktop/file_chooser.h"

namespace quorli {

// To be asked before anything else here. False without an X display, or without WebKit.
bool CanShowPages();

// Forgets everything with its last reference, which the caller gets.
WebKitWebContext* MakePrivateWebContext();

// A web page as a GTK widget. It goes to web addresses only: mail links open the mail program, and
// files that it can't show are offered for saving. New windows open in its place. It gets no
// devices, no printer, and not the whole screen.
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
  // False at the beginning of its history.
  bool GoBack();
  // The host that the shown page comes from. Empty before there is one.
  const std::string& origin() const { return origin_; }
  std::string GetTitle() const;
  // It only says that a page couldn't be loaded.
  bool says_failure() const { return says_failure_; }

  // Takes what the page posts, as JSON. To be called once, before the page is loaded.
  void ListenForMessages(std::function<void(const std::string& message)> on_message);

  // Asked before every step, also for a redirect.
  std::function<bool(const std::string& address)> is_allowed;
  // The title or the origin.
  std::function<void()> on_title_changed;
  // Without it, a page that can't be loaded gives way to one that offers to try again. The first
  // page is asked for again by itself: nothing can have been sent from there.
  std::function<void()> on_load_failed;
  // The first address was a file, which is offered for saving: there is no page to show.
  std::function<void()> on_no_page;
  void OnLoadFailed(const std::string& address, TextId<0> reason);
  // Offers a file for saving: one for each press, and one for each address that the program opens.
  void OfferDownload(const std::string& address, const std::string& name);

 private:
  void OnShown();
  static void OnLoadChanged(WebKitWebView*, WebKitLoadEvent event, gpointer page);
  static gboolean OnInput(GtkWidget*, GdkEvent* event, gpointer page);
  static gboolean OnFileChooser(WebKitWebView*, WebKitFileChooserRequest* request, gpointer page);

  WebKitWebView* const view_;
  GtkWidget* const layers_;   // the view, and above it
  GtkWidget* const spinner_;  // while the first page is on its way
  std::function<void(const std::string& message)> on_message_;
  std::string origin_;
  // What is pressed before was meant for something else. WebKit keeps what is pressed before the
  // first page, and hands it to the one that comes.
  int64_t heard_from_ = std::numeric_limits<int64_t>::max();
  FileChooser chooser_;
  bool may_offer_ = false;
  bool is_first_ = true;       // nothing has come yet from where the program wanted to go
  bool has_failed_ = false;    // the next page will only say so
  bool says_failure_ = false;  // the shown one does
};

}  // namespace quorli
