; The pieces of which vertex shaders are made.
;
; Positions, directions and lights are in the eye's axes ("View") unless a name says otherwise. A direction has length 1.
; A light's strength at the vertex is r_Strength; how much of it meets the surface, r_Intensity: y as it is, z of the
; highlight.

; --- the vertex -------------------------------------------------------------------------------------------------------

f_GetModelPos:
    mov r_ModelPos, v_Position
f_GetModelNormal:
    mov r_ModelNormal, v_Normal
f_GetModelTangentS:
    mov r_ModelTangentS, v_TangentS
f_GetModelTangentT:
    mov r_ModelTangentT, v_TangentT
f_TransformModelPosToClipPos:
    m4x4 r_ClipPos, r_ModelPos, c_ClipMatrix
f_TransformModelPosToViewPos:
    m4x3 r_ViewPos.xyz, r_ModelPos, c_ViewMatrix
    mov r_ViewPos.w, c_One
f_TransformModelNormalToViewNormal:
    m3x3 r_ViewNormal.xyz, r_ModelNormal, c_ViewMatrix
    dp3 r_ViewNormal.w, r_ViewNormal, r_ViewNormal
    rsq r_ViewNormal.w, r_ViewNormal.w
    mul r_ViewNormal, r_ViewNormal, r_ViewNormal.w
f_TransformModelTangent[S-T]ToViewTangent$1:
    m3x3 r_ViewTangent$1, r_ModelTangent$1, c_ViewMatrix
f_CalculateViewVertexToEyeVector:
    dp3 r_ToEye.w, r_ViewPos, r_ViewPos
    rsq r_ToEye.w, r_ToEye.w
    mul r_ToEye, -r_ViewPos, r_ToEye.w
f_CalculateViewNormalReflectionVector:
    dp3 r_Reflection.w, r_ViewNormal, r_ToEye
    add r_Reflection.w, r_Reflection.w, r_Reflection.w
    mad r_Reflection, r_ViewNormal, r_Reflection.w, -r_ToEye

; --- texture coordinates ----------------------------------------------------------------------------------------------

f_CopyVertexTex[0-7]ToTex[0-3]:
    mov r_Tex$2, v_Set$1
f_CopyViewNormalReflectionToTex[0-3]:
    mov r_Tex$1, r_Reflection
    mov r_Tex$1.w, c_One
f_CopyAnisotropicTexCoordToTex[0-3]:
    mov r_Tex$1, r_Anisotropic
f_CopyClipPosToTex[0-3]:                       ; from 0 to w, downwards as pictures are
    add r_Tex$1, r_ClipPos, r_ClipPos.w
    sub r_Tex$1.y, r_ClipPos.w, r_ClipPos.y
    mul r_Tex$1, r_Tex$1, c_Half
f_CopyViewPosToTex[0-3]:
    mov r_Tex$1, r_ViewPos
f_CopyPointToLightToTex[0-3]:                  ; no light yet
    mov r_Tex$1, c_ZeroZeroZeroOne
f_CopyTexLightHalfVectorToTex[0-3]:
    mov r_Tex$1, r_TexHalfway
    mov r_Tex$1.w, c_One
f_ApplyTextureMatrixToTex[0-3]:
    m4x4 r_Tex$1, r_Tex$1, c_TextureMatrix0
f_NormalizeTex[0-3]:
    dp3 r_Tex$1.w, r_Tex$1, r_Tex$1
    rsq r_Tex$1.w, r_Tex$1.w
    mul r_Tex$1.xyz, r_Tex$1, r_Tex$1.w
    mov r_Tex$1.w, c_One
f_AddPtLightInvDirectionToTex[0-3]:
    add r_Tex$1.xyz, r_Tex$1, r_ToLight
f_AddDirLightInvDirectionToTex[0-3]:
    add r_Tex$1.xyz, r_Tex$1, c_DirLight_ViewInvDirection

; --- colours ----------------------------------------------------------------------------------------------------------

f_SetColor0ToBlack:                            ; as opaque as the surface
    mul r_Color0, c_MaterialDiffuse, c_ZeroZeroZeroOne
f_SetColor0ToWhite:
    mov r_Color0, c_One
f_SetColor0ToVertexDiffuse:
    mov r_Color0, v_Diffuse
f_SetColor1ToZero:
    mov r_Color1, c_Zero
f_SetColor1ToWhite:
    mov r_Color1, c_One
f_ApplyAmbientColorToColor0:
    add r_Color0.xyz, r_Color0, c_AmbientColor
f_ModulateColor0WithVertexDiffuse:
    mul r_Color0, r_Color0, v_Diffuse
f_ModulateColor0WithMaterialDiffuse:
    mul r_Color0, r_Color0, c_MaterialDiffuse
f_ModulateColor0WithFog:
    mul r_Color0.xyz, r_Color0, r_Fog.x
f_ModulateColor0AlphaWithAlphaFog:
    mul r_Color0.w, r_Color0, r_AlphaFog.x
f_ModulateColor1WithMaterialDiffuse:
    mul r_Color1.xyz, r_Color1, c_MaterialDiffuse
f_ModulateColor1WithMaterialSpecular:
    mul r_Color1.xyz, r_Color1, c_MaterialSpecular
f_ModulateColor1WithDirLightDiffuseColor:
    mul r_Color1.xyz, r_Color1, c_DirLight_DiffuseColor

; --- lights on vertices -----------------------------------------------------------------------------------------------

f_CalculateDirLightDiffuseIntensity:
    dp3 r_Intensity, r_ViewNormal, c_DirLight_ViewInvDirection
    max r_Intensity, r_Intensity, c_Zero
f_CalculateDirLightDiffuseAndSpecularIntensity:
    dp3 r_Intensity, r_ViewNormal, c_DirLight_ViewInvDirection
    dp3 r_Intensity.y, r_ViewNormal, c_DirLight_ViewHalfVector
    mov r_Intensity.w, c_MaterialSpecular
f_CalculatePtLightDiffuseIntensity:
    sub r_ToLight, c_PtLight_Origin, r_ViewPos
    dp3 r_ToLight.w, r_ToLight, r_ToLight
    rsq r_Scratch.w, r_ToLight.w
    mul r_ToLight.xyz, r_ToLight, r_Scratch.w
    dst r_Scratch, r_ToLight.w, r_Scratch.w    ; 1, the distance and its square
    dp3 r_Strength.w, r_Scratch, c_PtLight_Attenuation
    rcp r_Strength, r_Strength.w
    sge r_Scratch, c_PtLight_Attenuation.w, r_Scratch.y
    mul r_Strength, r_Strength, r_Scratch
    dp3 r_Intensity, r_ViewNormal, r_ToLight
    max r_Intensity, r_Intensity, c_Zero
f_CalculatePtLightDiffuseAndSpecularIntensity:
    sub r_ToLight, c_PtLight_Origin, r_ViewPos
    dp3 r_ToLight.w, r_ToLight, r_ToLight
    rsq r_Scratch.w, r_ToLight.w
    mul r_ToLight.xyz, r_ToLight, r_Scratch.w
    dst r_Scratch, r_ToLight.w, r_Scratch.w
    dp3 r_Strength.w, r_Scratch, c_PtLight_Attenuation
    rcp r_Strength, r_Strength.w
    sge r_Scratch, c_PtLight_Attenuation.w, r_Scratch.y
    mul r_Strength, r_Strength, r_Scratch
    sub r_Scratch, r_ToLight, c_ZeroZeroOne    ; halfway to the eye, as if that were far away
    dp3 r_Scratch.w, r_Scratch, r_Scratch
    rsq r_Scratch.w, r_Scratch.w
    mul r_Scratch, r_Scratch, r_Scratch.w
    dp3 r_Intensity, r_ViewNormal, r_ToLight
    dp3 r_Intensity.y, r_ViewNormal, r_Scratch
    mov r_Intensity.w, c_MaterialSpecular
f_ClampDiffuseAndExponentiateSpecular:
    lit r_Intensity, r_Intensity
f_ApplyDiffuseDirLightToColor0:
    mad r_Color0.xyz, r_Intensity.y, c_DirLight_DiffuseColor, r_Color0
f_ApplySpecularDirLightToColor1:
    mad r_Color1.xyz, r_Intensity.z, c_DirLight_SpecularColor, r_Color1
f_ApplyDiffuseDirLightToColor1RGB:
    mad r_Color1.xyz, r_Intensity.y, c_DirLight_DiffuseColor, r_Color1
f_ApplySpecularDirLightToColor1Alpha:
    mad r_Color1.w, r_Intensity.z, c_DirLight_SpecularColor, r_Color1
f_SkipDirLightDiffuseColor:
    mov r_Scratch, c_DirLight_DiffuseColor
f_ApplyDiffusePtLightToColor0:
    mul r_Scratch, r_Strength, r_Intensity.y
    mad r_Color0.xyz, r_Scratch, c_PtLight_DiffuseColor, r_Color0
f_ApplySpecularPtLightToColor1:
    mul r_Scratch, r_Strength, r_Intensity.z
    mad r_Color1.xyz, r_Scratch, c_PtLight_SpecularColor, r_Color1
f_ApplyDiffusePtLightToColor1RGB:
    mul r_Scratch, r_Strength, r_Intensity.y
    mad r_Color1.xyz, r_Scratch, c_PtLight_DiffuseColor, r_Color1
f_ApplySpecularPtLightToColor1Alpha:
    mul r_Scratch, r_Strength, r_Intensity.z
    mad r_Color1.w, r_Scratch, c_PtLight_SpecularColor, r_Color1
f_SkipPtLightDiffuseColor:
    mov r_Scratch, c_PtLight_DiffuseColor

; --- one light for texture stages -------------------------------------------------------------------------------------

f_GetBumpLightDirectionFromDirLight:
    mov r_BumpLight, c_DirLight_ViewInvDirection
f_GetBumpLightDirectionFromPointLight:         ; w: the distance's square
    sub r_BumpLight, c_PtLight_Origin, r_ViewPos
    dp3 r_BumpLight.w, r_BumpLight, r_BumpLight
    rsq r_Scratch.w, r_BumpLight.w
    mul r_BumpLight.xyz, r_BumpLight, r_Scratch.w
f_GetPtLightScaledBumpDirection:               ; of length 1 where the light ends
    sub r_BumpLight, c_PtLight_Origin, r_ViewPos
    rcp r_Scratch.w, c_PtLight_Attenuation.w
    mul r_BumpLight, r_BumpLight, r_Scratch.w
f_ComputeBumpPointLightAttenuation:
    rsq r_Scratch.w, r_BumpLight.w
    dst r_Scratch, r_BumpLight.w, r_Scratch.w
    dp3 r_Strength.w, r_Scratch, c_PtLight_Attenuation
    rcp r_Strength, r_Strength.w
    sge r_Scratch, c_PtLight_Attenuation.w, r_Scratch.y
    mul r_Strength, r_Strength, r_Scratch
    mov r_Intensity, c_One
f_ComputeBumpDirLightAttenuation:
    mov r_Strength, c_One
    mov r_Intensity, c_One
f_CalculateBumpLightHalfVector:
    add r_BumpHalfway, r_BumpLight, r_ToEye
    dp3 r_BumpHalfway.w, r_BumpHalfway, r_BumpHalfway
    rsq r_BumpHalfway.w, r_BumpHalfway.w
    mul r_BumpHalfway, r_BumpHalfway, r_BumpHalfway.w
f_TransformBumpLightDirectionToTexLightDirection:
    dp3 r_TexLight.x, r_BumpLight, r_ViewTangentS
    dp3 r_TexLight.y, r_BumpLight, r_ViewTangentT
    dp3 r_TexLight.z, r_BumpLight, r_ViewNormal
    dp3 r_TexLight.w, r_TexLight, r_TexLight
    rsq r_TexLight.w, r_TexLight.w
    mul r_TexLight, r_TexLight, r_TexLight.w
f_TransformBumpLightHalfVectorToTexLightHalfVector:
    dp3 r_TexHalfway.x, r_BumpHalfway, r_ViewTangentS
    dp3 r_TexHalfway.y, r_BumpHalfway, r_ViewTangentT
    dp3 r_TexHalfway.z, r_BumpHalfway, r_ViewNormal
    dp3 r_TexHalfway.w, r_TexHalfway, r_TexHalfway
    rsq r_TexHalfway.w, r_TexHalfway.w
    mul r_TexHalfway, r_TexHalfway, r_TexHalfway.w
f_CalculateTexLightHalfVectorFromPt2Lt:        ; as seen from straight above
    add r_TexHalfway, r_TexLight, c_ZeroZeroOne
    dp3 r_TexHalfway.w, r_TexHalfway, r_TexHalfway
    rsq r_TexHalfway.w, r_TexHalfway.w
    mul r_TexHalfway, r_TexHalfway, r_TexHalfway.w
f_AttenuateTexLightHalfVector:
    mul r_TexHalfway, r_TexHalfway, r_Strength
f_SetColor0ToTexLightDirection:                ; -1 to 1 as 0 to 1
    mad r_Color0, r_TexLight, c_Half, c_Half
f_SetColor1ToTexLightHalfVector:
    mad r_Color1, r_TexHalfway, c_Half, c_Half
f_SetColor0AlphaToBumpLightAttenuation:
    mov r_Color0.w, r_Strength
f_ApplyModulatedAttenuationToColor1Alpha:
    mul r_Color1.w, r_Strength, c_MaterialDiffuse

; --- anisotropic highlights -------------------------------------------------------------------------------------------

f_CalculateFakeLightViewHalfVector:            ; a light above the eye
    add r_Halfway, r_ToEye, c_ZeroOneZero
    dp3 r_Halfway.w, r_Halfway, r_Halfway
    rsq r_Halfway.w, r_Halfway.w
    mul r_Halfway, r_Halfway, r_Halfway.w
f_CalculateDirLightViewHalfVector:
    mov r_Halfway, c_DirLight_ViewHalfVector
f_CalculatePtLightViewHalfVector:
    mov r_Halfway, c_PtLight_ViewHalfVector
f_CalculateAnisotropicTexCoordDirLight:
    dp3 r_Anisotropic.x, r_ViewNormal, r_Halfway
    dp3 r_Anisotropic.y, r_ViewNormal, r_ToEye
    mov r_Anisotropic.zw, c_ZeroZeroZeroOne
f_CalculateAnisotropicTexCoordPointLight:
    dp3 r_Anisotropic.x, r_ViewNormal, r_Halfway
    dp3 r_Anisotropic.y, r_ViewNormal, r_ToEye
    mov r_Anisotropic.zw, c_ZeroZeroZeroOne
f_CalculateAnisotropicTexCoordFakeLight:
    dp3 r_Anisotropic.x, r_ViewNormal, r_Halfway
    dp3 r_Anisotropic.y, r_ViewNormal, r_ToEye
    mov r_Anisotropic.zw, c_ZeroZeroZeroOne

; --- fog --------------------------------------------------------------------------------------------------------------

f_CalculateLinearFog:                          ; 1 is a clear sight
    dp3 r_Fog.w, r_ViewPos, r_ViewPos
    rsq r_Fog.w, r_Fog.w
    rcp r_Fog, r_Fog.w
    sub r_Fog, c_Fog.y, r_Fog
    mul r_Fog, r_Fog, c_Fog.z
    max r_Fog, r_Fog, c_Zero
    min r_Fog, r_Fog, c_One
f_CalculateLinearAlphaFog:
    dp3 r_AlphaFog.w, r_ViewPos, r_ViewPos
    rsq r_AlphaFog.w, r_AlphaFog.w
    rcp r_AlphaFog, r_AlphaFog.w
    sub r_AlphaFog, c_SecondFog.y, r_AlphaFog
    mul r_AlphaFog, r_AlphaFog, c_SecondFog.z
    max r_AlphaFog, r_AlphaFog, c_Zero
    min r_AlphaFog, r_AlphaFog, c_One

; --- what leaves the shader -------------------------------------------------------------------------------------------

f_OutputPos_ClipPos:
    mov oPos, r_ClipPos
f_OutputTex[0-3]_Tex$1:
    mov oT$1, r_Tex$1
f_OutputColor0_Color0:
    mov oD0, r_Color0
f_OutputColor1_Color1:
    mov oD1, r_Color1
f_OutputPreModulatedColor1_Color1:             ; thinner where the surface is
    mul oD1, r_Color1, r_Color0.w
f_OutputFog_Fog:
    mov oFog.x, r_Fog.x
f_OutputPointSize_PointSize:
    mov oPts.x, c_PointSize.x
