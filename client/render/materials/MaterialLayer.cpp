/*
 * Decides where a layer applies, carries it to and from its record, and keeps its vertex shaders,
 * one entry for each number of lights. PrepareShaders fills that list through WantedLights and
 * Wish and ties the layer to one vertex format until ForgetShaders. FindShader then picks from the
 * list and needs PrepareShaders to have succeeded, because its last resort is the first entry.
 */
#include "client/render/materials/MaterialLayer.h"

#include <algorithm>
#include <utility>

#include "client/services/CrashReporter.h"

using namespace shader_feature;

namespace {

template <class Item>
bool Insert(std::vector<Item>& list, uint32_t index, Item item) {
    // An index equal to the size appends; anything beyond is refused and leaves the list alone.
    if (index > list.size()) return false;
    list.insert(list.begin() + index, std::move(item));
    return true;
}

bool PackText(PackCursor& cursor, PString& text) {
    uint32_t length = text.Length();
    if (!PackCount(cursor, length, 1)) return false;
    std::string bytes(text.AsView());
    // When reading, this makes room for as many bytes as the record announces; when writing, the
    // length is already right.
    bytes.resize(length);
    if (!cursor.Copy(bytes.data(), length)) return false;
    // Going through c_str ends the text at its first zero byte: five bytes "ab", zero, "cd" become
    // "ab".
    if (cursor.IsUnPacking()) text = PString(std::string_view(bytes.c_str()));
    return true;
}

}  // namespace

bool MaterialLayer::InsertStage(uint32_t index, TextureRef stage) {
    return Insert(stages, index, std::move(stage));
}

bool MaterialLayer::InsertModifier(uint32_t index, UVModifier modifier) {
    return Insert(modifiers, index, std::move(modifier));
}

bool MaterialLayer::IsOnDevice(uint32_t level) const {
    // Level 1 gives the bit FixedFunctions, 2 gives Shaders and 3 gives BetterShaders. Level 0
    // gives none, so a layer with any device condition is then refused. As one bit at most is set,
    // two device conditions in one layer cannot both hold.
    const uint32_t holds = level ? layer_condition::FixedFunctions << (level - 1) : 0;
    return !stages.empty() && !(conditions & layer_condition::OfDevice & ~holds) &&
           !(exceptions & layer_condition::OfDevice & holds);
}

bool MaterialLayer::IsDrawn(uint32_t pass, bool isIntoTexture) const {
    // A pass of 3 or more sets no pass bit: layers that ask for a certain pass are left out, those
    // without such a condition are still drawn.
    const uint32_t holds =
        (pass < 3 ? layer_condition::FirstPass << pass : 0) | (isIntoTexture ? layer_condition::IntoTexture : 0);
    return !(conditions & layer_condition::OfDraw & ~holds) && !(exceptions & layer_condition::OfDraw & holds);
}

// --- the record -----------------------------------------------------------------------------------------------------

// A word for each option.
bool MaterialLayer::SerializeOptions(PackCursor& cursor) {
    // The position is the place in the record, the value the bit in features: the third word
    // belongs to bit 10. Changing the order changes the record's format.
    constexpr uint32_t order[] = {0, 1, 10, 11, 2, 3, 4, 5, 6, 7, 8, 12, 9};
    if (!PackUInt32(cursor, extraOption)) return false;
    uint32_t found = 0;
    for (const uint32_t bit : order) {
        bool isSet = features >> bit & 1;
        if (!PackBool32(cursor, isSet)) return false;
        found |= uint32_t{isSet} << bit;
    }
    // Runs when writing, too, and leaves just the thirteen listed bits. Bit 13 of GetFeatureFlags
    // comes from flags, which travel separately.
    features = found;
    return true;
}

bool MaterialLayer::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, conditions, exceptions, stages)) return false;
    // The stages must be packed first, for their number tells a reader whether modifiers follow.
    // With five stages there are none in the record.
    if (stages.size() <= MostStagesWithModifiers && !PackField(cursor, modifiers)) return false;
    uint32_t format = vertexFormat;  // travels, but only a draw can tell
    return PackFields(cursor, sourceBlend, destinationBlend, depthCompare, writesDepth, cullMode, hasAlphaTest,
                      alphaWave) &&
           SerializeOptions(cursor) && PackFields(cursor, ambient, diffuse, specular, power, flags, unused, format) &&
           PackText(cursor, vertexShaderText) && PackText(cursor, pixelShaderText);
}

// --- shaders --------------------------------------------------------------------------------------------------------

std::vector<LightCounts> MaterialLayer::WantedLights() const {
    const uint32_t mostPoint = features & NoPointLights ? 0 : 1;
    const bool hasDirectional = !(features & NoDirectionalLights);
    std::vector<LightCounts> wanted;
    // Every mix of up to four directional lights and one point light, except none at all: nine
    // entries, or four with NoPointLights.
    if (features & Lit || (features & Bump && features & BumpSpecular)) {
        for (uint32_t point = 0; point <= mostPoint; point++) {
            for (uint32_t directional = 0; directional <= (hasDirectional ? 4u : 0u); directional++) {
                if (point || directional) wanted.push_back({directional, point});
            }
        }
    } else if (features & Bump) {
        // Bump without highlights handles a single light, so there is one shader for a lamp and
        // one for a directional light.
        if (mostPoint) wanted.push_back({0, 1});
        if (hasDirectional) wanted.push_back({1, 0});
    }
    if (wanted.empty()) wanted.push_back({});  // unlit, or lit by nothing but the common light
    return wanted;
}

VertexShaderWish MaterialLayer::Wish(uint32_t format, bool hasColor) const {
    VertexShaderWish wish{.format = format, .features = GetFeatureFlags(), .text = vertexShaderText};
    // A shader written by hand is asked for by format and text alone; features, coordinates and
    // matrices play no part.
    if (!wish.text.IsEmpty()) return {.format = format, .text = vertexShaderText};
    // Vertices without a colour cannot feed fragments that read one.
    if (!hasColor) wish.features &= ~(VertexDiffuse | VertexAmbient);
    wish.sources.fill(coordinate_source::None);
    for (size_t i = 0; i < std::min(stages.size(), wish.sources.size()); i++) {
        wish.sources[i] = stages[i].coordinates;
    }
    for (const UVModifier& each : modifiers) {
        // SetupStages fills matrices by the same two tests, a modifier for the stage and
        // coordinates that are not None. Both must change together, or the constants no longer fit
        // the shader.
        if (each.stage < wish.sources.size() && wish.sources[each.stage] != coordinate_source::None)
            wish.matrices |= 1u << each.stage;
    }
    return wish;
}

bool MaterialLayer::PrepareShaders(ShaderLibrary& library, uint32_t format, bool hasColor) {
    if (format == 0) return false;
    if (vertexFormat && vertexFormat != format) {
        // The exchange lets the message out once, not at every draw, until ForgetShaders.
        if (!std::exchange(hasRefused, true)) {
            CrashReporter::DebugPrint(
                "A surface stays unseen, for its material was drawn with vertices %08x before and now gets %08x",
                vertexFormat, format);
        }
        return false;
    }
    // An empty list is an answer as well: after a failure the library is not asked again for the
    // same format and colour.
    if (vertexFormat && hadColor == hasColor) return !shaders.empty();
    vertexFormat = format;
    hadColor = hasColor;
    shaders.clear();
    VertexShaderWish wish = Wish(format, hasColor);
    for (const LightCounts& lights : WantedLights()) {
        // Text written by hand gets the same wish for each number of lights, so the entries differ
        // in their counts alone.
        if (wish.text.IsEmpty()) wish.lights = lights;
        if (std::shared_ptr<VertexShader> found = library.FindVertexShader(wish))
            shaders.push_back({lights, std::move(found)});
    }
    return !shaders.empty();
}

const MaterialLayer::ShaderEntry& MaterialLayer::FindShader(const LightCounts& lights) const {
    const auto exact = std::ranges::find(shaders, lights, &ShaderEntry::lights);
    if (exact != shaders.end()) return *exact;
    // The most lights, of the kind of which there are more, that are not more than there are; then those of the other
    // kind, so that a second lamp does not put out the sun.
    const bool hasMoreLamps = lights.directional < lights.point;
    const auto kind = hasMoreLamps ? &LightCounts::point : &LightCounts::directional;
    const auto other = hasMoreLamps ? &LightCounts::directional : &LightCounts::point;
    const auto rank = [&](const LightCounts& each) {
        // Example: one directional light and three lamps make point the leading kind. The entry
        // with one of each ranks (1, 2), a lamp alone (1, 1), and a lamp with two directional
        // lights (1, 0), as that is more than there are. The first wins.
        return std::pair(each.*kind, each.*other <= lights.*other ? each.*other + 1 : 0);
    };
    const ShaderEntry* best = nullptr;
    for (const ShaderEntry& each : shaders) {
        if (each.lights.*kind <= lights.*kind && (!best || rank(each.lights) > rank(best->lights))) best = &each;
    }
    // Nothing fits, for example, when there are no lights and each entry wants a directional one.
    return best ? *best : shaders.front();
}
