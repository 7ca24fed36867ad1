#pragma once

// Textures in a row, each with a weight and an offset, under one scale.

#include "client/data/FetchData.h"
#include "core/DynArray.h"

using TextureRef = RefHandle<DataObject>;
// Null when there is no such texture.
TextureRef FetchTexture(DataID id);

struct TextureFrame {
    float offset = 0;
    DataID id = 0;
    float weight = 1;
    TextureRef texture;  // not packed

    bool Serialize(PackCursor& cursor);
};

class TextureFrameList {
public:
    float Scale() const { return scale; }
    uint32_t Word() const { return word; }
    uint32_t Count() const { return frames.Count(); }
    const TextureFrame& operator[](uint32_t index) const { return frames[index]; }
    TextureFrame& operator[](uint32_t index) { return frames[index]; }
    const TextureFrame* begin() const { return frames.begin(); }
    const TextureFrame* end() const { return frames.end(); }

    // False, and nothing changes, once there are frames.
    bool Set(uint32_t newWord, float newScale);
    // False for a frame that shows nothing, or that holds its texture already.
    bool Add(const TextureFrame& frame);
    void Clear() { frames.Destroy(); }
    // Both hold the textures then.
    bool CopyTo(TextureFrameList& target) const;
    void ReportDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const;

    bool Serialize(PackCursor& cursor);

private:
    float scale = 1;
    DynArray<TextureFrame> frames;
    uint32_t word = 0;
};
