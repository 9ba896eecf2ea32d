/*
 * Records the draws that add light to the color buffer from the G-buffer. RenderStencilLights is
 * the entry: it draws directional lights one by one over the full screen, then point and spot
 * lights in instanced groups, and at the end sets the shadow and cookie keywords to the values of
 * the frame. CollectLights fills the shared lightVolumeDraws, which RenderStencilLocalLights
 * clears beforehand and then uploads and draws group by group. Because that object is static, two
 * calls must not run at the same time.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the lights of the deferred path: directional lights as full-screen draws, point and spot lights as light volumes.
/// </summary>
public static class RenderFeatureLightTool
{
    // The pass indices of content/shaders/Pipeline/DeferredLights.shader.
    const int MarkPass = 0;
    const int LocalLightPass = 1;
    const int DirectionalLightPass = 2;

    /// <summary>
    /// Receives LocalLightData as plain vectors, five per light, so a full upload of 256 lights is
    /// 1280 vectors.
    /// </summary>
    static readonly int localLightValues = Shader.PropertyToID("_StoredLamps");
    static readonly int firstLocalLight = Shader.PropertyToID("_FirstLamp");
    static readonly LightVolumeDraws lightVolumeDraws = new();

    public static void RenderStencilLights(PassRenderContext ctx, in DeferLightRenderData data, Material? material)
    {
        if (data.stencilVisLights.Count == 0 || !material.Exists())
            return;
        RenderStencilDirectionalLights(ctx, data, material);
        RenderStencilLocalLights(ctx.cmd, data, material);
        ShadowData shadows = data.FrameData.shadowData;
        // The draws above switch these keywords per light or group, so later passes would
        // otherwise inherit the state of the last one.
        ctx.cmd.SetKeyword(NBRPShaderKeywords.AdditionalLightShadows, shadows.isKeywordAdditionalLightShadowsEnabled);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, shadows.isKeywordSoftShadowsEnabled);
        SetCookieKeyword(ctx.cmd, data, GetCookieManager(data) is { IsKeywordLightCookieEnabled: true });
    }

    static void RenderStencilDirectionalLights(PassRenderContext ctx, in DeferLightRenderData data, Material material)
    {
        ReadOnlySpan<ushort> directionalLights = data.GetLights(LightType.Directional);
        if (directionalLights.IsEmpty)
            return;
        CommandBuffer cmd = ctx.cmd;
        LightData lights = data.FrameData.lightData;
        cmd.EnableKeyword(NBRPShaderKeywords._DIRECTIONAL);
        cmd.DisableKeyword(NBRPShaderKeywords.AdditionalLightShadows);
        foreach (int index in directionalLights)
        {
            bool isMain = index == data.mainLightIndex;
            // GetLight can return null; the comparison is then false and the light is not treated
            // as soft.
            bool isSoft = data.FrameData.shadowData.supportsSoftShadows && GetLight(data, index)?.shadows == LightShadows.Soft;
            cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, isMain && isSoft);
            cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_FIRST_LIGHT, index == directionalLights[0]);
            cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_MAIN_LIGHT, isMain);
            if (lights.supportsLightLayers)
                cmd.SetGlobalInt(ShaderPropertyID._LightLayerMask, NBRPLightUtils.GetLightLayers(lights, index));
            // Other directional lights are drawn through the constants of the main light, so this
            // test and the one after the draw must match.
            if (!isMain)
                NBRPLightUtils.SetDirectionalLight(cmd, lights, index);
            cmd.DrawMesh(NBRPDrawUtils.FullscreenMesh, Matrix4x4.identity, material, 0, DirectionalLightPass);
            // Restore the main light for later draws.
            if (!isMain)
                NBRPLightUtils.SetupMainLightConstants(ctx, data.FrameData);
        }
        cmd.DisableKeyword(NBRPShaderKeywords._DIRECTIONAL);
    }

    static void RenderStencilLocalLights(CommandBuffer cmd, in DeferLightRenderData data, Material material)
    {
        lightVolumeDraws.Clear();
        CollectLights(data, LightType.Point);
        CollectLights(data, LightType.Spot);
        // Taken only after both calls, because CreateDraws can replace the array when it grows,
        // and an earlier span would still show the old one.
        ReadOnlySpan<LocalLightData> lightData = lightVolumeDraws.LightData;
        LightVolumeDraws.Traits? previousTraits = null;
        int firstUploaded = 0;
        int uploadedEnd = 0;
        foreach (var (traits, first, count) in lightVolumeDraws.Draws)
        {
            if (traits != previousTraits)
                SetKeywords(cmd, data, traits);
            previousTraits = traits;
            // One upload can serve several draws. With three draws of 100 lights, the first
            // uploads lights 0 to 255; the second ends at 200 and reuses them with offset 100; the
            // third ends at 300, so lights 200 to 299 are uploaded and its offset is 0. A draw has
            // at most 256 lights and therefore fits in one upload.
            if (first + count > uploadedEnd)
            {
                firstUploaded = first;
                uploadedEnd = Math.Min(first + LightVolumeDraws.MaxPerDraw, lightData.Length);
                cmd.SetGlobalVectorArray(
                    localLightValues,
                    MemoryMarshal.Cast<LocalLightData, Vector4>(lightData[firstUploaded..uploadedEnd])
                );
            }
            cmd.SetGlobalInt(firstLocalLight, first - firstUploaded);
            Mesh volumeMesh = traits.IsSpot ? NBRPDrawUtils.HemisphereMesh : NBRPDrawUtils.SphereMesh;
            // This draw marks the pixels in range in the stencil buffer, so it must come before
            // the one that shades them.
            cmd.DrawMeshInstancedProcedural(volumeMesh, 0, material, MarkPass, count);
            cmd.DrawMeshInstancedProcedural(volumeMesh, 0, material, LocalLightPass, count);
        }
        cmd.DisableKeyword(NBRPShaderKeywords._POINT);
        cmd.DisableKeyword(NBRPShaderKeywords._SPOT);
    }

    static void CollectLights(in DeferLightRenderData data, LightType type)
    {
        LightData lights = data.FrameData.lightData;
        foreach (int index in data.GetLights(type))
        {
            int additionalIndex = lights.GetAdditionalIndex(index);
            Vector4 shadow = AdditionalLightShadow.GetShadowParams(additionalIndex);
            bool hasShadow = data.FrameData.shadowData.isKeywordAdditionalLightShadowsEnabled && shadow is { x: > 0f, w: >= 0f };
            bool isSoft = hasShadow && shadow.y > 0f;
            bool hasCookie = GetCookieManager(data)?.GetLightCookieShaderDataIndex(lights, index) >= 0;
            lightVolumeDraws.Add(
                index,
                hasShadow || hasCookie ? additionalIndex : -1,
                new(type == LightType.Spot, hasShadow, isSoft, hasCookie),
                lights.visibleLights[index].screenRect
            );
        }
        // Called once per type, so point light draws come before spot light draws and the volume
        // mesh changes at most once.
        lightVolumeDraws.CreateDraws(lights);
    }

    static void SetKeywords(CommandBuffer cmd, in DeferLightRenderData data, LightVolumeDraws.Traits traits)
    {
        cmd.SetKeyword(NBRPShaderKeywords._POINT, !traits.IsSpot);
        cmd.SetKeyword(NBRPShaderKeywords._SPOT, traits.IsSpot);
        cmd.SetKeyword(NBRPShaderKeywords.AdditionalLightShadows, traits.HasShadow);
        cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, traits.IsSoft);
        SetCookieKeyword(cmd, data, traits.HasCookie);
    }

    static void SetCookieKeyword(CommandBuffer cmd, in DeferLightRenderData data, bool isEnabled)
    {
        // Without a manager the keyword is left untouched rather than switched off.
        if (GetCookieManager(data) is not null)
            cmd.SetKeyword(NBRPShaderKeywords.LightCookies, isEnabled);
    }

    static NBRPLightCookieManager? GetCookieManager(in DeferLightRenderData data) =>
        data.FrameData.lightData.supportsLightCookie ? data.FrameData.lightCookieManager : null;

    static Light? GetLight(in DeferLightRenderData data, int index) => data.visibleLights[index].light;
}
