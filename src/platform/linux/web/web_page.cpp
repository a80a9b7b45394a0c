#include "platform/linux/web/web_page.h"

#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/documents/json.h"
#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "platform/app_notification.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/desktop/gtk_look.h"
#include "platform/linux/desktop/system_opener.h"
#include "platform/linux/web/web_costs.h"
#include "platform/linux/web/web_options.h"
#include "platform/linux/web/webkit_library.h"
#include "platform/user_folders.h"
#include "platform/web_address.h"
#include "texts/web_pages.h"

// Nothing is dragged out of a page. The picture of what is dragged is a window that stands where
// the page likes, also over the host above it. No setting forbids it, so these two stand in place
// of the functions of GTK and Cairo that WebKit calls then. It doesn't look whether there is a
// picture: there is none when it is too large.
extern "C" {

GdkDragContext* gtk_drag_begin_with_coordinates(GtkWidget*, GtkTargetList*, GdkDragAction, gint,
                                                GdkEvent*, gint, gint) {
  return nullptr;
}

void cairo_surface_set_device_offset(cairo_surface_t* surface, double x, double y) {
  static const auto set_offset = reinterpret_cast<decltype(&cairo_surface_set_device_offset)>(
      dlsym(dlopen("libcairo.so.2", RTLD_LAZY), "cairo_surface_set_device_offset"));
  if (surface && set_offset) set_offset(surface, x, y);
}

// Nor has the pointer a picture of the page's, which would reach as far.
GdkCursor* gdk_cursor_new_from_pixbuf(GdkDisplay* display, GdkPixbuf*, gint, gint) {
  return gdk_cursor_new_for_display(display, GDK_LEFT_PTR);
}

}  // extern "C"

namespace quorli {
namespace {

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

void OnDownloadStarted(WebKitWebContext*, WebKitDownload* download, gpointer) {
  const std::string address =
      ToText(webkit_uri_request_get_uri(webkit_download_get_request(download)));
  WebKitWebView* const view = webkit_download_get_web_view(download);
  webkit_download_cancel(download);
  void* const page = view ? g_object_get_data(G_OBJECT(view), kPageKey) : nullptr;
  if (page) static_cast<WebPage*>(page)->OfferDownload(address, "");
}

// Whether bubblewrap may make a sandbox. In a container it mostly may not, nor where the kernel
// leaves namespaces to administrators. WebKit would end the program there.
bool CanSandbox() {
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

// Pages must not fill the user's folders or memory by themselves, nor reach what else the user has.
WebKitWebContext* MakeContext(WebKitWebsiteDataManager* data) {
  static const bool can_sandbox = CanSandbox();
  WatchCostsOfPages();
  auto* const context = webkit_web_context_new_with_website_data_manager(data);
  g_object_unref(data);
  webkit_web_context_set_sandbox_enabled(context, can_sandbox);
  g_signal_connect(context, "download-started", G_CALLBACK(OnDownloadStarted), nullptr);
  return context;
}

WebKitWebContext* MakeKeptContext() {
  const std::string folder = GetWebFolder();
  // Of the disk: a page can have many sites write.
  constexpr double kShareOfSite = 0.0002, kShareOfAll = 0.001;
  WebKitWebsiteDataManager* const data = webkit_website_data_manager_new(
      "base-data-directory", folder.c_str(), "base-cache-directory", folder.c_str(),
      "origin-storage-ratio", kShareOfSite, "total-storage-ratio", kShareOfAll, nullptr);
  WebKitWebContext* const context = MakeContext(data);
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
  if (!page.TakePress()) return false;  // a page could fill the log
  if (HasScheme(address, {"mailto"})) {
    OpenMailLink(address);
  } else {
    DebugLog("A page may not open %s", AddressForLog(address).c_str());
  }
  return false;
}

// Whose page it is. One that another page has put together says so first: "blob:https://…".
std::string GetHost(const std::string& address) {
  constexpr std::string_view kMadeBy = "blob:";
  return SplitWebAddress(address.substr(address.starts_with(kMadeBy) ? kMadeBy.size() : 0)).host;
}

// Where the page that has just come was loaded from. WebKit's address of the view may be one that
// the program has asked for meanwhile, and not that page's. What the program itself has written
// comes from nowhere, and stands for the address that couldn't be loaded.
std::string GetLoadedAddress(WebKitWebView* view) {
  const std::string blank = "about:blank";
  WebKitWebResource* const source = webkit_web_view_get_main_resource(view);
  if (!source) return blank;
  const std::string address = ToText(webkit_web_resource_get_uri(source));
  return address == blank ? ToText(webkit_web_view_get_uri(view)) : address;
}

// Nobody may see a page of which isn't known whose it is. A frame without an origin can make one.
bool CanShow(WebKitResponsePolicyDecision* response, const std::string& address) {
  return !webkit_response_policy_decision_is_main_frame_main_resource(response) ||
         (webkit_response_policy_decision_is_mime_type_supported(response) &&
          !GetHost(address).empty());
}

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
    WebKitResponsePolicyDecision* const response = WEBKIT_RESPONSE_POLICY_DECISION(decision);
    WebKitURIResponse* const answer = webkit_response_policy_decision_get_response(response);
    const std::string address = ToText(webkit_uri_response_get_uri(answer));
    if (CanShow(response, address)) return FALSE;
    const std::string name = ToText(webkit_uri_response_get_suggested_filename(answer));
    webkit_policy_decision_ignore(decision);
    static_cast<WebPage*>(page)->OfferDownload(address, name);
    return TRUE;
  }
  return FALSE;
}

// The page goes there by itself. WebKit would call whatever page comes meanwhile by an address that
// the program has asked for.
GtkWidget* OnNewWindow(WebKitWebView* view, WebKitNavigationAction* action, gpointer) {
  const std::string address =
      ToText(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
  if (!IsWebAddress(address)) return nullptr;
  const std::string script = "location.href = \"" + JsonEscape(address) + "\"";
  webkit_web_view_evaluate_javascript(view, script.c_str(), -1, nullptr, nullptr, nullptr, nullptr,
                                      nullptr);
  return nullptr;
}

void OnTitle(WebKitWebView*, GParamSpec*, gpointer page) {
  const auto on_title_changed = static_cast<WebPage*>(page)->on_title_changed;
  if (on_title_changed) on_title_changed();
}

// Until a page is committed the window shows the one before, whatever address is asked for. There
// is none when the first address was a file.
void OnLoadChanged(WebKitWebView*, WebKitLoadEvent event, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  if (event == WEBKIT_LOAD_COMMITTED) return page.OnShown();
  if (event == WEBKIT_LOAD_FINISHED && page.origin().empty()) page.OnSeen();
}

gboolean OnFailure(WebKitWebView*, WebKitLoadEvent, const char* address, GError* error,
                   gpointer page) {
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
  if (!server) return FALSE;
  GTlsDatabase* const trusted = g_tls_backend_get_default_database(g_tls_backend_get_default());
  const bool is_trusted = g_tls_database_verify_chain(
                              trusted, certificate, G_TLS_DATABASE_PURPOSE_AUTHENTICATE_SERVER,
                              server, nullptr, G_TLS_DATABASE_VERIFY_NONE, nullptr, nullptr) == 0;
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

void OnProcessEnded(WebKitWebView* view, WebKitWebProcessTerminationReason reason, gpointer page) {
  if (reason == WEBKIT_WEB_PROCESS_TERMINATED_BY_API) return;
  DebugLog("The process of a web page has ended (%d)", reason);
  static_cast<WebPage*>(page)->OnLoadFailed(ToText(webkit_web_view_get_uri(view)), Text::PageEnded);
}

// The first one in it.
void FindLabel(GtkWidget* widget, gpointer found) {
  GtkWidget*& label = *static_cast<GtkWidget**>(found);
  if (label) return;
  if (GTK_IS_LABEL(widget)) {
    label = widget;
  } else if (GTK_IS_CONTAINER(widget)) {
    gtk_container_forall(GTK_CONTAINER(widget), FindLabel, found);
  }
}

// What a page wants to say in a dialog is measured and drawn by this process, which would stand
// still for as long as that takes.
bool IsShort(WebKitScriptDialog* dialog) {
  constexpr size_t kLongest = 2000;
  const bool asks = webkit_script_dialog_get_dialog_type(dialog) == WEBKIT_SCRIPT_DIALOG_PROMPT;
  return ToText(webkit_script_dialog_get_message(dialog)).size() <= kLongest &&
         (!asks || ToText(webkit_script_dialog_prompt_get_default_text(dialog)).size() <= kLongest);
}

// WebKit would open the system's dialog, which stops the program until it is closed, as often as a
// page asks for it.
gboolean OnPrint(WebKitWebView*, WebKitPrintOperation*, gpointer) { return TRUE; }

// What a page wants to fill the screen with fills the page only.
gboolean OnFullScreen(WebKitWebView*, gpointer) { return TRUE; }

// Unasked, WebKit would let a page keep the pointer, away from the program's bar and from all else.
gboolean OnPermission(WebKitWebView*, WebKitPermissionRequest* request, gpointer) {
  webkit_permission_request_deny(request);
  return TRUE;
}

// WebKit would show a dialog of the system's with the page's own words, and send what is typed
// there to the page. It goes on without a password.
gboolean OnPassword(WebKitWebView*, WebKitAuthenticationRequest* request, gpointer) {
  webkit_authentication_request_authenticate(request, nullptr);
  return TRUE;
}

// Texts beside the pointer would reach over what the program shows.
gboolean OnTooltip(GtkWidget* view, int, int, gboolean, GtkTooltip*, gpointer) {
  g_signal_stop_emission_by_name(view, "query-tooltip");
  return FALSE;
}

// Nor may what a page suggests for a field, its calendars, what it says of what is written there,
// its names for subtitles in the menu of a film, or the words with which the desktop would show
// what it plays. Cameras and microphones are refused anyway, but WebKit ends the program when a
// page that asks for them is closed. Workers would go on after that.
void KeepInside(WebKitWebView* view) {
  constexpr std::string_view kForbidden[] = {"DataListElement",        "InteractiveFormValidation",
                                             "InputTypeColor",         "InputTypeDate",
                                             "InputTypeDateTimeLocal", "MediaControlsContextMenus",
                                             "MediaDevices",           "MediaSession",
                                             "ServiceWorkers",         "SharedWorker"};
  WebKitFeatureList* const features = webkit_settings_get_all_features();
  for (gsize i = 0; i < webkit_feature_list_get_length(features); ++i) {
    WebKitFeature* const feature = webkit_feature_list_get(features, i);
    if (std::ranges::count(kForbidden, ToText(webkit_feature_get_identifier(feature))) > 0) {
      webkit_settings_set_feature_enabled(webkit_web_view_get_settings(view), feature, FALSE);
    }
  }
  webkit_feature_list_unref(features);
}

void OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* result, gpointer on_message) {
  JSCValue* const value = webkit_javascript_result_get_js_value(result);
  // Some pages post objects, others write the JSON themselves.
  char* const text =
      jsc_value_is_string(value) ? jsc_value_to_string(value) : jsc_value_to_json(value, 0);
  const std::string message = ToText(text);
  g_free(text);
  const auto handler = *static_cast<std::function<void(const std::string&)>*>(on_message);
  handler(message);
}

// Whether WebKit's last picture of the page is as high as its place. It draws only whole ones.
bool FillsPlace(GtkWidget* view) {
  const int width = gtk_widget_get_allocated_width(view);
  const int height = gtk_widget_get_allocated_height(view);
  cairo_surface_t* const picture = cairo_image_surface_create(CAIRO_FORMAT_A8, width, height + 1);
  cairo_t* const cairo = cairo_create(picture);
  GTK_WIDGET_GET_CLASS(view)->draw(view, cairo);
  cairo_destroy(cairo);
  cairo_surface_flush(picture);
  const int row = cairo_image_surface_get_stride(picture);
  const uint8_t* const end = cairo_image_surface_get_data(picture) + row * height;
  const bool fills = end[-row] != 0 && end[0] == 0;
  cairo_surface_destroy(picture);
  return fills;
}

}  // namespace

bool CanShowPages() { return GtkHost::Init() && LoadWebKit(); }

WebKitWebContext* MakePrivateWebContext() {
  return MakeContext(webkit_website_data_manager_new_ephemeral());
}

WebPage::WebPage(WebKitWebContext* context)
    : view_(WEBKIT_WEB_VIEW(g_object_ref_sink(
          webkit_web_view_new_with_context(context ? context : GetKeptContext())))),
      layers_(GTK_WIDGET(g_object_ref_sink(gtk_overlay_new()))),
      spinner_(gtk_spinner_new()) {
  gtk_container_add(GTK_CONTAINER(layers_), GTK_WIDGET(view_));
  gtk_overlay_add_overlay(GTK_OVERLAY(layers_), spinner_);
  gtk_overlay_set_overlay_pass_through(GTK_OVERLAY(layers_), spinner_, TRUE);
  gtk_widget_set_halign(spinner_, GTK_ALIGN_CENTER);
  gtk_widget_set_valign(spinner_, GTK_ALIGN_CENTER);
  gtk_widget_set_size_request(spinner_, GtkLength(look::kHit), GtkLength(look::kHit));
  gtk_widget_show(GTK_WIDGET(view_));
  SetOpacity(0);
  g_signal_connect(view_, "decide-policy", G_CALLBACK(OnDecidePolicy), this);
  g_signal_connect(view_, "create", G_CALLBACK(OnNewWindow), nullptr);
  g_signal_connect(view_, "notify::title", G_CALLBACK(OnTitle), this);
  g_signal_connect(view_, "load-changed", G_CALLBACK(OnLoadChanged), this);
  g_signal_connect(view_, "draw", G_CALLBACK(OnDraw), this);
  g_signal_connect(view_, "button-press-event", G_CALLBACK(OnInput), this);
  g_signal_connect(view_, "key-press-event", G_CALLBACK(OnInput), this);
  g_object_set_data(G_OBJECT(view_), kPageKey, this);
  g_signal_connect(view_, "print", G_CALLBACK(OnPrint), nullptr);
  g_signal_connect(view_, "enter-fullscreen", G_CALLBACK(OnFullScreen), nullptr);
  g_signal_connect(view_, "permission-request", G_CALLBACK(OnPermission), nullptr);
  g_signal_connect(view_, "authenticate", G_CALLBACK(OnPassword), nullptr);
  g_signal_connect(view_, "show-option-menu", G_CALLBACK(OnOptions), this);
  g_signal_connect(view_, "script-dialog", G_CALLBACK(OnDialog), this);
  g_signal_connect(view_, "run-file-chooser", G_CALLBACK(OnFileChooser), this);
  g_signal_connect(view_, "query-tooltip", G_CALLBACK(OnTooltip), nullptr);
  KeepInside(view_);
  g_signal_connect(view_, "load-failed", G_CALLBACK(OnFailure), this);
  g_signal_connect(view_, "load-failed-with-tls-errors", G_CALLBACK(OnUntrusted), this);
  g_signal_connect(view_, "web-process-terminated", G_CALLBACK(OnProcessEnded), this);
}

WebPage::~WebPage() {
  g_signal_handlers_disconnect_by_data(view_, this);
  g_object_set_data(G_OBJECT(view_), kPageKey, nullptr);
  g_signal_handlers_disconnect_by_data(webkit_web_view_get_user_content_manager(view_),
                                       &on_message_);
  if (brightening_) g_source_remove(brightening_);
  gtk_widget_destroy(layers_);
  g_object_unref(layers_);
  g_object_unref(view_);
}

void WebPage::Load(const std::string& address) {
  may_offer_ = true;
  latest_back_ = kAnywhere;
  has_talked_ = is_silent_ = false;
  webkit_web_view_load_uri(view_, address.c_str());
}

void WebPage::SetOpacity(double opacity) {
  if (brightening_) g_source_remove(std::exchange(brightening_, 0));
  gtk_widget_set_opacity(GTK_WIDGET(view_), opacity);
  gtk_widget_set_visible(spinner_, opacity < 1);
  g_object_set(spinner_, "active", opacity < 1, nullptr);
}

// As if it hadn't quite come yet.
void WebPage::LookBusy(int64_t milliseconds) {
  constexpr double kPale = 0.4;
  if (gtk_widget_get_opacity(GTK_WIDGET(view_)) == 0) return;
  SetOpacity(kPale);
  const auto brighten = +[](gpointer self) -> gboolean {
    auto& page = *static_cast<WebPage*>(self);
    page.brightening_ = 0;
    page.SetOpacity(1);
    return G_SOURCE_REMOVE;
  };
  brightening_ = g_timeout_add(static_cast<guint>(milliseconds), brighten, this);
}

gboolean WebPage::OnInput(GtkWidget*, GdkEvent* event, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  if (const int64_t wait = page.early_presses_.Take(*event)) {
    page.LookBusy(wait);
    return TRUE;
  }
  // Pressed again, a field would forget that it has asked for a file.
  if (page.chooser_.ComeToFront()) return TRUE;
  page.may_offer_ = page.is_pressed_ = true;
  page.latest_back_ = kAnywhere;
  return FALSE;
}

// One for each press: a page could open the next before the user gets to anything else.
gboolean WebPage::OnOptions(WebKitWebView* view, WebKitOptionMenu* menu, GdkEvent*,
                            GdkRectangle* field, gpointer page) {
  if (static_cast<WebPage*>(page)->TakePress()) {
    ShowOptions(view, menu, *field);
  } else {
    webkit_option_menu_close(menu);
  }
  return TRUE;
}

// A page may ask whether it is to be left, but that would keep the user there.
gboolean WebPage::OnDialog(WebKitWebView* view, WebKitScriptDialog* dialog, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  if (webkit_script_dialog_get_dialog_type(dialog) == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM) {
    webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
    return TRUE;
  }
  if (page.is_silent_ || !IsShort(dialog)) return TRUE;
  const auto on_talkative = page.on_talkative;
  if (std::exchange(page.has_talked_, true) && on_talkative) on_talkative();
  reinterpret_cast<WebKitWebViewClass*>(G_OBJECT_GET_CLASS(view))->script_dialog(view, dialog);
  GtkWidget* heading = nullptr;  // the address, most of which the page chooses
  FindLabel(GTK_WIDGET(view), &heading);
  if (heading) {
    const int width = gtk_widget_get_allocated_width(page.widget()) * 3 / 4;
    ShowHost(heading, page.origin_, width);
    gtk_widget_set_size_request(heading, width, -1);  // or else the page's words are cut off
  }
  return TRUE;
}

// A request that is dropped unanswered tells the page that nothing was chosen.
gboolean WebPage::OnFileChooser(WebKitWebView*, WebKitFileChooserRequest* request, gpointer page) {
  constexpr size_t kMaxKinds = 100;  // this process looks for them in each file
  FileQuestion question{.host = static_cast<WebPage*>(page)->origin_};
  question.allow_several = webkit_file_chooser_request_get_select_multiple(request) != FALSE;
  const gchar* const* kind = webkit_file_chooser_request_get_mime_types(request);
  for (; kind && *kind; ++kind) {
    if (question.content_types.size() == kMaxKinds) return TRUE;
    question.content_types.push_back(*kind);
  }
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
  if (std::exchange(may_offer_, false)) {
    AppNotification::GetInstance().DownloadToFile(address, name);
  }
}

// Until WebKit has a picture of the new page, it shows that of the one before, which would stand
// below a host that isn't its own. A page can hold that up for long, and not every page can be
// asked what it has painted. But the first picture of the new height has been asked for after the
// change.
void WebPage::Cover() {
  SetOpacity(0);
  early_presses_.Begin();
  if (pictures_to_come_ == 0) AskForPicture();
  pictures_to_come_ = std::min(pictures_to_come_ + 1, 2);
}

void WebPage::AskForPicture() {
  GtkWidget* const view = GTK_WIDGET(view_);
  gtk_widget_set_margin_bottom(view, 1 - gtk_widget_get_margin_bottom(view));
}

gboolean WebPage::OnDraw(GtkWidget* view, cairo_t*, gpointer self) {
  auto& page = *static_cast<WebPage*>(self);
  if (page.pictures_to_come_ == 0 || !FillsPlace(view)) return FALSE;
  --page.pictures_to_come_ > 0 ? page.AskForPicture() : page.OnSeen();
  return FALSE;
}

void WebPage::OnSeen() {
  SetOpacity(1);
  early_presses_.OnSeen();
}

void WebPage::OnShown() {
  chooser_.Close();
  const std::string address = GetLoadedAddress(view_), last = origin_;
  origin_ = GetHost(address);
  if (origin_.empty()) origin_ = address.substr(0, address.find(':') + 1);
  if (origin_ != last) Cover();
  if (const auto callback = on_title_changed) callback();
}

void WebPage::OnLoadFailed(const std::string& address, TextId<0> reason) {
  if (const auto callback = on_load_failed) return callback();
  char* const link = g_markup_escape_text(address.c_str(), -1);
  const std::string page =
      "<!doctype html><meta charset='utf-8'><style>"
      "body { font: 18px 'Noto Sans CJK TC'; text-align: center; margin: 35vh 24px; }"
      "a { display: inline-block; margin-top: 16px; padding: 12px 40px; border-radius: 8px;"
      " background: " +
      ToCss(look::kPrimary) + "; color: white; text-decoration: none; }</style>" + GetText(reason) +
      "<br><a href='" + link + "'>" + GetText(Text::TryAgain) + "</a>";
  g_free(link);
  webkit_web_view_load_alternate_html(view_, page.c_str(), address.c_str(), nullptr);
}

// A page can stop it or hang. But when nothing has been pressed there since, and the history isn't
// shorter, it is ended and has no say.
bool WebPage::GoBack() {
  GList* const earlier = webkit_back_forward_list_get_back_list(
      webkit_web_view_get_back_forward_list(view_));  // the nearest first
  const int last = static_cast<int>(g_list_length(earlier)) - 1;
  const bool is_kept = last >= latest_back_;
  const int target = is_kept ? latest_back_ : last;
  latest_back_ = is_kept ? target - 1 : target;
  if (target >= 0 && is_kept) {
    webkit_web_view_terminate_web_process(view_);
    webkit_web_view_go_to_back_forward_list_item(
        view_, static_cast<WebKitBackForwardListItem*>(g_list_nth_data(earlier, last - target)));
  } else if (target >= 0) {
    webkit_web_view_go_back(view_);
  }
  g_list_free(earlier);
  return target >= 0;
}

std::string WebPage::GetTitle() const {
  constexpr size_t kLongest = 1000;
  return ToText(webkit_web_view_get_title(view_)).substr(0, kLongest);
}

void WebPage::ListenForMessages(std::function<void(const std::string& message)> on_message) {
  on_message_ = std::move(on_message);
  WebKitUserContentManager* const content = webkit_web_view_get_user_content_manager(view_);
  g_signal_connect(content, "script-message-received::quorli", G_CALLBACK(OnMessage), &on_message_);
  webkit_user_content_manager_register_script_message_handler(content, "quorli");
  // Pages were written for another kind of window.
  WebKitUserScript* const script = webkit_user_script_new(
      "window.chrome = window.chrome || {};"
      "window.chrome.webview = {postMessage: m => "
      "window.webkit.messageHandlers.quorli.postMessage(m)};",
      WEBKIT_USER_CONTENT_INJECT_TOP_FRAME, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr,
      nullptr);
  webkit_user_content_manager_add_script(content, script);
  webkit_user_script_unref(script);
}

}  // namespace quorli
