#pragma once

// The stored description of an audio path, as composers' tools write it. Of all that it may tell, one thing counts
// here: whether sounds on that path have a place.

#include "client/sound/Riff.h"

constexpr uint32_t PathControls3D = 0x10;  // a bit of the first word of its buffer's description

// False when it is no such description.
inline bool ReadAudioPathForm(const std::vector<uint8_t>& form, bool& isPositioned) {
    RiffChunk path, buffer, description;
    uint32_t flags = 0;
    if (!RiffReader(form).Next(path) || path.listName != RiffName("DMAP") ||
        !RiffReader(path).Find(RiffName("DSBC"), buffer) || !RiffReader(buffer).Find(RiffName("dsbd"), description) ||
        !description.Read(0, flags)) {
        return false;
    }
    isPositioned = (flags & PathControls3D) != 0;
    return true;
}

inline std::vector<uint8_t> WriteAudioPathForm(bool isPositioned) {
    RiffWriter form;
    const size_t path = form.Begin(RiffName("RIFF"), RiffName("DMAP"));
    const size_t buffer = form.Begin(RiffName("RIFF"), RiffName("DSBC"));
    form.Add(RiffName("dsbd"), isPositioned ? PathControls3D : 0u);
    form.End(buffer);
    form.End(path);
    return std::move(form.bytes);
}
