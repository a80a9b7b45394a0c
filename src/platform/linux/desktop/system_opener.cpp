/*
 * Hands web and mail addresses to xdg-open and listens for how it ends. Open starts it and returns
 * at once; OnOpened runs later from GLib's main loop, and tells the user when nothing opened the
 * address. OpenMailLink takes a link apart and lets ComposeMail build it anew, so only the
 * receiver, subject and body get through.
 */
#include "platform/linux/desktop/system_opener.h"

#include <glib.h>
#include <sys/wait.h>

#include <algorithm>
#include <memory>

#include "kit/base/debug_log.h"
#include "kit/base/text_table.h"
#include "platform/app_notification.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// A web page is of no use as a file.
bool IsPage(const std::string& address) {
  // The empty entry makes an address without an ending count as a page.
  constexpr std::string_view kPages[] = {"", "htm", "html", "php", "asp", "aspx", "jsp", "do"};
  return std::ranges::count(kPages, GetExtension(address)) > 0;
}

void OnOpened(GPid process, int status, void* data) {
  constexpr int kNoProgram = 3, kFailed = 4;  // of xdg-open itself, and not of what it started
  g_spawn_close_pid(process);
  const int code = WIFEXITED(status) ? WEXITSTATUS(status) : 0;
  // Takes over the string that Open allocated, before the return below, so that it is freed either
  // way.
  const std::unique_ptr<std::string> address(static_cast<std::string*>(data));
  if (code != kNoProgram && code != kFailed) return;
  PostNotice(Text::NothingOpensIt);
  if (!IsPage(*address)) AppNotification::GetInstance().DownloadToFile(*address, "");
}

// The address is one argument, and no shell reads it.
bool Open(const std::string& address) {
  GtkHost::Init();  // hears how it went
  std::string command = "xdg-open", argument = address;
  char* arguments[] = {command.data(), argument.data(), nullptr};
  // Without G_SPAWN_DO_NOT_REAP_CHILD, GLib would collect the child itself, and the watch would
  // get no status.
  constexpr auto kFlags = static_cast<GSpawnFlags>(G_SPAWN_SEARCH_PATH | G_SPAWN_DO_NOT_REAP_CHILD);
  GPid process;
  GError* error = nullptr;
  if (g_spawn_async(nullptr, arguments, nullptr, kFlags, nullptr, nullptr, &process, &error)) {
    g_child_watch_add(process, OnOpened, new std::string(address));
    return true;
  }
  DebugLog("No program opens addresses: %s", error->message);
  g_error_free(error);
  return false;
}

// Keeps a text from ending its field: "a&b" becomes "a%26b". "@" and "," stay, as they belong to
// lists of receivers.
std::string Escape(const std::string& text) {
  char* const escaped = g_uri_escape_string(text.c_str(), "@,", FALSE);
  const std::string result = escaped;
  g_free(escaped);
  return result;
}

// Frees GLib's string after copying it; null gives an empty text.
std::string Take(char* text) {
  const std::string result = text ? text : "";
  g_free(text);
  return result;
}

}  // namespace

bool OpenBrowser(const std::string& address) { return Open(address); }

bool ComposeMail(const std::string& to, const std::string& subject, const std::string& body) {
  return Open("mailto:" + Escape(to) + "?subject=" + Escape(subject) + "&body=" + Escape(body));
}

bool OpenMailLink(const std::string& link) {
  // The query stays encoded until it is split, and the iterator then decodes each value. Decoded
  // first, "body=a%26b" would break in two at the "&". When a field comes twice, the last one
  // wins.
  GUri* const uri = g_uri_parse(link.c_str(), G_URI_FLAGS_ENCODED_QUERY, nullptr);
  if (!uri) return false;
  std::string subject, body;
  GUriParamsIter fields;
  const char* query = g_uri_get_query(uri);
  g_uri_params_iter_init(&fields, query ? query : "", -1, "&", G_URI_PARAMS_CASE_INSENSITIVE);
  for (char *name, *value; g_uri_params_iter_next(&fields, &name, &value, nullptr);) {
    const std::string field = Take(name);
    const std::string text = Take(value);
    if (g_ascii_strcasecmp(field.c_str(), "subject") == 0) subject = text;
    if (g_ascii_strcasecmp(field.c_str(), "body") == 0) body = text;
  }
  const std::string to = g_uri_get_path(uri);
  g_uri_unref(uri);
  return ComposeMail(to, subject, body);
}

}  // namespace quorli
