#pragma once

// Pictures that the player takes of the game.

#include "client/render/Surface.h"
#include "client/ui/UIMessageListener.h"

class WorldView;

// Saves one as "cap0.jpg", "cap1.jpg" and so on: the first that is not in the folder yet. False when there is no picture,
// or it cannot be written.
[[nodiscard]] bool ScreenCapture(const RefHandle<Surface>& picture, const PString& folder);

// Takes one, into the user's folder, whenever the player's key for it was pressed.
class ScreenCaptureKey final : private UIMessageListener {
public:
    // The interface is there already, and outlives it.
    explicit ScreenCaptureKey(WorldView& worldView);

private:
    void OnMessage(uint32_t message, uintptr_t data) override;

    WorldView& view;
};
