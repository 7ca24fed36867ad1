#pragma once

#include "launcher/app/LNewsPane.h"

namespace launcher {

// A window that is all web page.
class LWebWindow : public TWin {
public:
    LWebWindow(TWin* parent, const TWinCreateParams& given, const LUrlTable& urls, LNewsHost& host,
               TWinApp* app = nullptr);

    LNewsPane& Pane() { return pane; }
    bool OnSize(int32_t width, int32_t height, platform::SizeKind kind) override;

private:
    LNewsPane pane;
};

}  // namespace launcher
