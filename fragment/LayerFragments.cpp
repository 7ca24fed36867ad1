/*
 * Builds the list of vertex shader fragments for one surface. The setters store texture sources,
 * marked stages, feature bits and light counts; BuildFragmentList then picks a lighting mode and
 * appends position, coordinates, colours, fog and outputs to the shared list, which it translates
 * into the host's ids. Need appends a fragment unless it is there, for values that are computed
 * once, while Add appends it regardless. That difference matters for fragments that read a light,
 * as a second one moves on to the next light.
 */
#include "fragment/LayerFragments.h"

#include <algorithm>

using enum Fragment;

// Keeps the pointer and copies nothing, so the array must live until the list is built. Null means
// no stages, and those beyond the fourth are ignored.
void LayerFragments::SetTexCoordSources(const uint32_t* newSources, uint32_t count) {
    sources = newSources;
    stageCount = newSources ? std::min(count, Stages) : 0;
}

// A marked stage gets a texture matrix, unless its source is None. The mark stays until Reset.
void LayerFragments::MarkStage(uint32_t stage) {
    if (stage < Stages) isMarked[stage] = true;
}

// The order of the tests decides when features compete: Lit with Specular wins over Bump, but Bump
// wins over Lit alone. Specular without Lit has no effect here.
LayerFragments::Lighting LayerFragments::Mode() const {
    using namespace shader_feature;
    if (Has(Lit) && Has(Specular)) return Lighting::Specular;
    if (Has(Bump)) return Has(BumpSpecular) ? Lighting::BumpSpecular : Lighting::Bump;
    return Has(Lit) ? Lighting::Vertices : Lighting::None;
}

// Looks at the stages in use only. Without sources the range is empty and the answer is false.
bool LayerFragments::HasSource(uint32_t source) const {
    return std::find(sources, sources + stageCount, source) != sources + stageCount;
}

bool LayerFragments::IsPresent(Fragment fragment) const {
    return std::ranges::find(list, fragment) != list.end();
}

// With lights of both kinds the point light wins. AddTextureHalfway and AddBumpLight choose by the
// same test, and must, or direction and colour would come from different lights.
void LayerFragments::NeedBumpLight() {
    Need(TransformModelPosToViewPos);
    if (lights.point) {
        Need(GetBumpLightDirectionFromPointLight, ComputeBumpPointLightAttenuation);
    } else {
        Need(GetBumpLightDirectionFromDirLight, ComputeBumpDirLightAttenuation);
    }
}

// Each vector is fetched before it is transformed, since Need appends its arguments from left to
// right.
void LayerFragments::NeedTangents() {
    Need(GetModelTangentS, TransformModelTangentSToViewTangentS, GetModelTangentT, TransformModelTangentTToViewTangentT,
         GetModelNormal, TransformModelNormalToViewNormal);
}

// --- coordinates ----------------------------------------------------------------------------------------------------

void LayerFragments::AddAnisotropicCoordinates(Lighting mode) {
    Need(TransformModelPosToViewPos, CalculateViewVertexToEyeVector, GetModelNormal, TransformModelNormalToViewNormal);
    if (mode == Lighting::Specular || lights == LightCounts()) {  // which needs the lights' own halfway vectors
        Need(CalculateFakeLightViewHalfVector, CalculateAnisotropicTexCoordFakeLight);
    } else if (lights.point) {
        Need(CalculatePtLightViewHalfVector, CalculateAnisotropicTexCoordPointLight);
    } else {
        Need(CalculateDirLightViewHalfVector, CalculateAnisotropicTexCoordDirLight);
    }
}

// The halfway vector needs the light's direction and the eye vector, so these stand in front.
// NeedBumpLight then finds the direction present and adds just the attenuation. In a bump mode
// AddBumpLight later skips all that is here, so the light is not read twice.
void LayerFragments::AddTextureHalfway() {
    Need(TransformModelPosToViewPos,
         lights.point ? GetBumpLightDirectionFromPointLight : GetBumpLightDirectionFromDirLight,
         CalculateViewVertexToEyeVector, CalculateBumpLightHalfVector);
    NeedTangents();
    NeedBumpLight();
    Need(TransformBumpLightHalfVectorToTexLightHalfVector, AttenuateTexLightHalfVector);
}

void LayerFragments::AddCoordinates(uint32_t stage) {
    const uint32_t source = sources[stage];
    switch (source) {
        // Leaves before the matrix and the output, so the stage adds nothing at all.
        case coordinate_source::None: return;
        case coordinate_source::Reflection:
            Need(TransformModelPosToViewPos, CalculateViewVertexToEyeVector, GetModelNormal,
                 TransformModelNormalToViewNormal, CalculateViewNormalReflectionVector);
            Add(CopyViewNormalReflectionToTex0, stage);
            break;
        case coordinate_source::Anisotropic: Add(CopyAnisotropicTexCoordToTex0, stage); break;
        case coordinate_source::Screen: Add(CopyClipPosToTex0, stage); break;
        case coordinate_source::ViewPosition:
            Need(TransformModelPosToViewPos);
            Add(CopyViewPosToTex0, stage);
            break;
        case coordinate_source::TowardsLight: Add(CopyPointToLightToTex0, stage); break;
        case coordinate_source::TextureHalfway: Add(CopyTexLightHalfVectorToTex0, stage); break;
        // The other sources are vertex sets. The remainder keeps the sum within the stage's eight
        // fragments: source 3 at stage 1 gives 8 + 3 = 11, which is CopyVertexTex3ToTex1.
        default: Add(CopyVertexTex0ToTex0, 8 * stage + source % 8);
    }
    if (isMarked[stage]) Add(ApplyTextureMatrixToTex0, stage);
    if (source != coordinate_source::TowardsLight)
        Add(OutputTex0_Tex0, stage);  // which has still to hear of the lights
}

// --- colours --------------------------------------------------------------------------------------------------------

void LayerFragments::AddLights(bool hasHighlights) {
    for (uint32_t i = 0; i < lights.directional; i++) {
        Add(hasHighlights ? CalculateDirLightDiffuseAndSpecularIntensity : CalculateDirLightDiffuseIntensity);
        if (hasHighlights) Add(ClampDiffuseAndExponentiateSpecular);
        Add(ApplyDiffuseDirLightToColor0);
        if (hasHighlights) Add(ApplySpecularDirLightToColor1);
    }
    for (uint32_t i = 0; i < lights.point; i++) {
        Add(hasHighlights ? CalculatePtLightDiffuseAndSpecularIntensity : CalculatePtLightDiffuseIntensity);
        if (hasHighlights) Add(ClampDiffuseAndExponentiateSpecular);
        Add(ApplyDiffusePtLightToColor0);
        if (hasHighlights) Add(ApplySpecularPtLightToColor1);
        for (uint32_t stage = 0; stage < stageCount; stage++) {
            if (sources[stage] == coordinate_source::TowardsLight) Add(AddPtLightInvDirectionToTex0, stage);
        }
    }
}

// The first colour is the light's direction in the texture's axes, and its strength as alpha. The second one is the
// light's colour, or the way between light and eye.
void LayerFragments::AddBumpLight(bool hasHighlights) {
    NeedBumpLight();
    NeedTangents();
    Need(TransformBumpLightDirectionToTexLightDirection);
    // Direction first, then alpha: the two fragments fill different parts of the same colour.
    Add(SetColor0ToTexLightDirection);
    Add(SetColor0AlphaToBumpLightAttenuation);
    if (hasHighlights) {
        Need(CalculateViewVertexToEyeVector, CalculateBumpLightHalfVector,
             TransformBumpLightHalfVectorToTexLightHalfVector);
        Add(SetColor1ToTexLightHalfVector);
        Add(ApplyModulatedAttenuationToColor1Alpha);
    } else {
        Add(SetColor1ToZero);
        Add(lights.point ? ApplyDiffusePtLightToColor1RGB : ApplyDiffuseDirLightToColor1RGB);
    }
    Add(OutputColor1_Color1);
}

// Leaves the first colour without an output, as AddFog may still change it. The second colour is
// finished here or in AddBumpLight.
void LayerFragments::AddColors(Lighting mode) {
    if (mode == Lighting::None) {
        Add(SetColor0ToVertexDiffuse);
        return;
    }
    if (mode == Lighting::Bump || mode == Lighting::BumpSpecular) {
        AddBumpLight(mode == Lighting::BumpSpecular);
        return;
    }
    Need(TransformModelPosToViewPos, GetModelNormal, TransformModelNormalToViewNormal);
    const bool isSpecular = mode == Lighting::Specular, isPrelit = Has(shader_feature::VertexAmbient);
    Add(SetColor0ToBlack);
    if (isSpecular) Add(SetColor1ToZero);
    // The place of the vertex colour decides what it scales. Here it is applied before the lights,
    // which stay untouched by it; in the other case it comes after them and before the ambient
    // colour.
    if (isPrelit) {
        Add(ApplyAmbientColorToColor0);
        Add(ModulateColor0WithVertexDiffuse);
    }
    AddLights(isSpecular);
    if (!isPrelit) {
        if (Has(shader_feature::VertexDiffuse)) Add(ModulateColor0WithVertexDiffuse);
        Add(ApplyAmbientColorToColor0);
    }
    if (isSpecular) {
        Add(ModulateColor1WithMaterialSpecular);
        Add(OutputColor1_Color1);
    }
}

// Has to run between AddColors and the output of the first colour, which both kinds of fog can
// modulate.
void LayerFragments::AddFog() {
    using namespace shader_feature;
    if (!Has(NoFog)) {
        Need(TransformModelPosToViewPos);
        Add(CalculateLinearFog);
        Add(Has(DimsInFog) ? ModulateColor0WithFog : OutputFog_Fog);
    }
    if (Has(FadesAway)) {
        Need(TransformModelPosToViewPos);
        Add(CalculateLinearAlphaFog);
        Add(ModulateColor0AlphaWithAlphaFog);
    }
}

// --- the list -------------------------------------------------------------------------------------------------------

uint32_t LayerFragments::BuildFragmentList(const uint32_t* fragmentIds, const uint32_t*& out) {
    // Shared by all objects, so `out` holds until the next call on any of them.
    static std::vector<uint32_t> ids;
    const Lighting mode = Mode();
    const bool isBump = mode == Lighting::Bump || mode == Lighting::BumpSpecular;
    const bool needsLight = isBump || HasSource(coordinate_source::TextureHalfway);
    if (!fragmentIds || (needsLight && lights == LightCounts())) return 0;

    list.clear();
    for (const Fragment each : {GetModelPos, TransformModelPosToClipPos, OutputPos_ClipPos})
        Add(each);
    if (HasSource(coordinate_source::Anisotropic)) AddAnisotropicCoordinates(mode);
    if (HasSource(coordinate_source::TextureHalfway)) AddTextureHalfway();
    for (uint32_t stage = 0; stage < stageCount; stage++)
        AddCoordinates(stage);
    AddColors(mode);
    // The point lights have added their directions by now, so the sum can be normalized and put
    // out.
    for (uint32_t stage = 0; stage < stageCount; stage++) {
        if (sources[stage] != coordinate_source::TowardsLight) continue;
        Add(NormalizeTex0, stage);
        Add(OutputTex0_Tex0, stage);
    }
    AddFog();
    Add(OutputColor0_Color0);
    if (Has(shader_feature::PointSize)) Add(OutputPointSize_PointSize);

    ids.clear();
    for (const Fragment each : list)
        ids.push_back(fragmentIds[static_cast<uint32_t>(each)]);
    out = ids.data();
    return static_cast<uint32_t>(ids.size());
}
