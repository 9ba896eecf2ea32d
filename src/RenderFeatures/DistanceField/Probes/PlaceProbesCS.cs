/*
 * Binds the depth and normals of the screen and the probe buffer that the kernel fills, and then
 * dispatches it with the group counts of the caller.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Places probes on the visible surfaces.</summary>
sealed class PlaceProbesCS(ComputeShader shader) : SSRCCS(shader, "PlaceProbesCS")
{
    public ComputeBuffer? RWProbesBuffer;
    public RenderTargetId DepthBuffer;
    public RenderTargetId NormalMap;

    public override void CtxDispathch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, "RWProbesBuffer", RWProbesBuffer);
        Bind(ctx, "DepthBuffer", DepthBuffer);
        Bind(ctx, "NormalMap", NormalMap);
        base.CtxDispathch(ctx, x, y, z);
    }
}
