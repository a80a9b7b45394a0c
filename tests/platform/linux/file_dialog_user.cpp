#include "tests/platform/linux/file_dialog_user.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <memory>

namespace quorli {
namespace {

using GCharPointer = std::unique_ptr<char, decltype(&g_free)>;

void* FindWindow(GType type) {
  GList* const windows = gtk_window_list_toplevels();
  void* found = nullptr;
  for (GList* window = windows; window; window = window->next) {
    if (g_type_check_instance_is_a(static_cast<GTypeInstance*>(window->data), type)) {
      found = window->data;
    }
  }
  g_list_free(windows);
  return found;
}

GtkFileChooser* FindDialog() {
  return static_cast<GtkFileChooser*>(FindWindow(GTK_TYPE_FILE_CHOOSER_DIALOG));
}

std::vector<std::string> GetChosen() {
  std::vector<std::string> paths;
  GSList* const chosen = gtk_file_chooser_get_filenames(FindDialog());
  for (GSList* path = chosen; path; path = path->next) {
    paths.push_back(static_cast<const char*>(path->data));
  }
  g_slist_free_full(chosen, g_free);
  return paths;
}

}  // namespace

bool FileDialogUser::SeesDialog() { return FindDialog() != nullptr; }

std::string FileDialogUser::GetFolder() {
  const GCharPointer folder(gtk_file_chooser_get_current_folder(FindDialog()), g_free);
  return folder ? folder.get() : "";
}

bool FileDialogUser::SeesMarkedFile() { return GetChosen().size() == 1; }

void FileDialogUser::Choose(const std::string& path) { ChooseAll({path}); }

void FileDialogUser::ChooseAll(const std::vector<std::string>& paths) {
  gtk_file_chooser_set_filename(FindDialog(), paths.front().c_str());
  EXPECT_TRUE(session_.WaitUntil(SeesMarkedFile));
  if (paths.size() > 1) gtk_file_chooser_select_all(FindDialog());
  EXPECT_EQ(GetChosen().size(), paths.size());
  Confirm();
}

void FileDialogUser::SaveAs(const std::string& folder, const std::string& name) {
  gtk_file_chooser_set_current_folder(FindDialog(), folder.c_str());
  gtk_file_chooser_set_current_name(FindDialog(), name.c_str());
  EXPECT_TRUE(session_.WaitUntil(
      [=] { return GetChosen() == std::vector<std::string>{folder + "/" + name}; }));
  Confirm();
}

void FileDialogUser::Type(const std::string& path) {
  GtkWidget* const content = gtk_dialog_get_content_area(GTK_DIALOG(FindDialog()));
  GList* const children = gtk_container_get_children(GTK_CONTAINER(content));
  g_signal_emit_by_name(children->data, "location-popup", path.c_str());
  g_list_free(children);
  Confirm();
}

void FileDialogUser::AnswerQuestion(bool yes) {
  const auto find = [] { return static_cast<GtkDialog*>(FindWindow(GTK_TYPE_MESSAGE_DIALOG)); };
  ASSERT_TRUE(session_.WaitUntil([&] { return find() != nullptr; }));
  gtk_dialog_response(find(), yes ? GTK_RESPONSE_ACCEPT : GTK_RESPONSE_CANCEL);
}

void FileDialogUser::Press(unsigned key) {
  GtkWidget* const dialog = GTK_WIDGET(FindDialog());
  GdkEvent* const event = gdk_event_new(GDK_KEY_PRESS);
  event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(dialog)));
  event->key.keyval = key;
  GdkKeymap* const keymap = gdk_keymap_get_for_display(gtk_widget_get_display(dialog));
  GdkKeymapKey* keys = nullptr;
  int count = 0;
  if (gdk_keymap_get_entries_for_keyval(keymap, key, &keys, &count)) {
    event->key.hardware_keycode = static_cast<guint16>(keys->keycode);
  }
  g_free(keys);
  GdkSeat* const seat = gdk_display_get_default_seat(gtk_widget_get_display(dialog));
  gdk_event_set_device(event, gdk_seat_get_keyboard(seat));
  gtk_main_do_event(event);
  gdk_event_free(event);
}

void FileDialogUser::Confirm() {
  gtk_dialog_response(GTK_DIALOG(FindDialog()), GTK_RESPONSE_ACCEPT);
}

}  // namespace quorli
