#pragma once

// From where the first screen looks out over the land: a knoll beside the river, on a fair evening. The arrow keys turn the
// view, and the keys for pages let hours pass. Any key of movement sets the player down on the village's green.

#include "client/input/ActionReceivers.h"
#include "core/PString.h"
#include "core/math/Position.h"

class WorldView;

class StartView final : private InterfaceReceiver {
public:
    // The interface still hears of all keys.
    StartView(WorldView& worldView, InterfaceReceiver* ofInterface);
    StartView(const StartView&) = delete;
    StartView& operator=(const StartView&) = delete;
    ~StartView() override;

    // Once a frame.
    void Update();
    // False where there is no land, and before it has come.
    bool IsSeen() const;
    // It may come still.
    bool IsComing() const { return isThere && !IsSeen(); }
    // The player is in the land.
    bool IsWalking() const { return isWalking; }
    // Tells the player how to walk; empty where he does so already.
    wpstring GetInvitation() const;

private:
    void OnActionPress(uint32_t parameter, float value) override;
    void OnActionRelease(uint32_t action) override;
    void LookAround(float seconds);
    [[nodiscard]] bool SetPlayerDown();
    void PassTime(float seconds);

    WorldView& view;
    InterfaceReceiver* const interface;
    bool isThere = false;
    bool isWalking = false;
    Position eye;
    Vector ahead;
    float turned = 0, wantedTurn = 0;  // degrees
    float hour = 0;                    // a part of the day
    float hoursToPass = 0;
    double updateTime = 0;
};
