/*
 * Keeps the rules of a list of weighted texture frames: what may be added, when word and scale may
 * be set, and what is packed.
 */
#include "client/data/TextureFrameList.h"

#include "core/PackFields.h"

TextureRef FetchTexture(DataID id) {
    return GetDataObject(QualifiedDataID(id, data_type::Texture));
}

bool TextureFrame::Serialize(PackCursor& cursor) {
    return PackFields(cursor, offset, id, weight);
}

bool TextureFrameList::Set(uint32_t newWord, float newScale) {
    if (Count()) return false;
    word = newWord;
    scale = newScale;
    return true;
}

bool TextureFrameList::Add(const TextureFrame& frame) {
    // The bound itself is refused too: a weight of 0.0001 fails, one of 0.001 passes.
    constexpr float Unseen = 0.0002f;
    return frame.weight > Unseen && frame.id && !frame.texture && frames.Add(frame);
}

bool TextureFrameList::CopyTo(TextureFrameList& target) const {
    target = *this;
    return true;
}

void TextureFrameList::ReportDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const TextureFrame& frame : frames)
        out.Add(frame.id);
}

// The word is not packed, so a list that is read keeps the word it had.
bool TextureFrameList::Serialize(PackCursor& cursor) {
    return PackFields(cursor, scale, frames);
}
