/*
 * Fills a window with a news pane. The pane is a member built with this window as its parent, and
 * gets its bounds whenever the window's size changes.
 */
#include "launcher/app/LWebWindow.h"

namespace launcher {

namespace {

TWinCreateParams PaneParams() {
    TWinCreateParams params;
    params.style = platform::style::Child | platform::style::Visible | platform::style::TabStop;
    params.set = TWinCreateParams::Style;
    return params;
}

}  // namespace

LWebWindow::LWebWindow(TWin* parent, const TWinCreateParams& given, const LUrlTable& urls, LNewsHost& host,
                       TWinApp* app)
    : TWin(parent, app), pane(this, PaneParams(), urls, host, app) {
    params = given;
    // Nothing is painted under the page.
    params.background = TGdiObject(platform::Stock(platform::StockObject::NullBrush));
    // Added to the given options, so that those the caller has set stay in force.
    params.options |= TWinCreateParams::HasBackground;
}

bool LWebWindow::OnSize(int32_t width, int32_t height, platform::SizeKind) {
    // Resizing must neither activate the pane nor change its order among the windows.
    pane.SetBounds({0, 0, width, height}, {}, platform::place::NoActivate | platform::place::NoOrder);
    return true;
}

}  // namespace launcher
