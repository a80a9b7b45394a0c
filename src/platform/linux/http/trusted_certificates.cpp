/*
 * Makes the certificates of a file the default of GLib's TLS backend; if they can't be loaded, the
 * default stays as it was.
 */
#include "platform/linux/http/trusted_certificates.h"

#include <gio/gio.h>

#include "kit/base/debug_log.h"

namespace quorli {

void TrustCertificates(const std::string& file) {
  GError* error = nullptr;
  GTlsDatabase* const certificates = g_tls_file_database_new(file.c_str(), &error);
  if (!certificates) {
    DebugLog("%s has no certificates: %s", file.c_str(), error->message);
    g_error_free(error);
    return;
  }
  g_tls_backend_set_default_database(g_tls_backend_get_default(), certificates);
  // The backend holds its own reference.
  g_object_unref(certificates);
}

}  // namespace quorli
