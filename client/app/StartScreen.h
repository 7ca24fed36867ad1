#pragma once

// What the window shows while the game has no screens of its own: which game this is, who plays it where, and what other
// parts of the program have to say, each in a line of its own.
//
// The picture is painted when something about it has changed. Where the data files lack a font, it says so in letters
// that the program carries itself.

#include <map>

#include "client/render/Surface.h"
#include "core/PString.h"

class RenderDevice;

class StartScreen {
public:
    // Both are looked at in every frame.
    StartScreen(const PString& accountName, const wpstring& hostName) : account(accountName), host(hostName) {}

    // Lines stand in the order of their names. An empty text takes the line away.
    void SetLine(const PString& name, const wpstring& text);

    // Small and in the upper left corner, where it leaves room for what there is to see.
    void StandAside(bool on) { isAside = on; }

    // In the middle of the back buffer, unless it stands aside.
    void Draw(RenderDevice& device);
    // How far its upper edge was from that of the window; 0 before it was drawn.
    uint32_t RoomAbove() const { return roomAbove; }

private:
    using Lines = std::map<PString, wpstring>;
    struct Look {
        PString account;
        wpstring host;
        Lines lines;
        platform::Size room;
        platform::PixelCode code;
        bool isAside;

        bool operator==(const Look&) const = default;
    };

    static RefHandle<Surface> Paint(RenderDevice& device, const Look& look);

    const PString& account;
    const wpstring& host;
    Lines lines;
    Look painted{};
    RefHandle<Surface> picture;
    uint32_t roomAbove = 0;
    bool isAside = false;
};
