/*
 * Keeps the one pointer to the program's window, without owning the window.
 */
#include "platform/main_window.h"

namespace quorli {
namespace {

MainWindow* g_main_window = nullptr;

}  // namespace

MainWindow* GetMainWindow() { return g_main_window; }

void SetMainWindow(MainWindow* window) { g_main_window = window; }

}  // namespace quorli
