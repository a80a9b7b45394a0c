/*
 * Gives GTK widgets the look of the program's design. UseProgramLook loads one style sheet for the
 * whole screen, and MakeIconButton makes buttons whose icons DrawIcon paints in the text colour
 * that this sheet sets. Font sizes and GtkLength both rest on GetScale, which asks the main window
 * for its place and size, so that window has to exist before they are used.
 */
#include "platform/linux/desktop/gtk_look.h"

#include <cmath>
#include <sstream>
#include <string>

#include "kit/ui/layout/layout_fit.h"
#include "kit/ui/look.h"
#include "platform/main_window.h"

namespace quorli {
namespace {

constexpr int kQuestionWidth = 560;
constexpr double kIconSquare = 24;
constexpr double kIconLineWidth = 1.75;

// GTK multiplies its lengths by the monitor's scale factor when it paints, so that factor is
// divided out here. A design scale of 1.5 on a monitor with factor 2 gives 0.75.
double GetScale() {
  const Rect client = GetMainWindow()->GetClientRect();
  GdkMonitor* monitor =
      gdk_display_get_monitor_at_point(gdk_display_get_default(), client.left, client.top);
  return GetDesignScale({client.width(), client.height()}) / gdk_monitor_get_scale_factor(monitor);
}

// The style sheet writes font sizes in an older unit than pixels.
double FontPixels(double size) { return size * 4 / 3 * GetScale(); }

std::string MakeStyleSheet() {
  std::ostringstream css;
  // Colour channels run from 0 to 1 here and to 255 in the sheet, so 0.2 becomes 51. Alpha stays a
  // fraction.
  const auto define = [&css](const char* name, const Color& color) {
    css << "@define-color " << name << " rgba(" << std::lround(color.r * 255) << ","
        << std::lround(color.g * 255) << "," << std::lround(color.b * 255) << "," << color.a
        << ");\n";
  };
  define("card", look::kCard);
  define("ink", look::kInk);
  define("line", look::kLine);
  define("press", look::kPress);
  define("primary", look::kPrimary);
  define("sunk", look::kSunk);
  // At a scale of 1, the size 21 comes out as 28 pixels. The bar's minimum height is one pixel
  // less than the design's, since its border adds that pixel.
  css << ".overlay { background: @card; color: @ink; font-family: 'Noto Sans CJK TC'; font-size: "
      << FontPixels(21) << "px; }\n"
      << ".overlay .bar { min-height: " << GtkLength(look::kTopBar) - 1
      << "px; border-bottom: 1px solid @line; }\n"
      << ".overlay .title { font-weight: bold; font-size: " << FontPixels(28)
      << "px; }\n"
      // WebKit would make its dialogs as wide as the page's address, with the buttons out of reach.
      << ".overlay messagedialog .title { font-size: 0; min-width: " << GtkLength(kQuestionWidth)
      << "px; }\n"
      << ".overlay button { background: none; border: none; box-shadow: none; padding: 0;"
      << " color: @ink; border-radius: " << GtkLength(look::kRControl)
      << "px; min-width: " << GtkLength(look::kHit) << "px; min-height: " << GtkLength(look::kHit)
      << "px; }\n"
      << ".overlay button:hover { background: @sunk; }\n"
      << ".overlay button:active { background: @press; }\n"
      << ".overlay .on_film { color: white; background: rgba(0, 0, 0, 0.6); padding: 8px;"
      << " border-radius: 8px; }\n"
      << ".overlay scale trough { background: @line; border: none; min-height: 4px; }\n"
      << ".overlay scale highlight, .overlay scale slider { background: @primary; border: none;"
      << " box-shadow: none; }\n";
  return css.str();
}

// Runs whenever the icon is painted. trace_lines only has to lay out the path, in units of a
// square of 24; colour, pen and the final stroke come from here.
gboolean DrawIcon(GtkWidget* area, cairo_t* cairo, gpointer trace_lines) {
  GdkRGBA color;
  GtkStyleContext* style = gtk_widget_get_style_context(area);
  gtk_style_context_get_color(style, gtk_style_context_get_state(style), &color);
  gdk_cairo_set_source_rgba(cairo, &color);
  // An area 48 wide gives a scale of 2, which also widens the line from 1.75 to 3.5.
  const double scale = gtk_widget_get_allocated_width(area) / kIconSquare;
  cairo_scale(cairo, scale, scale);
  cairo_set_line_width(cairo, kIconLineWidth);
  cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
  reinterpret_cast<void (*)(cairo_t*)>(trace_lines)(cairo);
  cairo_stroke(cairo);
  return TRUE;
}

}  // namespace

void UseProgramLook() {
  static GtkCssProvider* const provider = gtk_css_provider_new();
  static bool is_loaded = false;
  // The sheet holds finished pixel numbers, so it keeps the scale of the first call.
  if (is_loaded) return;
  is_loaded = true;
  gtk_css_provider_load_from_data(provider, MakeStyleSheet().c_str(), -1, nullptr);
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

int GtkLength(int design_pixels) {
  return static_cast<int>(std::lround(design_pixels * GetScale()));
}

// The area is shown here but the button isn't: the caller has to show it and put it into a
// container.
GtkWidget* MakeIconButton(void (*trace_lines)(cairo_t*)) {
  GtkWidget* area = gtk_drawing_area_new();
  gtk_widget_set_size_request(area, GtkLength(look::kIcon), GtkLength(look::kIcon));
  // Centred, the area keeps the size it asked for even in a larger button. Stretched, it would
  // make DrawIcon enlarge the icon.
  gtk_widget_set_halign(area, GTK_ALIGN_CENTER);
  gtk_widget_set_valign(area, GTK_ALIGN_CENTER);
  gtk_widget_show(area);
  g_signal_connect(area, "draw", G_CALLBACK(DrawIcon), reinterpret_cast<gpointer>(trace_lines));
  GtkWidget* button = gtk_button_new();
  gtk_widget_set_valign(button, GTK_ALIGN_CENTER);
  gtk_container_add(GTK_CONTAINER(button), area);
  return button;
}

}  // namespace quorli
