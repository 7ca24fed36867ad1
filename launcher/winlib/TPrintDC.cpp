#include "launcher/winlib/TPrintDC.h"

namespace launcher {

TPrintDC::TPrintDC(platform::Size pixels, int32_t dotsPerInch, PageReceiver receiver)
    : pixels(pixels), dotsPerInch(dotsPerInch), receiver(std::move(receiver)) {
    Own(std::make_unique<platform::Canvas>());
    noPage = Canvas().Selected(platform::DrawKind::Bitmap);
}

bool TPrintDC::StartPage() {
    const platform::DrawHandle made = platform::CreateBitmap(pixels);
    if (!made) return false;
    page = std::make_unique<TBitmap>(made, true);
    Canvas().Select(made);
    Canvas().Fill(platform::PixelRect::Of({}, pixels), platform::Rgb(255, 255, 255));
    return true;
}

void TPrintDC::EndPage() {
    Canvas().Select(noPage);
    if (page) receiver(*page);
    page = nullptr;
}

}  // namespace launcher
