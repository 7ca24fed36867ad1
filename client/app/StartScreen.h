#pragma once

// What the window shows while the game has no screens of its own: which game this is, and who plays it where.
//
// The picture is painted when something about it has changed. Where the data files lack a font, it says so in letters
// that the program carries itself.

#include "client/render/Surface.h"
#include "core/PString.h"

class RenderDevice;

class StartScreen {
public:
    // Both are looked at in every frame.
    StartScreen(const PString& accountName, const wpstring& hostName) : account(accountName), host(hostName) {}

    // In the middle of the back buffer.
    void Draw(RenderDevice& device);

private:
    struct Look {
        PString account;
        wpstring host;
        platform::Size room;
        platform::PixelCode code;

        bool operator==(const Look&) const = default;
    };

    static RefHandle<Surface> Paint(RenderDevice& device, const Look& look);

    const PString& account;
    const wpstring& host;
    Look painted{};
    RefHandle<Surface> picture;
};
