/*
 * Binds the normals, depth, probes and probe radiance of the screen-space lighting to a kernel
 * that writes the result texture, and then dispatches it through the base class.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Calculates the indirect light of each pixel from the surrounding probes.</summary>
sealed class CalculateDiffuseIndirectLightCS(ComputeShader shader) : SSRCCS(shader, "CalculateDiffuseIndirectLightCS")
{
    static readonly int screenSize = Shader.PropertyToID("ScreenSize");

    public RenderTargetId NormalMap;
    public RenderTargetId DepthBuffer;
    public RenderTargetId DiffuseIndirectLightMap;
    public RenderTargetId ProbeRadianceHitdistanceTexture;
    public ComputeBuffer? ProbesBuffer;
    public RenderTargetId RWSSRCResult;

    public override void CtxDispathch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, "NormalMap", NormalMap);
        Bind(ctx, "DepthBuffer", DepthBuffer);
        Bind(ctx, "DiffuseLight", DiffuseIndirectLightMap);
        Bind(ctx, "ProbeRaidanceHitdiance", ProbeRadianceHitdistanceTexture);
        Bind(ctx, "ProbesBuffer", ProbesBuffer);
        Bind(ctx, "SSRCResult", RWSSRCResult);
        // The kernel gets the screen size in pixels in x and y, so 1920 by 1080 becomes (1920,
        // 1080, 0, 0). It must be set before the dispatch is recorded.
        ctx.cmd.SetComputeVector(shader, screenSize, new(Screen.width, Screen.height, 0f, 0f));
        base.CtxDispathch(ctx, x, y, z);
    }
}
