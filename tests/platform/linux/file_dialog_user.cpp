/*
 * Plays a person at a GTK file dialog by driving its widgets from within the process, or through
 * xdotool for real key presses and clicks. No dialog is kept between calls: each step looks it up
 * among the toplevel windows, so one must be open except for SeesDialog. GTK loads folders while
 * frames run, hence the waits through the session before a choice is confirmed.
 */
#include "tests/platform/linux/file_dialog_user.h"

#include <gdk/gdkx.h>
#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <atomic>
#include <cstdlib>
#include <memory>
#include <thread>

#include "kit/base/clock.h"

namespace quorli {
namespace {

using GCharPointer = std::unique_ptr<char, decltype(&g_free)>;

// Returns the last toplevel of that type or of one derived from it, or null. Only the list is
// freed, since GTK keeps the windows.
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
  // GTK hands over a copy to free, or null when there is no current folder with a path.
  const GCharPointer folder(gtk_file_chooser_get_current_folder(FindDialog()), g_free);
  return folder ? folder.get() : "";
}

bool FileDialogUser::SeesMarkedFile() { return GetChosen().size() == 1; }

void FileDialogUser::Choose(const std::string& path) { ChooseAll({path}); }

void FileDialogUser::ChooseAll(const std::vector<std::string>& paths) {
  gtk_file_chooser_set_filename(FindDialog(), paths.front().c_str());
  EXPECT_TRUE(session_.WaitUntil(SeesMarkedFile));
  // Marks whatever the folder shows, so the count below fails if other files lie there.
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
  // The first child of the content area is the chooser itself. This signal of it opens the line
  // for a path with the text already in it.
  g_signal_emit_by_name(children->data, "location-popup", path.c_str());
  g_list_free(children);
  Confirm();
}

void FileDialogUser::AnswerQuestion(bool yes) {
  const auto find = [] { return static_cast<GtkDialog*>(FindWindow(GTK_TYPE_MESSAGE_DIALOG)); };
  ASSERT_TRUE(session_.WaitUntil([&] { return find() != nullptr; }));
  gtk_dialog_response(find(), yes ? GTK_RESPONSE_ACCEPT : GTK_RESPONSE_CANCEL);
}

void FileDialogUser::PressQuickly() {
  GtkWidget* const button =
      gtk_dialog_get_widget_for_response(GTK_DIALOG(FindDialog()), GTK_RESPONSE_ACCEPT);
  GtkAllocation place;
  EXPECT_TRUE(session_.WaitUntil([&] {
    gtk_widget_get_allocation(button, &place);
    // GTK gives a widget a width of 1 until it has been laid out, and the place would be wrong
    // before that.
    return place.width > 1;
  }));
  // The allocation counts from the button's GDK window, so that window's origin on the screen is
  // added. With an origin of 100, an x of 20 and a width of 80 the click lands at 160.
  Point corner;
  gdk_window_get_origin(gtk_widget_get_window(button), &corner.x, &corner.y);
  const auto id = gdk_x11_window_get_xid(gtk_widget_get_window(GTK_WIDGET(FindDialog())));
  std::string presses = "xdotool windowfocus " + std::to_string(id) + " mousemove " +
                        std::to_string(corner.x + place.x + place.width / 2) + " " +
                        std::to_string(corner.y + place.y + place.height / 2);
  for (int i = 0; i < 4; ++i)
    presses += " key Down sleep 0.15 key Return sleep 0.15 click 1 sleep 0.15";
  std::atomic<bool> is_over = false;
  // The command blocks until its last press, so it runs beside the frames that let the dialog
  // receive the presses.
  std::thread player([&] {
    EXPECT_EQ(std::system(presses.c_str()), 0);
    is_over = true;
  });
  session_.WaitUntil([&] { return is_over.load(); });
  player.join();
}

void FileDialogUser::Confirm() {
  // Moves the clock on first, so that the answer doesn't count as given too soon. PressQuickly
  // leaves this out.
  SkipTimeForTest(kMillisecondsToNotice);
  gtk_dialog_response(GTK_DIALOG(FindDialog()), GTK_RESPONSE_ACCEPT);
}

}  // namespace quorli
