/*
 * Shows the choices of a page's drop-down field in a GTK popover inside the web view. ShowOptions
 * fills a list through AddOption, measures the room around the field, and ties the popover and
 * WebKit's menu together so that closing either closes the other. A row's place in the list is the
 * item's index in the menu, by which the choice goes back to WebKit.
 */
#include "platform/linux/web/web_options.h"

#include <algorithm>
#include <cstring>

#include "kit/ui/look.h"
#include "platform/linux/desktop/gtk_look.h"
#include "platform/linux/web/webkit_library.h"

namespace quorli {
namespace {

constexpr char kMenu[] = "quorli-menu";  // by which a list knows what it stands for

void AddOption(GtkListBox* list, const WebKitOptionMenu* menu, guint index) {
  constexpr int kLongestLabel = 30;
  constexpr size_t kMaxBytes = 200;
  WebKitOptionMenuItem* const option =
      webkit_option_menu_get_item(const_cast<WebKitOptionMenu*>(menu), index);
  const char* const words = webkit_option_menu_item_get_label(option);
  // The cut at 200 bytes may split a character: of three-byte ones 66 fit, and the two bytes left
  // over are replaced here, since GTK wants valid UTF-8.
  char* const valid = g_utf8_make_valid(words, strnlen(words, kMaxBytes));
  GtkWidget* const label = gtk_label_new(valid);
  g_free(valid);
  gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
  gtk_label_set_max_width_chars(GTK_LABEL(label), kLongestLabel);
  gtk_label_set_single_line_mode(GTK_LABEL(label), TRUE);
  gtk_label_set_xalign(GTK_LABEL(label), 0);
  gtk_widget_set_size_request(label, -1, GtkLength(look::kButtonSmall));
  gtk_list_box_insert(list, label, -1);
  // The list has wrapped the label in a row of its own, and that row is what can be disabled or
  // selected.
  GtkListBoxRow* const row = gtk_list_box_get_row_at_index(list, static_cast<int>(index));
  gtk_widget_set_sensitive(GTK_WIDGET(row), webkit_option_menu_item_is_enabled(option) &&
                                                !webkit_option_menu_item_is_group_label(option));
  if (webkit_option_menu_item_is_selected(option)) gtk_list_box_select_row(list, row);
}

}  // namespace

void ShowOptions(WebKitWebView* view, WebKitOptionMenu* menu, const GdkRectangle& field) {
  constexpr guint kMaxOptions = 1000;  // each takes the program some time
  GtkWidget* const list = gtk_list_box_new();
  const guint count = std::min(webkit_option_menu_get_n_items(menu), kMaxOptions);
  for (guint i = 0; i < count; ++i) AddOption(GTK_LIST_BOX(list), menu, i);

  constexpr int kFrame = 40;   // the popover's own, with its tail
  constexpr int kLeast = 200;  // otherwise it covers the field
  // At least kFrame, because std::clamp below needs a lower bound that doesn't exceed the upper
  // one.
  const int width = std::max(gtk_widget_get_allocated_width(GTK_WIDGET(view)), kFrame);
  const int height = gtk_widget_get_allocated_height(GTK_WIDGET(view));
  const int top = std::clamp(field.y, 0, height);
  const int bottom = std::clamp(field.y + field.height, top, height);
  // With a height of 600 and a field from 280 to 320, 280 is free on both sides and the popover
  // opens below. With a height of 300 and a field from 130 to 160, at most 140 is free, so it
  // points at the field's top edge and gets the 169 under that.
  const bool fits_beside = std::max(top, height - bottom) >= kLeast;
  const int left = std::clamp(field.x, 0, width);
  const int right = std::clamp(field.x + field.width, left, width);
  const GdkRectangle target{left, top, right - left, fits_beside ? bottom - top : 1};
  const int above = fits_beside ? top : 0, below = height - target.y - target.height;
  GtkWidget* const scrolled = gtk_scrolled_window_new(nullptr, nullptr);
  GtkScrolledWindow* const window = GTK_SCROLLED_WINDOW(scrolled);
  gtk_scrolled_window_set_policy(window, GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
  gtk_scrolled_window_set_propagate_natural_height(window, TRUE);
  // In the first case the list may take 280 - 40 = 240; in a tiny view it still gets 40.
  gtk_scrolled_window_set_max_content_height(window, std::max({above, below, 2 * kFrame}) - kFrame);
  gtk_widget_set_size_request(scrolled, std::clamp(field.width, kFrame, width) - kFrame, -1);
  gtk_container_add(GTK_CONTAINER(scrolled), list);
  gtk_widget_show_all(scrolled);

  GtkWidget* const popover = gtk_popover_new(GTK_WIDGET(view));
  gtk_container_add(GTK_CONTAINER(popover), scrolled);
  gtk_popover_set_pointing_to(GTK_POPOVER(popover), &target);
  gtk_popover_set_position(GTK_POPOVER(popover), below >= above ? GTK_POS_BOTTOM : GTK_POS_TOP);
  // The popover's own reference keeps the menu alive for the handlers below.
  g_object_set_data_full(G_OBJECT(popover), kMenu, g_object_ref(menu), g_object_unref);
  const auto on_chosen = +[](GtkListBox*, GtkListBoxRow* row, gpointer popover) {
    auto* const menu = static_cast<WebKitOptionMenu*>(g_object_get_data(G_OBJECT(popover), kMenu));
    // The choice must reach WebKit before the popover closes, since on_closed tells it that the
    // menu is done.
    webkit_option_menu_activate_item(menu, gtk_list_box_row_get_index(row));
    gtk_popover_popdown(GTK_POPOVER(popover));
  };
  g_signal_connect(list, "row-activated", G_CALLBACK(on_chosen), popover);
  const auto on_closed = +[](GtkWidget* popover, gpointer menu) {
    webkit_option_menu_close(static_cast<WebKitOptionMenu*>(menu));
    gtk_widget_destroy(popover);
  };
  g_signal_connect(popover, "closed", G_CALLBACK(on_closed), menu);
  // The address of a GTK function would have to be known before the library is loaded.
  const auto close = +[](gpointer popover) { gtk_popover_popdown(GTK_POPOVER(popover)); };
  g_signal_connect_object(menu, "close", G_CALLBACK(close), popover, G_CONNECT_SWAPPED);
  // Its words are none of the next page's.
  const auto on_load = +[](GtkWidget* popover, WebKitLoadEvent event) {
    if (event == WEBKIT_LOAD_COMMITTED) gtk_widget_hide(popover);
  };
  // The view outlives the popover; a handler connected in this way goes when the popover does.
  g_signal_connect_object(view, "load-changed", G_CALLBACK(on_load), popover, G_CONNECT_SWAPPED);
  gtk_popover_popup(GTK_POPOVER(popover));
}

}  // namespace quorli
