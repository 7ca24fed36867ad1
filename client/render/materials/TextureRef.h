#pragma once

// A texture stage: where its texture and coordinates come from, and how its colour meets that of the stages in front.
// Without a texture it is opaque white.

#include "client/render/Texture.h"
#include "core/PackFields.h"
#include "fragment/FragmentLibrary.h"
#include "platform/graphics/GraphicsStates.h"

struct TextureRef {
    using Operation = platform::TextureOperation;
    using Argument = platform::TextureArgument;

    PString name;  // of the texture's source; travels in no record
    DataID textureId = 0;
    RefHandle<Texture> texture;

    Operation colorOperation = Operation::SelectArgument2;
    Argument colorArguments[2] = {Argument::Texture, Argument::Diffuse};
    Operation alphaOperation = Operation::SelectArgument2;
    Argument alphaArguments[2] = {Argument::Texture, Argument::Diffuse};
    platform::TextureAddress addressU = platform::TextureAddress::Wrap;
    platform::TextureAddress addressV = platform::TextureAddress::Wrap;
    platform::TextureFilter minify = platform::TextureFilter::Linear;
    platform::TextureFilter magnify = platform::TextureFilter::Linear;
    uint32_t coordinates = 0;  // coordinate_source
    uint32_t unused[2] = {};

    void SetColor(Operation operation, Argument first, Argument second) {
        colorOperation = operation;
        colorArguments[0] = first;
        colorArguments[1] = second;
    }
    void SetAlpha(Operation operation, Argument first, Argument second) {
        alphaOperation = operation;
        alphaArguments[0] = first;
        alphaArguments[1] = second;
    }
    void SetAddress(platform::TextureAddress address) { addressU = addressV = address; }
    void SetFilter(platform::TextureFilter filter) { minify = magnify = filter; }

    // One that was made at run time.
    void SetTexture(RefHandle<Texture> newTexture) {
        name = {};
        textureId = 0;
        texture = std::move(newTexture);
    }
    // False when it cannot be had.
    bool SetTextureId(PString newName, DataID id) {
        name = std::move(newName);
        textureId = id;
        return Reload();
    }
    // By the stored id; a stage without one needs nothing.
    bool Reload() {
        if (textureId == 0) return true;
        texture = GetTextureObject(textureId);
        return texture.Get() != nullptr;
    }
    void ReleaseTexture() {
        if (textureId) texture.Release();
    }

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, textureId, colorOperation, colorArguments, alphaOperation, alphaArguments, addressU,
                          addressV, minify, magnify, coordinates, unused);
    }
};
