#pragma once

#include <webkit2/webkit2.h>

#include <functional>
#include <future>
#include <memory>

// WebKit takes longer to load than the rest of the program together, so it comes with the first
// page and not with the window. Its functions stand here under their own names, and can be called
// once LoadWebKit has answered true.
#define QUORLI_FOR_EACH_WEBKIT_FUNCTION(DO)                       \
  DO(jsc_value_is_string)                                         \
  DO(jsc_value_to_json)                                           \
  DO(jsc_value_to_string)                                         \
  DO(webkit_cookie_manager_set_persistent_storage)                \
  DO(webkit_download_cancel)                                      \
  DO(webkit_download_get_request)                                 \
  DO(webkit_download_get_web_view)                                \
  DO(webkit_file_chooser_request_get_mime_types)                  \
  DO(webkit_file_chooser_request_get_select_multiple)             \
  DO(webkit_file_chooser_request_select_files)                    \
  DO(webkit_javascript_result_get_js_value)                       \
  DO(webkit_navigation_action_get_request)                        \
  DO(webkit_navigation_action_is_user_gesture)                    \
  DO(webkit_navigation_policy_decision_get_navigation_action)     \
  DO(webkit_navigation_policy_decision_get_type)                  \
  DO(webkit_network_error_quark)                                  \
  DO(webkit_plugin_error_quark)                                   \
  DO(webkit_policy_decision_download)                             \
  DO(webkit_policy_decision_ignore)                               \
  DO(webkit_policy_error_quark)                                   \
  DO(webkit_response_policy_decision_get_type)                    \
  DO(webkit_response_policy_decision_is_main_frame_main_resource) \
  DO(webkit_response_policy_decision_is_mime_type_supported)      \
  DO(webkit_uri_request_get_uri)                                  \
  DO(webkit_user_content_manager_add_script)                      \
  DO(webkit_user_content_manager_add_style_sheet)                 \
  DO(webkit_user_content_manager_register_script_message_handler) \
  DO(webkit_user_script_new)                                      \
  DO(webkit_user_script_unref)                                    \
  DO(webkit_user_style_sheet_new)                                 \
  DO(webkit_user_style_sheet_unref)                               \
  DO(webkit_web_context_allow_tls_certificate_for_host)           \
  DO(webkit_web_context_get_cookie_manager)                       \
  DO(webkit_web_context_new_with_website_data_manager)            \
  DO(webkit_web_context_set_sandbox_enabled)                      \
  DO(webkit_web_view_can_go_back)                                 \
  DO(webkit_web_view_get_context)                                 \
  DO(webkit_web_view_get_settings)                                \
  DO(webkit_web_view_get_title)                                   \
  DO(webkit_web_view_get_type)                                    \
  DO(webkit_web_view_get_uri)                                     \
  DO(webkit_web_view_get_user_content_manager)                    \
  DO(webkit_web_view_go_back)                                     \
  DO(webkit_web_view_load_alternate_html)                         \
  DO(webkit_web_view_load_request)                                \
  DO(webkit_web_view_load_uri)                                    \
  DO(webkit_web_view_new_with_context)                            \
  DO(webkit_website_data_manager_new)                             \
  DO(webkit_website_data_manager_new_ephemeral)

namespace quorli {

#define QUORLI_DECLARE(name) extern decltype(&::name) name;
QUORLI_FOR_EACH_WEBKIT_FUNCTION(QUORLI_DECLARE)
#undef QUORLI_DECLARE

// False when the system doesn't have it. Any thread.
bool LoadWebKit();

// Work that needs WebKit. While that is being loaded, the program goes on.
class WebKitWork {
 public:
  // Runs it in one of the next frames, unless it is cancelled or other work takes its place.
  void Start(std::function<void()> work);
  void Cancel() { *work_ = nullptr; }

 private:
  const std::shared_ptr<std::function<void()>> work_ = std::make_shared<std::function<void()>>();
  std::future<void> loading_;
};

}  // namespace quorli
