#pragma once

// Turns what a surface needs into the fragments of its vertex shader, in their order.
//
// A fragment that reads constants of a light reads those of the next light when it comes again: the lights of a kind
// stand in one order everywhere.

#include <vector>

#include "fragment/FragmentLibrary.h"
#include "fragment/FragmentNames.h"

class LayerFragments final : public FragmentCompiler {
public:
    void Reset() { *this = {}; }

    void SetTexCoordSources(const uint32_t* newSources, uint32_t count) override;
    void MarkStage(uint32_t stage) override;
    void SetFeatureBits(uint32_t low, uint32_t) override { features = low; }
    void SetLightCounts(const LightCounts& counts) override { lights = counts; }
    uint32_t BuildFragmentList(const uint32_t* fragmentIds, const uint32_t*& out) override;

private:
    static constexpr uint32_t Stages = 4;
    enum class Lighting : uint8_t { None, Vertices, Bump, Specular, BumpSpecular };

    Lighting Mode() const;
    bool Has(uint32_t feature) const { return features & feature; }
    bool HasSource(uint32_t source) const;
    bool IsPresent(Fragment fragment) const;

    void Add(Fragment fragment) { list.push_back(fragment); }
    // One of a family: for each stage, or for each set within a stage.
    void Add(Fragment first, uint32_t place) { Add(static_cast<Fragment>(static_cast<uint32_t>(first) + place)); }
    // Unless it stands there already.
    template <class... Fragments>
    void Need(Fragments... fragments) {
        for (const Fragment each : {fragments...}) {
            if (!IsPresent(each)) Add(each);
        }
    }
    void NeedBumpLight();
    void NeedTangents();

    void AddAnisotropicCoordinates(Lighting mode);
    void AddTextureHalfway();
    void AddCoordinates(uint32_t stage);
    void AddLights(bool hasHighlights);
    void AddBumpLight(bool hasHighlights);
    void AddColors(Lighting mode);
    void AddFog();

    const uint32_t* sources = nullptr;
    uint32_t stageCount = 0;
    bool isMarked[Stages] = {};
    uint32_t features = 0;
    LightCounts lights;
    std::vector<Fragment> list;
};
