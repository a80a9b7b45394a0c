#include "platform/linux/desktop/system_opener.h"

#include <SDL.h>
#include <glib.h>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

// SDL hands the address over as one argument, without a shell.
bool Open(const std::string& address) {
  if (SDL_OpenURL(address.c_str()) == 0) return true;
  DebugLog("No program opens addresses: %s", SDL_GetError());
  return false;
}

std::string Escape(const std::string& text) {
  char* const escaped = g_uri_escape_string(text.c_str(), "@,", FALSE);
  const std::string result = escaped;
  g_free(escaped);
  return result;
}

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
