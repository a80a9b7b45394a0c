/*
 * Asks the user for files to open or for a place to save, with one GTK dialog at a time and
 * without blocking the caller. Ask builds the dialog and returns, and the answer comes later as a
 * signal to OnResponse. Saving over an existing file takes a second question first. Finish then
 * notes the folder, closes the dialog and calls back, but only if there are files: whoever cancels
 * isn't reported.
 */
#include "platform/linux/desktop/file_chooser.h"

#include <gtk/gtk.h>

#include <utility>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "platform/service.h"

namespace quorli {
namespace {

// There is nothing else to choose, so it doesn't become a list of filters.
void SetFilter(GtkFileChooser* chooser, const std::vector<std::string>& content_types) {
  // An empty filter would match no file at all.
  if (content_types.empty()) return;
  GtkFileFilter* const filter = gtk_file_filter_new();
  for (const std::string& type : content_types) gtk_file_filter_add_mime_type(filter, type.c_str());
  gtk_file_chooser_set_filter(chooser, filter);
}

void SetStartFolder(GtkFileChooser* chooser, bool saves, const std::string& last) {
  // The folder may have been removed since, or there may be none yet.
  if (g_file_test(last.c_str(), G_FILE_TEST_IS_DIR)) {
    gtk_file_chooser_set_current_folder(chooser, last.c_str());
    return;
  }
  const char* folder =
      g_get_user_special_dir(saves ? G_USER_DIRECTORY_DOWNLOAD : G_USER_DIRECTORY_PICTURES);
  // The special folder is null where the user has none set up, and then it is the home folder.
  gtk_file_chooser_set_current_folder(chooser, folder ? folder : g_get_home_dir());
}

std::vector<std::string> TakeFiles(GtkFileChooser* chooser) {
  std::vector<std::string> files;
  GSList* const names = gtk_file_chooser_get_filenames(chooser);
  for (GSList* name = names; name; name = name->next) {
    files.push_back(static_cast<const char*>(name->data));
  }
  // The list and its names belong to the caller. The names were copied above.
  g_slist_free_full(names, g_free);
  return files;
}

// Asks the dialog itself, since the question isn't kept. It needs an open dialog.
bool IsSaving(GtkWidget* dialog) {
  return gtk_file_chooser_get_action(GTK_FILE_CHOOSER(dialog)) == GTK_FILE_CHOOSER_ACTION_SAVE;
}

GtkWidget* MakeDialog(const FileQuestion& question, const std::string& last_folder) {
  const bool saves = question.is_for_saving;
  GtkWidget* const dialog = gtk_file_chooser_dialog_new(
      GetText(saves ? Text::SaveFileAs : Text::ChooseFiles).c_str(), nullptr,
      saves ? GTK_FILE_CHOOSER_ACTION_SAVE : GTK_FILE_CHOOSER_ACTION_OPEN,
      GetText(Text::Cancel).c_str(), GTK_RESPONSE_CANCEL,
      GetText(saves ? Text::Save : Text::Choose).c_str(), GTK_RESPONSE_ACCEPT, nullptr);
  gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_ACCEPT);
  GtkFileChooser* const chooser = GTK_FILE_CHOOSER(dialog);
  gtk_file_chooser_set_select_multiple(chooser, question.allow_several);
  if (saves) gtk_file_chooser_set_current_name(chooser, question.name.c_str());
  SetStartFolder(chooser, saves, last_folder);
  SetFilter(chooser, question.content_types);
  return dialog;
}

}  // namespace

FileChooser::~FileChooser() { Close(); }

bool FileChooser::Ask(const FileQuestion& question, OnChosen on_chosen) {
  if (!GtkHost::Init()) {
    PostNotice(Text::NotAvailable);
    return false;
  }
  const bool is_new = !dialog_;
  if (is_new) {
    // GTK may run loops of its own while the dialog is open. This timer keeps the program's frames
    // going in them.
    frame_keeper_.emplace();
    // The flag is the index: 0 to open from, 1 to save into.
    dialog_ = MakeDialog(question, last_folders_[question.is_for_saving]);
    on_chosen_ = std::move(on_chosen);
    const auto on_response = +[](GtkDialog*, int response, gpointer chooser) {
      static_cast<FileChooser*>(chooser)->OnResponse(response);
    };
    g_signal_connect(dialog_, "response", G_CALLBACK(on_response), this);
  }
  ComeToFront();
  return is_new;
}

bool FileChooser::ComeToFront() {
  if (!dialog_) return false;
  GtkHost::ShowOverMainWindow(dialog_);
  // Set each time it comes to the front, so the pause in OnResponse begins again.
  shown_at_ = ClockMilliseconds();
  return true;
}

void FileChooser::OnResponse(int response) {
  // Closing the window or pressing Escape counts as cancelling, too.
  if (response != GTK_RESPONSE_ACCEPT) return Finish({});
  // GTK marks the first file by itself, and whoever presses Enter twice would choose it.
  if (ClockMilliseconds() - shown_at_ < kMillisecondsToNotice) return;
  std::vector<std::string> files = TakeFiles(GTK_FILE_CHOOSER(dialog_));
  // Only saving asks, as files to open are expected to exist.
  const bool replaces =
      IsSaving(dialog_) && !files.empty() && g_file_test(files.front().c_str(), G_FILE_TEST_EXISTS);
  replaces ? AskToReplace(files.front()) : Finish(std::move(files));
}

// In the program's words. GTK's own question would also wait in a loop of its own.
void FileChooser::AskToReplace(const std::string& file) {
  // Being modal, it keeps the choice below from changing. It is destroyed along with the dialog,
  // so it can't answer to a chooser that has closed. The "%s" keeps a percent sign in the file's
  // name from being read as a format.
  GtkWidget* const question = gtk_message_dialog_new(
      GTK_WINDOW(dialog_), GtkDialogFlags(GTK_DIALOG_MODAL | GTK_DIALOG_DESTROY_WITH_PARENT),
      GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "%s",
      GetText(Text::AskReplaceFile, SplitPath(file).file).c_str());
  gtk_dialog_add_buttons(GTK_DIALOG(question), GetText(Text::Cancel).c_str(), GTK_RESPONSE_CANCEL,
                         GetText(Text::Replace).c_str(), GTK_RESPONSE_ACCEPT, nullptr);
  const auto on_response = +[](GtkDialog* question, int response, gpointer self) {
    gtk_widget_destroy(GTK_WIDGET(question));
    auto* const chooser = static_cast<FileChooser*>(self);
    // Otherwise the dialog stays open for another name.
    if (response == GTK_RESPONSE_ACCEPT) {
      chooser->Finish(TakeFiles(GTK_FILE_CHOOSER(chooser->dialog_)));
    }
  };
  g_signal_connect(question, "response", G_CALLBACK(on_response), this);
  gtk_widget_show(question);
}

void FileChooser::Finish(std::vector<std::string> files) {
  // Must come before Close, which destroys the dialog that IsSaving asks.
  if (!files.empty()) last_folders_[IsSaving(dialog_)] = SplitPath(files.front()).directory;
  // Taken out first, because Close clears it. It is called last, when no dialog is open any more,
  // so it may call Ask again.
  const OnChosen on_chosen = std::exchange(on_chosen_, nullptr);
  Close();
  if (!files.empty()) on_chosen(std::move(files));
}

void FileChooser::Close() {
  // May be called when nothing is open, as the destructor does. The pointer is cleared before GTK
  // destroys the dialog.
  if (dialog_) gtk_widget_destroy(std::exchange(dialog_, nullptr));
  frame_keeper_.reset();
  on_chosen_ = nullptr;
}

}  // namespace quorli
