/*
 * Dispatches one kernel four times, each time with another texture and start value but with the
 * same group counts.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Initializes all four clip maps as empty space.</summary>
sealed class InitGlobalSDFTextureCS(ComputeShader shader) : GlobalSDFCS(shader, "InitGlobalSDFTextureCS")
{
    public readonly RenderTargetId[] GlobalSDF = new RenderTargetId[4];
    public readonly float[] InitSDFValue = new float[4];

    public override void CtxDispatch(PassRenderContext ctx, int x, int y, int z)
    {
        for (int i = 0; i < GlobalSDF.Length; i++)
        {
            // Each round overwrites the texture and the value of the previous one. This works
            // because the commands keep their order, so each dispatch uses what was recorded just
            // before it.
            Bind(ctx, GlobalSDFConstants.INIT_GLOBAL_SDF_TEXTURE, GlobalSDF[i]);
            Set(ctx, "defaultSDFValue", InitSDFValue[i]);
            base.CtxDispatch(ctx, x, y, z);
        }
    }
}
