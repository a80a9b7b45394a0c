#pragma once

#include <gtk/gtk.h>

namespace quorli {

// Makes the program's colours, fonts and measures those of all widgets in a window of the style
// class "overlay". Style sheets that come later may use the colours too: @ink, @primary.
void UseProgramLook();

// GTK's pixels for a length of the design.
int GtkLength(int design_pixels);

// A button with an icon that is drawn with lines, in a square of 24.
GtkWidget* MakeIconButton(void (*trace_lines)(cairo_t*));

}  // namespace quorli
