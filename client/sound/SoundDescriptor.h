#pragma once

// What somebody wants to hear. What is left at 0 goes as the info of the sound or music says.

#include "client/data/DataID.h"

class IPositionSource;

enum class SoundLoop : uint32_t { AsInfo = 0, Once = 1, Loop = 2 };
enum class SoundKind : uint32_t {
    AsInfo = 0,
    Music = 1,
    Effect = 2,  // these are limited in number
    UniqueMusic = 3,
    UniqueEffect = 4,
    Exclusive = 5,  // nothing else is heard meanwhile
};
enum class SoundPlayMode : uint32_t { AsInfo = 0, Track = 1, Overlapping = 2 };
enum class SoundGroup : uint32_t { Effects = 0, Music = 1, PlayerMusic = 2, Ambient = 3 };

struct SoundDescriptor {
    DataID id = 0;                            // of a sound info or a music info
    const IPositionSource* source = nullptr;  // null: from nowhere
    float volume = 1;
    float pitch = 1;
    SoundLoop loop = SoundLoop::AsInfo;
    SoundKind kind = SoundKind::AsInfo;
    SoundPlayMode playMode = SoundPlayMode::AsInfo;
    SoundGroup group = SoundGroup::Effects;
};
