#pragma once

// The scripts of effects that an object plays by itself, beside its motions.

#include <list>

#include "client/anim/EffectScript.h"
#include "client/anim/EffectTrack.h"

class IMotionHost;

struct FxScriptTrack final : EffectTrack {
    FxScriptTrack() = default;
    explicit FxScriptTrack(DataID ofScript) : script(ofScript) {}

    DataID script = 0;
    RefHandle<EffectScript> loaded;

    // False when the script cannot be had.
    [[nodiscard]] bool Fetch();
    bool Serialize(PackCursor& cursor) override;
};

class FxScriptTrackList final : public PackObj {
public:
    explicit FxScriptTrackList(IMotionHost& visualObject) : owner(visualObject) {}

    // False when there is no such script.
    [[nodiscard]] bool Play(DataID script);
    // Takes their effects back.
    void Clear();
    void SetPaused(bool on) { isPaused = on; }
    uint32_t Count() const { return static_cast<uint32_t>(tracks.size()); }
    // Once a frame.
    void Update(float seconds);

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, tracks); }

private:
    IMotionHost& owner;
    bool isPaused = false;
    std::vector<FxScriptTrack> tracks;  // the oldest first
};
