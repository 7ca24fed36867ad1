#pragma once

// What an element does when it enters a state, one thing after the other: pictures, sounds, pauses, messages. Here it
// is only told; each element plays it for itself (client/ui/MediaSequence.h).

#include <variant>
#include <vector>

#include "client/data/DataID.h"
#include "core/PackFields.h"

// How an image fills its element: over what is there, with its alpha as it is; blended into it; or with the alpha of
// the element.
namespace image_mode {
constexpr uint32_t Copy = 0;
constexpr uint32_t Blend = 1;
constexpr uint32_t BlendTiles = 2;
constexpr uint32_t ScaleAlpha = 3;
}  // namespace image_mode

// Frames one after the other; done with the last.
struct UIMediaAnimation {
    float duration = 0;  // of all frames, in seconds
    uint32_t imageMode = image_mode::Copy;
    uint32_t unused[2] = {};
    std::vector<DataID> frames;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, duration, imageMode, unused, frames); }
};

struct UIMediaPause {
    float shortest = 0, longest = 0;  // seconds

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, shortest, longest); }
};

struct UIMediaImage {
    DataID image = 0;
    uint32_t imageMode = image_mode::Copy;
    uint32_t unused[2] = {};

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, image, imageMode, unused); }
};

struct UIMediaSecondImage {
    DataID image = 0;
    uint32_t unused[2] = {};

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, image, unused); }
};

struct UIMediaSound {
    DataID sound = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, sound); }
};

// Goes on at another entry.
struct UIMediaJump {
    uint32_t target = 0;
    float probability = 1;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, target, probability); }
};

struct UIMediaMessage {
    uint32_t message = 0;
    float probability = 1;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, message, probability); }
};

struct UIMediaState {
    uint32_t state = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, state); }
};

struct UIMediaMovie {
    int32_t x = 0, y = 0;  // from the element's corner
    PString file;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, x, y, file); }
};

struct UIMediaCursor {
    DataID image = 0;
    uint32_t hotX = 0, hotY = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, image, hotX, hotY); }
};

// The place in this list is the number by which a kind is packed, from 1 on.
using UIMediaKinds = std::variant<UIMediaAnimation, UIMediaPause, UIMediaImage, UIMediaSecondImage, UIMediaSound,
                                  UIMediaJump, UIMediaMessage, UIMediaState, UIMediaMovie, UIMediaCursor>;

struct UIMedia : UIMediaKinds {
    using UIMediaKinds::UIMediaKinds;

    // False for a kind that nobody knows.
    bool Serialize(PackCursor& cursor);
    void CollectDataIDs(QualifiedDataIDSet& out) const;
};
