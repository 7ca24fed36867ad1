#pragma once

// Skins that show a picture.

#include "launcher/winlib/TDib.h"
#include "launcher/winlib/TSkin.h"

namespace launcher {

class TBitmapSkin : public TSkin {
public:
    enum class Layout : uint8_t { TopLeft, Centered, Stretched, Tiled };

    TBitmapSkin(const platform::ResourceName& picture, const platform::Resources& module);

    void SetLayout(Layout newLayout);
    bool OnMessage(TWinMessage& message) override;
    bool PaintBackground(TDC& dc, platform::Window window) override;

protected:
    // The picture has changed.
    void Forget() { readySize = {}; }

    TDib image;

private:
    void Arrange(TDC& dc, platform::Size room) const;

    Layout layout = Layout::TopLeft;
    // The background as it was last painted: children ask for it often.
    TBitmap ready;
    platform::Size readySize;
};

// A grey picture in the colour that the system's dialogs have. It follows when that changes. The middle grey becomes
// the colour itself.
class TTintedBitmapSkin : public TBitmapSkin {
public:
    TTintedBitmapSkin(const platform::ResourceName& picture, const platform::Resources& module);
    // And serves the window at once.
    TTintedBitmapSkin(TWin& window, const platform::ResourceName& picture);

    bool OnMessage(TWinMessage& message) override;

private:
    void MakeGrey();
    bool Tint();  // false when the colour has not changed

    platform::Color tinted;
};

}  // namespace launcher
