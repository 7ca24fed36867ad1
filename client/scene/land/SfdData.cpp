/*
 * Decides what covers the ground at x, y. An entry is found by key and a band of it by slope;
 * Resolve then draws the band's pairs, masks and colours into a SurfaceRecord. The draws take x, y
 * and fixed seeds, different for each, so changing a seed changes the look of all the land that
 * uses it. The rest packs the data and reports the ids that they name.
 */
#include "client/scene/land/SfdData.h"

#include <algorithm>

static const DataClass sfdData(SfdData::Type, NewDataObject<SfdData>);

namespace {

// Takes as long as the exponent has bits: it comes from a file.
float Power(float base, uint32_t exponent) {
    float power = 1;
    // Squares the base for each bit and multiplies where the bit is set: 5 is binary 101, so base
    // and base^4 are taken. Exponent 0 gives 1.
    for (; exponent; exponent >>= 1, base *= base) {
        if (exponent & 1) power *= base;
    }
    return power;
}

// As hue, saturation and value, with these offsets. Most ground varies by its value alone: then all channels grow
// alike.
RGBAColor Shifted(const RGBAColor& color, float hueOffset, float saturationOffset, float valueOffset) {
    RGBAColor shifted;
    const float brightest = std::max({color.r, color.g, color.b});
    // Black has no brightest channel to divide by and takes the other way.
    if (hueOffset == 0 && saturationOffset == 0 && brightest > 0) {
        // With a brightest channel of 0.5 and an offset of 0.1 the growth is 1.2, so 0.5, 0.25, 0
        // becomes 0.6, 0.3, 0: the value rises by the offset, hue and saturation stay.
        const float growth = 1 + valueOffset / brightest;
        shifted = {color.r * growth, color.g * growth, color.b * growth, 1};
    } else {
        float hue, saturation, value;
        color.ToHSV(hue, saturation, value);
        shifted.FromHSV(hue + hueOffset, saturation + saturationOffset, value + valueOffset);
    }
    // Offsets can lead out of the range: -0.6 on a brightest channel of 0.5 gives a growth of
    // -0.2.
    shifted.ClampLow();
    shifted.ClampHigh();
    return shifted;
}

}  // namespace

// A draw of 0.5 gives 0, 1 gives `high` and 0 gives `low`, which brings its own sign. With `high`
// 0.2 and exponent 2, a draw of 0.75 gives 0.5^2 * 0.2 = 0.05; higher exponents keep more draws
// near 0.
float ColourVariation::Channel::Offset(float drawn) const {
    if (!Varies()) return 0;
    // Exponent 0 would make every power 1, and each draw would jump to the full `low` or `high`.
    const uint32_t power = std::max(exponent, 1u);
    return drawn >= 0.5f ? Power((drawn - 0.5f) * 2, power) * high : Power((0.5f - drawn) * 2, power) * low;
}

void SurfaceBand::ChooseColours(uint32_t x, uint32_t y, SurfaceRecord& out) const {
    const ColourVariation* const chosen = colours.Choose(x, y, 98384381);
    if (!chosen) {
        out.firstColor = {};
        return;
    }
    const auto& [hue, saturation, value] = chosen->channels;
    // Without variation the colours are passed on as they are, alpha included, and nothing is
    // drawn.
    if (!hue.Varies() && !saturation.Varies() && !value.Varies()) {
        out.firstColor = chosen->nearColor;
        out.secondColor = chosen->farColor;
        return;
    }
    // Drawn once for both colours, so that near and far grow lighter or darker together. The far
    // one takes half, 0.1 for 0.2, and keeps its hue and saturation.
    const float valueOffset = value.Offset(LandRandom(x, y, 9331, 1));
    out.firstColor = Shifted(chosen->nearColor, hue.Offset(LandRandom(x, y, 8843943, 1)),
                             saturation.Offset(LandRandom(x, y, 1384743, 1)), valueOffset);
    out.secondColor = Shifted(chosen->farColor, 0, 0, valueOffset / 2);
}

bool SurfaceBand::Resolve(uint32_t x, uint32_t y, SurfaceRecord& out) const {
    constexpr uint32_t PairSeeds[] = {3950583, 9439293, 48343921};
    constexpr uint32_t MaskSeeds[] = {9348347, 49843233, 9853424, 8534401};
    // Checked before anything is written, so a false leaves `out` untouched. The other pairs and
    // masks may be missing; their places in `out` then keep what the caller put there.
    if (pairs[0].IsEmpty() || masks[0].IsEmpty() || masks[1].IsEmpty()) return false;
    for (size_t i = 0; i < pairs.size(); i++) {
        if (const WeightedPair* const chosen = pairs[i].Choose(x, y, PairSeeds[i]))
            out.pairs[i] = {chosen->value, chosen->repeat};
    }
    for (size_t i = 0; i < masks.size(); i++) {
        if (const WeightedPair* const chosen = masks[i].Choose(x, y, MaskSeeds[i])) out.masks[i] = chosen->value;
    }
    ChooseColours(x, y, out);
    return true;
}

const SurfaceBand* SurfaceEntry::FindBand(float slope) const {
    // The limits are squared here, so the slope must come in as a square too: limits of 0.5 and 1
    // take 0.25 to 1. Both ends count, and where two bands meet the earlier one wins.
    const auto found = std::ranges::find_if(bands, [slope](const SurfaceBand& each) {
        return each.slopeMin * each.slopeMin <= slope && slope <= each.slopeMax * each.slopeMax;
    });
    return found == bands.end() ? nullptr : &*found;
}

const SurfaceEntry* SfdData::Find(const std::vector<SurfaceEntry>& entries, uint32_t key) {
    const auto found = std::ranges::find(entries, key, &SurfaceEntry::key);
    return found == entries.end() ? nullptr : &*found;
}

// --- packing ---

bool WeightedPair::Serialize(PackCursor& cursor) {
    return PackFields(cursor, value, weight, repeat);
}

bool ColourVariation::Channel::Serialize(PackCursor& cursor) {
    return PackFields(cursor, low, high, exponent);
}

bool ColourVariation::Serialize(PackCursor& cursor) {
    return PackFields(cursor, farColor, nearColor, channels, weight);
}

// The second mask comes last of them.
bool SurfaceBand::Serialize(PackCursor& cursor) {
    return PackFields(cursor, slopeMin, slopeMax, value, wordA, wordB, surface, colours, pairs[0], masks[0], masks[2],
                      masks[3], masks[1], pairs[1], pairs[2]);
}

bool SurfaceEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, bands, word);
}

bool SfdData::Serialize(PackCursor& cursor) {
    return PackField(cursor, word) && DataObject::Serialize(cursor) &&
           PackFields(cursor, baseTexture, baseScale, material, detailTexture, detailScale, detailScrollU,
                      detailScrollV, terrain, roads);
}

void SfdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DataID id : {baseTexture, material, detailTexture})
        out.Add(id);
    // Serves pairs and masks alike, as both are lists whose elements carry an id in `value`.
    const auto add = [&out](const auto& lists) {
        for (const auto& list : lists) {
            for (const WeightedPair& each : list.elements)
                out.Add(each.value);
        }
    };
    for (const auto* entries : {&terrain, &roads}) {
        for (const SurfaceEntry& entry : *entries) {
            for (const SurfaceBand& band : entry.bands) {
                out.Add(band.surface);
                add(band.pairs);
                add(band.masks);
            }
        }
    }
}

void SfdData::Reset() {
    word = detailTexture = 0;
    detailScale = 1;
    detailScrollU = detailScrollV = 0;
    terrain.clear();
    roads.clear();
}
