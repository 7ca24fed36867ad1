/*
 * Numbers the shader fragments by expanding one list of names into an enum. FRAGMENTS applies the
 * macro it is given to the names from first to last, and two helper macros unfold the names that
 * repeat for texture stages. A name's place in the list is its number, which LayerFragments uses
 * as an index into the host's table of ids and for sums within a family. So the order is part of
 * the interface: a name put in or moved renumbers those behind it.
 */
#pragma once

// The fragments that a compiler may ask for, in the order by which hosts know them. Each name has "f_" in front.

#include <cstdint>

// clang-format off
#define FOR_EACH_STAGE(F, name) F(name##0) F(name##1) F(name##2) F(name##3)
// The sets run within a stage, eight numbers in a row. Set 5 for stage 2 lies 8 * 2 + 5 = 21
// places behind CopyVertexTex0ToTex0, and LayerFragments relies on that sum. With sets and stages
// exchanged it would still compile, but pick other fragments.
#define FOR_EACH_SET(F, stage)                                                                                        \
    F(CopyVertexTex0ToTex##stage) F(CopyVertexTex1ToTex##stage) F(CopyVertexTex2ToTex##stage)                          \
    F(CopyVertexTex3ToTex##stage) F(CopyVertexTex4ToTex##stage) F(CopyVertexTex5ToTex##stage)                          \
    F(CopyVertexTex6ToTex##stage) F(CopyVertexTex7ToTex##stage)
// Eleven names stand in front of the vertex sets, so CopyVertexTex0ToTex0 is 11. The four
// OutputTex names are written out because their digit comes twice, but they have to stay together
// too: the stage is added to the first.
#define FRAGMENTS(F)                                                                                                  \
    F(GetModelPos) F(GetModelNormal) F(GetModelTangentS) F(GetModelTangentT) F(TransformModelPosToClipPos)            \
    F(TransformModelPosToViewPos) F(TransformModelNormalToViewNormal) F(TransformModelTangentSToViewTangentS)         \
    F(TransformModelTangentTToViewTangentT) F(CalculateViewVertexToEyeVector) F(CalculateViewNormalReflectionVector)  \
    FOR_EACH_SET(F, 0) FOR_EACH_SET(F, 1) FOR_EACH_SET(F, 2) FOR_EACH_SET(F, 3)                                       \
    FOR_EACH_STAGE(F, CopyViewNormalReflectionToTex) FOR_EACH_STAGE(F, CopyAnisotropicTexCoordToTex)                  \
    FOR_EACH_STAGE(F, CopyClipPosToTex) FOR_EACH_STAGE(F, CopyViewPosToTex) FOR_EACH_STAGE(F, CopyPointToLightToTex)  \
    FOR_EACH_STAGE(F, ApplyTextureMatrixToTex)                                                                        \
    F(SetColor0ToBlack) F(SetColor0ToWhite) F(SetColor0ToVertexDiffuse) F(SetColor1ToZero) F(SetColor1ToWhite)        \
    F(ApplyAmbientColorToColor0) F(ModulateColor0WithVertexDiffuse) F(ModulateColor0WithMaterialDiffuse)              \
    F(ModulateColor0WithFog) F(ModulateColor0AlphaWithAlphaFog) F(ModulateColor1WithMaterialDiffuse)                  \
    F(ModulateColor1WithMaterialSpecular) F(CalculateDirLightDiffuseIntensity)                                        \
    F(CalculateDirLightDiffuseAndSpecularIntensity) F(CalculatePtLightDiffuseIntensity)                               \
    F(CalculatePtLightDiffuseAndSpecularIntensity) F(CalculatePtLightViewHalfVector)                                  \
    F(ClampDiffuseAndExponentiateSpecular) F(ApplyDiffuseDirLightToColor0) F(ApplySpecularDirLightToColor1)           \
    F(ApplyDiffuseDirLightToColor1RGB) F(ApplySpecularDirLightToColor1Alpha) F(SkipDirLightDiffuseColor)              \
    F(ApplyDiffusePtLightToColor0) F(ApplySpecularPtLightToColor1) F(ApplyDiffusePtLightToColor1RGB)                  \
    F(ApplySpecularPtLightToColor1Alpha) F(SkipPtLightDiffuseColor) F(GetBumpLightDirectionFromDirLight)              \
    F(GetBumpLightDirectionFromPointLight) F(ComputeBumpPointLightAttenuation) F(ComputeBumpDirLightAttenuation)      \
    F(ApplyModulatedAttenuationToColor1Alpha) F(SetColor0AlphaToBumpLightAttenuation)                                 \
    F(TransformBumpLightDirectionToTexLightDirection) F(CalculateBumpLightHalfVector)                                 \
    F(CalculateTexLightHalfVectorFromPt2Lt) F(TransformBumpLightHalfVectorToTexLightHalfVector)                       \
    F(SetColor0ToTexLightDirection) F(SetColor1ToTexLightHalfVector) F(AttenuateTexLightHalfVector)                   \
    FOR_EACH_STAGE(F, CopyTexLightHalfVectorToTex) F(ModulateColor1WithDirLightDiffuseColor)                          \
    F(CalculateFakeLightViewHalfVector) F(CalculateDirLightViewHalfVector) F(CalculateAnisotropicTexCoordDirLight)    \
    F(CalculateAnisotropicTexCoordPointLight) F(CalculateAnisotropicTexCoordFakeLight) F(CalculateLinearFog)          \
    F(CalculateLinearAlphaFog) F(OutputPos_ClipPos)                                                                   \
    F(OutputTex0_Tex0) F(OutputTex1_Tex1) F(OutputTex2_Tex2) F(OutputTex3_Tex3)                                       \
    F(OutputColor0_Color0) F(OutputColor1_Color1) F(OutputPreModulatedColor1_Color1) F(OutputFog_Fog)                 \
    F(OutputPointSize_PointSize) FOR_EACH_STAGE(F, NormalizeTex) FOR_EACH_STAGE(F, AddPtLightInvDirectionToTex)       \
    F(GetPtLightScaledBumpDirection)
// clang-format on

enum class Fragment : uint32_t {
// The comma belongs to the macro, so Count follows the last name directly and gets the number of
// names.
#define FRAGMENT(name) name,
    FRAGMENTS(FRAGMENT)
#undef FRAGMENT
        Count
};
// Notices a name that was added or lost, but not two that changed places.
static_assert(static_cast<uint32_t>(Fragment::Count) == 139);
