#pragma once

#include <webkit2/webkit2.h>

namespace quorli {

// Lists the options of a field within the page. WebKit's own menu may cover the program's bar above
// it, and say what the page likes there.
void ShowOptions(WebKitWebView* view, WebKitOptionMenu* menu, const GdkRectangle& field);

}  // namespace quorli
