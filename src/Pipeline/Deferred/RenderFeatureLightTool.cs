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
    const int MarkReach = 0;
    const int Lamp = 1;
    const int Sun = 2;

    static readonly int storedLamps = Shader.PropertyToID("_StoredLamps");
    static readonly int firstLamp = Shader.PropertyToID("_FirstLamp");
    static readonly LampDraws draws = new();

    public static void RenderStencilLights(PassRenderContext ctx, in DeferLightRenderData data, Material? material)
    {
        if (data.stencilVisLights.Count == 0 || !material.Exists())
            return;
        RenderStencilDirectionalLights(ctx, data, material);
        RenderStencilLamps(ctx.cmd, data, material);
        ShadowData shadows = data.FrameData.shadowData;
        ctx.cmd.SetKeyword(NBRPShaderKeywords.AdditionalLightShadows, shadows.isKeywordAdditionalLightShadowsEnabled);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, shadows.isKeywordSoftShadowsEnabled);
        SetCookieKeyword(ctx.cmd, data, CookiesOf(data) is { IsKeywordLightCookieEnabled: true });
    }

    static void RenderStencilDirectionalLights(PassRenderContext ctx, in DeferLightRenderData data, Material material)
    {
        ReadOnlySpan<ushort> suns = data.Of(LightType.Directional);
        if (suns.IsEmpty)
            return;
        CommandBuffer cmd = ctx.cmd;
        LightData lights = data.FrameData.lightData;
        cmd.EnableKeyword(NBRPShaderKeywords._DIRECTIONAL);
        cmd.DisableKeyword(NBRPShaderKeywords.AdditionalLightShadows);
        foreach (int index in suns)
        {
            bool isMain = index == data.mainLightIndex;
            bool isSoft = data.FrameData.shadowData.supportsSoftShadows && LightOf(data, index)?.shadows == LightShadows.Soft;
            cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, isMain && isSoft);
            cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_FIRST_LIGHT, index == suns[0]);
            cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_MAIN_LIGHT, isMain);
            if (lights.supportsLightLayers)
                cmd.SetGlobalInt(ShaderPropertyID._LightLayerMask, NBRPLightUtils.LayersOf(lights, index));
            if (!isMain)
                NBRPLightUtils.SetDirectionalLight(cmd, lights, index);
            cmd.DrawMesh(NBRPDrawUtils.FullscreenMesh, Matrix4x4.identity, material, 0, Sun);
            // Restore the main light for later draws.
            if (!isMain)
                NBRPLightUtils.SetupMainLightConstants(ctx, data.FrameData);
        }
        cmd.DisableKeyword(NBRPShaderKeywords._DIRECTIONAL);
    }

    static void RenderStencilLamps(CommandBuffer cmd, in DeferLightRenderData data, Material material)
    {
        draws.Clear();
        Collect(data, LightType.Point);
        Collect(data, LightType.Spot);
        ReadOnlySpan<StoredLamp> lamps = draws.Lamps;
        LampDraws.Traits? last = null;
        int firstKnown = 0;
        int endKnown = 0;
        foreach (var (traits, first, count) in draws.Draws)
        {
            if (traits != last)
                SetKeywords(cmd, data, traits);
            last = traits;
            if (first + count > endKnown)
            {
                firstKnown = first;
                endKnown = Math.Min(first + LampDraws.MostPerDraw, lamps.Length);
                cmd.SetGlobalVectorArray(storedLamps, MemoryMarshal.Cast<StoredLamp, Vector4>(lamps[firstKnown..endKnown]));
            }
            cmd.SetGlobalInt(firstLamp, first - firstKnown);
            Mesh reach = traits.IsSpot ? NBRPDrawUtils.HemisphereMesh : NBRPDrawUtils.SphereMesh;
            cmd.DrawMeshInstancedProcedural(reach, 0, material, MarkReach, count);
            cmd.DrawMeshInstancedProcedural(reach, 0, material, Lamp, count);
        }
        cmd.DisableKeyword(NBRPShaderKeywords._POINT);
        cmd.DisableKeyword(NBRPShaderKeywords._SPOT);
    }

    static void Collect(in DeferLightRenderData data, LightType type)
    {
        LightData lights = data.FrameData.lightData;
        foreach (int index in data.Of(type))
        {
            int number = lights.AdditionalNumberOf(index);
            Vector4 shadow = AdditionalLightShadow.ParamsOf(number);
            bool hasShadow = data.FrameData.shadowData.isKeywordAdditionalLightShadowsEnabled && shadow is { x: > 0f, w: >= 0f };
            bool isSoft = hasShadow && shadow.y > 0f;
            bool hasCookie = CookiesOf(data)?.GetLightCookieShaderDataIndex(lights, index) >= 0;
            draws.Add(
                index,
                hasShadow || hasCookie ? number : -1,
                new(type == LightType.Spot, hasShadow, isSoft, hasCookie),
                lights.visibleLights[index].screenRect
            );
        }
        draws.Close(lights);
    }

    static void SetKeywords(CommandBuffer cmd, in DeferLightRenderData data, LampDraws.Traits traits)
    {
        cmd.SetKeyword(NBRPShaderKeywords._POINT, !traits.IsSpot);
        cmd.SetKeyword(NBRPShaderKeywords._SPOT, traits.IsSpot);
        cmd.SetKeyword(NBRPShaderKeywords.AdditionalLightShadows, traits.HasShadow);
        cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, traits.IsSoft);
        SetCookieKeyword(cmd, data, traits.HasCookie);
    }

    static void SetCookieKeyword(CommandBuffer cmd, in DeferLightRenderData data, bool on)
    {
        if (CookiesOf(data) is not null)
            cmd.SetKeyword(NBRPShaderKeywords.LightCookies, on);
    }

    static NBRPLightCookieManager? CookiesOf(in DeferLightRenderData data) =>
        data.FrameData.lightData.supportsLightCookie ? data.FrameData.lightCookieManager : null;

    static Light? LightOf(in DeferLightRenderData data, int index) => data.visibleLights[index].light;
}
