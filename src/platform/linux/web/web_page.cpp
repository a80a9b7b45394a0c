/*
 * Wraps a WebKit view in a GTK overlay and answers its signals for the program. A navigation goes
 * through OnDecidePolicy and MayOpen; once it is committed, OnLoadChanged and OnShown update the
 * origin and report the title, while failures and ended processes lead to OnLoadFailed, which
 * calls the owner or shows a page of its own. Downloads are cancelled in WebKit and handed to the
 * WebPage, which the view knows by kPageKey. Views share one kept context unless they are given
 * another. CanShowPages has to be true before a page is made.
 */
#include "platform/linux/web/web_page.h"

#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "platform/app_notification.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/desktop/gtk_look.h"
#include "platform/linux/desktop/system_opener.h"
#include "platform/linux/web/webkit_library.h"
#include "platform/user_folders.h"
#include "platform/web_address.h"
#include "texts/web_pages.h"

namespace quorli {
namespace {

// WebKit answers null where it has no address or title yet, and a std::string can't be made from
// that.
std::string ToText(const char* text) { return text ? text : ""; }

bool HasScheme(const std::string& address, std::initializer_list<const char*> schemes) {
  char* const scheme = g_uri_parse_scheme(address.c_str());
  bool found = false;
  for (const char* one : schemes) found |= scheme && g_ascii_strcasecmp(scheme, one) == 0;
  g_free(scheme);
  return found;
}

std::string ToCss(const Color& color) {
  const auto percent = [](float part) { return std::to_string(std::lround(part * 100)) + "% "; };
  return "rgb(" + percent(color.r) + percent(color.g) + percent(color.b) + ")";
}

constexpr char kPageKey[] = "quorli-page";  // by which a view knows its page

// By then the download's name is known, which a link may have given it.
gboolean OnDownloadNamed(WebKitDownload* download, const char* name, gpointer) {
  const std::string address =
      ToText(webkit_uri_request_get_uri(webkit_download_get_request(download)));
  WebKitWebView* const view = webkit_download_get_web_view(download);
  // WebKit's own download ends here, after its address has been copied. The page gives address and
  // name to AppNotification instead.
  webkit_download_cancel(download);
  // There is no view when it was closed meanwhile, and the destructor of WebPage clears the key,
  // so a download that outlives its page reaches nobody.
  void* const page = view ? g_object_get_data(G_OBJECT(view), kPageKey) : nullptr;
  if (page) static_cast<WebPage*>(page)->OfferDownload(address, ToText(name));
  return TRUE;
}

void OnDownloadStarted(WebKitWebContext*, WebKitDownload* download, gpointer) {
  g_signal_connect(download, "decide-destination", G_CALLBACK(OnDownloadNamed), nullptr);
}

// Whether bubblewrap may make a sandbox. In a container it mostly may not, nor where the kernel
// leaves namespaces to administrators. WebKit would end the program there.
bool CanSandbox() {
  // A trial run of "true" with its own process numbers and the whole disk read-only. If bwrap is
  // missing, the spawn fails; if it may not do this, its exit status isn't zero. Either way the
  // answer is false.
  std::string words[] = {"bwrap", "--unshare-pid", "--ro-bind", "/", "/", "true"};
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  constexpr auto kFlags = GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDERR_TO_DEV_NULL);
  int status = 0;
  return g_spawn_sync(nullptr, arguments.data(), nullptr, kFlags, nullptr, nullptr, nullptr,
                      nullptr, &status, nullptr) &&
         g_spawn_check_wait_status(status, nullptr);
}

// Pages must not fill the user's folders by themselves, nor reach what else the user has.
WebKitWebContext* MakeContext(WebKitWebsiteDataManager* data) {
  static const bool can_sandbox = CanSandbox();
  auto* const context = webkit_web_context_new_with_website_data_manager(data);
  // The context holds its own reference, so this gives up the one that the caller passed in.
  g_object_unref(data);
  webkit_web_context_set_sandbox_enabled(context, can_sandbox);
  g_signal_connect(context, "download-started", G_CALLBACK(OnDownloadStarted), nullptr);
  return context;
}

WebKitWebContext* MakeKeptContext() {
  const std::string folder = GetWritablePath() + "/web";
  WebKitWebContext* const context = MakeContext(webkit_website_data_manager_new(
      "base-data-directory", folder.c_str(), "base-cache-directory", folder.c_str(), nullptr));
  // The file name must keep its beginning: EndPagesWithManyCookies counts and deletes what starts
  // with "cookies." in this folder.
  webkit_cookie_manager_set_persistent_storage(webkit_web_context_get_cookie_manager(context),
                                               (folder + "/cookies.sqlite").c_str(),
                                               WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
  return context;
}

WebKitWebContext* GetKeptContext() {
  static WebKitWebContext* const context = MakeKeptContext();
  return context;
}

// Whether the page may go there itself.
bool MayOpen(WebPage& page, WebKitNavigationAction* action) {
  const std::string address =
      ToText(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
  if (IsWebAddress(address)) {
    const auto is_allowed = page.is_allowed;
    return !is_allowed || is_allowed(address);
  }
  if (HasScheme(address, {"about", "data", "blob"})) return true;
  // A page can't open the mail program by itself: that takes a click or key. The answer is false
  // all the same, as the view has nothing to load.
  if (HasScheme(address, {"mailto"}) && webkit_navigation_action_is_user_gesture(action)) {
    OpenMailLink(address);
  } else {
    DebugLog("A page may not open %s", AddressForLog(address).c_str());
  }
  return false;
}

bool CanShow(WebKitResponsePolicyDecision* response) {
  return !webkit_response_policy_decision_is_main_frame_main_resource(response) ||
         webkit_response_policy_decision_is_mime_type_supported(response);
}

// FALSE leaves a decision to WebKit, TRUE says that it has been made here. A request for a new
// window goes the first way and arrives in OnNewWindow.
gboolean OnDecidePolicy(WebKitWebView*, WebKitPolicyDecision* decision,
                        WebKitPolicyDecisionType type, gpointer page) {
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION) {
    WebKitNavigationAction* const action = webkit_navigation_policy_decision_get_navigation_action(
        WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    if (MayOpen(*static_cast<WebPage*>(page), action)) return FALSE;
    webkit_policy_decision_ignore(decision);
    return TRUE;
  }
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
    if (CanShow(WEBKIT_RESPONSE_POLICY_DECISION(decision))) return FALSE;
    webkit_policy_decision_download(decision);
    return TRUE;
  }
  return FALSE;
}

GtkWidget* OnNewWindow(WebKitWebView* view, WebKitNavigationAction* action, gpointer) {
  WebKitURIRequest* const request = webkit_navigation_action_get_request(action);
  if (IsWebAddress(ToText(webkit_uri_request_get_uri(request)))) {
    // The link opens in the same view, where the load passes through OnDecidePolicy like others.
    // The null below tells WebKit that there is no new window.
    webkit_web_view_load_request(view, request);
  }
  return nullptr;
}

void OnTitle(WebKitWebView*, GParamSpec*, gpointer page) {
  const auto on_title_changed = static_cast<WebPage*>(page)->on_title_changed;
  if (on_title_changed) on_title_changed();
}

gboolean OnFailure(WebKitWebView*, WebKitLoadEvent, const char* address, GError* error,
                   gpointer page) {
  // None of these three is a failure to the user: the first follows from OnDecidePolicy's own
  // refusals and downloads, the second from a load that was stopped or replaced by another.
  const bool is_refused = g_error_matches(
      error, WEBKIT_POLICY_ERROR, WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE);
  const bool is_replaced =
      g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
  // WebKit then loads it once more, into a page that plays it.
  const bool is_film =
      g_error_matches(error, WEBKIT_PLUGIN_ERROR, WEBKIT_PLUGIN_ERROR_WILL_HANDLE_LOAD);
  if (is_refused || is_replaced || is_film) return TRUE;
  DebugLog("%s can't be loaded: %s", AddressForLog(address).c_str(), error->message);
  static_cast<WebPage*>(page)->OnLoadFailed(address, Text::PageUnreachable);
  return TRUE;
}

// WebKit loads pages in a process of its own, which knows only the system's certificates.
gboolean OnUntrusted(WebKitWebView* view, const char* address, GTlsCertificate* certificate,
                     GTlsCertificateFlags, gpointer) {
  constexpr uint16_t kHttpsPort = 443;
  GSocketConnectable* const server = g_network_address_parse_uri(address, kHttpsPort, nullptr);
  // After FALSE, WebKit goes on to "load-failed", and so OnFailure deals with the error.
  if (!server) return FALSE;
  GTlsDatabase* const trusted = g_tls_backend_get_default_database(g_tls_backend_get_default());
  // The chain is checked anew against this process's database, and against the server's name too.
  // The result is a set of error flags, so 0 means trusted.
  const bool is_trusted = g_tls_database_verify_chain(
                              trusted, certificate, G_TLS_DATABASE_PURPOSE_AUTHENTICATE_SERVER,
                              server, nullptr, G_TLS_DATABASE_VERIFY_NONE, nullptr, nullptr) == 0;
  // The exception holds for this certificate and host in this context. It must be there before the
  // address is loaded again, or the load would end here once more.
  if (is_trusted) {
    webkit_web_context_allow_tls_certificate_for_host(
        webkit_web_view_get_context(view), certificate,
        g_network_address_get_hostname(G_NETWORK_ADDRESS(server)));
    webkit_web_view_load_uri(view, address);
  }
  g_object_unref(trusted);
  g_object_unref(server);
  return is_trusted;
}

// The watchers in web_costs.cpp end processes with SIGKILL, which arrives here as well. The link
// on the failure page lets the user start anew.
void OnProcessEnded(WebKitWebView* view, WebKitWebProcessTerminationReason reason, gpointer page) {
  DebugLog("The process of a web page has ended (%d)", reason);
  static_cast<WebPage*>(page)->OnLoadFailed(ToText(webkit_web_view_get_uri(view)), Text::PageEnded);
}

// WebKit would open the system's dialog, which stops the program until it is closed, as often as a
// page asks for it.
gboolean OnPrint(WebKitWebView*, WebKitPrintOperation*, gpointer) { return TRUE; }

// What a page wants to fill the screen with fills the page only.
gboolean OnFullScreen(WebKitWebView*, gpointer) { return TRUE; }

// WebKit's viewer for PDF files has buttons for saving, printing and drawing. None of them does
// anything here.
void HideIdleButtons(WebKitUserContentManager* content) {
  constexpr const char* kViewer[] = {"webkit-pdfjs-viewer://pdfjs/*", nullptr};
  WebKitUserStyleSheet* const style = webkit_user_style_sheet_new(
      "#download, #print, #editorModeButtons, #secondaryOpenFile, #secondaryPrint,"
      "#secondaryDownload, #viewBookmark, #viewBookmarkSeparator { display: none !important; }",
      WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_STYLE_LEVEL_USER, kViewer, nullptr);
  webkit_user_content_manager_add_style_sheet(content, style);
  webkit_user_style_sheet_unref(style);
}

void OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* result, gpointer on_message) {
  JSCValue* const value = webkit_javascript_result_get_js_value(result);
  // Some pages post objects, others write the JSON themselves.
  char* const text =
      jsc_value_is_string(value) ? jsc_value_to_string(value) : jsc_value_to_json(value, 0);
  const std::string message = ToText(text);
  g_free(text);
  // The handler may close the window and with it the page that owns the function, as EndSignIn of
  // the friend fetcher does, so a copy is called.
  const auto handler = *static_cast<std::function<void(const std::string&)>*>(on_message);
  handler(message);
}

}  // namespace

bool CanShowPages() { return GtkHost::Init() && LoadWebKit(); }

// Each call makes a new context, whose cookies end with it. The caller owns the reference and
// gives it up with g_object_unref.
WebKitWebContext* MakePrivateWebContext() {
  return MakeContext(webkit_website_data_manager_new_ephemeral());
}

// The view and the overlay are held by references of our own, so they stay valid after
// gtk_widget_destroy in the destructor. The spinner belongs to the overlay alone.
WebPage::WebPage(WebKitWebContext* context)
    : view_(WEBKIT_WEB_VIEW(g_object_ref_sink(
          webkit_web_view_new_with_context(context ? context : GetKeptContext())))),
      layers_(GTK_WIDGET(g_object_ref_sink(gtk_overlay_new()))),
      spinner_(gtk_spinner_new()) {
  gtk_container_add(GTK_CONTAINER(layers_), GTK_WIDGET(view_));
  gtk_overlay_add_overlay(GTK_OVERLAY(layers_), spinner_);
  gtk_overlay_set_overlay_pass_through(GTK_OVERLAY(layers_), spinner_, TRUE);
  gtk_widget_set_halign(spinner_, GTK_ALIGN_CENTER);
  gtk_widget_set_valign(spinner_, GTK_ALIGN_START);  // above a question for a password
  gtk_widget_set_size_request(spinner_, GtkLength(look::kHit), GtkLength(look::kHit));
  gtk_spinner_start(GTK_SPINNER(spinner_));
  gtk_widget_show_all(layers_);
  // WebKit ends the program when a page is closed that goes on asking for a microphone.
  g_object_set(webkit_web_view_get_settings(view_), "enable-media-stream", FALSE, nullptr);
  HideIdleButtons(webkit_web_view_get_user_content_manager(view_));
  g_signal_connect(view_, "decide-policy", G_CALLBACK(OnDecidePolicy), this);
  g_signal_connect(view_, "create", G_CALLBACK(OnNewWindow), nullptr);
  g_signal_connect(view_, "notify::title", G_CALLBACK(OnTitle), this);
  g_signal_connect(view_, "load-changed", G_CALLBACK(OnLoadChanged), this);
  g_signal_connect(view_, "button-press-event", G_CALLBACK(OnInput), this);
  g_signal_connect(view_, "key-press-event", G_CALLBACK(OnInput), this);
  g_object_set_data(G_OBJECT(view_), kPageKey, this);
  g_signal_connect(view_, "print", G_CALLBACK(OnPrint), nullptr);
  g_signal_connect(view_, "enter-fullscreen", G_CALLBACK(OnFullScreen), nullptr);
  g_signal_connect(view_, "run-file-chooser", G_CALLBACK(OnFileChooser), this);
  g_signal_connect(view_, "load-failed", G_CALLBACK(OnFailure), this);
  g_signal_connect(view_, "load-failed-with-tls-errors", G_CALLBACK(OnUntrusted), this);
  g_signal_connect(view_, "web-process-terminated", G_CALLBACK(OnProcessEnded), this);
}

WebPage::~WebPage() {
  // Comes first, as destroying the widgets may still send signals, which would reach a page half
  // gone. The message handler has other data and another sender, so it is removed separately.
  g_signal_handlers_disconnect_by_data(view_, this);
  g_object_set_data(G_OBJECT(view_), kPageKey, nullptr);
  g_signal_handlers_disconnect_by_data(webkit_web_view_get_user_content_manager(view_),
                                       &on_message_);
  gtk_widget_destroy(layers_);
  g_object_unref(layers_);
  g_object_unref(view_);
}

void WebPage::Load(const std::string& address) {
  // The first download needs no click, since the address itself may be a file. With is_first_ set,
  // a failure page tries again by itself.
  may_offer_ = true;
  is_first_ = true;
  webkit_web_view_load_uri(view_, address.c_str());
}

gboolean WebPage::OnInput(GtkWidget* view, GdkEvent* event, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  // The fields of WebKit's question for a password stand in the view, too.
  const bool is_for_others = event->type == GDK_KEY_PRESS &&
                             (event->key.keyval == GDK_KEY_Escape || !gtk_widget_is_focus(view));
  // Input is swallowed for a short time after a page appears, so that a click meant for the page
  // before doesn't hit the new one. Escape and keys typed into the password question are exempt.
  if (!is_for_others && ClockMilliseconds() < page.heard_from_) return TRUE;
  // Pressed again, a field would forget that it has asked for a file.
  if (page.chooser_.ComeToFront()) return TRUE;
  page.may_offer_ = true;
  return FALSE;
}

// A request that is dropped unanswered tells the page that nothing was chosen.
gboolean WebPage::OnFileChooser(WebKitWebView*, WebKitFileChooserRequest* request, gpointer page) {
  FileQuestion question;
  question.allow_several = webkit_file_chooser_request_get_select_multiple(request) != FALSE;
  const gchar* const* kind = webkit_file_chooser_request_get_mime_types(request);
  for (; kind && *kind; ++kind) question.content_types.push_back(*kind);
  // The copies of the answer share this reference, so the request lasts until the last of them is
  // gone.
  const std::shared_ptr<void> kept(g_object_ref(request), g_object_unref);
  const auto answer = [kept](const std::vector<std::string>& files) {
    std::vector<const gchar*> paths;
    for (const std::string& file : files) paths.push_back(file.c_str());
    paths.push_back(nullptr);
    webkit_file_chooser_request_select_files(static_cast<WebKitFileChooserRequest*>(kept.get()),
                                             paths.data());
  };
  static_cast<WebPage*>(page)->chooser_.Ask(question, answer);
  return TRUE;
}

void WebPage::OfferDownload(const std::string& address, const std::string& name) {
  // Each load or input allows one download: a page that starts three after one click has the first
  // offered and the others dropped.
  if (std::exchange(may_offer_, false)) {
    AppNotification::GetInstance().DownloadToFile(address, name);
  }
  // An empty origin means that no page with a host has been shown yet, so the window has nothing
  // of the web to show.
  if (const auto callback = on_no_page; callback && origin_.empty()) callback();
}

// Until a page is committed the window shows the one before, whatever address is asked for. None is
// when the first address was a file.
void WebPage::OnLoadChanged(WebKitWebView*, WebKitLoadEvent event, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  if (event == WEBKIT_LOAD_FINISHED) gtk_widget_hide(page.spinner_);
  if (event != WEBKIT_LOAD_COMMITTED) return;
  // The flag was set for the failure page whose commit arrives now; it moves to says_failure_, and
  // the next page starts without it. After a failure page is_first_ stays, so the attempts go on;
  // a real page ends them.
  page.says_failure_ = std::exchange(page.has_failed_, false);
  if (!page.says_failure_) page.is_first_ = false;
  page.OnShown();
}

void WebPage::OnShown() {
  gtk_widget_hide(spinner_);
  chooser_.Close();
  heard_from_ = ClockMilliseconds() + kMillisecondsToNotice;
  // What a page has put together itself has no host of its own.
  const std::string host = SplitWebAddress(ToText(webkit_web_view_get_uri(view_))).host;
  if (!host.empty()) origin_ = host;
  if (const auto callback = on_title_changed) callback();
}

void WebPage::OnLoadFailed(const std::string& address, TextId<0> reason) {
  // The callback may destroy this object, so it is copied and no member is touched after it.
  if (const auto callback = on_load_failed) return callback();
  // The address stands in a quoted attribute, which a ' in it would end; escaping turns that into
  // an entity.
  char* const link = g_markup_escape_text(address.c_str(), -1);
  // While no real page has been shown since Load, the script follows the link after 5 seconds, and
  // again after each further failure. Later failures wait for the user.
  const std::string page =
      "<!doctype html><meta charset='utf-8'><style>"
      "body { font: 18px 'Noto Sans CJK TC'; text-align: center; margin: 35vh 24px; }"
      "a { display: inline-block; margin-top: 16px; padding: 12px 40px; border-radius: 8px;"
      " background: " +
      ToCss(look::kPrimary) + "; color: white; text-decoration: none; }</style>" + GetText(reason) +
      "<br><a href='" + link + "'>" + GetText(Text::TryAgain) + "</a>" +
      (is_first_ ? "<script>setTimeout(() => location.replace(document.links[0]), 5000)</script>"
                 : "");
  g_free(link);
  // Set before the load, because OnLoadChanged reads it when this HTML is committed.
  has_failed_ = true;
  webkit_web_view_load_alternate_html(view_, page.c_str(), address.c_str(), nullptr);
}

bool WebPage::GoBack() {
  if (!webkit_web_view_can_go_back(view_)) return false;
  webkit_web_view_go_back(view_);
  return true;
}

std::string WebPage::GetTitle() const { return ToText(webkit_web_view_get_title(view_)); }

void WebPage::ListenForMessages(std::function<void(const std::string& message)> on_message) {
  on_message_ = std::move(on_message);
  WebKitUserContentManager* const content = webkit_web_view_get_user_content_manager(view_);
  // Connected before the name is registered, so that no message comes too early. The name "quorli"
  // has to be the same in signal, registration and script.
  g_signal_connect(content, "script-message-received::quorli", G_CALLBACK(OnMessage), &on_message_);
  webkit_user_content_manager_register_script_message_handler(content, "quorli");
  // Pages were written for another kind of window.
  WebKitUserScript* const script = webkit_user_script_new(
      "window.chrome = window.chrome || {};"
      "window.chrome.webview = {postMessage: m => "
      "window.webkit.messageHandlers.quorli.postMessage(m)};",
      WEBKIT_USER_CONTENT_INJECT_TOP_FRAME, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr,
      nullptr);
  // Takes effect for pages loaded from now on, so ListenForMessages is to be called before Load,
  // as OpenSignInPage does.
  webkit_user_content_manager_add_script(content, script);
  webkit_user_script_unref(script);
}

}  // namespace quorli
