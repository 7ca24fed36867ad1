#pragma once

// Pages to be printed, as pictures. Nothing is drawn between two pages.

#include <functional>

#include "launcher/winlib/TDC.h"

namespace launcher {

class TPrintDC : public TDC {
public:
    // Gets each page when it is done; the bitmap goes with it.
    using PageReceiver = std::function<void(const TBitmap& page)>;

    TPrintDC(platform::Size pixels, int32_t dotsPerInch, PageReceiver receiver);
    ~TPrintDC() override { RestoreAll(); }

    platform::Size PagePixels() const { return pixels; }
    int32_t DotsPerInch() const { return dotsPerInch; }
    // False when there is no memory for a page.
    [[nodiscard]] bool StartPage();
    void EndPage();

private:
    const platform::Size pixels;
    const int32_t dotsPerInch;
    const PageReceiver receiver;
    std::unique_ptr<TBitmap> page;
    platform::DrawHandle noPage;
};

}  // namespace launcher
