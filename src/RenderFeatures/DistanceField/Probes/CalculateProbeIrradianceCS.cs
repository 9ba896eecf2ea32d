/*
 * Gives the probe kernel the probes, the color buffer and the four clip maps of the global
 * distance field with their page lists, and then dispatches it through the base class.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Calculates the incoming light of each probe and the distance to its source.</summary>
sealed class CalculateProbeIrradianceCS(ComputeShader shader) : SSRCCS(shader, "CalculateProbeRadianceCS")
{
    public ComputeBuffer? ProbesBuffer;
    public RenderTargetId RWProbeRadianceHitdistanceTexture;
    public RenderTargetId ColorBuffer;
    /// <summary>
    /// Map and page list with the same number belong together, because both are bound under that
    /// index.
    /// </summary>
    public RenderTargetId GlobalSDF0;
    public RenderTargetId GlobalSDF1;
    public RenderTargetId GlobalSDF2;
    public RenderTargetId GlobalSDF3;
    public ComputeBuffer? UsedPage0;
    public ComputeBuffer? UsedPage1;
    public ComputeBuffer? UsedPage2;
    public ComputeBuffer? UsedPage3;

    public override void CtxDispathch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, "ProbesBuffer", ProbesBuffer);
        // The string is the key of the shader property, so its spelling can only change together
        // with the shader.
        Bind(ctx, "RWProbeRaidanceHitdiance", RWProbeRadianceHitdistanceTexture);
        Bind(ctx, "ColorBuffer", ColorBuffer);
        Bind(ctx, "GlobalSDF0Result", GlobalSDF0);
        Bind(ctx, "GlobalSDF1Result", GlobalSDF1);
        Bind(ctx, "GlobalSDF2Result", GlobalSDF2);
        Bind(ctx, "GlobalSDF3Result", GlobalSDF3);
        Bind(ctx, "GlobalSDFPageStateListBuffer0", UsedPage0);
        Bind(ctx, "GlobalSDFPageStateListBuffer1", UsedPage1);
        Bind(ctx, "GlobalSDFPageStateListBuffer2", UsedPage2);
        Bind(ctx, "GlobalSDFPageStateListBuffer3", UsedPage3);
        base.CtxDispathch(ctx, x, y, z);
    }
}
