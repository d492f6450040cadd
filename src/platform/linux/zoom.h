#pragma once

#include <webkit2/webkit2.h>

namespace tallowick {

// How many times larger than usual the desktop shows its texts.
double text_scaling();

// Draws the page in that size from now on, and larger or smaller as the player wishes: with Ctrl and "+", "-"
// or "0". The wish is remembered.
void follow_zoom(WebKitWebView* view);

}  // namespace tallowick
